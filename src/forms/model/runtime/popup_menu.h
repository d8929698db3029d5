// The menu that objects open to choose an element of their array.
#pragma once

#include "platform/draw_types.h"

namespace zv {

class VFormObject_Control;

// Over the frame, in the window. True: an element was chosen, and the array has it as its choice.
bool RunPopUpMenu(VFormObject_Control& object, const Rect& frame);

}  // namespace zv
