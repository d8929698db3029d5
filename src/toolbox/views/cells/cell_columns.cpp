/*
 * Keeps columns in a vector where column n is element n - 1. Positions are summed from the left on
 * each call, so nothing has to be refreshed after a change, but the cost grows with the number of
 * columns. Hidden columns have width 0 in these sums.
 */
#include "toolbox/views/cells/cell_columns.h"

#include <algorithm>

namespace zv {
namespace {

constexpr int32_t kUsualWidth = 80, kGreatestWidth = 32000;

}  // namespace

void CellColumns::Insert(int32_t at, int32_t count) {
  if (at < 1 || count < 1) return;
  // A place past the end appends: with 3 columns, at 9 gives min(8, 3) = 3.
  fColumns.insert(fColumns.begin() + std::min(at - 1, Count()), static_cast<size_t>(count),
                  Column{kUsualWidth});
}

void CellColumns::Delete(int32_t at, int32_t count) {
  if (!Has(at) || count < 1) return;
  const auto first = fColumns.begin() + at - 1;
  fColumns.erase(first, first + std::min(count, Count() - at + 1));
}

void CellColumns::Move(int32_t from, int32_t to) {
  if (!Has(from) || !Has(to)) return;
  const auto first = fColumns.begin() + from - 1, last = fColumns.begin() + to - 1;
  if (from < to) {
    // Moving 2 to 4 turns A B C D into A C D B; the other branch, 4 to 2, gives A D B C.
    std::rotate(first, first + 1, last + 1);
  } else {
    std::rotate(last, first, first + 1);
  }
}

void CellColumns::SetWidth(int32_t column, int32_t width) {
  width = std::clamp(width, 0, kGreatestWidth);
  if (column == 0) {
    for (Column& each : fColumns) each.width = width;
  } else if (Has(column)) {
    fColumns[column - 1].width = width;
  }
}

void CellColumns::SetVisible(int32_t column, bool visible) {
  if (Has(column)) fColumns[column - 1].isVisible = visible;
}

bool CellColumns::IsVisible(int32_t column) const {
  return Has(column) && fColumns[column - 1].isVisible;
}

int32_t CellColumns::Width(int32_t column) const {
  // Each width is cut to whole pixels by itself: two columns of 33 at zoom 1.5 take 49 + 49 = 98,
  // not 99.
  return IsVisible(column) ? static_cast<int32_t>(fColumns[column - 1].width * fZoom) : 0;
}

int64_t CellColumns::Position(int32_t column) const {
  int64_t position = 0;
  for (int32_t i = 1; i < std::min(column, Count() + 1); ++i) position += Width(i);
  return position;
}

int32_t CellColumns::AtPosition(int64_t h) const {
  if (h < 0) return 0;
  int64_t right = 0;
  for (int32_t i = 1; i <= Count(); ++i) {
    right += Width(i);
    // A hidden column leaves the right edge where it was, so it is never the one found.
    if (h < right) return i;
  }
  return 0;
}

}  // namespace zv
