#pragma once

namespace zv {

void InstallLibraryCommands();

}  // namespace zv
