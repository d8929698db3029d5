// The commands on other clients, their users and their processes.
#pragma once

namespace zv {

void InstallClientCommands();

}  // namespace zv
