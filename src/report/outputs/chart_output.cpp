/*
 * Makes a chart out of a report. For a list, ColumnsOf picks the column that names the categories
 * and those that become series, and StatisticOf settles on one figure for each series; a cross
 * table brings its three columns with it. Where plain sums of fields are wanted, the chart gets
 * the fields themselves. Otherwise ReadRows goes through the records and collects statistics, and
 * TableOf turns them into a copied table whose columns the chart finds by number. CQR_ChartOutput
 * does this in Begin and keeps the chart or the error for End, which has to come after it.
 */
#include "report/outputs/chart_output.h"

#include <algorithm>
#include <cstdlib>
#include <functional>
#include <map>
#include <numeric>
#include <utility>

#include "chart/building/record_charts.h"
#include "lang/values/value_kinds.h"
#include "report/run/column_fit.h"
#include "report/run/report_rows.h"
#include "report/run/report_values.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/text_keys.h"

namespace zv {
namespace {

// Its own fields are read again whenever the chart is.
ChartColumn ChartColumnOf(const CQR_Document& report, const QRColumn& column) {
  if (!column.source || column.source->IsLost()) return {};
  const FieldPlace place = column.source->GetField();
  // Fields of the report's own table go by number. A field of another table goes as the text of
  // its formula, as calculated columns do.
  if (place && place.definition->number == report.table) return {.field = place.field};
  return {.formula = column.source->GetText()};
}

uint8_t StatisticsOf(const QRColumn& column) {
  // Takes in the lines of all groups and the total, so one statistic anywhere is enough for a
  // column to count as summed. A sum in one line and a count in another give 1 | 16 = 17.
  return std::accumulate(
      column.cells.begin(), column.cells.end(), uint8_t{0},
      [](uint8_t all, const QRCell& cell) { return uint8_t(all | cell.statistics); });
}

// Of several the sum, or else the first.
QRStatistic ChosenOf(uint8_t statistics) {
  if (statistics == 0 || (statistics & kQRSum) != 0) return kQRSum;
  // Leaves the lowest bit: maximum and deviation are 8 + 32 = 40, of which 8 remains, the maximum.
  return static_cast<QRStatistic>(statistics & -statistics);
}

// What the outermost group's line tells of the column. Single records have nothing but their
// values.
QRStatistic StatisticOf(const CQR_Document& report, const QRColumn& column) {
  const int groups = report.CountGroups();
  // Cells begin with the innermost group, so the outermost of three has the index 2. If its line
  // has no statistic, those of all lines together decide.
  const uint8_t ofGroup = groups > 0 ? column.cells[static_cast<size_t>(groups - 1)].statistics : 0;
  const QRStatistic chosen = ChosenOf(ofGroup != 0 ? ofGroup : StatisticsOf(column));
  // Without groups a row is a single record, whose average, minimum and maximum are the value
  // itself, just as its sum is. A count is something else and is kept.
  return groups > 0 || chosen == kQRCount ? chosen : kQRSum;
}

bool HasSource(const QRColumn& column) { return column.source && !column.source->IsLost(); }
bool IsShown(const QRColumn& column) { return !column.isHidden && HasSource(column); }

// That of the outermost group, wherever it stands and whether or not it shows. Without groups the
// first one that shows. Null: there is none.
const QRColumn* CategoriesOf(const CQR_Document& report) {
  if (report.CountGroups() > 0) {
    // The first entry of the order is the outermost group. Entries count from 1 and are negative
    // for descending, so -3 means the column at index 2.
    const QRColumn* outermost = report.ColumnAt(std::abs(report.sortOrder.front()) - 1);
    if (outermost && HasSource(*outermost)) return outermost;
  }
  const auto shown = std::ranges::find_if(report.columns, IsShown);
  return shown == report.columns.end() ? nullptr : &*shown;
}

// The first one names the categories, each of the others is a series. Where nothing is summed,
// times are those of the day.
std::vector<const QRColumn*> ColumnsOf(const CQR_Document& report) {
  // The pointers collected here lead into report.columns, so the report has to stay unchanged as
  // long as they are used.
  const QRColumn* categories = CategoriesOf(report);
  if (!categories) return {};
  const bool isSummed = std::ranges::any_of(report.columns, [](const QRColumn& column) {
    return IsShown(column) && StatisticsOf(column) != 0;
  });
  QRSamples samples;
  const std::vector<QRColumnFit> fits = FitColumns(report, samples);
  std::vector<const QRColumn*> columns{categories};
  for (size_t i = 0; i < report.columns.size(); ++i) {
    const QRColumn& column = report.columns[i];
    if (!IsShown(column)) continue;
    // If anything is summed, columns without statistics are left out, while the one that names the
    // categories may be a series as well, such as a count of its own values.
    const bool isSeries = isSummed
                              ? StatisticsOf(column) != 0
                              : &column != categories && column.source->GetValueType() != kZvTime;
    // A count is a number even for a column of texts; for other statistics the values themselves
    // have to be numbers.
    if (isSeries && (fits[i].isNumber || StatisticOf(report, column) == kQRCount))
      columns.push_back(&column);
  }
  return columns;
}

// What names a category or a series.
struct Name {
  std::string text;
  double order = 0;  // texts have none

