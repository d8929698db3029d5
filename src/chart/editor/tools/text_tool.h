// Where a press of the text tool goes.
#pragma once

#include "chart/document/chart_object.h"

namespace zv {

class ChartArea;
class VClic;

// One that can be written in; null: none.
ChartObjectRef TextAt(const ChartObjectList& objects, DocPoint point);

// An empty text in the box that the user drags. A mere press begins it there, in the usual width.
ChartObject NewText(ChartArea& area, VClic& click, DocPoint from);
// The same in the usual width.
ChartObject NewTextAround(const ChartArea& area, DocPoint middle);

}  // namespace zv
