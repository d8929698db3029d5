/*
 * Keeps the columns, cells and sort order of a report in agreement while it is edited. sortOrder
 * holds column numbers from 1, with a sign that says nothing about which column is meant. In a
 * list each column has a cell for each sorted column and one for the total; a cross table has a
 * fixed grid. CellAt relies on this, so whatever changes the columns or the order must adjust the
 * other as well. Cells run against the sort order: the last sorted column has row 0, and the total
 * comes last.
 */
#include "report/model/report_document.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "platform/draw/fonts.h"

namespace zv {
namespace {

constexpr int16_t kCrossTableSize = 3;  // columns and rows

QRLook HeadingLook() {
  QRLook look;
  look.font.style = kFaceBold;
  look.borders[kQRBottom] = {.kind = kQRThinLine};
  return look;
}

QRCell NewCell(bool isTotal) {
  QRCell cell;
  cell.look.font.style = kFaceBold;
  if (isTotal) cell.look.borders[kQRTop] = {.kind = kQRThinLine};
  return cell;
}

QRColumn FirstColumn(int rows) {
  QRColumn column{.titleLook = HeadingLook()};
  // The last row is the total, which has a line above it.
  for (int row = 0; row < rows; ++row) column.cells.push_back(NewCell(row == rows - 1));
  return column;
}

// Its looks, and what holds for whole lines.
QRColumn LikeColumn(const QRColumn& other) {
  QRColumn column{.hidesTitle = other.hidesTitle,
                  .hidesRecords = other.hidesRecords,
                  .titleLook = other.titleLook,
                  .recordLook = other.recordLook,
                  .cells = other.cells};
  // isHidden stays as copied, since a line is hidden in all columns or in none.
  for (QRCell& cell : column.cells) {
    cell.text.clear();
    cell.statistics = 0;
  }
  return column;
}

}  // namespace

// Takes 1 and -1 for centre and right beside the named constants; an unknown number gives left.
QRPlacement QRAlignmentToPlacement(int16_t alignment, bool isNumber) {
  switch (alignment) {
    case kQRAlignByValue: return isNumber ? kQRPlaceRight : kQRPlaceLeft;
    case -1:
    case kQRAlignRight: return kQRPlaceRight;
    case 1:
    case kQRAlignCenter: return kQRPlaceCenter;
    default: return kQRPlaceLeft;
  }
}

int16_t CQR_Document::CountRows() const {
  // Two sorted columns make three rows, the third being the total.
  return kind == kCrossTable ? kCrossTableSize : static_cast<int16_t>(sortOrder.size() + 1);
}

int CQR_Document::RowOfLine(int line) const {
  if (line == kQRTotal) return CountRows() - 1;
  // What is no row gives -1, for which CellAt answers null.
  return line >= kQRFirstGroup && line <= CountRows() ? line - kQRFirstGroup : -1;
}

bool CQR_Document::InsertColumn(int place, QRSource source) {
  if (kind != kList || !source) return false;
  place = std::clamp<int>(place, 0, CountColumns());
  // The looks come from the column to the left, or at place 0 from the one that was first until
  // now.
  QRColumn column = columns.empty()
                        ? FirstColumn(CountRows())
                        : LikeColumn(columns[static_cast<size_t>(std::max(place - 1, 0))]);
  column.title = source->GetDefaultTitle();
  if (column.title.empty()) column.title = source->GetDisplayText();
  column.source = std::move(source);
  columns.insert(columns.begin() + place, std::move(column));
  // Places count from 0 but sort numbers from 1, so those above `place` move up. A column inserted
  // at place 1 turns {1, -2} into {1, -3}.
  for (int16_t& sorted : sortOrder)
    if (std::abs(sorted) > place) sorted = static_cast<int16_t>(sorted + (sorted < 0 ? -1 : 1));
  return true;
}

void CQR_Document::DeleteColumn(int column) {
  if (kind != kList || !HasColumn(column)) return;
  std::vector<int16_t> order = sortOrder;
  std::erase_if(order, [&](int16_t sorted) { return std::abs(sorted) == column + 1; });
  // Must run while the column is still there: it checks the numbers against the present columns
  // and takes the group's cell out of each. Only then do the numbers shift: deleting column 1
  // makes {1, -2, 3} first {1, 3}, then {1, 2}.
  SetSortOrder(order);
  columns.erase(columns.begin() + column);
  for (int16_t& sorted : sortOrder)
    if (std::abs(sorted) > column) sorted = static_cast<int16_t>(sorted - (sorted < 0 ? -1 : 1));
}

void CQR_Document::MoveColumn(int from, int to) {
  if (kind != kList || !HasColumn(from) || !HasColumn(to) || from == to) return;
  const auto first = columns.begin() + std::min(from, to),
             end = columns.begin() + std::max(from, to) + 1;
  // Moves one column and shifts those between by one: from 0 to 2, A B C becomes B C A. The sort
  // numbers follow their columns, so {1, -3} becomes {3, -2}. Cells need no change, as the order
  // of the groups stays.
  std::rotate(first, from < to ? first + 1 : end - 1, end);
  for (int16_t& sorted : sortOrder) {
    int place = std::abs(sorted) - 1;
    if (place == from) {
      place = to;
    } else if (from < place && place <= to) {
      --place;
    } else if (to <= place && place < from) {
      ++place;
    }
    sorted = static_cast<int16_t>(sorted < 0 ? -place - 1 : place + 1);
  }
}

// Drops numbers without a column and repeated ones, whatever their sign: with three columns, {2,
// -2, 9} leaves {2}. Columns that were sorted before keep their cells, even at another level.
void CQR_Document::SetSortOrder(const std::vector<int16_t>& order) {
  std::vector<int16_t> sound;
  for (const int16_t sorted : order) {
    const auto isSame = [&](int16_t other) { return std::abs(other) == std::abs(sorted); };
    if (HasColumn(std::abs(sorted) - 1) && std::ranges::none_of(sound, isSame))
      sound.push_back(sorted);
  }
  if (kind == kList) {
    for (QRColumn& column : columns) {
      std::vector<QRCell> cells;
      for (auto sorted = sound.rbegin(); sorted != sound.rend(); ++sorted) {
        const auto before = std::ranges::find_if(
            sortOrder, [&](int16_t other) { return std::abs(other) == std::abs(*sorted); });
        // Finds the old row from the end: of three sorted columns, the first had row 2 and the
        // last row 0. A column not sorted before gets a new cell.
        cells.push_back(before == sortOrder.end()
                            ? NewCell(false)
                            : column.cells[static_cast<size_t>(sortOrder.end() - before - 1)]);
      }
      cells.push_back(std::move(column.cells.back()));
      column.cells = std::move(cells);
    }
  }
  // Last, because the old order was needed to find the cells.
  sortOrder = std::move(sound);
}

void CQR_Document::SetKind(Kind newKind) {
  // Choosing the same kind again changes nothing, while another kind discards the columns and the
  // order.
  if (newKind == kind) return;
  kind = newKind;
  columns.clear();
  sortOrder.clear();
  if (kind == kList) return;
  columns.resize(kCrossTableSize);
  for (QRColumn& column : columns) column.cells.resize(kCrossTableSize);
}

// The pointer holds only until columns or the sort order change.
QRCell* CQR_Document::CellAt(int column, int row) {
  if (!HasColumn(column) || row < 0 || row >= CountRows()) return nullptr;
  return &columns[static_cast<size_t>(column)].cells[static_cast<size_t>(row)];
}

QRLook* CQR_Document::LookAt(int column, int line) {
  if (!HasColumn(column)) return nullptr;
  if (line == kQRTitles) return &columns[static_cast<size_t>(column)].titleLook;
  if (line == kQRRecords) return &columns[static_cast<size_t>(column)].recordLook;
  QRCell* cell = CellAt(column, RowOfLine(line));
  return cell ? &cell->look : nullptr;
}

bool CQR_Document::IsLineHidden(int line) const {
  if (columns.empty()) return false;
  // The first column answers for the whole line, as HideLine sets all columns alike.
  const QRColumn& first = columns.front();
  if (line == kQRTitles) return first.hidesTitle;
  if (line == kQRRecords) return first.hidesRecords;
  const QRCell* cell = CellAt(0, RowOfLine(line));
  return cell && cell->isHidden;
}

void CQR_Document::HideLine(int line, bool hides) {
  if (line >= CountRows()) return;  // the total has a code of its own
  for (int column = 0; column < CountColumns(); ++column) {
    if (line == kQRTitles) columns[static_cast<size_t>(column)].hidesTitle = hides;
    if (line == kQRRecords) columns[static_cast<size_t>(column)].hidesRecords = hides;
    if (QRCell* cell = CellAt(column, RowOfLine(line))) cell->isHidden = hides;
  }
}

bool CQR_Document::CanRun() const {
  if (table < 1 || table > CountTables()) return false;
  if (kind == kCrossTable)
    return std::ranges::all_of(columns,
                               [](const QRColumn& column) { return column.source != nullptr; });
  if (std::ranges::all_of(columns, [](const QRColumn& column) { return column.isHidden; }))
    return false;
  for (int line = kQRTotal; line <= CountGroups(); ++line)
    if (line != 0 && !IsLineHidden(line)) return true;
  return false;
}

}  // namespace zv
