#include "report/outputs/chart_output.h"

#include <algorithm>
#include <functional>
#include <numeric>
#include <utility>

#include "chart/building/record_charts.h"
#include "report/run/report_rows.h"
#include "report/run/report_values.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// Its own fields are read again whenever the chart is.
ChartColumn ChartColumnOf(const CQR_Document& report, const QRColumn& column) {
  if (!column.source || column.source->IsLost()) return {};
  const FieldPlace place = column.source->GetField();
  if (place && place.definition->number == report.table) return {.field = place.field};
  return {.formula = column.source->GetText()};
}

uint8_t StatisticsOf(const QRColumn& column) {
  return std::accumulate(
      column.cells.begin(), column.cells.end(), uint8_t{0},
      [](uint8_t all, const QRCell& cell) { return uint8_t(all | cell.statistics); });
}

// Its group says how many records it has, and nothing about their values.
bool IsCounted(const QRColumn& column) { return StatisticsOf(column) == kQRCount; }

// The first one names the categories, each of the others is a series.
std::vector<const QRColumn*> ColumnsOf(const CQR_Document& report) {
  const bool isSummed = std::ranges::any_of(report.columns, StatisticsOf);
  std::vector<const QRColumn*> columns;
  for (const QRColumn& column : report.columns) {
    if (column.isHidden || !column.source || column.source->IsLost()) continue;
    const bool isSeries = isSummed ? StatisticsOf(column) != 0 : true;
    if (columns.empty() ||
        (isSeries && (IsCounted(column) || IsNumberType(column.source->GetValueType()))))
      columns.push_back(&column);
  }
  return columns;
}

// What names a category or a series.
struct Name {
  std::string text;
  double order = 0;  // texts have none

  Name(const TypedValue& value, PView format) : text(ReportValueText(value, format)) {
    if (value.type == kZvDate)
      order = (value.date.year * 12. + value.date.month) * 31 + value.date.day;
    else if (IsNumberType(value.type))
      order = ValueToReal(value);
  }
  bool operator<(const Name& other) const {
    return order != other.order ? order < other.order
                                : CompareTextBytes(text, other.text, false) == kFirstTextBefore;
  }
};

// The columns with their values in all records, in the order of their names, which the first
// columns are. Null: there are none, or they didn't come, which has been reported.
CopiedTable ReadColumns(int16_t table, const std::vector<const QRColumn*>& columns,
                        size_t nameColumns, const std::function<bool(size_t)>& isCounted) {
  TableState* state = StateOfTable(table);
  if (!state) return nullptr;
  struct Row {
    std::vector<Name> names;
    std::vector<double> values;
  };
  std::vector<QRSource> sources;
  for (const QRColumn* column : columns) sources.push_back(column->source);
  std::vector<Row> read;
  ReportRows rows(*state, sources);
  while (rows.Next()) {
    Row& row = read.emplace_back();
    for (size_t i = 0; i < columns.size(); ++i)
      if (i < nameColumns)
        row.names.emplace_back(rows.Value(i), columns[i]->format);
      else
        row.values.push_back(isCounted(i) ? 1 : ValueToReal(rows.Value(i)));
  }
  if (read.empty() || rows.HasFailed()) return nullptr;
  std::ranges::stable_sort(read, [](const Row& a, const Row& b) { return a.names < b.names; });

  std::vector<TabColumn> copied;
  for (size_t i = 0; i < columns.size(); ++i) {
    std::vector<std::string> names;
    std::vector<double> values;
    for (const Row& row : read)
      if (i < nameColumns)
        names.push_back(row.names[i].text);
      else
        values.push_back(row.values[i - nameColumns]);
    copied.push_back({columns[i]->title, i < nameColumns ? ChartValueList::Of(std::move(names))
                                                         : ChartValueList::Of(std::move(values))});
  }
  return std::make_shared<const std::vector<TabColumn>>(std::move(copied));
}

// Blocks: its rows are the categories, its columns the series.
ChartChoice ChartOfCrossTable(const CQR_Document& report) {
  constexpr size_t kColumns = 0, kRows = 1, kData = 2;
  const std::vector<const QRColumn*> columns{&report.columns[kRows], &report.columns[kColumns],
                                             &report.columns[kData]};
  const bool isCounted = report.CellAt(1, 1)->statistics == kQRCount;
  ChartChoice choice{.kind = kColumnsInSpace, .table = report.table};
  std::vector<ChartColumn> chosen;
  for (const QRColumn* column : columns) chosen.push_back(ChartColumnOf(report, *column));
  const bool isOfRecords = !isCounted && std::ranges::all_of(chosen, &ChartColumn::field);
  if (!isOfRecords)
    choice.copied = ReadColumns(report.table, columns, 2, [=](size_t) { return isCounted; });
  if (choice.copied) chosen = {{.field = 1}, {.field = 2}, {.field = 3}};
  choice.categories = chosen[0];
  choice.rows = chosen[1];
  choice.values = {chosen[2]};
  return choice;
}

}  // namespace

ChartChoice ChartOfReport(const CQR_Document& report) {
  if (report.kind == CQR_Document::kCrossTable) return ChartOfCrossTable(report);
  const std::vector<const QRColumn*> columns = ColumnsOf(report);
  ChartChoice choice{.table = report.table};
  if (columns.empty()) return choice;
  choice.groupCategories = report.CountGroups() > 0;
  choice.categories = ChartColumnOf(report, *columns[0]);
  const bool isOfRecords =
      choice.categories.field != 0 &&
      std::none_of(columns.begin() + 1, columns.end(), [](auto* one) { return IsCounted(*one); });
  if (!isOfRecords)
    choice.copied = ReadColumns(report.table, columns, 1,
                                [&](size_t column) { return IsCounted(*columns[column]); });
  if (choice.copied) choice.categories = {.field = 1};
  for (size_t i = 1; i < columns.size(); ++i)
    choice.values.push_back(choice.copied ? ChartColumn{.field = static_cast<int16_t>(i + 1)}
                                          : ChartColumnOf(report, *columns[i]));
  return choice;
}

bool CQR_ChartOutput::Begin(const QRTable& table) {
  fReport = table.report;
  return false;
}

int16_t CQR_ChartOutput::End(bool isComplete) {
  return isComplete && fReport ? OpenChartOfRecords(ChartOfReport(*fReport)) : int16_t{0};
}

}  // namespace zv
