// The charts of a page that show records.
#pragma once

#include "chart/document/chart_document.h"

namespace zv {

// They show the records as they are now, without a question; where there are none, or they can't be
// read, the chart says so. Before the process has selected any, the chart stays as it was saved. The
// page doesn't count as changed.
void UpdateCharts(ChartDocument& page);

}  // namespace zv
