#pragma once

#include "chart/drawing/kinds/kind_2d.h"

namespace zv {

// Lines with markers or without, or markers alone; with a depth, ribbons.
class LineChart : public CategoryChart {
 public:
  explicit LineChart(bool hasLines) : fHasLines(hasLines) {}

  std::span<const KindOption> Options() const override;
  size_t StoredSize() const override { return 8; }
  bool HasDepth() const override { return fHasLines; }
  void BeginStyle(SeriesStyle& style) const override;

 protected:
  bool StandsOnBase() const override { return false; }
  void AddMarks(const CategoryPlot& plot) const override;
  void AddSample(const ChartLayout& layout, ChartPlan& plan, size_t entry,
                 const Rect& square) const override;

 private:
  const bool fHasLines;
};

// A coloured line of two pixels: what lines that show data begin with.
void BeginDataLine(SeriesStyle& style);

}  // namespace zv
