// Commands on whole selections: under a name, as arrays, and their size.
#pragma once

namespace zv {

void InstallSelectionCommands();

}  // namespace zv
