/*
 * Cuts tabbed text into rows of cells, finds the narrowest type that holds a whole column, and
 * fills value lists with the parsed cells. Both public functions start from RowsOf, whose empty
 * result stands for text that is no table. Rows hold views into the caller's text, so that text
 * has to outlive the reading; the finished lists own copies. Type and parsing belong together:
 * ValuesOf parses by the type that TypeOfCells has just found with the same helpers.
 */
#include "chart/document/text/tab_table.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <string>
#include <vector>

#include "toolbox/core/settings.h"
#include "toolbox/core/typed_values.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

using Row = std::vector<std::string_view>;

// Longer cells are cut without an error. The second limit holds for rows and for columns, and
// keeps column numbers within int16_t.
constexpr size_t kLongestCell = 255, kMostCells = 32767;

bool IsDigit(char c) { return c >= '0' && c <= '9'; }

std::string_view Trimmed(std::string_view text) {
  while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
  while (!text.empty() && text.back() == ' ') text.remove_suffix(1);
  return text;
}

// Empty: it is no table.
std::vector<Row> RowsOf(std::string_view text) {
  while (!text.empty() && (text.back() == '\r' || text.back() == '\n')) text.remove_suffix(1);
  // One row is there from the start, so rows.back() and rows[0] exist even for empty text.
  std::vector<Row> rows(1);
  size_t start = 0;
  for (size_t i = 0; i <= text.size(); ++i) {
    // The end of the text acts as a line break, which closes the last cell; the check of i below
    // keeps it from opening another row.
    const char c = i < text.size() ? text[i] : '\r';
    if (c != '\t' && c != '\r' && c != '\n') continue;
    rows.back().push_back(text.substr(start, std::min(i - start, kLongestCell)));
    // "\r\n" is one break. Taken as two, it would add a row with one empty cell, and the column
    // counts would no longer agree.
    if (c == '\r' && i + 1 < text.size() && text[i + 1] == '\n') ++i;
    start = i + 1;
    if (c != '\t' && i < text.size()) rows.emplace_back();
  }
  // Columns are indexed by the first row's count later, so a single shorter or longer row rejects
  // the whole text.
  const size_t columns = rows[0].size();
  const bool isTable =
      columns >= 2 && columns <= kMostCells && rows.size() >= 2 && rows.size() <= kMostCells &&
      std::ranges::all_of(rows, [=](const Row& row) { return row.size() == columns; });
  return isTable ? rows : std::vector<Row>();
}

// --- Cells ---

// Three runs of digits with "/" or the desktop's own sign between them.
bool IsDate(std::string_view cell) {
  const auto parts = [](char c) { return c == '/' || c == gSettings.dateSeparator; };
  int runs = 0;
  for (size_t i = 0; i < cell.size(); ++i) {
    // A run begins at a digit that starts the cell or follows a separator: "3/4/1999" begins runs
    // at positions 0, 2 and 4. "3//4" fails, as the second separator has no digit before it.
    const bool begins = IsDigit(cell[i]) && (i == 0 || parts(cell[i - 1]));
    const bool isBetween = parts(cell[i]) && i > 0 && IsDigit(cell[i - 1]) && i + 1 < cell.size();
    if (!IsDigit(cell[i]) && !isBetween) return false;
    runs += begins;
  }
  // Three runs are only the form; ParseDate still has to accept them, and month 0 is taken as its
  // refusal.
  return runs == 3 && ParseDate(PView(cell)).month != 0;
}

std::optional<double> NumberIn(std::string_view cell) {
  return std::ranges::any_of(cell, IsDigit) ? ReadTypedNumber(cell) : std::nullopt;
}

