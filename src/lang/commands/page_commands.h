#pragma once

namespace zv {

void InstallPageCommands();

}  // namespace zv
