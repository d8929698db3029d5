#pragma once

namespace zv {

void InstallPrintCommands();

}  // namespace zv
