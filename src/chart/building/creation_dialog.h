// The dialog in which the user makes a chart of records.
#pragma once

#include "chart/drawing/chart_record.h"

namespace zv {

// The chart fits into the frame. False: he cancelled.
bool RunNewChartDialog(int16_t table, const Rect& frame, ChartRecord& chart);

}  // namespace zv
