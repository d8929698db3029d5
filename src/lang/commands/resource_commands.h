#pragma once

namespace zv {

void InstallResourceCommands();

}  // namespace zv
