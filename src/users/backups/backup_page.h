// The pages of the preferences that plan the backups.
#pragma once

namespace zv {

void InstallBackupPages();

}  // namespace zv
