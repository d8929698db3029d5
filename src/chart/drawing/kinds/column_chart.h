#pragma once

#include <vector>

#include "chart/drawing/kinds/kind_2d.h"

namespace zv {

// Both corners are whole pixels that belong to it.
struct ColumnBox {
  size_t category, series;
  ExactPoint from, to;
};
// Category by category, series by series. The options are those of columns.
std::vector<ColumnBox> ColumnsOf(const CategoryPlot& plot);

class ColumnChart : public CategoryChart {
 public:
  std::span<const KindOption> Options() const override;
  size_t StoredSize() const override { return 10; }
  bool HasDepth() const override { return true; }

 protected:
  void AddMarks(const CategoryPlot& plot) const override;
};

}  // namespace zv
