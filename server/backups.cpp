/*
 * Makes sets of copies of the database, as planned or when a client asks. A look once a minute on
 * the loop starts what is due. Start has the store hold its file, a thread copies it, and back on
 * the loop the file is let go before a second run of the thread copies the attached files. Finish
 * then tells those who asked, clears away old sets and starts again for whoever has asked
 * meanwhile. While the thread runs, fNew, fFiles and fStatus are its own, so the loop starts
 * nothing else until it has ended.
 */
#include "server/backups.h"

#include <sys/stat.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <iterator>
#include <utility>

#include "platform/files/catalog.h"
#include "toolbox/core/string.h"
#include "toolbox/system/files/file.h"

namespace zv::server {
namespace {

namespace fs = std::filesystem;

constexpr auto kLookEvery = std::chrono::minutes(1);
constexpr char kRestored[] = "restored";
constexpr char kSettingsFile[] = "Preferences/Backup/Backup.xml";

// Local date and seconds of the day: 13:05:10 gives 13 * 3600 + 5 * 60 + 10 = 47110. tm counts
// months from 0 and years from 1900, hence the additions.
BackupMoment MomentOf(time_t time) {
  tm parts{};
  tzset();  // the machine may have another zone now
  localtime_r(&time, &parts);
  return {{static_cast<int16_t>(parts.tm_mday), static_cast<int16_t>(parts.tm_mon + 1),
           static_cast<int16_t>(parts.tm_year + 1900)},
          parts.tm_hour * 3600 + parts.tm_min * 60 + parts.tm_sec};
}

BackupMoment Now() { return MomentOf(std::time(nullptr)); }

// Of what is there; empty for others.
std::string ColonPathOf(const fs::path& path) {
  FSRef item;
  std::u16string colons;
  if (FSPathMakeRef(fs::absolute(path).string(), &item) != 0 || ColonPathOfRef(item, &colons) != 0)
    return {};
  return std::string(ByteView(VText(colons)));
}

// Empty when the colon path leads nowhere. Start then reports that there is no folder, and
// CopyFiles that a file is lacking.
fs::path HostPath(const std::string& colons) {
  FSRef item;
  std::string path;
  if (RefFromColonPath(UniView(VText(PView(colons))), &item) != 0 ||
      FSRefMakePath(item, &path) != 0)
    return {};
  return path;
}

// Finish asks only after a failure, so neither kBackupIsWhole nor kBackupLacksFile gets here.
const char* ReasonOf(int16_t status) {
  switch (status) {
    case kBackupStopped: return "the server ends";
    case kBackupHasNoFolder: return "the folder for backups isn't there";
    case kBackupDiskIsFull: return "the disk is full";
    case kBackupOfDamagedDatabase: return "it is damaged";
    default: return "the folder for backups can't be written";
  }
}

}  // namespace

Backups::Backups(Store& store, Loop& loop, HealthCheck& health, const std::string& database,
                 bool isOn)
    : fStore(store),
      fLoop(loop),
      fHealth(health),
      fDatabase(fs::absolute(database)),
      fSets(fDatabase),
      fIsOn(isOn),
      fThread(loop) {
  // Writes into the database, so not into a damaged one. GetLastRestore reads it again.
  if (store.WasCopy() && !health.IsDamaged())
    store.SetMeta(kRestored, std::to_string(std::time(nullptr)));
  if (!fIsOn) return;
  ReadSettings();
  // Needs the settings just read: they say which folder it is.
  fSets.RemoveUnfinished(Folder());
  Look();
  std::error_code error;
  // If the size can't be had, file_size returns the highest number there is, and the database
  // counts as a large one.
  if (fs::file_size(fDatabase, error) <= HealthCheck::kLargeFile) fThread.Finish();
  fLoop.After(kLookEvery, [this] { LookAgain(); });
}

// The copying functions are handed fStops and give up. fThread is the last member and so the first
// to be destroyed, while what it works on still exists.
Backups::~Backups() { fStops = true; }

// --- The plan ---

void Backups::LookAgain() {
  Look();
  fLoop.After(kLookEvery, [this] { LookAgain(); });
}

void Backups::Look() {
  if (fThread.IsRunning() || fStore.IsHeld()) return;
  ReadSettings();
  if (IsDue(Now())) Start(BackupSets::kPlanned);
}

// After a failure the wait counts from the last try, unless the plan itself is to decide. With
// retryAfter at 10 the wait is still 60 seconds: after a try at 10:00:00, 10:00:59 is too early
// and 10:01:00 is due.
bool Backups::IsDue(const BackupMoment& now) const {
  constexpr int32_t kLeastWait = 60, kSummerTime = 3600;
  const bool waitsForPlan =
      fSettings.retriesAsPlanned || (fSettings.givesUp && fFailures >= fSettings.failures);
  if (fFailures > 0 && !waitsForPlan) {
    const time_t again = std::time(nullptr) - std::max(fSettings.retryAfter, kLeastWait);
    return !(MomentOf(again) < fLastTry);
  }
  // After a start of the server there was no try yet, and the date of the last planned set stands
  // in for it.
  const BackupMoment& before = fLastTry.IsSet() ? fLastTry : fLastPlanned;
  const BackupMoment due = BackupDateBehind(fSettings, before, now);
  // A last try more than an hour ahead of the clock can't come from the end of summer time. Tried
  // at 2:50, now 2:05: one hour on is 3:05, so nothing is wrong. Tried at 5:00, now 2:00: 3:00 is
  // still before it, and the copy is due at once instead of after hours or years.
  const bool wasClockWrong = MomentOf(std::time(nullptr) + kSummerTime) < before;
  return due.IsSet() && (!(now < due) || wasClockWrong);
}

// A document that can't be read changes nothing. It may say that more copies stay, though.
void Backups::ReadSettings() {
  const fs::path path = fDatabase.parent_path() / kSettingsFile;
  struct stat entry {};
  const bool isReached = stat(path.c_str(), &entry) == 0;
  const std::pair changed(entry.st_ctim.tv_sec, entry.st_ctim.tv_nsec);  // also by new rights
  // Without a document the settings stay as they were last. Forgetting the time lets one that
  // comes back with the same time be read again. On other errors the time is 0, which differs from
  // kNeverRead: the problem is reported once and not with every look.
  if (!isReached && (errno == ENOENT || errno == ENOTDIR)) {
    fPlanIsUnread = false;
    fRead = kNeverRead;
  } else if (changed != fRead) {
    fRead = changed;
    // Read into a copy, so that a fault halfway through leaves fSettings whole.
    BackupSettings read = fSettings;
    VText problem;
    VFile file{VText(PView(ColonPathOf(path)))};
    fPlanIsUnread = !isReached || !ReadBackupSettings(file, GetDatabase(), read, problem);
    if (fPlanIsUnread) {
      std::fprintf(stderr,
                   "%s can't be read; backups go on as before, and stay while there is room\n",
                   path.c_str());
    } else {
      fSettings = std::move(read);
      if (fSettings.rhythm == BackupRhythm::kNever)  // perhaps for another database of the folder
        std::fprintf(stderr, "%s is never copied: so says %s\n", fDatabase.c_str(), path.c_str());
    }
  }
  // Also when the document hasn't changed: sets come and go without it, and settings newly read
  // don't know the last one.
  FindLastSet();
}

// Both kinds share one row of numbers, and the highest is the current set. With planned set 12 and
// set 13 by hand, currentSet is 13 and the next gets 14, but fLastPlanned keeps the date of 12, so
// the plan isn't put off by what clients ask for.
void Backups::FindLastSet() {
  fSettings.currentSet = 0;
  fSettings.last = fLastPlanned = {};
  fSettings.lastPath.clear();
  for (const Kind kind : {BackupSets::kPlanned, BackupSets::kByHand}) {
    const std::optional<BackupSets::Set> last = fSets.FindLast(Folder(), kind);
    struct stat entry {};
    if (!last || last->number <= fSettings.currentSet || stat(last->file.c_str(), &entry) != 0)
      continue;
    fSettings.currentSet = last->number;
    fSettings.last = MomentOf(entry.st_mtime);
    if (kind == BackupSets::kPlanned) fLastPlanned = fSettings.last;
    fSettings.lastPath = ColonPathOf(last->file);
  }
}

// A folder that is set but isn't there gives an empty path, not the database's own folder: copies
// don't go silently to another place.
fs::path Backups::Folder() const {
  return fSettings.folder.empty() ? fDatabase.parent_path() : HostPath(fSettings.folder);
}

// The file is held: all that was written before lies in it. A set that is dated later than now was
// made by a wrong clock, and says nothing.
bool Backups::HasChanged() const {
  // Compares with the current set of either kind. Each error counts as a change, so a copy is
  // rather made once too often. The last error is asked for after the comparison, since only the
  // call there sets it.
  std::error_code error;
  const auto copied = fs::last_write_time(HostPath(fSettings.lastPath), error);
  return error || copied > fs::file_time_type::clock::now() ||
         fs::last_write_time(fDatabase, error) > copied || error;
}

// --- Working ---

// Whoever asks while one is made wants what he has changed since in his own.
void Backups::BackUpNow(std::function<void(int16_t)> done) {
  // If one is being made, `done` waits for its Finish, which starts another.
  fWaiting.push_back(std::move(done));
  if (!fThread.IsRunning()) Start(BackupSets::kByHand);
}

void Backups::Start(Kind kind) {
  fKind = kind;
  fStatus = kBackupIsWhole;
  ReadSettings();
  // Nothing has been taken from fWaiting yet, so whoever waits is served by the later try, or by
  // another copy that starts before it.
  if (fStore.IsHeld()) {  // it is being checked
    fLoop.After(std::chrono::seconds(1), [this, kind] {
      if (!fThread.IsRunning()) Start(kind);
    });
    return;
  }
  // Before the first way out: Finish answers only those in fServed. Who asks from now on gets into
  // fWaiting and has the next one.
  std::ranges::move(std::exchange(fWaiting, {}), std::back_inserter(fServed));
  if (kind == BackupSets::kPlanned) fLastTry = Now();
  if (fHealth.IsDamaged()) return Finish(kBackupOfDamagedDatabase);
  std::error_code error;
  const fs::path folder = Folder();
  if (!fs::is_directory(folder, error)) return Finish(kBackupHasNoFolder);
  // From here on the file is held, and each way out has to let it change again.
  if (!HoldDatabase()) return Finish(kBackupDiskIsFull);
  // Not when somebody waits for a copy: he gets one even of an unchanged database. Finish isn't
  // called, as there is no new set to report; fLastTry stays at now, so the plan goes on from
  // here.
  if (kind == BackupSets::kPlanned && fServed.empty() && fSettings.onlyIfChanged && !HasChanged()) {
    fStore.LetFileChange();
    fFailures = 0;
    return;
  }
  const size_t count = fSets.List(folder, kind).size();
  const bool hasRoom = fs::space(folder, error).available > fs::file_size(fDatabase, error);
  // While the plan can't be read, Finish removes nothing, and sets go only for want of room, one
  // for each copy. With 3 sets planned and 4 there, the oldest goes; with 3 there, none does.
  const size_t least = fPlanIsUnread ? static_cast<size_t>(std::max(fSettings.sets, 1)) : 1;
  if ((fSettings.erasesFirst || fPlanIsUnread) && !hasRoom && count > least)
    fSets.RemoveOld(folder, kind, count - 1);
  // If no place can be made for it, it keeps the error, which CopyDatabase turns into a status.
  fNew = std::make_unique<NewSet>(fSets, folder, kind, fSettings.currentSet + 1);
  fFiles.clear();
  // Looked up here, so that the thread needs nothing of fSettings.
  for (const std::string& file : fSettings.attachedFiles) fFiles.push_back({file, HostPath(file)});
  fThread.Start([this] { fStatus = CopyDatabase(); },
                [this] {
                  fStore.LetFileChange();
                  CopyFilesToo();
                });
}

// Each copy tells then whose it is.
bool Backups::HoldDatabase() {
  // The owner is written before the file is held, so that it lies in the copy, and only if it
  // differs: each write would make the database look changed to HasChanged.
  try {
    if (fStore.Meta(BackupSets::kOwnerKey) != fSets.GetOwner())
      fStore.SetMeta(BackupSets::kOwnerKey, fSets.GetOwner());
    return fStore.HoldFile();
  } catch (const StorageError&) {
    return false;
  }
}

int16_t Backups::CopyDatabase() {
  if (const std::error_code& error = fNew->GetError())
    return error == std::errc::no_space_on_device ? kBackupDiskIsFull : kBackupIsReadOnly;
  // Taken before copying and given to the copy as its date: what is written from now on is later
  // than the set and counts as a change.
  const auto now = fs::file_time_type::clock::now();
  const HeldFile database(fDatabase);
  if (!database.FindProblem().empty()) return kBackupOfDamagedDatabase;
  switch (database.CopyTo(fNew->Database(), fStops)) {
    case HeldFile::Copied::kWhole: break;
    case HeldFile::Copied::kFull: return kBackupDiskIsFull;
    case HeldFile::Copied::kFailed: return kBackupIsReadOnly;
    case HeldFile::Copied::kStopped: return kBackupStopped;
  }
  std::error_code error;
  fs::last_write_time(fNew->Database(), now, error);
  // With files to come the set stays unfinished; CopyFiles finishes it.
  return !fFiles.empty() || fNew->Finish() ? kBackupIsWhole : kBackupIsReadOnly;
}

// They may take long: nobody waits for them, and the database may change meanwhile.
void Backups::CopyFilesToo() {
  if (fStatus != kBackupIsWhole || fFiles.empty()) return Finish(fStatus);
  fThread.Start([this] { fStatus = CopyFiles(); }, [this] { Finish(fStatus); });
}

// A file that fails doesn't end it: the others are still copied and the set still counts, but it
// is noted as incomplete, which matters for what RemoveOld keeps.
int16_t Backups::CopyFiles() {
  int16_t status = kBackupIsWhole;
  for (const auto& [name, source] : fFiles) {
    if (!source.empty() && CopyTree(source, fNew->PlaceFor(source), IsPartOfSet, fStops)) continue;
    // Asked first, since CopyTree also fails when it was told to stop, and then the file isn't to
    // blame.
    if (fStops) return kBackupStopped;
    status = kBackupLacksFile;
    fNew->NoteMissing();
    std::fprintf(stderr, "%s is not copied along, or not all of it\n",
                 source.empty() ? name.c_str() : source.c_str());
  }
  return fNew->Finish() ? status : int16_t{kBackupIsReadOnly};
}

// The database is whole in either case when only a file beside it is missing.
void Backups::Finish(int16_t status) {
  // On the loop, for each try that went past the waiting in Start, except one that found nothing
  // changed. Old sets go only now that the new one counts, and only those of its kind.
  fSettings.status = status;
  if (status == kBackupIsWhole || status == kBackupLacksFile) {
    std::fprintf(stderr, "%s was copied to %s\n", fDatabase.c_str(), fNew->Result().c_str());
    fFailures = 0;
    if (fSettings.keepsSets && !fPlanIsUnread)
      fSets.RemoveOld(Folder(), fKind, static_cast<size_t>(std::max(fSettings.sets, 1)));
  } else {
    ++fFailures;
    std::fprintf(stderr, "%s was not backed up: %s\n", fDatabase.c_str(), ReasonOf(status));
  }
  // An unfinished set is cleared away here, before the next one is begun. fServed is emptied
  // before the calls, so that a `done` may ask for another copy.
  fNew.reset();
  for (const auto& done : std::exchange(fServed, {})) done(status);
  if (!fWaiting.empty()) Start(BackupSets::kByHand);
}

// --- For clients ---

std::string Backups::GetDatabase() const { return ColonPathOf(fDatabase); }

// An empty folder is told as the database's own, with the colon at its end that marks a folder.
BackupSettings Backups::Describe() {
  ReadSettings();
  BackupSettings told = fSettings;
  if (told.folder.empty()) told.folder = ColonPathOf(fDatabase.parent_path()) + ":";
  told.advance = fFailures > 0 ? 1 : 0;
  return told;
}

BackupMoment Backups::GetLastRestore() const {
  const std::string seconds = fStore.Meta(kRestored);
  return seconds.empty() ? BackupMoment() : MomentOf(std::stoll(seconds));
}

}  // namespace zv::server
