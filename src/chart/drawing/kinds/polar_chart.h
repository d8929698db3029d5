#pragma once

#include "chart/drawing/kinds/chart_kind.h"

namespace zv {

// Points by distance and angle: of each two series the first has distances, the second degrees from
// twelve o'clock, clockwise.
class PolarChart : public ChartKind {
 public:
  std::span<const KindOption> Options() const override;
  size_t StoredSize() const override { return 2; }
  ChartError Check(const ChartData& data, uint8_t scaleKind) const override;
  size_t StyleCount(const ChartData& data) const override;
  size_t LegendCount(const ChartData& data) const override { return StyleCount(data); }
  std::string LegendName(const ChartData& data, size_t entry) const override;
  void Begin(ChartSettings& settings, const ChartData& data) const override;
  void Build(ChartLayout& layout) const override;
};

}  // namespace zv
