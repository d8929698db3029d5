// Where parts of a frame lie.
#pragma once

#include "toolbox/views/frames/frame.h"

namespace zv {

// A rectangle of the frame, as its window has it.
Rect RectInWindow(const VFrame& frame, VRect inside);
Rect RectOnScreen(const VFrame& frame);

}  // namespace zv
