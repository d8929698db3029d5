#pragma once

namespace zv {

void InstallFontCommands();

}  // namespace zv
