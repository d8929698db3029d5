// Commands that write into the window of a process while it works.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

// Its content becomes the ground of the look, and the next message begins at the top left.
void EmptyTextWindow(WindowRef window);

void InstallMessageCommands();

}  // namespace zv
