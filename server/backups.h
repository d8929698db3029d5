#pragma once

// Copies of the database as it is planned (shell/base/backup_settings.h), and when a client asks.
//
// Neither kind pushes out the other. The sets themselves (backup_sets.h) tell what was done: their
// dates are those of the database in them.

#include <atomic>
#include <ctime>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "server/backup_sets.h"
#include "server/file_copy.h"
#include "server/health.h"
#include "server/loop.h"
#include "server/store.h"
#include "shell/base/backup_settings.h"

namespace zv::server {

class Backups {
 public:
  // Off: only when a client asks. A small database has a set before anybody works with it.
  Backups(Store& store, Loop& loop, HealthCheck& health, const std::string& database, bool isOn);
  ~Backups();
  Backups(const Backups&) = delete;
  Backups& operator=(const Backups&) = delete;

  // `done` gets a BackupStatus.
  void BackUpNow(std::function<void(int16_t)> done);

  // As clients are told, with colon paths.
  BackupSettings Describe();
  std::string GetDatabase() const;
  BackupMoment GetLastRestore() const;  // when a copy was put in the place of the database

 private:
  using Kind = BackupSets::Kind;

  void Look();
  void LookAgain();
  bool IsDue(const BackupMoment& now) const;
  void ReadSettings();
  void FindLastSet();
  void Start(Kind kind);
  [[nodiscard]] bool HoldDatabase();
  int16_t CopyDatabase();  // on a thread
  void CopyFilesToo();
  int16_t CopyFiles();  // on a thread
  void Finish(int16_t status);
  std::filesystem::path Folder() const;
  bool HasChanged() const;  // since the last set

  Store& fStore;
  Loop& fLoop;
  HealthCheck& fHealth;
  const std::filesystem::path fDatabase;
  const BackupSets fSets;
  const bool fIsOn;
  BackupSettings fSettings;
  static constexpr std::pair<time_t, long> kNeverRead{-1, 0};
  std::pair<time_t, long> fRead = kNeverRead;  // when the settings' document had changed
  bool fPlanIsUnread = false;                  // it is there
  BackupMoment fLastPlanned, fLastTry;         // those by hand take no date of the plan
  int fFailures = 0;

  std::vector<std::function<void(int16_t)>> fWaiting, fServed;  // by the one that is made
  Kind fKind = BackupSets::kPlanned;
  std::atomic<bool> fStops = false;
  // The thread's until it has ended:
  std::unique_ptr<NewSet> fNew;
  struct File {
    std::string name;
    std::filesystem::path path;  // empty: it isn't there
  };
  std::vector<File> fFiles;  // that are copied along
  int16_t fStatus = kBackupIsWhole;
  BesideLoop fThread;
};

}  // namespace zv::server
