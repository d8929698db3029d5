#pragma once

namespace zv {

void InstallBackupCommands();

}  // namespace zv
