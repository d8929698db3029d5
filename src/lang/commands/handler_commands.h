// The commands that install methods for the program to call.
#pragma once

namespace zv {

void InstallHandlerCommands();

}  // namespace zv
