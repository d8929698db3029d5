// Tables as spreadsheets copy them: cells between tabs, a row a line. The first row names the
// series, the first column the categories.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "chart/drawing/chart_data.h"

namespace zv {

constexpr int16_t kNoNumbersInTable = 56, kNoTable = 57;  // in 'STR#' 14521

struct TabColumn {
  std::string title;  // in the first row
  ChartValueList values;
};
std::vector<TabColumn> ReadTabColumns(std::string_view text);  // empty: it is no table

// Answers 0 or an error; then `data` stays as it was.
int16_t ReadTabTable(std::string_view text, ChartData& data);

}  // namespace zv
