// The columns of a cell view: widths, and which of them show. Columns count from 1; 0 is none.
#pragma once

#include <cstdint>
#include <vector>

namespace zv {

class CellColumns {
 public:
  int32_t Count() const { return static_cast<int32_t>(fColumns.size()); }

  // Counts and places outside are cut to what there is.
  void Insert(int32_t at, int32_t count);
  void Delete(int32_t at, int32_t count);
  void Move(int32_t from, int32_t to);

  void SetWidth(int32_t column, int32_t width);  // column 0: every one
  void SetVisible(int32_t column, bool visible);
  bool IsVisible(int32_t column) const;
  void SetZoom(double zoom) { fZoom = zoom; }

  // As they show.
  int32_t Width(int32_t column) const;     // 0: hidden, or no such column
  int64_t Position(int32_t column) const;  // of its left edge
  int64_t TotalWidth() const { return Position(Count() + 1); }
  int32_t AtPosition(int64_t h) const;

 private:
  struct Column {
    int32_t width;
    bool isVisible = true;
  };
  bool Has(int32_t column) const { return column >= 1 && column <= Count(); }

  std::vector<Column> fColumns;
  double fZoom = 1;
};

}  // namespace zv
