#pragma once

namespace zv {

void InstallMenuCommands();

}  // namespace zv
