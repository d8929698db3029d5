// The interpreter at the service of other rooms.
#pragma once

namespace zv {

// Runs methods and formulas for the rooms below, and tells messages about errors which line runs.
void InstallInterpreter();

}  // namespace zv
