/*
 * Checks where bar items land in a row, in a column and in lines of limited width, and how several
 * bars share one side. The layout functions return one rectangle for each item, in the order given
 * and empty for a gap that isn't shown, together with the outer size. The expected numbers come
 * from margins of 2 and gaps of 8.
 */
#include "toolbox/controls/bars/bar_layout.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

constexpr BarItem kGap{0, 0, true};
constexpr BarItem kButton{24, 22}, kField{130, 22}, kLow{40, 12};

TEST(BarLayoutTest, GapsShowOnlyBetweenControls) {
  const std::vector<BarItem> items{kGap, kButton, kGap, kLow, kGap};
  const BarItemPlaces row = LayOutRow(items);
  EXPECT_TRUE(row.items[0].IsEmpty());
  // A row starts at 12 and leaves 2 at its end: 12 + 24 + 8 + 40 + 2 = 86.
  EXPECT_EQ(row.items[1], VRect(12, 2, 24, 22));
  EXPECT_EQ(row.items[2], VRect(36, 2, 8, 22));
  EXPECT_EQ(row.items[3], VRect(44, 7, 40, 12));  // in the middle of the row
  EXPECT_TRUE(row.items[4].IsEmpty());
  EXPECT_EQ(row.width, 86);
  EXPECT_EQ(row.height, 26);

  const BarItemPlaces column = LayOutColumn(items);
  EXPECT_TRUE(column.items[0].IsEmpty());
  EXPECT_EQ(column.items[3], VRect(2, 42, 40, 12));
  EXPECT_EQ(column.width, 44);
}

TEST(BarLayoutTest, LinesBreakWhereTheWidthEnds) {
  const std::vector<BarItem> items{kField, kGap, kButton, kButton, kGap, kButton};
  // The field fits exactly, 2 + 130 + 2 = 134, so the gap behind it falls on the break and
  // vanishes. The next line starts at 2 + 22 + 2 = 26.
  const BarItemPlaces lines = LayOutLines(items, 0, 134);
  EXPECT_EQ(lines.items[2], VRect(2, 26, 24, 22));
  EXPECT_TRUE(lines.items[1].IsEmpty());
  EXPECT_EQ(lines.items[5], VRect(58, 26, 24, 22));
  EXPECT_EQ(lines.width, 134);
  EXPECT_EQ(lines.height, 50);
}

TEST(BarLayoutTest, AFloatingBarIsSomewhatWiderThanHigh) {
  const std::vector<BarItem> items(12, BarItem{20, 20});
  const BarItemPlaces lines = LayOutLines(items, 0, ChooseFloatingWidth(items));
  // 4 * 20 + 2 * 2 across; down, 3 * 20 and 2 above, below and between the lines.
  EXPECT_EQ(lines.width, 84);  // three lines of four
  EXPECT_EQ(lines.height, 68);
  EXPECT_GT(ChooseFloatingWidth({}), 0);
}

TEST(BarLayoutTest, BarsMakeRoomForEachOther) {
  const auto places = [](std::vector<BarAtSide> bars, int32_t to) {
    // LayOutSide fills in along and across in this copy of the bars, so it must run before the
    // loop reads them. The depth it returns goes first.
    std::vector<VPoint> result{VPoint(0, LayOutSide(bars, 0, to))};
    for (const BarAtSide& bar : bars) result.emplace_back(bar.along, bar.across);
    return result;
  };
  constexpr int32_t kFree = BarAtSide::kBehindOthers;
  using Places = std::vector<VPoint>;
  EXPECT_EQ(places({}, 500), Places{VPoint(0, 0)});
  // Nobody has moved them: as many as fit.
  EXPECT_EQ(places({{kFree, 200, 26}, {kFree, 200, 26}, {kFree, 200, 26}}, 500),
            (Places{{0, 52}, {0, 0}, {201, 0}, {0, 26}}));
  // The second one is where the first one ends, or in its middle.
  EXPECT_EQ(places({{0, 100, 26}, {90, 100, 26}}, 500), (Places{{0, 26}, {0, 0}, {101, 0}}));
  EXPECT_EQ(places({{0, 100, 26}, {0, 100, 26}}, 500), (Places{{0, 52}, {0, 0}, {0, 26}}));
  // Something of it can always be seen.
  EXPECT_EQ(places({{490, 100, 26}}, 500), (Places{{0, 26}, {470, 0}}));
  // With 500, 30 stay in view: 500 - 30 = 470. Here 10 - 30 would be negative, so the bar starts
  // at 0.
  EXPECT_EQ(places({{490, 100, 26}}, 10), (Places{{0, 26}, {0, 0}}));
}

}  // namespace
}  // namespace zv
