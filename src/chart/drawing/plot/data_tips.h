// What a tip says of the value under the mouse.
#pragma once

#include "chart/drawing/chart_record.h"

namespace zv {

std::string DataTipText(uint8_t kind, const ChartData& data, const ChartSettings& settings,
                        const ChartPoint& point);
// Both values of a place in the plot of points, no more exact than a pixel can tell.
std::string PlaceTipText(const ChartSettings& settings, const Rect& plot, Point inPlot);

}  // namespace zv
