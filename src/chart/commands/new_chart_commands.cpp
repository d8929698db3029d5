// Charts of records and of arrays.

#include <algorithm>

#include "chart/building/chart_places.h"
#include "chart/building/chart_source.h"
#include "chart/building/creation_dialog.h"
#include "chart/commands/chart_commands.h"
#include "chart/document/objects/attached_charts.h"
#include "chart/drawing/data/record_values.h"
#include "chart/editor/chart_call.h"
#include "chart/editor/files/page_files.h"
#include "data/records/kept_records.h"
#include "data/structure/tables.h"
#include "data/structure/visible_lists.h"
#include "lang/interp/scheduler/front_windows.h"
#include "resources/charts/building.h"
#include "resources/lang/chart_commands.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

enum NewChartError : int16_t {
  kNoSuchPlacement = 32,
  kNoCategoryField = 33,
  kNoValueField = 34,
};

// --- Where it stands ---

int16_t CheckKindAndPlace(const ChartCall& call) {
  // The three CtNewGraph routines call this before anything else, because they later cast the kind
  // to a byte and store the place as the attachment. Kinds form two separate ranges, flat and in
  // space.
  constexpr ChoiceRange kInPlane{kAreaChart, kPointChart},
      kInSpace{kColumnsInSpace, kSpikesInSpace}, kPlaces{kFreeChart, kChartFillsPage};
  if (!kInPlane.Holds(call.Long(2)) && !kInSpace.Holds(call.Long(2))) return kWrongKind;
  return kPlaces.Holds(call.Long(3)) ? int16_t{0} : int16_t{kNoSuchPlacement};
}

// What it fills; empty: it stands free.
DocRect AreaOf(const ChartCall& call) {
  DocRect area = call.Long(3) == kChartFillsPage ? call.Page().GetSize().extent : DocRect{};
  // Only a page that is shown in an area has a view to fill. Without one the rectangle stays empty
  // here.
  if (call.Long(3) == kChartFillsView)
    if (const ChartArea* shown = call.FindArea()) area = shown->GetShownArea();
  return PlaceOfAttachedChart(area);
}

Rect FrameIn(const DocRect& area, const ChartDocument& page) {
  // A width of 0 or less is the sign of a chart that stands free. AddChart makes the same test,
  // and the two must agree, or the size and the place of the chart wouldn't belong together.
  if (area.Width() <= 0) return FrameOfNewChart(page);
  return {0, 0, PixelsOfUnits(area.Height()), PixelsOfUnits(area.Width())};
}

int16_t AddChart(ChartCall& call, ChartRecord chart, const DocRect& area, int32_t attachment) {
  // Copied now, because the chart is moved away below.
  const Rect frame = chart.Frame();
  // Heights on the page run upwards, so the bottom is negative: a frame 200 pixels high reaches
  // down to the units of -200 pixels. The rectangle starts at the origin and is then shifted to
  // its corner.
  DocRect bounds{0, 0, UnitsOfPixels(-frame.bottom), UnitsOfPixels(frame.right)};
  // PlaceBeside needs the size of the chart, so it gets the bounds before they are shifted. A
  // chart that fills an area starts at that area's top left instead.
  const DocPoint corner =
      area.Width() > 0 ? DocPoint{area.top, area.left} : PlaceBeside(call.Page(), bounds);
  bounds.Offset(corner.h, corner.v);
  ChartObject object = MakeChart(bounds, std::move(chart));
  object.owner = call.Page().settings.owner;
  // Written to the chart inside the object, since the parameter has been moved from by now.
  object.EditChart()->source.attachment = static_cast<uint8_t>(attachment);
  return call.AddObject(std::move(object));
}

// --- Of records ---

int16_t CheckTable(int32_t table) {
  // The number is compared at its full width, so 65537 can't pass for table 1. The callers cast it
  // to 16 bits only after this test. Tables that aren't visible count as missing.
  const std::vector<VisibleTable> tables = BuildVisibleTableList(ListOrder::kStructure);
  return std::ranges::count(tables, table, &VisibleTable::table) > 0 ? int16_t{0}
                                                                     : int16_t{kNoSuchTable};
}

enum class FieldUse : bool { kCategories, kValues };

