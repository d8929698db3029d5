// The commands that start processes, look at them, and let them take turns.
#pragma once

namespace zv {

void InstallProcessCommands();

}  // namespace zv
