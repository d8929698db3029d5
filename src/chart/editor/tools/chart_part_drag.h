// Presses inside a selected chart: its legend moves, slices are pulled out.
#pragma once

#include "chart/document/chart_change.h"
#include "toolbox/views/drag/dragger.h"

namespace zv {

class ChartArea;

// The part of the selected chart under the point.
ChartPart ChartPartAt(const ChartObject& chart, DocPoint point);

// Follows the mouse with the selected part. False: there is nothing to drag, or it was a click.
bool DragChartPart(ChartArea& area, VClic& click, const ChartObject& chart, DocPoint from);

}  // namespace zv
