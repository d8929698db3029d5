#pragma once

namespace zv {

void InstallWindowCommands();

}  // namespace zv
