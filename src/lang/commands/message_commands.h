// Commands that write into the window of a process while it works.
#pragma once

namespace zv {

void InstallMessageCommands();

}  // namespace zv
