// The cells that the designer shows for a report. A list has a column for each of its own and one
// with the names of the lines; below the sources stand the heading, the records, the groups and the
// total. A cross table has three columns and three rows, from 1: its column 0 and row 0 are empty.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "report/report_area.h"
#include "report/run/column_fit.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {

struct QRGridCell {
  std::string text;
  const QRLook* look = nullptr;  // null: a name, which can't be changed here
  QRPlacement placement = kQRPlaceLeft;
  uint8_t statistics = 0;  // shown below the text
  bool isHidden = false;   // it won't be printed
};

class QRGrid {
 public:
  void Build(const QRArea& area, QRSamples& samples);

  int32_t CountColumns() const { return static_cast<int32_t>(fWidths.size()); }
  int32_t CountRows() const { return static_cast<int32_t>(fHeights.size()); }
  const QRGridCell& CellAt(int32_t column, int32_t row) const {
    return fCells[static_cast<size_t>(column * CountRows() + row)];
  }
  // From the corner of the grid.
  VRect CellRect(int32_t column, int32_t row) const;
  int32_t Width() const;
  int32_t Height() const;

  // What lies at a place. -1: nothing.
  struct Hit {
    int32_t column = -1, row = -1;
    int32_t edge = 0;  // of this column, which can be moved; 0: of none
  };
  Hit HitTest(int32_t x, int32_t y) const;

 private:
  void BuildList(const QRArea& area, QRSamples& samples);
  void BuildCrossTable(const QRArea& area);
  void Measure();

  std::vector<int32_t> fWidths, fHeights;
  std::vector<QRGridCell> fCells;  // column by column
};

// The text that is edited in a cell. False: it has none.
bool QRGetCellText(const QRArea& area, int32_t column, int32_t row, std::string& text);
void QRSetCellText(QRArea& area, int32_t column, int32_t row, std::string_view text);

}  // namespace zv
