#include "chart/drawing/plot/value_row.h"

#include <gtest/gtest.h>

#include <vector>

namespace zv {
namespace {

// Of values one after the other, in a plot that is 100 high: where each piece begins and ends.
std::vector<double> Pieces(const std::vector<double>& distances) {
  std::vector<AlongAxes> row;
  for (const double distance : distances)
    row.push_back({static_cast<double>(row.size()), distance});
  std::vector<double> ends;
  for (const auto& piece : InsidePlot(row, 100))
    ends.insert(ends.end(), {piece.front().category, piece.back().category});
  return ends;
}

TEST(ValueRow, LinesEndWhereTheyLeaveThePlot) {
  using Ends = std::vector<double>;
  EXPECT_EQ(Pieces({50, 150, 50}), (Ends{0, 0.5, 1.5, 2}));
  EXPECT_EQ(Pieces({-100, 300, 100}), (Ends{0.25, 0.5}));
  EXPECT_EQ(Pieces({60, 100, 120, 80}), (Ends{0, 1, 2.5, 3})) << "from a value on the very edge";
  EXPECT_EQ(Pieces({100, 120, 80, 0, -20, 20}), (Ends{1.5, 3, 4.5, 5}));
}

}  // namespace
}  // namespace zv
