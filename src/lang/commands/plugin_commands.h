#pragma once

namespace zv {

void InstallPluginCommands();

}  // namespace zv
