/*
 * Checks two stores of backup settings: the folder used last, kept as a preference, and the
 * settings of a database, changed through a callback. A value that can't be stored must leave the
 * earlier one in place, and a change of one setting must leave the others alone.
 */
#include "users/backups/backup_info.h"

#include "tests/data/pseudores/structure_fixture.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/string.h"
#include "toolbox/system/files/document_path.h"

namespace zv {
namespace {

using BackupInfoTest = StructureResourcesTest;

TEST_P(BackupInfoTest, TheLastFolderIsKeptWithTheDatabase) {
  EXPECT_EQ(ReadBackupPathPreference(), "");
  StoreBackupPathPreference("Disk:Backups:");
  EXPECT_EQ(ReadBackupPathPreference(), "Disk:Backups:");
  StoreBackupPathPreference("Disk:" + std::string(250, 'x'));  // has no room
  EXPECT_EQ(ReadBackupPathPreference(), "Disk:Backups:");
  // A path that is too long is passed over without leaving a failure for the next caller to find.
  EXPECT_EQ(TakePreferenceFailure(), 0);
}

TEST_P(BackupInfoTest, WhatTheServerDoesNotTellStaysInTheDocument) {
  const std::string database = ColonPath(TestHomeFolder()) + ":own.zvdb";
  VText error;
  // Each call opens the settings anew and sets one field, so the last call below sees whether the
  // earlier fields outlived the later writes.
  const auto change = [&](auto BackupSettings::*value, auto wanted) {
    return ChangeBackupSettings(
        database, {}, [&](BackupSettings& settings) { settings.*value = wanted; }, error);
  };
  ASSERT_TRUE(change(&BackupSettings::compression, 2));
  ASSERT_TRUE(change(&BackupSettings::hasLongJournal, true));
  ASSERT_TRUE(change(&BackupSettings::everyDays, 3));
  ASSERT_TRUE(ChangeBackupSettings(
      database, {},
      [](const BackupSettings& settings) {
        EXPECT_EQ(settings.compression, 2);
        EXPECT_TRUE(settings.hasLongJournal);
        EXPECT_EQ(settings.everyDays, 3);
      },
      error));
}

INSTANTIATE_TEST_SUITE_P(Server, BackupInfoTest, testing::Values(std::vector<std::string>{}));

}  // namespace
}  // namespace zv
