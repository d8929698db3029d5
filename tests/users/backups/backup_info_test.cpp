#include "users/backups/backup_info.h"

#include "tests/data/pseudores/structure_fixture.h"
#include "toolbox/core/preferences.h"

namespace zv {
namespace {

using BackupInfoTest = StructureResourcesTest;

TEST_P(BackupInfoTest, TheLastFolderIsKeptWithTheDatabase) {
  EXPECT_EQ(ReadBackupPathPreference(), "");
  StoreBackupPathPreference("Disk:Backups:");
  EXPECT_EQ(ReadBackupPathPreference(), "Disk:Backups:");
  StoreBackupPathPreference("Disk:" + std::string(250, 'x'));  // has no room
  EXPECT_EQ(ReadBackupPathPreference(), "Disk:Backups:");
  EXPECT_EQ(TakePreferenceFailure(), 0);
}

INSTANTIATE_TEST_SUITE_P(Server, BackupInfoTest, testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
