// The dialogs for the legend, the texts beside the marks and the depth of a chart. Each change
// shows at once. Those for its axes: axis_dialogs.h.
#pragma once

#include "chart/drawing/chart_record.h"
#include "chart/drawing/options/kind_options.h"

namespace zv {

// What not all kinds have.
bool HasDepth(const ChartRecord& chart);  // in a plane

// False: nothing has changed in the end.
bool RunValueLabelsDialog(ChartRecord& chart, const ShowChart& show);
bool RunTipsDialog(ChartRecord& chart, const ShowChart& show);
bool RunLegendDialog(ChartRecord& chart, const ShowChart& show);
bool RunDepthDialog(ChartRecord& chart, const ShowChart& show);  // in space: the view

}  // namespace zv
