/*
 * Turns the sample's CSV files, or plain lists of numbers, into chart data, and makes charts of it
 * for the tests. A SampleTable reads a file once and gives its cells by row and column name;
 * SumsBy groups those cells into one value for each series and category, and WithDates can then
 * turn the category texts into dates. NumbersData skips the files and makes up the names.
 * MakeChart takes data from either way and reports a refusal as a failure of the running test.
 */
#include "tests/chart/drawing/chart_fixture.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>
#include <fstream>

#include "tests/support/test_places.h"

namespace zv {
namespace {

// Commas within quotes belong to the cell and the quotes themselves are dropped, so "a,b",c gives
// the two cells a,b and c. An empty line still gives one empty cell.
std::vector<std::string> Split(const std::string& line) {
  std::vector<std::string> cells(1);
  bool quoted = false;
  for (const char c : line) {
    if (c == '"') {
      quoted = !quoted;
    } else if (c == ',' && !quoted) {
      cells.emplace_back();
    } else if (c != '\r') {
      cells.back() += c;
    }
  }
  return cells;
}

}  // namespace

SampleTable::SampleTable(const std::string& name) {
  std::ifstream file(TestSourceFolder() + "/tests/support/firms/" + name + ".csv");
  std::string line;
  std::getline(file, line);
  // The size before the insertion is the index of the column: 0 for the first, 1 for the next.
  for (const std::string& column : Split(line)) fColumns.emplace(column, fColumns.size());
  while (std::getline(file, line)) fRows.push_back(Split(line));
}

const std::string& SampleTable::At(size_t row, const std::string& column) const {
  // An unknown column or a row that is too short throws; the row number is not checked and must be
  // below Count().
  return fRows[row].at(fColumns.at(column));
}

ChartData SumsBy(const SampleTable& table, const std::string& value, const std::string& category,
                 const std::string& series) {
  std::vector<std::string> categories, names;
  const auto place = [](std::vector<std::string>& texts, const std::string& text) {
    const auto found = std::find(texts.begin(), texts.end(), text);
    if (found != texts.end()) return static_cast<size_t>(found - texts.begin());
    texts.push_back(text);
    return texts.size() - 1;
  };
  std::map<std::pair<size_t, size_t>, double> sums;
  for (size_t row = 0; row < table.Count(); ++row) {
    const size_t one = series.empty() ? 0 : place(names, table.At(row, series));
    // Indices follow the first appearance of a text, which keeps the file's order although the map
    // sorts its keys.
    sums[{one, place(categories, table.At(row, category))}] +=
        std::atof(table.At(row, value).c_str());
  }
  if (series.empty()) names = {value};
  ChartData data;
  data.names = ChartValueList::Of(names);
  for (size_t one = 0; one < names.size(); ++one) {
    std::vector<double> values;
    // A pair that never came in the table gets its 0 here, so each series has a value for each
    // category.
    for (size_t i = 0; i < categories.size(); ++i) values.push_back(sums[{one, i}]);
    data.series.push_back({.values = ChartValueList::Of(std::move(values))});
  }
  data.categories = ChartValueList::Of(std::move(categories));
  return data;
}

ChartData WithDates(ChartData data) {
  ChartValueList dates(kDateValues, data.categories.Count());
  for (size_t i = 0; i < dates.Count(); ++i) {
    DateRecord date{};
    const std::string text(data.categories.Text(i));
    // A text without all three numbers leaves its place in the list unset.
    if (std::sscanf(text.c_str(), "%hd-%hd-%hd", &date.year, &date.month, &date.day) == 3)
      dates.Set(i, date);
  }
  data.categories = std::move(dates);
  return data;
}

ChartData NumbersData(const std::vector<std::vector<double>>& series, size_t categories) {
  // Without a count the first series decides, so there must be at least one.
  if (categories == 0) categories = series.at(0).size();
  std::vector<std::string> names, labels;
  ChartData data;
  for (size_t i = 0; i < categories; ++i) labels.push_back("Name " + std::to_string(i + 1));
  for (const auto& values : series) {
    data.series.push_back({.values = ChartValueList::Of(values)});
    names.push_back("Series " + std::to_string(names.size() + 1));
  }
  data.categories = ChartValueList::Of(labels);
  data.names = ChartValueList::Of(names);
  return data;
}

ChartRecord MakeChart(uint8_t kind, ChartData data, int width, int height) {
  ChartRecord chart;
  // A Rect takes top, left, bottom, right, hence the height before the width.
  const Rect frame{0, 0, static_cast<int16_t>(height), static_cast<int16_t>(width)};
  EXPECT_EQ(ChartRecord::Make(kind, std::move(data), frame, chart), kChartOk) << int{kind};
  return chart;
}

}  // namespace zv
