// The dialogs for the axes of a chart, their titles and grid lines. Each change shows at once.
#pragma once

#include "chart/drawing/chart_record.h"
#include "chart/drawing/options/kind_options.h"

namespace zv {

// False: nothing has changed in the end.
// Its scale where it has values, else its names.
bool RunAxisDialog(ChartRecord& chart, ChartAxisNumber axis, const ShowChart& show);
bool RunAxisTitleDialog(ChartRecord& chart, ChartAxisNumber axis, const ShowChart& show);
bool RunGridLinesDialog(ChartRecord& chart, ChartAxisNumber axis, const ShowChart& show);

}  // namespace zv
