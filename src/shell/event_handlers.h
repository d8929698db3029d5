// What the platform tells about the mouse and the windows, outside the events that processes take.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

void InstallApplicationEventHandlers();  // once, at start-up
// For each window that is registered with a process.
void InstallWindowEventHandlers(WindowRef window);

// Of the last click or press.
bool WasDoubleClick();
bool WasContextualMenuClick();

}  // namespace zv
