// The list that opens below an object, to choose an element of its array.
#pragma once

#include "platform/draw_types.h"

namespace zv {

class VFormObject_Control;

// Below the frame, or above it where there is no room. True: an element was chosen, and the array
// has it as its choice. Else the choice is what it was.
bool RunDropDownList(VFormObject_Control& object, const Rect& frame);

}  // namespace zv
