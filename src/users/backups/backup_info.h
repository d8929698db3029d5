// What the server tells of its backups.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "shell/base/backup_settings.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Both answer false, and change nothing, when the server is silent.

// `database`: the path of its file, as far as this client runs on the same machine and may write
// the settings beside it; else empty.
bool FetchBackupSettings(BackupSettings& settings, std::string& database);
// Lets `change` work on the stored ones, which are more than the server tells. `settings`: what
// isn't stored yet. False: they can't be read or written. The text says more, if it isn't empty.
bool ChangeBackupSettings(const std::string& database, BackupSettings settings,
                          const std::function<void(BackupSettings&)>& change, VString& error);
bool MayStoreBackupSettings(const std::string& database);
std::string FolderOfBackupSettings(const std::string& database);
// In bytes, as far as this machine sees them; 0: it doesn't.
int64_t GetDatabaseSize(const std::string& database);
int64_t GetRoomForBackups(const std::string& folder);
bool FetchRestoreSettings(BackupMoment& last);

// The folder that was chosen for backups last, by which the next choice begins. Empty: there is
// none.
std::string ReadBackupPathPreference();
void StoreBackupPathPreference(PView path);

// Starts a backup and waits for it. 0, or an error.
int16_t BackUpDatabase();

PStr<255> BackupStatusText(int16_t status);

// As they are now on this machine's clock.
BackupMoment CurrentMoment();

}  // namespace zv