int16_t CheckField(int32_t table, int32_t field, FieldUse use) {
  // Numbers and dates serve as values and as categories; the other list serves as categories only.
  // A type in neither list is refused for both uses, each with its own error.
  constexpr int16_t kValueTypes[] = {kRealValues, kDateValues, kIntegerValues, kLongintValues},
                    kOthers[] = {kAlphaValues, kTextValues, kBooleanValues, kTimeValues};
  const TableDefinition definition = GetTable(static_cast<int16_t>(table));
  const std::vector<int16_t> fields = BuildVisibleFieldList(definition, ListOrder::kStructure);
  if (std::ranges::count(fields, field) == 0) return kNoSuchField;
  const int16_t type = definition.Field(static_cast<int16_t>(field)).type;
  if (std::ranges::count(kValueTypes, type) > 0) return 0;
  if (use == FieldUse::kValues) return kNoValueField;
  return std::ranges::count(kOthers, type) > 0 ? int16_t{0} : int16_t{kNoCategoryField};
}

int16_t MakeChartOfFields(ChartCall& call, const ChartChoice& choice) {
  const DocRect area = AreaOf(call);
  ChartRecord chart;
  // The chart is built completely before it is added, so an error here leaves the page without a
  // new object.
  if (const ChartError error = BuildChart(choice, FrameIn(area, call.Page()), chart)) return error;
  // Set after BuildChart, which fills the record, so that these charts start without depth.
  chart.settings.depthH = chart.settings.depthV = 0;
  return AddChart(call, std::move(chart), area, call.Long(3));
}

int16_t CtNewGraphFromFieldList(ChartCall& call) {
  constexpr int16_t kNoSeries = 29, kTooMany = 30;
  if (const int16_t error = CheckKindAndPlace(call)) return error;
  if (const int16_t error = CheckTable(call.Long(5))) return error;
  const auto table = static_cast<int16_t>(call.Long(5));
  if (const int16_t error = CheckField(table, call.Long(6), FieldUse::kCategories)) return error;
  const NumberArray fields(call.Array(7));
  if (const int16_t error = fields.Check()) return error;
  if (fields.Count() == 0) return kNoSeries;
  // The number of series must fit 16 bits.
  if (fields.Count() > INT16_MAX) return kTooMany;
  ChartChoice choice{.kind = static_cast<uint8_t>(call.Long(2)),
                     .table = table,
                     .categories = {static_cast<int16_t>(call.Long(6)), {}},
                     .groupCategories = call.Long(4) != 0};
  for (int32_t i = 1; i <= fields.Count(); ++i) {
    const int16_t field = fields.Rounded(i);
    // Each field is tested in turn, and the first wrong one ends the command. Until then only the
    // local choice has been filled, so nothing has to be undone.
    if (const int16_t error = CheckField(table, field, FieldUse::kValues)) return error;
    choice.values.push_back({field, {}});
  }
  return MakeChartOfFields(call, choice);
}

int16_t CtNewGraphFromFields(ChartCall& call) {
  if (const int16_t error = CheckKindAndPlace(call)) return error;
  if (const int16_t error = CheckTable(call.Long(6))) return error;
  const auto table = static_cast<int16_t>(call.Long(6));
  // Parameter 7 gives the categories and 8 the series, and both may be texts. The field in 9 is
  // measured, so it must hold numbers or dates.
  for (const int n : {7, 8})
    if (const int16_t error = CheckField(table, call.Long(n), FieldUse::kCategories)) return error;
  if (const int16_t error = CheckField(table, call.Long(9), FieldUse::kValues)) return error;
  const auto field = [&](int n) { return ChartColumn{static_cast<int16_t>(call.Long(n)), {}}; };
  return MakeChartOfFields(call, {.kind = static_cast<uint8_t>(call.Long(2)),
                                  .table = table,
                                  .categories = field(7),
                                  .rows = field(8),
                                  .values = {field(9)},
                                  .groupCategories = call.Long(4) != 0,
                                  .groupSeries = call.Long(5) != 0});
}

// --- Of arrays. The values of the first series come first. ---

