#include "report/outputs/chart_output.h"

#include <algorithm>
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
  if (report.kind == CQR_Document::kCrossTable) {
    constexpr int kRows = 1, kData = 2;
    return {&report.columns[kRows], &report.columns[kData]};
  }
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

// The columns with their values in all records, in the order of the categories. Null: there are
// none, or they didn't come, which has been reported.
CopiedTable ReadColumns(int16_t table, const std::vector<const QRColumn*>& columns) {
  TableState* state = StateOfTable(table);
  if (!state) return nullptr;
  struct Row {
    std::string name;
    double order = 0;  // texts have none
    std::vector<double> values;
  };
  std::vector<QRSource> sources;
  for (const QRColumn* column : columns) sources.push_back(column->source);
  std::vector<Row> read;
  ReportRows rows(*state, sources);
  while (rows.Next()) {
    const TypedValue& name = rows.Value(0);
    Row row{.name = ReportValueText(name, columns[0]->format)};
    if (name.type == kZvDate)
      row.order = (name.date.year * 12. + name.date.month) * 31 + name.date.day;
    else if (IsNumberType(name.type))
      row.order = ValueToReal(name);
    for (size_t i = 1; i < columns.size(); ++i)
      row.values.push_back(IsCounted(*columns[i]) ? 1 : ValueToReal(rows.Value(i)));
    read.push_back(std::move(row));
  }
  if (read.empty() || rows.HasFailed()) return nullptr;
  std::ranges::stable_sort(read, [](const Row& a, const Row& b) {
    return a.order != b.order ? a.order < b.order
                              : CompareTextBytes(a.name, b.name, false) == kFirstTextBefore;
  });

  std::vector<TabColumn> copied;
  std::vector<std::string> names;
  for (const Row& row : read) names.push_back(row.name);
  copied.push_back({columns[0]->title, ChartValueList::Of(std::move(names))});
  for (size_t i = 1; i < columns.size(); ++i) {
    std::vector<double> values;
    for (const Row& row : read) values.push_back(row.values[i - 1]);
    copied.push_back({columns[i]->title, ChartValueList::Of(std::move(values))});
  }
  return std::make_shared<const std::vector<TabColumn>>(std::move(copied));
}

}  // namespace

ChartChoice ChartOfReport(const CQR_Document& report) {
  const std::vector<const QRColumn*> columns = ColumnsOf(report);
  ChartChoice choice{.table = report.table};
  if (columns.empty()) return choice;
  if (report.kind != CQR_Document::kCrossTable) choice.groupCategories = report.CountGroups() > 0;
  choice.categories = ChartColumnOf(report, *columns[0]);
  const bool isOfRecords =
      choice.categories.field != 0 &&
      std::none_of(columns.begin() + 1, columns.end(), [](auto* one) { return IsCounted(*one); });
  if (!isOfRecords) choice.copied = ReadColumns(report.table, columns);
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
