// The dialogs for what stands around the marks of a chart. Each change shows at once.
#pragma once

#include <functional>

#include "chart/drawing/chart_record.h"

namespace zv {

using ShowChart = std::function<void()>;

// False: nothing has changed in the end.
// Its scale where it has values, else its names.
bool RunAxisDialog(ChartRecord& chart, ChartAxisNumber axis, const ShowChart& show);
bool RunAxisTitleDialog(ChartRecord& chart, ChartAxisNumber axis, const ShowChart& show);
bool RunGridLinesDialog(ChartRecord& chart, ChartAxisNumber axis, const ShowChart& show);
bool RunValueLabelsDialog(ChartRecord& chart, const ShowChart& show);
bool RunTipsDialog(ChartRecord& chart, const ShowChart& show);
bool RunLegendDialog(ChartRecord& chart, const ShowChart& show);
bool RunDepthDialog(ChartRecord& chart, const ShowChart& show);  // in space: the view

}  // namespace zv
