#pragma once

namespace zv {

void InstallFormulaCommands();

}  // namespace zv
