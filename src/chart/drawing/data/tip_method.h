// The project method that a chart names for its tips.
#pragma once

#include "chart/drawing/chart_record.h"

namespace zv {

// It gets the area of the page, the number of the chart, the category and the series. Charts come
// from files too: one that typed formulas may not call doesn't run, and the debug log tells it.
void CallTipMethod(const DataTips& tips, int32_t area, int32_t chart, const ChartPoint& point);

}  // namespace zv
