#include "report/outputs/chart_output.h"

#include <algorithm>
#include <map>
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

// Of several the sum, or else the first.
QRStatistic ChosenOf(uint8_t statistics) {
  if (statistics == 0 || (statistics & kQRSum) != 0) return kQRSum;
  return static_cast<QRStatistic>(statistics & -statistics);
}

// What the outermost group's line tells of the column. Single records have nothing but their
// values.
QRStatistic StatisticOf(const CQR_Document& report, const QRColumn& column) {
  const int groups = report.CountGroups();
  const uint8_t ofGroup = groups > 0 ? column.cells[static_cast<size_t>(groups - 1)].statistics : 0;
  const QRStatistic chosen = ChosenOf(ofGroup != 0 ? ofGroup : StatisticsOf(column));
  return groups > 0 || chosen == kQRCount ? chosen : kQRSum;
}

// The first one names the categories, each of the others is a series.
std::vector<const QRColumn*> ColumnsOf(const CQR_Document& report) {
  const bool isSummed = std::ranges::any_of(report.columns, StatisticsOf);
  std::vector<const QRColumn*> columns;
  for (const QRColumn& column : report.columns) {
    if (column.isHidden || !column.source || column.source->IsLost()) continue;
    const bool isSeries = isSummed ? StatisticsOf(column) != 0 : true;
    if (columns.empty() || (isSeries && (StatisticOf(report, column) == kQRCount ||
                                         IsNumberType(column.source->GetValueType()))))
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

// A row for each different name, or for each record, in the order of the names. These are the first
// columns; each of the others has one of the `statistics`. Null: there are no records, or they
// didn't come, which has been reported.
CopiedTable ReadColumns(int16_t table, const std::vector<const QRColumn*>& columns,
                        const std::vector<QRStatistic>& statistics, bool isGrouped) {
  TableState* state = StateOfTable(table);
  if (!state) return nullptr;
  const size_t nameColumns = columns.size() - statistics.size();
  struct Row {
    std::vector<Name> names;
    std::vector<QRStatisticsOf> values;
  };
  std::vector<QRSource> sources;
  for (const QRColumn* column : columns) sources.push_back(column->source);
  std::vector<Row> read;
  std::map<std::vector<std::string>, size_t> known;
  ReportRows rows(*state, sources);
  while (rows.Next()) {
    std::vector<Name> names;
    std::vector<std::string> key;
    for (size_t i = 0; i < nameColumns; ++i)
      key.push_back(TextKey(names.emplace_back(rows.Value(i), columns[i]->format).text));
    const size_t place =
        isGrouped ? known.try_emplace(std::move(key), read.size()).first->second : read.size();
    if (place == read.size())
      read.push_back({std::move(names), std::vector<QRStatisticsOf>(statistics.size())});
    for (size_t i = 0; i < statistics.size(); ++i)
      read[place].values[i].Add(rows.Value(nameColumns + i));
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
        values.push_back(ValueToReal(row.values[i - nameColumns].Get(statistics[i - nameColumns])));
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
  const QRStatistic statistic = ChosenOf(report.CellAt(1, 1)->statistics);
  ChartChoice choice{.kind = kColumnsInSpace, .table = report.table};
  std::vector<ChartColumn> chosen;
  for (const QRColumn* column : columns) chosen.push_back(ChartColumnOf(report, *column));
  const bool isOfRecords = statistic == kQRSum && std::ranges::all_of(chosen, &ChartColumn::field);
  if (!isOfRecords) choice.copied = ReadColumns(report.table, columns, {statistic}, true);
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
  std::vector<QRStatistic> statistics;
  for (size_t i = 1; i < columns.size(); ++i)
    statistics.push_back(StatisticOf(report, *columns[i]));
  const bool isOfRecords =
      choice.categories.field != 0 &&
      std::ranges::all_of(statistics, [](QRStatistic one) { return one == kQRSum; });
  if (!isOfRecords)
    choice.copied = ReadColumns(report.table, columns, statistics, choice.groupCategories);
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
