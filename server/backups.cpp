#include "server/backups.h"

#include <sys/stat.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <ctime>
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

BackupMoment MomentOf(time_t time) {
  tm parts{};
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

fs::path HostPath(const std::string& colons) {
  FSRef item;
  std::string path;
  if (RefFromColonPath(UniView(VText(PView(colons))), &item) != 0 ||
      FSRefMakePath(item, &path) != 0)
    return {};
  return path;
}

}  // namespace

Backups::Backups(Store& store, Loop& loop, HealthCheck& health, const std::string& database,
                 bool isOn)
    : fStore(store),
      fLoop(loop),
      fHealth(health),
      fDatabase(fs::absolute(database)),
      fIsOn(isOn),
      fThread(loop) {
  if (store.WasCopy() && !health.IsDamaged())
    store.SetMeta(kRestored, std::to_string(std::time(nullptr)));
  if (!fIsOn) return;
  Look();
  std::error_code error;
  if (fs::file_size(fDatabase, error) <= HealthCheck::kLargeFile) fThread.Finish();
  fLoop.After(kLookEvery, [this] { LookAgain(); });
}

Backups::~Backups() { fStops = true; }

// --- The plan ---

void Backups::LookAgain() {
  Look();
  fLoop.After(kLookEvery, [this] { LookAgain(); });
}

void Backups::Look() {
  if (fThread.IsRunning() || fStore.IsHeld()) return;
  ReadSettings();
  if (IsDue(Now())) Start(kPlanned);
}

bool Backups::IsDue(const BackupMoment& now) const {
  constexpr int32_t kLeastWait = 60;
  if (fSettings.givesUp && fFailures >= fSettings.failures) return false;
  if (fFailures > 0 && !fSettings.retriesAsPlanned) {
    const time_t again = std::time(nullptr) - std::max(fSettings.retryAfter, kLeastWait);
    return !(MomentOf(again) < fLastTry);
  }
  const BackupMoment& before = fLastTry.IsSet() ? fLastTry : fSettings.last;
  const BackupMoment due = BackupDateAfter(fSettings, before, now);
  return due.IsSet() && (!(now < due) || now < before);  // or a clock was wrong once
}

// A document that can't be read changes nothing.
void Backups::ReadSettings() {
  const fs::path path = fDatabase.parent_path() / kSettingsFile;
  std::error_code error;
  const auto written = fs::last_write_time(path, error);
  if (!error && written != fRead) {
    fRead = written;
    BackupSettings read = fSettings;
    VText problem;
    VFile file{VText(PView(ColonPathOf(path)))};
    if (ReadBackupSettings(file, GetDatabase(), read, problem)) {
      fSettings = std::move(read);
    } else {
      std::fprintf(stderr, "%s can't be read; backups go on as before\n", path.c_str());
    }
  }
  FindLastSet();
}

void Backups::FindLastSet() {
  fSettings.currentSet = 0;
  fSettings.last = {};
  fSettings.lastPath.clear();
  for (const Kind kind : {kPlanned, kByHand}) {
    const std::vector<Set> sets = ListSets(kind);
    struct stat entry {};
    if (sets.empty() || sets.back().number <= fSettings.currentSet ||
        stat(sets.back().file.c_str(), &entry) != 0)
      continue;
    fSettings.currentSet = sets.back().number;
    fSettings.last = MomentOf(entry.st_mtime);
    fSettings.lastPath = ColonPathOf(sets.back().file);
  }
}

// --- Sets ---

fs::path Backups::Folder() const {
  return fSettings.folder.empty() ? fDatabase.parent_path() : HostPath(fSettings.folder);
}

std::string Backups::NameOfSet(Kind kind, int number) const {
  char digits[16];
  std::snprintf(digits, sizeof digits, " %04d", number);
  return fDatabase.stem().string() + (kind == kByHand ? " by hand" : "") + digits;
}

std::vector<Backups::Set> Backups::ListSets(Kind kind) const {
  constexpr size_t kMostDigits = 9;
  std::vector<Set> sets;
  std::error_code error;
  const std::string prefix = fDatabase.stem().string() + (kind == kByHand ? " by hand " : " ");
  for (const fs::directory_entry& entry : fs::directory_iterator(Folder(), error)) {
    const std::string name = entry.path().stem().string();
    if (entry.path().extension() != fDatabase.extension() || !name.starts_with(prefix)) continue;
    const std::string digits = name.substr(prefix.size());
    if (!digits.empty() && digits.size() <= kMostDigits &&
        digits.find_first_not_of("0123456789") == std::string::npos)
      sets.push_back({std::stoi(digits), entry.path()});
  }
  std::ranges::sort(sets, {}, &Set::number);
  return sets;
}

