#pragma once

namespace zv {

void InstallListBoxCommands();

}  // namespace zv