int16_t CtNewGraphFromArrays(ChartCall& call) {
  constexpr int16_t kNoCategories = 27, kWrongCount = 29;
  // The order matters: the first kNumbersAndDates types are also the ones allowed for the values
  // in parameter 6. A new type of number belongs before kZvTextArray, with the count raised.
  constexpr uint8_t kNames[] = {kZvRealArray, kZvIntegerArray, kZvLongintArray, kZvDateArray,
                                kZvTextArray, kZvStringArray,  kZvBooleanArray};
  constexpr size_t kNumbersAndDates = 4;
  if (const int16_t error = CheckKindAndPlace(call)) return error;
  for (const int n : {4, 5})
    if (std::ranges::count(kNames, call.Array(n).type) == 0) return kWrongArrays;
  ChartData data{.categories = ValuesOfArray(call.Array(4)), .names = ValuesOfArray(call.Array(5))};
  const size_t categories = data.CategoryCount(), series = data.names.Count();
  if (categories == 0) return kNoCategories;
  if (series == 0) return kWrongCount;
  if (std::ranges::count(std::span(kNames).first(kNumbersAndDates), call.Array(6).type) == 0)
    return kWrongArrays;
  const ChartValueList values = ValuesOfArray(call.Array(6));
  // There must be one value for each category of each series: 3 categories and 2 series need
  // exactly 6. The sizes were found not to be 0 above, so every series gets values.
  if (values.Count() != categories * series) return kWrongCount;
  for (size_t i = 0; i < series; ++i) {
    ChartValueList& own = data.series.emplace_back().values;
    // The list gets its type and length first, as the loop then sets the values by index. With 3
    // categories, the second series (i = 1) takes values 3 to 5 of the array.
    own = ChartValueList(values.Type(), categories);
    for (size_t j = 0; j < categories; ++j)
      values.HasDates() ? own.Set(j, values.Date(i * categories + j))
                        : own.Set(j, values.Number(i * categories + j));
  }
  const DocRect area = AreaOf(call);
  ChartRecord chart;
  if (const ChartError error = ChartRecord::Make(
          static_cast<uint8_t>(call.Long(2)), std::move(data), FrameIn(area, call.Page()), chart))
    return error;
  // A pie has its legend even with a single series; other kinds get one only if there are several
  // series to tell apart.
  chart.settings.legend.shown = call.Long(2) == kPieChart || series > 1;
  chart.settings.tips.mode = DataTips::kAlways;
  return AddChart(call, std::move(chart), area, call.Long(3));
}

// --- Later ---

int16_t CtUpdateGraph(ChartCall& call) {
  // Reads the chart without using it, only to learn whether parameter 2 names one. So a wrong
  // number gives its error before the user is asked anything.
  if (const int16_t error = call.ReadChart(2, [](const ChartRecord&) { return int16_t{0}; }))
    return error;
  if (call.Long(3) != 0 && !AlertFormat(GetFrontDocumentWindow(), kAskUpdateChartText))
    return kPageCancelled;
  return call.ChangeChart(2, [](ChartRecord& chart) {
    // Charts of arrays have no table and so no records to read again; for them the command
    // succeeds without a change.
    return chart.source.table == 0 ? kChartOk : UpdateFromRecords(chart);
  });
}

int16_t CtGraphDialog(ChartCall& call) {
  const KeptRecords kept;  // the user may search and sort in the dialog
  ChartRecord chart;
  const bool isMade = RunNewChartDialog(static_cast<int16_t>(call.Long(2)), call.Page(), chart);
  // The empty area makes AddChart keep the size from the dialog and look for a place beside what
  // the page holds.
  if (isMade) AddChart(call, std::move(chart), {}, kFreeChart);
  // The outcome is given as the answer of the command, so the routine itself returns 0 even when
  // the user cancels.
  call.Answer(isMade ? 0 : kPageCancelled);
  return 0;
}

constexpr ChartCommand kCommands[] = {
    {kNewChartOfValuesCommand, CtNewGraphFromFieldList},
    {kNewChartOfArraysCommand, CtNewGraphFromArrays},
    {kNewChartOfFieldsCommand, CtNewGraphFromFields},
    {kUpdateChartCommand, CtUpdateGraph},
    {kChartDialogCommand, CtGraphDialog},
};

}  // namespace

std::span<const ChartCommand> NewChartCommands() { return kCommands; }

}  // namespace zv
