#pragma once

namespace zv {

// Gives the processes their menu bars and windows, and the rooms below their dialogs.
void InstallShell();

}  // namespace zv
