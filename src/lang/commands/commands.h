// All commands of the language.
#pragma once

namespace zv {

void InstallCommands();

}  // namespace zv
