// The windows that methods of a process have opened, one above the other.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

// Closes the windows of the running process from the top down to this level; the lowest one has
// level 1. Nothing happens while a form uses the top window.
void CloseProcessWindowsDownTo(int32_t level);

// The highest level of a window; 0: it isn't one of them.
int32_t FindProcessWindowIndex(WindowRef window);

}  // namespace zv
