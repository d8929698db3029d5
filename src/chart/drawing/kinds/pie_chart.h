/*
 * A chart without axes, in which the category takes the part that series have elsewhere: styles
 * and legend entries are counted by category.
 */
#pragma once

#include "chart/drawing/kinds/chart_kind.h"

namespace zv {

// A slice for each category. Angles are degrees from twelve o'clock, clockwise.
class PieChart : public ChartKind {
 public:
  struct Slice {
    double start, extent;
    double Middle() const { return start + extent / 2; }
  };
  // Gives a slice for empty categories too, so that indexes match. The rotation is added to the
  // starts alone, which may therefore pass 360.
  static std::vector<Slice> SlicesOf(const ChartData& data, double rotation);

  std::span<const KindOption> Options() const override;
  size_t StoredSize() const override { return 20; }
  ChartError Check(const ChartData& data, uint8_t scaleKind) const override;
  // Build and the labels look up styles by category.
  size_t StyleCount(const ChartData& data) const override { return data.CategoryCount(); }
  size_t LegendCount(const ChartData& data) const override { return data.CategoryCount(); }
  std::string LegendName(const ChartData& data, size_t entry) const override;
  void Begin(ChartSettings& settings, const ChartData& data) const override;
  void BeginStyle(SeriesStyle& style) const override;
  void Build(ChartLayout& layout) const override;
};

}  // namespace zv
