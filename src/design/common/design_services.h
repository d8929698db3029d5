#pragma once

namespace zv {

// What plug-ins ask of the design environment: to make methods, and to open them.
void InstallDesignServices();

}  // namespace zv
