// The dialog with the options of a kind.
#pragma once

#include "chart/drawing/chart_record.h"
#include "chart/drawing/options/shown_chart.h"

namespace zv {

// Of kinds with categories: across the page, or upright again. Titles of axes keep to their sides.
void SetLying(ChartSettings& settings, bool isLying);

// Some kinds have none.
bool HasKindOptions(const ChartRecord& chart);
// The chart follows each change, and `show` tells. False: nothing has changed in the end.
bool RunKindOptions(ChartRecord& chart, const ShowChart& show);

}  // namespace zv
