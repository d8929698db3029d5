/*
 * Ties the commands of the chart menus, and double clicks on parts of a chart, to the dialogs that
 * change it. Most ways lead to ChangeOnPage, which hands a dialog a copy of the chart and a
 * function that puts the copy on the page. Single commands stand in kItems; axes and kinds are
 * worked out from the menu and item number, by the same helpers for the state of an item and for
 * its action. An empty state or false tells the caller that the command isn't one of these.
 */
#include "chart/menus/chart_items.h"

#include <functional>

#include "chart/building/chart_source.h"
#include "chart/building/record_charts.h"
#include "chart/dialogs/axis_dialogs.h"
#include "chart/dialogs/page_dialogs.h"
#include "chart/dialogs/part_dialogs.h"
#include "chart/document/chart_change.h"
#include "chart/drawing/options/kind_options.h"
#include "chart/editor/files/page_files.h"
#include "data/structure/tables.h"
#include "data/structure/title_lists.h"
#include "resources/charts/building.h"
#include "resources/charts/menus.h"
#include "resources/charts/pages.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

using ChangeChart = std::function<bool(ChartRecord& chart, const ShowChart& show)>;

// Each change shows on the page at once, and Cancel takes it back.
void ChangeOnPage(ChartArea& area, const ChartObject& object, const ChangeChart& run) {
  // Held here so that the page outlives the dialog even if its area is closed meanwhile.
  const std::shared_ptr<ChartDocument> page = area.ShareDocument();
  const ObjectId id(object.id);
  const Rect place = PlaceOnScreen(area, object.bounds);
  // The dialog works on this copy; the page sees nothing of it until show runs.
  ChartRecord chart = *object.GetChart();
  ChartChange change(*page, ChartUndoKind::kChart);
  // May run many times. It puts the whole copy on the page, so settings tried before need no
  // undoing, and it looks the object up by id because an edit may replace it.
  const auto show = [&] {
    change.Begin();
    if (ChartObject* edited = change.Edit(id)) *edited->EditChart() = chart;
    change.Show();
  };
  if (!run(chart, {show, place})) change.GiveUp();
}

// Does nothing unless a single object is selected and it is a chart. The local reference holds
// that object while the dialog runs.
void ChangeSelected(ChartArea& area, const ChangeChart& run) {
  const ChartObjectRef selected = area.GetDocument().GetSingleSelection();
  if (selected && selected->GetChart()) ChangeOnPage(area, *selected, run);
}
// Makes a plain function of the dialog, with the signature that the constexpr table below needs.
template <auto kRun>
void RunForSelected(ChartArea& area) {
  ChangeSelected(area, kRun);
}

// Runs in place of a dialog: false makes ChangeOnPage give the change up. A missing table can't be
// named, so that case falls through to the general message.
bool Update(ChartRecord& chart, const ShowChart& show) {
  const ChartError error = UpdateFromRecords(chart);
  const TableDefinition table = GetTable(chart.source.table);
  if (error == kNoRecordsForChart && table)
    Alert(FormatIndexedString(kNoRecordsToUpdateText, {PView(GetTableDisplayName(table))}));
  else if (error != kChartOk)
    ShowPageError(error);
  else
    show();
  return error == kChartOk;
}

void UpdateSelected(ChartArea& area) {
  // The area may be closed while the question is open, so its number is kept and the area found
  // again by it.
  const int32_t reference = area.GetReference();
  const bool asks = area.GetDocument().settings.alerts;
  if (asks && !AlertFormat(area.GetWindowRef(), kAskUpdateChartText)) return;
  if (ChartArea* open = ChartArea::Find(reference)) ChangeSelected(*open, Update);
}

bool HasAxes(const ChartRecord& chart) {
  return chart.Kind() != kPieChart && chart.Kind() != kPolarChart;
}

