/*
 * Rearranges the cells of a picture in two steps. First a plan is made that names, for each cell
 * of the new grid in reading order, the old cell that fills it, or kBlankCell. Whole columns and
 * lines are mapped by PlanOf, single cells by changing the running list of sources. ArrangeCells
 * then builds a new picture from such a plan and leaves the old one as it was.
 */
#include "design/toolkit/iconeditor/picture_cells.h"

#include <algorithm>

namespace zv {
namespace {

// `columnOf` and `lineOf` answer the old column and line that fill a place, or kBlankCell.
template <class ColumnOf, class LineOf>
CellPlan PlanOf(CellGrid before, CellGrid after, const ColumnOf& columnOf, const LineOf& lineOf) {
  CellPlan plan{after, {}};
  for (int line = 0; line < after.lines; ++line) {
    for (int column = 0; column < after.columns; ++column) {
      const int fromColumn = columnOf(column), fromLine = lineOf(line);
      const bool isBlank = fromColumn == kBlankCell || fromLine == kBlankCell;
      plan.sources.push_back(isBlank ? kBlankCell : fromLine * before.columns + fromColumn);
    }
  }
  return plan;
}

int Same(int place) { return place; }

// With two inserted before 1, place 0 stays 0, places 1 and 2 take `copied`, and place 3 takes the
// old 1. `copied` may be kBlankCell.
auto Inserted(int before, int count, int copied) {
  return [=](int place) {
    if (place < before) return place;
    return place < before + count ? copied : place - count;
  };
}
auto Deleted(int first, int count) {
  return [=](int place) { return place < first ? place : place + count; };
}

// How many can go.
int Deletable(int first, int count, int all) {
  // At least one always stays, and none beyond the end are counted. Of 3, asking for 5 from 0
  // gives 2, and from 2 gives 1.
  return std::clamp(count, 0, std::max(std::min(all - first, all - 1), 0));
}

// The grid never gets fewer lines.
CellPlan PlanOfRow(CellGrid grid, std::vector<int> sources) {
  // Rounds up to full lines: 7 cells in 3 columns need 3 lines, and the last two places become
  // blank. The resize only ever adds.
  grid.lines =
      std::max((static_cast<int>(sources.size()) + grid.columns - 1) / grid.columns, grid.lines);
  sources.resize(static_cast<size_t>(grid.Count()), kBlankCell);
  return {grid, std::move(sources)};
}

}  // namespace

// Dots left over by the division belong to no cell: 50 dots in 3 columns make cells 16 wide and
// leave 2 at the right. The grid must have passed IsGridPossible, or this may divide by zero.
Rect CellFrame(const Dots& picture, CellGrid grid, int cell) {
  const int width = picture.width / grid.columns, height = picture.height / grid.lines;
  const int left = cell % grid.columns * width, top = cell / grid.columns * height;
  return {static_cast<int16_t>(top), static_cast<int16_t>(left), static_cast<int16_t>(top + height),
          static_cast<int16_t>(left + width)};
}

// Ensures that each cell is at least one dot wide and high.
bool IsGridPossible(int width, int height, CellGrid grid) {
  return grid.columns > 0 && grid.lines > 0 && grid.columns <= width && grid.lines <= height;
}

// `copied` is a column here, so each line repeats its own cell of that column.
CellPlan InsertColumns(CellGrid grid, int before, int count, int copied) {
  return PlanOf(grid, {grid.columns + count, grid.lines}, Inserted(before, count, copied), Same);
}

CellPlan InsertLines(CellGrid grid, int before, int count, int copied) {
  return PlanOf(grid, {grid.columns, grid.lines + count}, Same, Inserted(before, count, copied));
}

// `copied` is a cell number here, and later cells move on across the line ends. `before` may be at
// most the number of cells.
CellPlan InsertCells(CellGrid grid, int before, int count, int copied) {
  std::vector<int> sources = SameCells(grid).sources;
  sources.insert(sources.begin() + before, static_cast<size_t>(count), copied);
  return PlanOfRow(grid, std::move(sources));
}

CellPlan DeleteColumns(CellGrid grid, int first, int count) {
  // Limited before use, since the new grid and the mapping must agree on the count.
  count = Deletable(first, count, grid.columns);
  return PlanOf(grid, {grid.columns - count, grid.lines}, Deleted(first, count), Same);
}

CellPlan DeleteLines(CellGrid grid, int first, int count) {
  count = Deletable(first, count, grid.lines);
  return PlanOf(grid, {grid.columns, grid.lines - count}, Same, Deleted(first, count));
}

// Later cells close up and blanks fill the end, so the grid keeps its size. `first` must not
// exceed the number of cells.
CellPlan DeleteCells(CellGrid grid, int first, int count) {
  std::vector<int> sources = SameCells(grid).sources;
  count = Deletable(first, count, grid.Count());
  sources.erase(sources.begin() + first, sources.begin() + first + count);
  return PlanOfRow(grid, std::move(sources));
}

CellPlan SameCells(CellGrid grid) { return PlanOf(grid, grid, Same, Same); }

std::optional<Dots> ArrangeCells(const Dots& picture, CellGrid grid, const CellPlan& plan,
                                 int cellWidth, int cellHeight, CellFit fit) {
  const int64_t width = int64_t{cellWidth} * plan.grid.columns,
                height = int64_t{cellHeight} * plan.grid.lines;
  // Measured in 64 bits and refused before any dots are made.
  if (!AreDotsPossible(width, height)) return {};
  Dots arranged(static_cast<int>(width), static_cast<int>(height));
  for (int cell = 0; cell < plan.grid.Count(); ++cell) {
    const int source = plan.sources[static_cast<size_t>(cell)];
    if (source == kBlankCell) continue;
    const Rect from = CellFrame(picture, grid, source), to = CellFrame(arranged, plan.grid, cell);
    // Negative when the new cell is smaller. Centred, 32 dots in 40 begin at 4, and in 20 at -6.
    const int spareX = cellWidth - (from.right - from.left),
              spareY = cellHeight - (from.bottom - from.top);
    // Each cell is made in its own size first, so a larger old cell doesn't reach into its
    // neighbours.
    Dots filled(cellWidth, cellHeight);
    if (fit == CellFit::kScaled)
      filled = ScaledDots(picture, from, cellWidth, cellHeight);
    else
      CopyDots(picture, from, filled, fit == CellFit::kCentred ? spareX / 2 : 0,
               fit == CellFit::kCentred ? spareY / 2 : 0);
    CopyDots(filled, filled.Frame(), arranged, to.left, to.top);
  }
  return arranged;
}

}  // namespace zv
