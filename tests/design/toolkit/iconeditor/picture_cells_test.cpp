/*
 * Rearranges small pictures made of a grid of cells and checks where each cell ends up. Numbered
 * paints every cell with its own number, a CellPlan describes the edit, ArrangeCells builds the
 * new picture from both, and the result is read back as text. The result has to be read with the
 * grid of the plan, since an edit may change the number of columns and lines.
 */
#include "design/toolkit/iconeditor/picture_cells.h"

#include <gtest/gtest.h>

#include <string>

namespace zv {
namespace {

// A dot for each cell, whose colour is its number.
Dots Numbered(CellGrid grid, int size = 1) {
  Dots dots(grid.columns * size, grid.lines * size);
  for (int cell = 0; cell < grid.Count(); ++cell)
    for (int y = 0; y < size; ++y)
      for (int x = 0; x < size; ++x)
        dots.At(cell % grid.columns * size + x, cell / grid.columns * size + y) =
            static_cast<uint32_t>(cell + 1);
  return dots;
}

// "1 2|3 4": the cells of each line; "-" is a blank one.
std::string Shown(const Dots& dots, CellGrid grid) {
  std::string text;
  for (int cell = 0; cell < grid.Count(); ++cell) {
    const Rect frame = CellFrame(dots, grid, cell);
    // One dot stands for the whole cell, which is enough because the cells shown here are one dot
    // in size.
    const uint32_t colour = dots.At(frame.left, frame.top);
    if (cell > 0) text += cell % grid.columns ? " " : "|";
    text += colour == kWhiteDot ? "-" : std::to_string(colour);
  }
  return text;
}

TEST(PictureCellsTest, AreInsertedAndDeletedTogether) {
  constexpr CellGrid kGrid{3, 2};
  // Positions count from 0, and the optional last argument names the column, line or cell to copy
  // instead of leaving blanks. InsertCells at 1 copies cell 5, so 6 comes after 1 and the rest
  // moves on into a third line. DeleteCells removes 2 to 5 but keeps the grid, so 6 moves up and
  // blanks follow. Counts that run past the edge, such as 5 columns from column 2, stop there.
  const struct {
    CellPlan plan;
    const char* expected;
  } cases[] = {
      {InsertColumns(kGrid, 1, 1), "1 - 2 3|4 - 5 6"},
      {InsertColumns(kGrid, 3, 2, 0), "1 2 3 1 1|4 5 6 4 4"},
      {InsertLines(kGrid, 0, 1), "- - -|1 2 3|4 5 6"},
      {InsertLines(kGrid, 2, 1, 1), "1 2 3|4 5 6|4 5 6"},
      {InsertCells(kGrid, 1, 1, 5), "1 6 2|3 4 5|6 - -"},
      {DeleteColumns(kGrid, 1, 1), "1 3|4 6"},
      {DeleteColumns(kGrid, 2, 5), "1 2|4 5"},
      {DeleteColumns(kGrid, 0, 3), "3|6"},
      {DeleteLines(kGrid, 0, 1), "4 5 6"},
      {DeleteLines(kGrid, 1, 9), "1 2 3"},
      {DeleteCells(kGrid, 1, 4), "1 6 -|- - -"},
      {SameCells(kGrid), "1 2 3|4 5 6"},
  };
  for (const auto& [plan, expected] : cases) {
    const auto arranged = ArrangeCells(Numbered(kGrid), kGrid, plan, 1, 1);
    ASSERT_TRUE(arranged);
    EXPECT_EQ(Shown(*arranged, plan.grid), expected);
  }
}

TEST(PictureCellsTest, KeepTheirPlaceInNewSizes) {
  constexpr CellGrid kGrid{2, 1};
  const Dots dots = Numbered(kGrid, 2);
  const auto row = [&](CellFit fit, int size) {
    const auto arranged = ArrangeCells(dots, kGrid, SameCells(kGrid), size, size, fit);
    std::string text;
    for (int x = 0; x < arranged->width; ++x) {
      // The middle row is read because a centred cell has blank rows above and below it.
      const uint32_t colour = arranged->At(x, size / 2);
      text += colour == kWhiteDot ? '-' : static_cast<char>('0' + colour);
    }
    return text;
  };
  // Two dots centred in four leave (4 - 2) / 2 = 1 blank on either side, while scaling doubles
  // each dot instead.
  EXPECT_EQ(row(CellFit::kCentred, 4), "-11--22-");
  EXPECT_EQ(row(CellFit::kScaled, 4), "11112222");
  EXPECT_EQ(row(CellFit::kTopLeft, 1), "12");
  EXPECT_EQ(row(CellFit::kCentred, 1), "12");
}

TEST(PictureCellsTest, RefuseWhatNoPictureCanHold) {
  // Two columns of 20000 dots would be 40000 wide, more than a signed 16-bit coordinate can count.
  // A size of 0 is refused too, as is a grid with no columns or with more columns than the picture
  // has dots.
  EXPECT_FALSE(ArrangeCells(Dots(2, 1), {2, 1}, SameCells({2, 1}), 20000, 1));
  EXPECT_FALSE(ArrangeCells(Dots(2, 1), {2, 1}, SameCells({2, 1}), 0, 5));
  EXPECT_FALSE(IsGridPossible(10, 10, {11, 1}));
  EXPECT_FALSE(IsGridPossible(10, 10, {0, 1}));
}

}  // namespace
}  // namespace zv
