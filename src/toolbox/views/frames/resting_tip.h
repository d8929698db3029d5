#pragma once

#include <cstdint>

namespace zv {

class VFrame;

// The tip of what lies under the mouse since `mouseCame` (ticks): the frame there, or one around it
// up to `around`, says what it is (VFrame::GetTip). Beside a tip that shows the next one comes at
// once. The port is the window's. False: the mouse hasn't rested long enough.
bool ShowRestingTip(VFrame* underMouse, const VFrame* around, uint32_t mouseCame);

}  // namespace zv