// Makes a test of a chart into one of the page's state. The chart is tested for null before kHas
// gets it.
template <bool (*kHas)(const ChartRecord&)>
bool CanChange(const PageState& state) {
  return state.chart && state.isEditable && kHas(*state.chart);
}
bool IsChart(const ChartRecord&) { return true; }
bool HasDepthOrView(const ChartRecord& chart) { return chart.IsInSpace() || HasDepth(chart); }
bool IsOfRecords(const ChartRecord& chart) { return chart.source.table != 0; }

// The first row needs no selected chart, just a page that can be edited; the others go through
// CanChange.
constexpr PageItem kItems[] = {
    {kChartKindCommand, [](const PageState& state) { return state.isEditable; }, PressChartButton},
    {kChartLegendCommand, CanChange<IsChart>, RunForSelected<RunLegendDialog>},
    {kChartDepthCommand, CanChange<HasDepthOrView>, RunForSelected<RunDepthDialog>},
    {kChartValueLabelsCommand, CanChange<HasValueLabels>, RunForSelected<RunValueLabelsDialog>},
    {kChartTipsCommand, CanChange<HasTips>, RunForSelected<RunTipsDialog>},
    {kChartOptionsCommand, CanChange<HasKindOptions>, RunForSelected<RunKindOptions>},
    {kUpdateChartCommand, CanChange<IsOfRecords>, UpdateSelected}};

// --- Menus with an item for each axis ---

using RunAxis = bool (*)(ChartRecord&, ChartAxisNumber, const ShowChart&);
// These menus have the same items and differ in the dialog they run, so the menu picks the dialog
// and the item the axis.
struct AxisMenu {
  int16_t menu;
  RunAxis run;
};
constexpr AxisMenu kAxisMenus[] = {{MenuOfCommand(kFirstAxisCommand), RunAxisDialog},
                                   {MenuOfCommand(kFirstGridCommand), RunGridLinesDialog},
                                   {MenuOfCommand(kFirstTitleCommand), RunAxisTitleDialog}};

const AxisMenu* FindAxisMenu(int32_t command) {
  const auto found = std::ranges::find(kAxisMenus, MenuOfCommand(command), &AxisMenu::menu);
  return found == std::end(kAxisMenus) ? nullptr : found;
}

// In space the series stand between the other two.
std::optional<ChartAxisNumber> AxisOfItem(int16_t item, bool isInSpace) {
  constexpr ChartAxisNumber kInSpace[] = {kCategoryAxis, kSeriesAxis, kValueAxis};
  // Items count from 1. Item 2 is axis number 1 in the plane but kSeriesAxis in space, where item
  // 3 is the value axis; in the plane item 3 stands for nothing.
  if (item < 1 || item > (isInSpace ? 3 : 2)) return {};
  return isInSpace ? kInSpace[item - 1] : static_cast<ChartAxisNumber>(item - 1);
}

// "Value Axis…"
PStr<255> ItemOfAxis(const ChartRecord* chart, ChartAxisNumber axis) {
  // The names lie in a row, so the axis number is added to the first. Without a chart the usual
  // names are taken.
  const bool hasPoints = chart && chart->Kind() == kPointChart;
  return GetIndexedString((hasPoints ? kFirstPointAxisItemText : kFirstAxisItemText) + axis);
}

// --- Kinds ---

constexpr uint8_t kKindsInSpace[] = {kColumnsInSpace, kLinesInSpace,     kAreasInSpace,
                                     kSurfaceInSpace, kTrianglesInSpace, kSpikesInSpace};
// Both lists follow the items of their menus, so their order can't be changed alone: item 3 here
// is kLineChart.
constexpr uint8_t kKindsInPlane[] = {kAreaChart,    kColumnChart, kLineChart, kPieChart,
                                     kPictureChart, kPolarChart,  kPointChart};

