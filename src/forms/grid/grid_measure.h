// The size that parts of a list box need to show all that they have.
#pragma once

#include <cstdint>

namespace zv {

class VFormGrid;

struct GridSize {
  int32_t width = 0, height = 0;
};
GridSize MeasureColumn(VFormGrid& grid, int32_t column);  // its cells
GridSize MeasureHeader(VFormGrid& grid, int32_t column);
GridSize MeasureGrid(VFormGrid& grid);

}  // namespace zv
