// Pictures that are rows and columns of cells, such as the states of a button. However they are
// rearranged, it is one exchange: a new grid, and for each of its cells the old one that fills it.
#pragma once

#include <optional>
#include <vector>

#include "design/common/picture_grid.h"
#include "design/toolkit/iconeditor/dots.h"

namespace zv {

// Cells count row by row from 0. What doesn't divide evenly belongs to none.
Rect CellFrame(const Dots& picture, CellGrid grid, int cell);
// Each cell has a dot at least.
bool IsGridPossible(int width, int height, CellGrid grid);

constexpr int kBlankCell = -1;
struct CellPlan {
  CellGrid grid;
  std::vector<int> sources;  // old cells by new ones
};
// `copied`: the column, line or cell that the new ones are copies of.
CellPlan InsertColumns(CellGrid grid, int before, int count, int copied = kBlankCell);
CellPlan InsertLines(CellGrid grid, int before, int count, int copied = kBlankCell);
// The others move on, and blank cells fill the grid.
CellPlan InsertCells(CellGrid grid, int before, int count, int copied = kBlankCell);
// As many as there are from the first one on, but never all.
CellPlan DeleteColumns(CellGrid grid, int first, int count);
CellPlan DeleteLines(CellGrid grid, int first, int count);
CellPlan DeleteCells(CellGrid grid, int first, int count);
CellPlan SameCells(CellGrid grid);  // for new sizes alone

enum class CellFit : uint8_t { kTopLeft, kScaled, kCentred };
// Nothing: the new picture would be too large.
std::optional<Dots> ArrangeCells(const Dots& picture, CellGrid grid, const CellPlan& plan,
                                 int cellWidth, int cellHeight, CellFit fit = CellFit::kTopLeft);

}  // namespace zv
