// When a database is backed up, where to, and what of it. The server acts by these settings,
// clients show them. They lie in "Preferences/Backup/Backup.xml" beside the database; without that
// file everything is as usual.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "toolbox/core/calendar.h"
#include "toolbox/core/string.h"

namespace zv {

class VFile;
class VStream;

struct BackupMoment {
  DateRecord date{};
  int32_t time = 0;  // seconds since midnight

  bool IsSet() const { return date.year >= 1; }
  bool operator==(const BackupMoment&) const = default;
  bool operator<(const BackupMoment& other) const {
    return date == other.date ? time < other.time : DateLess(date, other.date);
  }
};

// What the server tells of the last backup.
enum BackupStatus : int16_t {
  kBackupIsWhole = 0,
  kBackupStopped = 1401,
  kBackupHasNoFolder = 1404,
  kBackupDiskIsFull = 1405,
  kBackupIsReadOnly = 1406,
  kBackupOfDamagedDatabase = 1407,
  kBackupLacksFile = 1408,  // one that was to be copied along
};

enum class BackupRhythm : int32_t { kNever, kHourly, kDaily, kWeekly, kMonthly };

struct BackupSettings {
  static constexpr int32_t kNoon = 12 * 3600;
  static constexpr int32_t kLastDayOfMonth = 29;

  // --- The last one ---
  std::string lastPath, lastLogPath;  // as those below
  BackupMoment last;
  int32_t currentSet = 0;  // its number; 0: there was none
  int16_t status = kBackupIsWhole;
  // By how many dates of the plan the next one lies behind now; 0: it follows the last backup.
  int32_t advance = 0;

  // --- What, and where to. Paths have colons, folders end with one. ---
  bool includesStructure = true, includesData = true, includesOtherStructure = false;
  std::vector<std::string> attachedFiles;
  std::string folder;  // empty: the database's own
  bool keepsSets = true;
  int32_t sets = 3;
  bool onlyIfChanged = false, erasesFirst = false;

  // --- When ---
  BackupRhythm rhythm = BackupRhythm::kDaily;
  int32_t everyHours = 1, everyDays = 1, everyWeeks = 1, everyMonths = 1;
  int32_t startTime = 0, dayTime = kNoon;
  struct Weekday {
    bool isOn = false;
    int32_t time = kNoon;
    bool operator==(const Weekday&) const = default;
  };
  std::array<Weekday, 7> weekdays;  // Monday first
  int32_t monthDay = 1, monthTime = kNoon;

  // --- After a failure ---
  bool retriesAsPlanned = true;
  int32_t retryAfter = 0;  // seconds
  bool givesUp = false;
  int32_t failures = 5;

  // --- Kept for others ---
  int32_t segmentSize = 0, compression = 0, redundancy = 0, interlacing = 0;
  bool waitsForTransactions = true;
  int32_t transactionTimeout = 0;
  bool restoresItself = false, integratesLog = true, restartsItself = true;
  bool checksArchive = false, hasLongJournal = false;

  bool operator==(const BackupSettings&) const = default;
};

// Nothing is set when there is no next one. It may lie in the past: then it is due.
BackupMoment BackupNextDate(const BackupSettings& settings, const BackupMoment& now);
// The first date of the plan behind a copy, whenever that was made: late, too, since the server had
// been off.
BackupMoment BackupDateBehind(const BackupSettings& settings, const BackupMoment& copy,
                              const BackupMoment& now);

// `database`: the path of its file, by which the document knows the last backup of each database.
// False: the document can't be read, and the settings stay as they are. A missing one changes
// nothing.
bool ReadBackupSettings(VFile& file, const std::string& database, BackupSettings& settings,
                        VString& error);
// Keeps what the document has of other databases. False: it can't be read or written.
bool WriteBackupSettings(VFile& file, const std::string& database, const BackupSettings& settings,
                         VString& error);

// As the server tells clients of them, in their byte order. `database`: the path of its
// file, for clients of the same machine; empty: for others. Servers of former versions tell less.
void WriteBackupReply(VStream& stream, const BackupSettings& settings, const std::string& database);
void ReadBackupReply(VStream& stream, BackupSettings& settings, std::string& database);
void WriteBackupMoment(VStream& stream, const BackupMoment& moment);
void ReadBackupMoment(VStream& stream, BackupMoment& moment);

}  // namespace zv
