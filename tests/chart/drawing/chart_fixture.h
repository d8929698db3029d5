// Charts of the sample's figures, and a white sheet to draw them on.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

#include "chart/drawing/chart_record.h"

namespace zv {

// The table of a file of the sample, by the names of its columns.
class SampleTable {
 public:
  explicit SampleTable(const std::string& name);
  size_t Count() const { return fRows.size(); }
  const std::string& At(size_t row, const std::string& column) const;

 private:
  std::map<std::string, size_t> fColumns;
  std::vector<std::vector<std::string>> fRows;
};

// Sums of a column for each different text of another one, in the order in which they come; for
// each text of `series`, too, unless that is empty.
ChartData SumsBy(const SampleTable& table, const std::string& value, const std::string& category,
                 const std::string& series = "");
ChartData WithDates(ChartData data);  // of categories like "2024-01-11"

ChartData NumbersData(const std::vector<std::vector<double>>& series, size_t categories = 0);

// Of this kind, or a failure of the test.
ChartRecord MakeChart(uint8_t kind, ChartData data, int width, int height);

}  // namespace zv
