// The charts of a page that show records.
#pragma once

#include "chart/document/chart_document.h"

namespace zv {

// They show the records as they are now, without a question; where there are none, or they can't be
// read, the chart says so. The page doesn't count as changed.
void UpdateCharts(ChartDocument& page);

}  // namespace zv
