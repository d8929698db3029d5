// Signs above the objects of a designed form: which have methods, tips, styles, and so on.
#pragma once

#include <cstdint>

#include "forms/model/layout/layout_object.h"

namespace zv {

// `marks`: bits of ObjectMark. `order`: the object's place among those that users reach; 0: none.
// `corner`: of the object in the current port.
void DrawObjectMarks(const LayoutObject& object, uint8_t marks, int64_t order, Point corner);

}  // namespace zv
