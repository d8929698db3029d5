// Where new charts go on a page.
#pragma once

#include "chart/document/chart_document.h"

namespace zv {

// Pixels. Further charts of a page are half as large as the first one.
Rect FrameOfNewChart(const ChartDocument& page);
// The top left corner: right of what is there, or below it where the sheet ends.
DocPoint PlaceBeside(const ChartDocument& page, const DocRect& chart);

}  // namespace zv