  Name(const TypedValue& value, PView format) : text(ReportValueText(value, format)) {
    // Months are taken as 31 days long, which leaves gaps but keeps the order: 31 December 1999
    // gives (1999 * 12 + 12) * 31 + 31 = 744031, and 1 January 2000 gives 744032.
    if (value.type == kZvDate)
      order = (value.date.year * 12. + value.date.month) * 31 + value.date.day;
    else if (IsPureNumber(value.type))
      order = ValueToReal(value);
  }
  // Numbers and dates go by value, so 9 stands before 10 whatever their format. Texts all have the
  // order 0 and are told apart by the second comparison.
  bool operator<(const Name& other) const {
    return order != other.order ? order < other.order
                                : CompareTextBytes(text, other.text, false) == kFirstTextBefore;
  }
};

// `names` begins with the category, followed by the series in a cross table. `values` has an entry
// for each of the remaining columns.
struct Row {
  std::vector<Name> names;
  std::vector<QRStatisticsOf> values;
};

// Categories and series stand in the order in which they come first, so the first category has all
// series.
void SortForGrid(std::vector<Row>& rows) {
  // Gives the first category a row for the series of each row. With North 2001 and South 2000
  // alone, 2001 would come first; an added North 2000 with empty statistics puts 2000 in front.
  // Pairs that exist already get an empty double, which the stable sort leaves behind the real
  // row.
  if (rows.empty()) return;
  const auto category = [](const Row& row) -> const Name& { return row.names[0]; };
  // A copy, because the rows added below may move the one in which it was found.
  const Name first = category(*std::ranges::min_element(rows, std::less(), category));
  const size_t count = rows.size();
  for (size_t i = 0; i < count; ++i)
    rows.push_back({{first, rows[i].names[1]}, {QRStatisticsOf()}});
  std::ranges::stable_sort(rows, std::less(), &Row::names);
}

// A row for each different name, or for each record, in the order of the records. The names are
// the first columns; each of the others has one of the `statistics`. Nothing: they didn't come,
// which has been reported.
std::optional<std::vector<Row>> ReadRows(int16_t table, const std::vector<const QRColumn*>& columns,
                                         size_t nameColumns, bool isGrouped) {
  TableState* state = StateOfTable(table);
  if (!state) return std::nullopt;
  std::vector<QRSource> sources;
  for (const QRColumn* column : columns) sources.push_back(column->source);
  std::vector<Row> read;
  std::map<std::vector<std::string>, size_t> known;
  ReportRows rows(*state, sources);
  while (rows.Next()) {
    std::vector<Name> names;
    std::vector<std::string> key;
    // Grouping goes by the text as it is shown, not by the value: under a format that shows only
    // the year, all dates of one year fall together. The Name of the first such record stays, and
    // its order with it.
    for (size_t i = 0; i < nameColumns; ++i)
      key.push_back(TextGroupKey(names.emplace_back(rows.Value(i), columns[i]->format).text));
    // A known key keeps the place that it has, a new one gets read.size(). Without grouping each
    // record gets read.size(), so the test below adds a row for it.
    const size_t place =
        isGrouped ? known.try_emplace(std::move(key), read.size()).first->second : read.size();
    if (place == read.size())
      read.push_back({std::move(names), std::vector<QRStatisticsOf>(columns.size() - nameColumns)});
    for (size_t i = nameColumns; i < columns.size(); ++i)
      read[place].values[i - nameColumns].Add(rows.Value(i));
  }
  // The loop may have ended at a failure instead of after the last record. Statistics of only some
  // records would look like a valid chart, so they are thrown away.
  if (rows.HasFailed()) return std::nullopt;
  return read;
}

// Null: there are no rows.
CopiedTable TableOf(const std::vector<Row>& rows, const std::vector<const QRColumn*>& columns,
                    const std::vector<QRStatistic>& statistics) {
  if (rows.empty()) return nullptr;
  // The statistics belong to the last columns: with three columns and one statistic, two are left
  // for names.
  const size_t nameColumns = columns.size() - statistics.size();
  std::vector<TabColumn> copied;
  for (size_t i = 0; i < nameColumns; ++i) {
    std::vector<std::string> names;
    for (const Row& row : rows) names.push_back(row.names[i].text);
    copied.push_back({columns[i]->title, ChartValueList::Of(std::move(names))});
  }
  for (size_t i = 0; i < statistics.size(); ++i) {
    std::vector<double> values;
    // A single value of the type time makes the whole column one of times.
    int16_t type = kRealValues;
    for (const Row& row : rows) {
      const OwnedValue value = row.values[i].Get(statistics[i]);
      if (value.type == kZvTime) type = kTimeValues;
      values.push_back(ValueToReal(value));
    }
    copied.push_back(
        {columns[nameColumns + i]->title, ChartValueList::Of(std::move(values), type)});
  }
  return std::make_shared<const std::vector<TabColumn>>(std::move(copied));
}

// Blocks: its rows are the categories, its columns the series.
std::optional<ChartChoice> ChartOfCrossTable(const CQR_Document& report) {
  constexpr size_t kColumns = 0, kRows = 1, kData = 2;
  // ReadRows takes the names from the front, the category before the series, so the rows of the
  // cross table come before its columns, and the data last.
  const std::vector<const QRColumn*> columns{&report.columns[kRows], &report.columns[kColumns],
                                             &report.columns[kData]};
  const QRStatistic statistic = ChosenOf(report.CellAt(1, 1)->statistics);
  ChartChoice choice{.kind = kColumnsInSpace, .table = report.table, .isSorted = true};
  std::vector<ChartColumn> chosen;
  for (const QRColumn* column : columns) chosen.push_back(ChartColumnOf(report, *column));
  // The records will do only if all three are fields of the report's own table and the data are
  // summed. Anything else is worked out here.
  const bool isOfRecords = statistic == kQRSum && std::ranges::all_of(chosen, &ChartColumn::field);
  if (!isOfRecords) {
    std::optional<std::vector<Row>> rows = ReadRows(report.table, columns, 2, true);
    if (!rows) return std::nullopt;
    SortForGrid(*rows);
    choice.copied = TableOf(*rows, columns, {statistic});
  }
  // From here on the numbers are places in the copied table. If there were no rows, there is no
  // such table, and the chart keeps the report's own sources.
  if (choice.copied) chosen = {{.field = 1}, {.field = 2}, {.field = 3}};
  choice.categories = chosen[0];
  choice.rows = chosen[1];
  choice.values = {chosen[2]};
  return choice;
}

}  // namespace

std::optional<ChartChoice> ChartOfReport(const CQR_Document& report) {
  if (report.kind == CQR_Document::kCrossTable) return ChartOfCrossTable(report);
  const std::vector<const QRColumn*> columns = ColumnsOf(report);
  ChartChoice choice{.table = report.table};
  // With no column to show, the choice has nothing but its table, which isn't a failure. Without a
  // value the function says that the records couldn't be read.
  if (columns.empty()) return choice;
  choice.groupCategories = report.CountGroups() > 0;
  std::vector<ChartColumn> chosen;
  for (const QRColumn* column : columns) chosen.push_back(ChartColumnOf(report, *column));
  std::vector<QRStatistic> statistics;
  for (size_t i = 1; i < columns.size(); ++i)
    statistics.push_back(StatisticOf(report, *columns[i]));
  // The series may be fields of other tables here, though ChartColumnOf hands those over as
  // formulas. Only the categories have to be a field of the report's own table.
  const auto isField = [](const QRColumn* column) { return bool(column->source->GetField()); };
  const bool isOfRecords =
      chosen.front().field != 0 && std::ranges::all_of(columns, isField) &&
      std::ranges::all_of(statistics, [](QRStatistic one) { return one == kQRSum; });
  if (!isOfRecords) {
    // One column of names, and one row for each name if there are groups, else one for each
    // record.
    const auto rows = ReadRows(report.table, columns, 1, choice.groupCategories);
    if (!rows) return std::nullopt;
    choice.copied = TableOf(*rows, columns, statistics);
  }
  // In the copied table the categories are column 1 and the first series is column 2. Without a
  // copy the loop doesn't run, and the report's sources stay.
  for (size_t i = 0; choice.copied && i < chosen.size(); ++i)
    chosen[i] = {.field = static_cast<int16_t>(i + 1)};
  choice.categories = chosen.front();
  choice.values.assign(chosen.begin() + 1, chosen.end());
  return choice;
}

// Returns false whether or not it worked; the outcome is in `chart` and fError. If the records
// couldn't be read, both stay as they were. The chart is built in a local, so one that failed
// halfway doesn't get into `chart`.
bool CQR_ChartOutput::Begin(const QRTable& table) {
  const std::optional<ChartChoice> choice = ChartOfReport(*table.report);
  if (!choice) return false;
  ChartRecord built;
  fError = BuildChartForNewPage(*choice, built);
  if (fError == 0) chart = std::move(built);
  return false;
}

// Opens no page for a run that was broken off, nor where Begin left no chart. An error of Begin
// comes out here, as Begin itself doesn't return it.
int16_t CQR_ChartOutput::End(bool isComplete) {
  if (isComplete && chart) OpenPageWithChart(*chart);
  return fError;
}

}  // namespace zv