// "1.012.345" is a number where points part the thousands, though a date may have them, too.
int16_t TypeOfCell(std::string_view cell) {
  const std::optional<double> number = NumberIn(cell);
  if (!number) return IsDate(cell) ? kDateValues : kAlphaValues;
  // A typed decimal separator makes the cell real even if the value is whole, as "3.0" where the
  // point is that separator.
  if (cell.find(gSettings.decimalSeparator) != cell.npos || *number != std::trunc(*number) ||
      std::abs(*number) > INT32_MAX)
    return kRealValues;
  // 32767 is still an integer, 32768 a longint. The absolute value is compared, so -32768 is a
  // longint, too.
  return std::abs(*number) <= INT16_MAX ? kIntegerValues : kLongintValues;
}

// The one that holds all cells. Empty ones go with any.
int16_t TypeOfCells(const std::vector<std::string_view>& cells, int16_t ofEmpty) {
  constexpr int16_t kUnknown = -1;
  const auto rank = [](int16_t type) {
    return type == kRealValues ? 3 : type == kLongintValues ? 2 : 1;
  };
  // Numbers widen: "12", "40000" and "2.5" go from integer to longint to real. One text, or a date
  // beside a number, makes the whole column text at once.
  int16_t type = kUnknown;
  for (const std::string_view cell : cells) {
    if (cell.empty()) continue;
    const int16_t own = TypeOfCell(cell);
    if (type == kUnknown)
      type = own;
    else if (own == kAlphaValues || type == kAlphaValues ||
             (own == kDateValues) != (type == kDateValues))
      return kAlphaValues;
    else if (rank(own) > rank(type))
      type = own;
  }
  return type == kUnknown ? ofEmpty : type;
}

ChartValueList ValuesOf(const std::vector<std::string_view>& cells, int16_t ofEmpty) {
  // The list has its full length from the start, so skipped empty cells keep their place as 0,
  // empty text or empty date.
  ChartValueList values(TypeOfCells(cells, ofEmpty), cells.size());
  for (size_t i = 0; i < cells.size(); ++i) {
    if (cells[i].empty()) continue;
    if (values.HasTexts())
      values.SetText(i, std::string(cells[i]));
    else if (values.HasDates())
      values.Set(i, ParseDate(PView(cells[i])));
    else
      values.Set(i, NumberIn(cells[i]).value_or(0));
  }
  return values;
}

// Starts below the heading row. RowsOf has made sure that each row has this column.
std::vector<std::string_view> ColumnOf(const std::vector<Row>& rows, size_t column) {
  std::vector<std::string_view> cells;
  for (size_t row = 1; row < rows.size(); ++row) cells.push_back(Trimmed(rows[row][column]));
  return cells;
}

}  // namespace

std::vector<TabColumn> ReadTabColumns(std::string_view text) {
  const std::vector<Row> rows = RowsOf(text);
  std::vector<TabColumn> columns;
  for (size_t column = 0; !rows.empty() && column < rows[0].size(); ++column)
    columns.push_back(
        {std::string(Trimmed(rows[0][column])), ValuesOf(ColumnOf(rows, column), kAlphaValues)});
  return columns;
}

// Everything is read into a local ChartData and moved out at the end, which is what leaves `data`
// alone on an error. An empty column counts as integers and passes; a column with a single text
// cell ends the reading.
int16_t ReadTabTable(std::string_view text, ChartData& data) {
  const std::vector<Row> rows = RowsOf(text);
  if (rows.empty()) return kNoTable;
  ChartData read;
  for (size_t column = 1; column < rows[0].size(); ++column) {
    // Fields count from 1 and the first column holds the categories, so the first series has field
    // 2.
    ChartSeries series{.field = static_cast<int16_t>(column + 1),
                       .formula = {},
                       .values = ValuesOf(ColumnOf(rows, column), kIntegerValues)};
    if (series.values.HasTexts()) return kNoNumbersInTable;
    read.series.push_back(std::move(series));
  }
  read.categories = ValuesOf(ColumnOf(rows, 0), kAlphaValues);
  read.names = ValuesOf({rows[0].begin() + 1, rows[0].end()}, kAlphaValues);
  data = std::move(read);
  return 0;
}

}  // namespace zv
