// Commands that run other programs.
#pragma once

namespace zv {

void InstallChildCommands();

}  // namespace zv
