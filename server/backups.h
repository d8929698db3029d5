#pragma once

// Copies of the database as it is planned (shell/base/backup_settings.h), and when a client asks.
//
// Each is a set with a number: "contacts 0012.zvdb", and a folder "contacts 0012" for other files
// that are copied along. Sets that clients have asked for are called "contacts by hand 0013.zvdb";
// neither kind pushes out the other. The sets themselves tell what was done: their dates are those
// of the database in them.

#include <atomic>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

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

  // Joins one that is under way. `done` gets a BackupStatus.
  void BackUpNow(std::function<void(int16_t)> done);

  // As clients are told, with colon paths.
  BackupSettings Describe();
  std::string GetDatabase() const;
  BackupMoment GetLastRestore() const;  // when a copy was put in the place of the database

 private:
  enum Kind { kPlanned, kByHand };
  struct Set {
    int number = 0;
    std::filesystem::path file;
  };

  void Look();
  void LookAgain();
  bool IsDue(const BackupMoment& now) const;
  void ReadSettings();
  void FindLastSet();
  void Start(Kind kind);
  void Work(const std::filesystem::path& file);  // on a thread
  int16_t CopyAttached(const std::filesystem::path& folder) const;
  void Finish(int16_t status);
  std::vector<Set> ListSets(Kind kind) const;  // the oldest first
  void RemoveOldSets(Kind kind, size_t keeps) const;
  std::string NameOfSet(Kind kind, int number) const;
  std::filesystem::path Folder() const;
  bool HasChanged() const;  // since the last set

  Store& fStore;
  Loop& fLoop;
  HealthCheck& fHealth;
  const std::filesystem::path fDatabase;
  const bool fIsOn;
  BackupSettings fSettings;
  std::filesystem::file_time_type fRead{};  // the settings' own time
  BackupMoment fLastTry;
  int fFailures = 0;

  std::atomic<bool> fStops = false;
  BesideLoop fThread;
  Kind fKind = kPlanned;
  int16_t fStatus = kBackupIsWhole;  // the thread's until it has ended
  std::vector<std::function<void(int16_t)>> fWaiting;
};

}  // namespace zv::server
