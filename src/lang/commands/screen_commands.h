#pragma once

namespace zv {

void InstallScreenCommands();

}  // namespace zv
