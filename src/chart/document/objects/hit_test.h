// What a press hits: shapes by their lines, and by what they fill.
#pragma once

#include "chart/document/chart_object.h"

namespace zv {

bool HitsObject(const ChartObject& object, DocPoint point);
// The one in front; null: none.
ChartObjectRef ObjectAt(const ChartObjectList& objects, DocPoint point);

}  // namespace zv
