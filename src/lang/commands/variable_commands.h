// Commands on variables, their types, and pointers.
#pragma once

namespace zv {

void InstallVariableCommands();

}  // namespace zv