void Backups::RemoveOldSets(Kind kind, size_t keeps) const {
  const std::vector<Set> sets = ListSets(kind);
  std::error_code error;
  for (size_t i = 0; i + keeps < sets.size(); ++i) {
    fs::remove(sets[i].file, error);
    fs::remove_all(sets[i].file.parent_path() / sets[i].file.stem(), error);
  }
}

// The file is held: all that was written before lies in it.
bool Backups::HasChanged() const {
  std::error_code error;
  const fs::path set = HostPath(fSettings.lastPath);
  return set.empty() || fs::last_write_time(fDatabase, error) > fs::last_write_time(set, error) ||
         error;
}

// --- Working ---

void Backups::BackUpNow(std::function<void(int16_t)> done) {
  fWaiting.push_back(std::move(done));
  if (!fThread.IsRunning()) Start(kByHand);
}

void Backups::Start(Kind kind) {
  fKind = kind;
  fStatus = kBackupIsWhole;
  ReadSettings();
  if (fStore.IsHeld()) {  // it is being checked
    fLoop.After(std::chrono::seconds(1), [this, kind] {
      if (!fThread.IsRunning()) Start(kind);
    });
    return;
  }
  fLastTry = Now();
  if (fHealth.IsDamaged()) return Finish(kBackupOfDamagedDatabase);
  std::error_code error;
  const fs::path folder = Folder();
  if (!fs::is_directory(folder, error)) return Finish(kBackupHasNoFolder);
  if (!fStore.HoldFile()) return Finish(kBackupDiskIsFull);
  if (kind == kPlanned && fSettings.onlyIfChanged && !HasChanged()) {
    fStore.LetFileChange();
    fFailures = 0;
    return;
  }
  const size_t count = ListSets(kind).size();
  const bool hasRoom = fs::space(folder, error).available > fs::file_size(fDatabase, error);
  if (fSettings.erasesFirst && !hasRoom && count > 1) RemoveOldSets(kind, count - 1);
  const std::string name = NameOfSet(kind, fSettings.currentSet + 1);
  fThread.Start([this, file = folder / (name + fDatabase.extension().string())] { Work(file); },
                [this] {
                  fStore.LetFileChange();
                  Finish(fStatus);
                });
}

void Backups::Work(const fs::path& file) {
  const auto now = fs::file_time_type::clock::now();
  const HeldFile database(fDatabase);
  if (!database.FindProblem().empty()) {
    fStatus = kBackupOfDamagedDatabase;
    return;
  }
  switch (database.CopyTo(file, fStops)) {
    case HeldFile::Copied::kWhole: break;
    case HeldFile::Copied::kFull: fStatus = kBackupDiskIsFull; return;
    case HeldFile::Copied::kFailed: fStatus = kBackupIsReadOnly; return;
    case HeldFile::Copied::kStopped: fStatus = kBackupStopped; return;
  }
  std::error_code error;
  fs::last_write_time(file, now, error);
  fStatus = CopyAttached(file.parent_path() / file.stem());
}

int16_t Backups::CopyAttached(const fs::path& folder) const {
  if (fSettings.attachedFiles.empty()) return kBackupIsWhole;
  std::error_code error;
  fs::create_directories(folder, error);
  fs::permissions(folder, fs::perms::owner_all, error);
  int16_t status = kBackupIsWhole;
  for (const std::string& attached : fSettings.attachedFiles) {
    const fs::path source = HostPath(attached);
    if (!source.empty())
      fs::copy(source, folder / source.filename(),
               fs::copy_options::recursive | fs::copy_options::overwrite_existing |
                   fs::copy_options::skip_symlinks,
               error);
    if (source.empty() || error) status = kBackupLacksFile;
  }
  return status;
}

// The database is whole in either case when only a file beside it is missing.
void Backups::Finish(int16_t status) {
  fSettings.status = status;
  if (status == kBackupIsWhole || status == kBackupLacksFile) {
    fFailures = 0;
    if (fSettings.keepsSets) RemoveOldSets(fKind, static_cast<size_t>(std::max(fSettings.sets, 1)));
  } else {
    ++fFailures;
    std::fprintf(stderr, "%s was not backed up (%d)\n", fDatabase.c_str(), status);
  }
  for (const auto& done : std::exchange(fWaiting, {})) done(status);
}

// --- For clients ---

std::string Backups::GetDatabase() const { return ColonPathOf(fDatabase); }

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
