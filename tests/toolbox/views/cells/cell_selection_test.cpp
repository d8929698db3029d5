/*
 * Checks a cell selection made of ranges against a plain set of single cells. The fixture applies
 * each random Select to both, and the tests then compare them cell by cell. The fixed seed makes
 * the sequence the same in every run, so the round printed with a failure can be reached again.
 * Moving ranges and the current cell are also checked with numbers worked out by hand.
 */
#include "toolbox/views/cells/cell_selection.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <set>
#include <utility>

namespace zv {
namespace {

constexpr int32_t kSize = 9;  // of the table that is looked at

// Beside a set of single cells.
class CellSelectionTest : public testing::Test {
 protected:
  using Cells = std::set<std::pair<int32_t, int32_t>>;

  int32_t Below(int32_t limit) { return static_cast<int32_t>(random() % limit); }

  // The first column and row lie in 1 to 9. One time in four an end is open; otherwise the range
  // spans 1 to 4 cells, so a closed end is at most 12.
  VCellRange AnyRange() {
    VCellRange range{1 + Below(kSize), 1 + Below(kSize)};
    range.lastColumn = Below(4) == 0 ? kToTheEnd : range.firstColumn + Below(4);
    range.lastRow = Below(4) == 0 ? kToTheEnd : range.firstRow + Below(4);
    return range;
  }
  template <class Work>
  static void ForCells(const Work& work) {
    // Goes to 18, past the furthest closed end of 12, so that open ranges show there too.
    for (int32_t column = 1; column <= 2 * kSize; ++column)
      for (int32_t row = 1; row <= 2 * kSize; ++row) work(column, row);
  }

  void Select(const VCellRange& range, CellSelectMode mode) {
    selection.Select(range, mode);
    if (mode == CellSelectMode::kOnly) expected.clear();
    ForCells([&](int32_t column, int32_t row) {
      const bool isInside = column >= range.firstColumn && column <= range.lastColumn &&
                            row >= range.firstRow && row <= range.lastRow;
      if (isInside && mode == CellSelectMode::kRemove) expected.erase({column, row});
      if (isInside && mode != CellSelectMode::kRemove) expected.insert({column, row});
    });
  }

  CellSelection selection;
  Cells expected;
  std::mt19937 random{5};
};

TEST_F(CellSelectionTest, KnowsEveryCellWhateverIsAddedAndRemoved) {
  for (int round = 0; round < 400; ++round) {
    const auto mode = static_cast<CellSelectMode>(Below(20) == 0 ? 0 : 1 + Below(2));
    Select(AnyRange(), mode);
    ForCells([&](int32_t column, int32_t row) {
      ASSERT_EQ(selection.IsSelected(column, row), expected.contains({column, row})) << round;
      // No cell may lie in two ranges, so the ranges have to stay free of overlaps.
      const auto ranges = std::ranges::count_if(selection.GetRanges(), [&](const VCellRange& r) {
        return column >= r.firstColumn && column <= r.lastColumn && row >= r.firstRow &&
               row <= r.lastRow;
      });
      ASSERT_LE(ranges, 1) << round;
    });
    // A failed ASSERT leaves only the lambda it stands in, so the test has to stop here itself.
    if (HasFatalFailure()) return;
  }
}

TEST_F(CellSelectionTest, FollowsColumnsThatComeAndGo) {
  for (int round = 0; round < 200; ++round) {
    Select(AnyRange(), CellSelectMode::kOnly);
    Select(AnyRange(), CellSelectMode::kAdd);
    const int32_t at = 1 + Below(kSize), count = 1 + Below(3);
    selection.DeleteColumns(at, count);
    ForCells([&](int32_t column, int32_t row) {
      // Turns a column after the deletion back into the one before it: with at 3 and count 2,
      // column 3 was column 5.
      const int32_t before = column < at ? column : column + count;
      // The set holds an open range only up to 18, so there is nothing to compare beyond.
      if (before > 2 * kSize) return;
      ASSERT_EQ(selection.IsSelected(column, row), expected.contains({before, row})) << round;
    });
    if (HasFatalFailure()) return;
  }
  selection.Select({2, 1, 4, 3}, CellSelectMode::kOnly);
  // Columns put in at 3 fall inside 2 to 4 and widen it to 2 to 6; the row put in at 1 pushes rows
  // 1 to 3 down to 2 to 4.
  selection.InsertColumns(3, 2);
  selection.InsertRows(1, 1);
  EXPECT_EQ(selection.GetRanges().front(), (VCellRange{2, 2, 6, 4}));
}

TEST_F(CellSelectionTest, HasACurrentCell) {
  selection.Select({5, 1, 5, 1}, CellSelectMode::kOnly);
  selection.Select({2, 3, 4, 4}, CellSelectMode::kAdd);
  selection.ChooseCurrentCell();
  EXPECT_EQ(selection.GetCurrentCell(), (CellSelection::Cell{2, 3}));
  selection.GoToCell({4, 4});
  EXPECT_TRUE(selection.IsSelected(5, 1)) << "it was selected already";
  selection.GoToCell({7, 7});
  EXPECT_EQ(selection.GetRanges(), (std::vector<VCellRange>{{7, 7, 7, 7}}));
  // Columns 3 to 5 go, so column 7 becomes 4. Deleting row 7 then removes the current cell itself
  // and leaves nothing selected.
  selection.DeleteColumns(3, 3);
  EXPECT_EQ(selection.GetCurrentCell(), (CellSelection::Cell{4, 7}));
  selection.DeleteRows(7, 1);
  EXPECT_EQ(selection.GetCurrentCell(), CellSelection::Cell{});
  EXPECT_TRUE(selection.GetRanges().empty());
}

}  // namespace
}  // namespace zv
