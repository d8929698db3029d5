// The commands on the numbered settings of the running system.
#pragma once

namespace zv {

void InstallParameterCommands();

}  // namespace zv
