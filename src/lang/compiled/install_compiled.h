// Databases whose methods were compiled.
#pragma once

namespace zv {

// Databases that bring sound code run it from now on.
void InstallCompiledCode();

// Whether the open database brings code. The program's own dialogs run interpreted all the same.
bool HasCompiledCode();

}  // namespace zv
