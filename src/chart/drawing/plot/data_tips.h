// What a tip says of the value under the mouse.
#pragma once

#include "chart/drawing/chart_record.h"

namespace zv {

std::string DataTipText(uint8_t kind, const ChartData& data, const ChartSettings& settings,
                        const ChartPoint& point);

}  // namespace zv
