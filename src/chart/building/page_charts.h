// The charts of a page that show records.
#pragma once

#include "chart/document/chart_document.h"

namespace zv {

// They show the records as they are now, without a question. Those whose records can't be read stay
// as they are, and the page doesn't count as changed.
void UpdateCharts(ChartDocument& page);

}  // namespace zv
