/*
 * Declares one chart kind that serves two ways of reading the data, told apart by a flag fixed at
 * construction. Plotted gives the number of rows, and the style and legend counts both follow it,
 * so these three stay equal.
 */
#pragma once

#include "chart/drawing/kinds/chart_kind.h"

namespace zv {

// Points whose places both come from data: from pairs of series, or from the categories and each
// series.
class PointChart : public ChartKind {
 public:
  explicit PointChart(bool usesCategories) : fUsesCategories(usesCategories) {}

  std::span<const KindOption> Options() const override;
  size_t StoredSize() const override { return 110; }
  ChartError Check(const ChartData& data, uint8_t scaleKind) const override;
  uint8_t ScaleOf(const ChartData& data) const override;
  size_t StyleCount(const ChartData& data) const override { return Plotted(data); }
  size_t LegendCount(const ChartData& data) const override { return Plotted(data); }
  std::string LegendName(const ChartData& data, size_t entry) const override;
  void Begin(ChartSettings& settings, const ChartData& data) const override;
  void BeginStyle(SeriesStyle& style) const override;
  void Build(ChartLayout& layout) const override;

  size_t Plotted(const ChartData& data) const;
  // The result is a reference, so it must not be used after the list it refers to is gone.
  const ChartValueList& XValues(const ChartData& data, size_t plotted) const;
  const ChartValueList& YValues(const ChartData& data, size_t plotted) const;

 private:
  const bool fUsesCategories;
};

}  // namespace zv