// 0: the command stands for no kind.
uint8_t KindOfCommand(int32_t command) {
  // Item 0 gives -1, which becomes a huge size_t and fails the test of the size below.
  const auto place = static_cast<size_t>(ItemOfCommand(command) - 1);
  const auto at = [&](std::span<const uint8_t> kinds) {
    return place < kinds.size() ? kinds[place] : uint8_t{0};
  };
  if (MenuOfCommand(command) == MenuOfCommand(kFirstKindInSpaceCommand)) return at(kKindsInSpace);
  if (MenuOfCommand(command) == MenuOfCommand(kFirstKindInPlaneCommand)) return at(kKindsInPlane);
  return 0;
}

}  // namespace

std::span<const PageItem> GetChartItems() { return kItems; }

std::optional<CommandState> GetAxisCommandState(const PageState& state, int32_t command) {
  if (!FindAxisMenu(command)) return {};
  const bool isInSpace = state.chart && state.chart->IsInSpace();
  const auto axis = AxisOfItem(ItemOfCommand(command), isInSpace);
  if (!axis) return {};
  // The name is given even if the command isn't possible, so that a disabled item still reads
  // right.
  return CommandState{.isPossible = state.chart && state.isEditable && HasAxes(*state.chart),
                      .name = std::string(ItemOfAxis(state.chart, *axis).View())};
}

bool DoAxisCommand(ChartArea& area, int32_t command) {
  const AxisMenu* menu = FindAxisMenu(command);
  if (!menu) return false;
  ChangeSelected(area, [&](ChartRecord& chart, const ShowChart& show) {
    // Asked of the chart that is changed, since the same item means another axis in space. No axis
    // counts as a cancelled dialog.
    const auto axis = AxisOfItem(ItemOfCommand(command), chart.IsInSpace());
    return axis && menu->run(chart, *axis, show);
  });
  return true;
}

std::optional<CommandState> GetKindCommandState(const PageState& state, int32_t command) {
  const uint8_t kind = KindOfCommand(command);
  if (kind == 0) return {};
  // Kinds of the other sort, or all of them without a chart, get no state here.
  const bool isOfSame = state.chart && state.chart->IsInSpace() == IsChartInSpace(kind);
  if (!isOfSame) return {};
  // A plain line chart has no item of its own, so the one for line charts is marked.
  const uint8_t shown =
      state.chart->Kind() == kPlainLineChart ? uint8_t{kLineChart} : state.chart->Kind();
  return CommandState{.isPossible = state.isEditable,
                      .mark = shown == kind ? CommandState::kMarked : CommandState::kUnmarked};
}

bool DoKindCommand(ChartArea& area, int32_t command) {
  const uint8_t kind = KindOfCommand(command);
  if (kind == 0) return false;
  ChangeKindOfSelectedChart(area, kind);
  return true;
}

void OpenChartPartDialog(ChartArea& area, const ChartObject& object) {
  const ChartRecord* chart = object.GetChart();
  if (!chart) return;
  const auto run = [&](const ChangeChart& dialog) { ChangeOnPage(area, object, dialog); };
  switch (chart->selected.code) {
    case kLegendPart: return run(RunLegendDialog);
    case kAxisPart:
    case kAxisLabelsPart:
      if (!HasAxes(*chart)) return;
      // The index is copied into the function, which then needs nothing of the clicked object once
      // show has replaced it on the page.
      return run([axis = chart->selected.index](ChartRecord& one, const ShowChart& show) {
        return RunAxisDialog(one, static_cast<ChartAxisNumber>(axis), show);
      });
    case kAxisTitlePart:
      if (!HasAxes(*chart)) return;
      return run([axis = chart->selected.index](ChartRecord& one, const ShowChart& show) {
        return RunAxisTitleDialog(one, static_cast<ChartAxisNumber>(axis), show);
      });
    case kValueLabelsPart: return run(RunValueLabelsDialog);
    default:
      // Any other part opens the options of the kind, if that has some.
      if (HasKindOptions(*chart)) run(RunKindOptions);
  }
}

}  // namespace zv
