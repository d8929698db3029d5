// The commands on variables of other processes.
#pragma once

namespace zv {

void InstallRemoteVariableCommands();

}  // namespace zv
