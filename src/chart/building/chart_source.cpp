/*
 * Builds charts from a user's choice and refreshes them from the current records. Values come from
 * the selected records of a table or from the columns of a copied one, and take one of two forms:
 * a list of categories with separate series, or a grid in which one field gives the categories, a
 * second the series and a third the values. BuildChart reads, sorts, makes, styles and lays out,
 * in that order; UpdateFromRecords only reads again from the source kept in the chart. The first
 * error ends either of them.
 */
#include "chart/building/chart_source.h"

#include <algorithm>
#include <utility>

#include "chart/drawing/data/record_values.h"
#include "chart/drawing/data/value_groups.h"
#include "chart/drawing/options/kind_options.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "lang/values/value_kinds.h"

namespace zv {
namespace {

std::string NameOfField(int16_t table, const ChartColumn& column) {
  const TableDefinition definition = GetTable(table);
  // Formula columns have field 0, and a table or field may be missing. In these cases the
  // formula's text is the name.
  if (column.field < 1 || !definition || column.field > definition.FieldCount())
    return column.formula;
  return std::string(definition.Field(column.field).name.View());
}

ChartValueList NamesOfSeries(int16_t table, const std::vector<ChartSeries>& series) {
  std::vector<std::string> names;
  for (const ChartSeries& one : series)
    names.push_back(NameOfField(table, {one.field, one.formula}));
  return ChartValueList::Of(std::move(names));
}

ChartError ReadInPlane(int16_t table, int16_t categories, std::vector<ChartSeries> series,
                       bool isGrouped, ChartData& data) {
  if (const ChartError error = ReadCategoriesAndSeries(table, categories, std::move(series), data))
    return error;
  // `series` has been moved from by now, so the names are taken from the series in `data`.
  data.names = NamesOfSeries(table, data.series);
  if (isGrouped) GroupCategories(data);
  return kChartOk;
}

ChartError ReadGrid(const ChartSource& source, ChartData& data) {
  std::vector<ChartValueList> values;
  const std::vector<int16_t> fields(std::begin(source.fields), std::end(source.fields));
  if (const ChartError error = ReadFieldValues(source.table, fields, 2, values)) return error;
  return BuildValueGrid(std::move(values[0]), std::move(values[1]), values[2],
                        source.groupCategories, source.groupSeries, data);
}

// Pages come from other databases, too. Field 0 is a formula, or isn't used.
bool HasFields(const ChartSource& source, const std::vector<ChartSeries>& series) {
  const TableDefinition table = GetTable(source.table);
  const auto isThere = [&](int16_t field) {
    return field == 0 || (table && table.HasField(field));
  };
  return std::ranges::all_of(source.fields, isThere) &&
         std::ranges::all_of(series, isThere, &ChartSeries::field);
}

// They may have got another type since the chart was made.
bool HaveValues(const ChartSource& source, const std::vector<ChartSeries>& series) {
  const TableDefinition table = GetTable(source.table);
  // Looks fields up without checking them, so HasFields must have agreed first, as it does in
  // ReadData.
  const auto hasValues = [&](int16_t field) {
    if (field == 0) return true;
    const uint8_t type = table.Field(field).type;
    return IsAnyNumber(type) || type == kDateField;
  };
  return hasValues(source.fields[2]) && std::ranges::all_of(series, hasValues, &ChartSeries::field);
}

ChartError ReadData(const ChartSource& source, uint8_t kind, std::vector<ChartSeries> series,
                    ChartData& data) {
  constexpr auto kNoSuchField = static_cast<ChartError>(7), kNoValues = static_cast<ChartError>(34);
  const TableState* state = StateOfTable(source.table);
  // An empty selection is reported before any field is checked.
  if (!state || state->selectionCount == 0) return kNoRecordsForChart;
  // Each value of the second field is a series.
  const bool isGrid = IsChartInSpace(kind) || source.fields[1] != 0;
  // A grid finds its series in the values of the second field. Dropping the old ones also keeps
  // the checks below from failing on a field that the grid doesn't read.
  if (isGrid) series.clear();
  if (!HasFields(source, series)) return kNoSuchField;
  if (!HaveValues(source, series)) return kNoValues;
  return isGrid ? ReadGrid(source, data)
                : ReadInPlane(source.table, source.fields[0], std::move(series),
                              source.groupCategories, data);
}

// Columns of a copied table. Those that were chosen are there.
ChartError ReadCopied(const ChartChoice& choice, ChartData& data) {
  // Columns count from 1. A column 0 would wrap to a huge index, for which at() throws.
  const auto at = [&](const ChartColumn& column) -> const ChartValueList& {
    return choice.copied->at(static_cast<size_t>(column.field - 1)).values;
  };
  // A grid takes only the first value column, so there must be one. In the plane `rows` isn't
  // used, and each value column becomes a series.
  if (IsChartInSpace(choice.kind))
    return BuildValueGrid(at(choice.categories), at(choice.rows), at(choice.values[0]),
                          choice.groupCategories, choice.groupSeries, data);
  std::vector<std::string> names;
  for (const ChartColumn& column : choice.values) {
    data.series.push_back({.field = column.field, .formula = {}, .values = at(column)});
    names.push_back(NameOfColumn(choice, column));
  }
  data.categories = at(choice.categories);
  data.names = ChartValueList::Of(std::move(names));
  // Points keep each category as it is; BuildChart clears the same flag in the source, so a later
  // update doesn't group them either.
  if (choice.groupCategories && choice.kind != kPointChart) GroupCategories(data);
  return kChartOk;
}

// Pies have one series, and points have pairs of them.
bool HasSeriesField(const ChartChoice& choice) {
  const bool isOfOne =
      choice.kind == kPieChart || choice.kind == kPolarChart || choice.kind == kPointChart;
  return IsChartInSpace(choice.kind) || (choice.rows.field > 0 && !isOfOne);
}

// Columns stand on 0 or in the middle of the scale, lie, and stand on one another.
void ApplyColumnStyle(ChartSettings& settings, int32_t style) {
  constexpr uint8_t kStays = 5;
  // Up to style 4 columns aren't stacked. From there odd styles give 1 and even ones 2: 5 and 7
  // give 1, 6 and 8 give 2. Styles 3, 4, 7 and 8 lie.
  const int32_t stacking = style > 4 ? 2 - style % 2 : 0;
  SetLying(settings, style == 3 || style == 4 || style > 6);
  settings.options[1] = stacking;
  if (stacking != 0) settings.options[2] = 100;
  if (style != 2 && style != 4) return;
  // On a scale from 0 to 80 the category axis crosses at 40, and columns go up or down from there.
  settings.axes[kCategoryAxis].crossing = (settings.scale.minimum + settings.scale.maximum) / 2;
  settings.axes[kCategoryAxis].isSetByHand |= kStays;
}

// What the styles of a kind differ in.
void ApplyStyle(ChartRecord& chart, int32_t style) {
  constexpr int16_t kDepth = 10;
  ChartSettings& settings = chart.settings;
  // Read once, before SetKind may change it: the tests below all go by the kind that was chosen,
  // so a point chart of style 2 gets its options and then becomes a polar one.
  const uint8_t kind = chart.Kind();
  if (kind == kAreaChart || kind == kColumnChart)
    settings.depthH = -kDepth, settings.depthV = kDepth;
  if (kind == kColumnChart) return ApplyColumnStyle(settings, style);
  if (kind == kPointChart) settings.options = {1, 0, 0};
  if (kind == kPointChart && style == 2) chart.SetKind(kPolarChart);
  if (kind == kLineChart && style == 2) chart.SetKind(kPlainLineChart);
  if (kind == kLineChart && style == 3) settings.options[2] = 0;
  if (kind == kColumnsInSpace) settings.options[4] = style == 2;
  // Relies on the order of the kinds: this one and those numbered above it share the option.
  if (kind >= kSurfaceInSpace) settings.options[0] = style == 2;
}

}  // namespace

std::string NameOfColumn(const ChartChoice& choice, const ChartColumn& column) {
  if (!choice.copied) return NameOfField(choice.table, column);
  // Column 0 wraps to a huge number here, fails the comparison and gets an empty name.
  const auto place = static_cast<size_t>(column.field - 1);
  return place < choice.copied->size() ? (*choice.copied)[place].title : std::string();
}

// Everything is done on `made`, which replaces `chart` only at the end, so after an error the
// caller's chart is unchanged.
ChartError BuildChart(const ChartChoice& choice, const Rect& frame, ChartRecord& chart) {
  ChartSource source{.table = choice.table,
                     .fields = {choice.categories.field, 0, 0},
                     .groupCategories = choice.groupCategories && choice.kind != kPointChart,
                     .groupSeries = choice.groupSeries};
  std::vector<ChartSeries> series;
  for (const ChartColumn& column : choice.values)
    series.push_back({.field = column.field, .formula = column.formula, .values = {}});
  if (choice.kind == kPieChart && series.size() > 1) series.resize(1);
  // A column chart with field 3 as its rows gets {categories, 3, first value field} and is read as
  // a grid. A pie with the same choice keeps 0 in the last two and is read in the plane.
  if (HasSeriesField(choice)) {
    source.fields[1] = choice.rows.field;
    source.fields[2] = choice.values.empty() ? int16_t{0} : choice.values[0].field;
  }
  ChartData data;
  const ChartError readError = choice.copied
                                   ? ReadCopied(choice, data)
                                   : ReadData(source, choice.kind, std::move(series), data);
  if (readError != kChartOk) return readError;
  if (data.SeriesCount() == 0) return kTooFewSeries;
  // Has to come before Make, which takes the data away. Copied values keep the order they came in.
  if (choice.isSorted && !choice.copied) SortGrid(data);
  ChartRecord made;
  if (const ChartError error = ChartRecord::Make(choice.kind, std::move(data), frame, made))
    return error;
  // Copied values have no records behind them, so the source stays at its default.
  if (!choice.copied) made.source = source;
  ApplyStyle(made, choice.style);
  // A pie shows its legend even with its single series; other kinds need at least two.
  made.settings.legend.shown = choice.kind == kPieChart || made.Data().SeriesCount() > 1;
  made.settings.tips.mode = DataTips::kAlways;
  // Comes after the style, legend and tips, so that the layout is worked out from the final
  // settings.
  made.Layout();
  chart = std::move(made);
  return kChartOk;
}

ChartError UpdateFromRecords(ChartRecord& chart) {
  ChartData data;
  std::vector<ChartSeries> series;
  // Values are left out, as they are read anew; field, formula and origin carry over to the new
  // data. If reading fails, the chart keeps its old data.
  for (const ChartSeries& one : chart.Data().series)
    series.push_back(
        {.field = one.field, .formula = one.formula, .values = {}, .origin = one.origin});
  if (const ChartError error = ReadData(chart.source, chart.Kind(), std::move(series), data))
    return error;
  return chart.SetData(std::move(data));
}

}  // namespace zv
