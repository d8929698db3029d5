#pragma once

#include "chart/drawing/kinds/kind_2d.h"

namespace zv {

// Areas one behind the other, on one another, or as shares; with a depth, slabs.
class AreaChart : public CategoryChart {
 public:
  std::span<const KindOption> Options() const override;
  size_t StoredSize() const override { return 2; }
  bool HasDepth() const override { return true; }
  ChartError Check(const ChartData& data, uint8_t scaleKind) const override;

 protected:
  bool IsOnTicks() const override { return true; }
  Stacking StackingOf(const ChartLayout& layout) const override;
  int Slices(const ChartLayout& layout, Stacking stacking) const override;
  void AddMarks(const CategoryPlot& plot) const override;
};

}  // namespace zv
