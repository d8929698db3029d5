// Finds the size of the plot with which a chart fills its frame.
#pragma once

#include "chart/drawing/kinds/chart_kind.h"

namespace zv {

constexpr int kLeastPlot = 10;  // pixels

struct PlotSize {
  int width = 100, height = 100;
};

// `size` is that of the plot, where there is no frame; else it is found, and told. `settings` gets
// the scales that were worked out.
std::shared_ptr<const ChartPlan> LayOutChart(const ChartKind& kind, const ChartData& data,
                                             const Rect& frame, ChartSettings& settings,
                                             bool inSpace, PlotSize& size);

}  // namespace zv
