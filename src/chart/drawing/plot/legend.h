// The legend: a sample and a name for each series.
#pragma once

#include <functional>

#include "chart/drawing/kinds/chart_kind.h"

namespace zv {

// Draws the sample of an entry into a square. Its marks are parts of the legend.
using LegendSample = std::function<void(ChartPlan& plan, size_t entry, const Rect& square)>;

// Filled and framed as the series is.
void AddBoxSample(ChartPlan& plan, size_t entry, const Rect& square);

// A piece of its line, a marker, or both.
void AddLineSample(ChartPlan& plan, size_t entry, const Rect& square, bool hasLine, bool hasMarker,
                   DotShape marker);

// The last thing that a kind adds: it stands beside all that is there.
void AddLegend(ChartLayout& layout, const LegendSample& sample = AddBoxSample);

}  // namespace zv
