// The help tip of controls: one at a time, shown by the application.
#pragma once

#include "platform/base/types.h"

namespace zv {

class VString;

// True: the next tip waits the full delay. Clicks and keys set it; leaving a control whose tip was
// shown clears it.
void SetTipFlag(bool waits);
bool GetTipFlag();

// Beside the frame, or at the place, both in the window's coordinates.
void ShowHelpTip(const VString& text, const Rect& frame, const Point* place = nullptr);

}  // namespace zv
