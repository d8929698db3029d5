/*
 * Keeps the selection as a list of rectangles that never share a cell. Each selection first cuts
 * the new range out of the old ones, then adds it unless it is to be removed, and finally joins
 * neighbours so the list stays short. When columns or rows come or go, the same arithmetic shifts
 * the ranges of either direction, and the current cell is moved separately.
 */
#include "toolbox/views/cells/cell_selection.h"

#include <algorithm>
#include <utility>

namespace zv {
namespace {

VCellRange CommonPart(const VCellRange& a, const VCellRange& b) {
  // Without a common part a last value falls below its first, which IsEmpty reports: columns 1 to
  // 3 and 5 to 6 give 5 to 3.
  return {std::max(a.firstColumn, b.firstColumn), std::max(a.firstRow, b.firstRow),
          std::min(a.lastColumn, b.lastColumn), std::min(a.lastRow, b.lastRow)};
}

bool Touch(int64_t first, int64_t last, int64_t otherFirst, int64_t otherLast) {
  // Neighbours touch too, such as 1 to 3 and 4 to 6. In 32 bits, adding 1 to kToTheEnd would
  // overflow.
  return first <= otherLast + 1 && otherFirst <= last + 1;
}

// Whether both make one rectangle.
bool AreOne(const VCellRange& a, const VCellRange& b) {
  // Only ranges equal in one direction may be joined; otherwise the rectangle around both would
  // take in cells that belong to neither.
  if (a.firstRow == b.firstRow && a.lastRow == b.lastRow)
    return Touch(a.firstColumn, a.lastColumn, b.firstColumn, b.lastColumn);
  return a.firstColumn == b.firstColumn && a.lastColumn == b.lastColumn &&
         Touch(a.firstRow, a.lastRow, b.firstRow, b.lastRow);
}

// First and last columns or rows, when others come or go.
void Insert(int32_t& first, int32_t& last, int32_t at, int32_t count) {
  // Inserting inside a range widens it: 2 to 5 with 2 more at 3 becomes 2 to 7. At 2 the whole
  // range moves, to 4 to 7.
  if (last >= at && last != kToTheEnd) last += count;
  if (first >= at) first += count;
}

void Delete(int32_t& first, int32_t& last, int32_t at, int32_t count) {
  // Deleting 3 at 3 turns 4 to 8 into 3 to 5. A range of 4 to 5 is wholly gone and becomes 3 to 2,
  // which counts as empty.
  if (last >= at && last != kToTheEnd) last = std::max(last - count, at - 1);
  if (first >= at) first = std::max(first - count, at);
}

}  // namespace

void CellSelection::Select(const VCellRange& range, CellSelectMode mode) {
  if (mode == CellSelectMode::kOnly) fRanges.clear();
  // Cutting comes first even when adding, or the new range would overlap old ones. An empty range
  // cuts nothing, so with kOnly it just clears the selection.
  Cut(range);
  if (mode != CellSelectMode::kRemove && !range.IsEmpty()) fRanges.push_back(range);
  Join();
}

// What lies above, left, right and below of it stays.
void CellSelection::Cut(const VCellRange& range) {
  // The list is emptied before the loop, which reads the old ranges while the remaining parts go
  // into the member.
  for (const VCellRange& before : std::exchange(fRanges, {})) {
    const VCellRange cut = CommonPart(before, range);
    if (cut.IsEmpty()) {
      fRanges.push_back(before);
      continue;
    }
    // Left and top have 64 bits because they may be one past kToTheEnd. Such a part is dropped
    // before the cast back.
    const auto keep = [this](int64_t left, int64_t top, int32_t right, int32_t bottom) {
      if (left > right || top > bottom) return;
      fRanges.push_back({static_cast<int32_t>(left), static_cast<int32_t>(top), right, bottom});
    };
    // Cutting columns and rows 2 to 3 out of 1 to 5 both ways leaves row 1, then column 1 and
    // columns 4 to 5 beside the hole, then rows 4 to 5.
    keep(before.firstColumn, before.firstRow, before.lastColumn, cut.firstRow - 1);
    keep(before.firstColumn, cut.firstRow, cut.firstColumn - 1, cut.lastRow);
    keep(int64_t{cut.lastColumn} + 1, cut.firstRow, before.lastColumn, cut.lastRow);
    keep(before.firstColumn, int64_t{cut.lastRow} + 1, before.lastColumn, before.lastRow);
  }
}

void CellSelection::Join() {
  for (size_t i = 0; i < fRanges.size(); ++i) {
    const auto other =
        std::find_if(fRanges.begin() + static_cast<std::ptrdiff_t>(i) + 1, fRanges.end(),
                     [&](const VCellRange& range) { return AreOne(fRanges[i], range); });
    if (other == fRanges.end()) continue;
    fRanges[i] = {std::min(fRanges[i].firstColumn, other->firstColumn),
                  std::min(fRanges[i].firstRow, other->firstRow),
                  std::max(fRanges[i].lastColumn, other->lastColumn),
                  std::max(fRanges[i].lastRow, other->lastRow)};
    fRanges.erase(other);
    // Each join removes one range, so the recursion ends. Starting again is also needed because
    // the erase has made the iterator invalid.
    return Join();  // the larger one may touch others
  }
}

bool CellSelection::IsSelected(int32_t column, int32_t row) const {
  return std::ranges::any_of(fRanges, [&](const VCellRange& range) {
    return !CommonPart(range, {column, row, column, row}).IsEmpty();
  });
}

void CellSelection::ChooseCurrentCell() {
  if (fRanges.empty() || IsSelected(fCurrent.column, fCurrent.row)) return;
  const auto first = std::ranges::min_element(fRanges, {}, [](const VCellRange& range) {
    // Nearness is the sum of column and row of the top left cell; of equal sums the earlier range
    // wins.
    return int64_t{range.firstColumn} + range.firstRow;
  });
  fCurrent = {first->firstColumn, first->firstRow};
}

void CellSelection::GoToCell(const Cell& cell) {
  fCurrent = cell;
  // Column 0 means no cell, so the selection is left as it is.
  if (cell.column == 0 || IsSelected(cell.column, cell.row)) return;
  Select({cell.column, cell.row, cell.column, cell.row}, CellSelectMode::kOnly);
}

// --- Columns and rows that come and go ---

void CellSelection::InsertColumns(int32_t at, int32_t count) {
  for (VCellRange& range : fRanges) Insert(range.firstColumn, range.lastColumn, at, count);
  if (fCurrent.column >= at) fCurrent.column += count;
}

void CellSelection::InsertRows(int32_t at, int32_t count) {
  for (VCellRange& range : fRanges) Insert(range.firstRow, range.lastRow, at, count);
  if (fCurrent.row >= at) fCurrent.row += count;
}

void CellSelection::DeleteColumns(int32_t at, int32_t count) {
  for (VCellRange& range : fRanges) Delete(range.firstColumn, range.lastColumn, at, count);
  Deleted(fCurrent.column, at, count);
}

void CellSelection::DeleteRows(int32_t at, int32_t count) {
  for (VCellRange& range : fRanges) Delete(range.firstRow, range.lastRow, at, count);
  Deleted(fCurrent.row, at, count);
}

// The current cell may be gone.
void CellSelection::Deleted(int32_t& current, int32_t at, int32_t count) {
  if (current >= at + count) {
    current -= count;
  } else if (current >= at) {
    fCurrent = {};
  }
  std::erase_if(fRanges, [](const VCellRange& range) { return range.IsEmpty(); });
  // Ranges that the deleted columns or rows kept apart may touch now.
  Join();
}

}  // namespace zv
