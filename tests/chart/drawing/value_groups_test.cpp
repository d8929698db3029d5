/*
 * Checks how equal values are brought together for a chart. Grouping shortens a list to its
 * different values and gives each old place the number of its group; sums and grids then add up
 * what falls into the same group.
 */
#include "chart/drawing/data/value_groups.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

TEST(ValueGroups, FirstOccurrencesKeepTheirOrder) {
  ChartValueList numbers = ChartValueList::Of({3, 1, 3, 2, 1});
  EXPECT_EQ(GroupEqualValues(numbers), (std::vector<uint32_t>{0, 1, 0, 2, 1}));
  EXPECT_EQ(numbers, ChartValueList::Of({3, 1, 2}));
  ChartValueList texts = ChartValueList::Of({"b", "B", "c", "b", "", "\x8D"});
  EXPECT_EQ(GroupEqualValues(texts), (std::vector<uint32_t>{0, 0, 1, 0, 2, 3})) << "as in reports";
}

TEST(ValueGroups, SumsOfIntegersGrow) {
  const auto sum = [](std::vector<double> values, int16_t type) {
    return SumByGroup(ChartValueList::Of(std::move(values), type), {0, 0}, 1);
  };
  // 60000 is more than a signed 16-bit integer holds and 4e9 more than a 32-bit one, so the sums
  // take a larger type.
  EXPECT_EQ(sum({30000, 30000}, kIntegerValues), ChartValueList::Of({60000}, kLongintValues));
  EXPECT_EQ(sum({2e9, 2e9}, kLongintValues), ChartValueList::Of({4e9}, kRealValues));
}

TEST(ValueGroups, GridsAddWhatMeets) {
  ChartData grid;
  const ChartValueList kinds = ChartValueList::Of({"a", "b", "a", "a"});
  const ChartValueList active = ChartValueList::Of({"yes", "yes", "yes", "no"});
  // The pair a and yes meets twice, 1 + 4 = 5; b and yes gives 2, and a and no gives 8.
  ASSERT_EQ(BuildValueGrid(kinds, active, ChartValueList::Of({1, 2, 4, 8}), true, true, grid),
            kChartOk);
  EXPECT_EQ(grid.CategoryCount(), 2u);
  EXPECT_EQ(grid.Value(0, 0), 5);
  EXPECT_EQ(grid.Value(1, 0), 2);
  EXPECT_EQ(grid.Value(0, 1), 8);

  std::vector<double> many;
  for (int i = 0; i < 20000; ++i) many.push_back(i);
  const ChartValueList different = ChartValueList::Of(many);
  // 20000 by 20000 would be 400 million cells.
  EXPECT_EQ(BuildValueGrid(different, different, different, true, true, grid), kNoMemoryForChart);
}

}  // namespace
}  // namespace zv
