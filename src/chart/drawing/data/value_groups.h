// Equal values become one: sums by category, and tables of categories and series.
#pragma once

#include <cstdint>
#include <vector>

#include "chart/drawing/chart_record.h"

namespace zv {

// Leaves each different value once, in the order in which they come first. Answers for each value
// the place where it is now.
std::vector<uint32_t> GroupEqualValues(ChartValueList& values);

// The values of each group are added. Sums that integers can't hold become real.
ChartValueList SumByGroup(const ChartValueList& values, const std::vector<uint32_t>& groups,
                          size_t count);

// Equal categories are one, with the sums of their values in each series.
void GroupCategories(ChartData& data);

// A chart over two lists: for each different x a category, for each different y a series, and there
// the sum of z; of dates the last one. Without grouping each value stands for itself.
ChartError BuildValueGrid(ChartValueList x, ChartValueList y, const ChartValueList& z, bool groupX,
                          bool groupY, ChartData& grid);
// Categories and series ascend.
void SortGrid(ChartData& grid);

}  // namespace zv
