#pragma once

namespace zv {

// Processes, events, windows and the program's own messages, for plug-ins and the toolbox.
void InstallSystemCalls();

}  // namespace zv
