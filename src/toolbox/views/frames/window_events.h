// From the events of the application to the frames of a window.
#pragma once

#include "platform/ui_types.h"

namespace zv {

class VWindow;

// Enters windows in the tasks that serve them.
void InstallWindows();

// An event of any kind that belongs to the window: updates draw it, presses activate, move, size,
// close or reach its frames, keys go to the focus. Null events follow the mouse and give idle time.
// The window may be deleted meanwhile.
void HandleWindowEvent(VWindow& window, const EventRecord& event);

}  // namespace zv
