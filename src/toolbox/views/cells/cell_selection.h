// Which cells of a table are selected, as rectangles that don't overlap, and the current cell,
// which need not be one of them.
#pragma once

#include <cstdint>
#include <limits>
#include <vector>

namespace zv {

// Columns and rows count from 1, and the last ones are inside.
struct VCellRange {
  int32_t firstColumn = 0, firstRow = 0, lastColumn = 0, lastRow = 0;

  bool IsEmpty() const {
    return lastColumn == 0 || lastRow == 0 || lastColumn < firstColumn || lastRow < firstRow;
  }
  bool operator==(const VCellRange&) const = default;
};
constexpr int32_t kToTheEnd = std::numeric_limits<int32_t>::max();  // as a last column or row

enum class CellSelectMode { kOnly, kAdd, kRemove };

class CellSelection {
 public:
  struct Cell {
    int32_t column = 0, row = 0;  // 0: none
    bool operator==(const Cell&) const = default;
  };

  void Select(const VCellRange& range, CellSelectMode mode);
  bool IsSelected(int32_t column, int32_t row) const;
  const std::vector<VCellRange>& GetRanges() const { return fRanges; }

  const Cell& GetCurrentCell() const { return fCurrent; }
  void SetCurrentCell(const Cell& cell) { fCurrent = cell; }
  void ChooseCurrentCell();  // unless it is selected, the selected one nearest to the first cell
  void GoToCell(const Cell& cell);  // which is selected alone, if it wasn't

  // Follows the table.
  void InsertColumns(int32_t at, int32_t count);
  void DeleteColumns(int32_t at, int32_t count);
  void InsertRows(int32_t at, int32_t count);
  void DeleteRows(int32_t at, int32_t count);

 private:
  void Cut(const VCellRange& range);
  void Join();
  void Deleted(int32_t& current, int32_t at, int32_t count);

  std::vector<VCellRange> fRanges;
  Cell fCurrent;
};

}  // namespace zv
