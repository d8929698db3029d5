// Databases whose methods were compiled.
#pragma once

namespace zv {

// Databases that bring sound code run it from now on.
void InstallCompiledCode();

}  // namespace zv
