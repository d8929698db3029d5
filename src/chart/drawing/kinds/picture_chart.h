/*
 * A category chart that replaces the steps putting pictures where columns stand and leaves the
 * rest to CategoryChart.
 */
#pragma once

#include "chart/drawing/kinds/kind_2d.h"

namespace zv {

// Columns made of pictures.
class PictureChart : public CategoryChart {
 public:
  std::span<const KindOption> Options() const override;
  size_t StoredSize() const override { return 18; }

 protected:
  void AddMarks(const CategoryPlot& plot) const override;
  void AddSample(const ChartLayout& layout, ChartPlan& plan, size_t entry,
                 const Rect& square) const override;
};

}  // namespace zv
