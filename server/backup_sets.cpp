/*
 * Names, finds, removes and creates numbered backup copies of a database, each with an optional
 * folder of other files beside it. BackupSets tells its own copies from those of others by an
 * owner text made of machine and path, stored in the copy and in the first line of the folder's
 * contents file. NewSet claims a number by creating a work folder, which the caller fills through
 * Database and PlaceFor. Finish then moves the results to their final names, and the destructor
 * removes what was not finished.
 */
#include "server/backup_sets.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <iterator>
#include <ranges>

#include "server/file_head.h"
#include "server/store.h"

namespace zv::server {
namespace {

namespace fs = std::filesystem;

constexpr char kUnfinished[] = ".new";

// In the folder of a set: whose it is, and then the name of each thing that was copied there.
constexpr char kContents[] = "Contents.txt";
// Also the mark by which IsPartOfSet knows such a folder, so folders made with other words would
// no longer be recognized.
constexpr std::string_view kFirstWords = "Copied along with ";

// Machines that are copies of each other differ by their names at least.
std::string NameOfMachine() {
  // The last byte stays zero, so the name is terminated even if it was cut off.
  char name[256] = {};
  gethostname(name, sizeof name - 1);
  std::string number;
  std::getline(std::ifstream("/etc/machine-id"), number);
  return number.empty() ? name : std::string(name) + " (" + number + ")";
}

std::string FirstLine(const fs::path& folder) {
  std::string line;
  std::getline(std::ifstream(folder / kContents), line);
  return line;
}

// The folder of "Shop 0007.zvdb" is "Shop 0007".
fs::path FilesOf(const BackupSets::Set& set) { return fs::path(set.file).replace_extension(); }

// An empty line stands for what couldn't be copied along.
bool IsWhole(const BackupSets::Set& set) {
  // A set without a folder had nothing to copy along and counts as whole.
  std::ifstream contents(FilesOf(set) / kContents);
  for (std::string line; std::getline(contents, line);)
    if (line.empty()) return false;
  return true;
}

// Somebody may have put things of his own beside them: those stay.
void RemoveCopied(const fs::path& folder) {
  std::error_code error;
  std::ifstream contents(folder / kContents);
  std::string name;
  std::getline(contents, name);
  // The first line, the owner, was read above. Names that could lead out of the folder are
  // skipped.
  while (std::getline(contents, name))
    if (!name.empty() && name != "." && name != ".." && name.find('/') == std::string::npos)
      fs::remove_all(folder / name, error);
  fs::remove(folder / kContents, error);
  // Fails on a folder that isn't empty, which is what keeps the things of others.
  fs::remove(folder, error);
}

// As many as can be read: the folder may lie on another machine.
std::vector<fs::path> ItemsIn(const fs::path& folder) {
  std::vector<fs::path> items;
  std::error_code error;
  for (fs::directory_iterator entry(folder, error); entry != fs::directory_iterator();
       entry.increment(error))
    items.push_back(entry->path());
  return items;
}

// Nobody begins to work with it meanwhile, nor has begun.
void RemoveCopy(const fs::path& file) {
  // A StorageError leaves the copy where it is; RemoveOld looks whether the file is gone before it
  // touches the folder.
  try {
    const DatabaseLock lock(file);
    if (!ReadHead(file).isCopy) return;
    std::error_code error;
    fs::remove(file, error);
    fs::remove(file.string() + ".lock", error);
  } catch (const StorageError&) {
  }
}

}  // namespace

// --- All of them ---

BackupSets::BackupSets(const fs::path& database)
    : fName(database.stem()),
      fExtension(database.has_extension() ? database.extension().string() : ".zvdb"),
      fOwner(NameOfMachine() + ": " + fs::weakly_canonical(database).string()) {}

// At least four digits: number 7 by hand gives "Shop by hand 0007", and 12345 keeps all five.
std::string BackupSets::NameOf(Kind kind, int number) const {
  char digits[16];
  std::snprintf(digits, sizeof digits, " %04d", number);
  return fName + (kind == kByHand ? " by hand" : "") + digits;
}

// Looks at the head first, so that only copies are opened as a Store. One that can't be read
// counts as not own.
bool BackupSets::IsOwn(const fs::path& file) const {
  if (!ReadHead(file).isCopy) return false;
  try {
    return Store(file, Store::kRead).Meta(kOwnerKey) == fOwner;
  } catch (const StorageError&) {
    return false;
  }
}

std::vector<BackupSets::Set> BackupSets::ListNamed(const fs::path& folder, Kind kind) const {
  constexpr size_t kMostDigits = 9;
  std::vector<Set> sets;
  const std::string prefix = fName + (kind == kByHand ? " by hand " : " ");
  for (const fs::path& item : ItemsIn(folder)) {
    const std::string name = item.stem().string();
    if (item.extension() != fExtension || !name.starts_with(prefix)) continue;
    const std::string digits = name.substr(prefix.size());
    // Nine digits fit into an int, so stoi can't overflow. This also keeps the kinds apart: behind
    // the prefix "Shop ", "by hand 0007" isn't a number.
    if (!digits.empty() && digits.size() <= kMostDigits &&
        digits.find_first_not_of("0123456789") == std::string::npos)
      sets.push_back({std::stoi(digits), item});
  }
  // By number, not by name: as text, 10000 would come before 9999.
  std::ranges::sort(sets, {}, &Set::number);
  return sets;
}

std::vector<BackupSets::Set> BackupSets::List(const fs::path& folder, Kind kind) const {
  std::vector<Set> sets = ListNamed(folder, kind);
  std::erase_if(sets, [this](const Set& set) { return !IsOwn(set.file); });
  return sets;
}

std::optional<BackupSets::Set> BackupSets::FindLast(const fs::path& folder, Kind kind) const {
  // Going from the newest down, it opens no more stores than it must, unlike List.
  for (const Set& set : ListNamed(folder, kind) | std::views::reverse)
    if (IsOwn(set.file)) return set;
  return {};
}

void BackupSets::RemoveOld(const fs::path& folder, Kind kind, size_t keeps) const {
  std::vector<Set> sets = List(folder, kind);
  // The newest whole set is spared even if it is older than the ones to keep. Of sets 1 to 5 with
  // keeps 3, where only 2 is whole, 2 leaves the list and keeps becomes 2; then 1 and 3 go, and 2,
  // 4 and 5 stay.
  const auto whole = std::find_if(sets.rbegin(), sets.rend(), IsWhole);
  if (whole != sets.rbegin() && whole != sets.rend()) {
    // The base of a reverse iterator lies one element behind it, hence the step to the next.
    sets.erase(std::next(whole).base());
    keeps = std::max<size_t>(keeps - 1, 1);  // the newest one stays in any case
  }
  // Written as a sum because sets.size() - keeps would wrap around when there are fewer sets than
  // to keep.
  for (size_t i = 0; i + keeps < sets.size(); ++i) {
    RemoveCopy(sets[i].file);
    const fs::path files = FilesOf(sets[i]);
    std::error_code error;
    if (!fs::exists(sets[i].file, error) && FirstLine(files) == std::string(kFirstWords) + fOwner)
      RemoveCopied(files);
  }
}

// A NewSet of the same owner that is still at work here looks just like a leftover, so none may be
// under way in this folder.
void BackupSets::RemoveUnfinished(const fs::path& folder) const {
  std::error_code error;
  for (const fs::path& item : ItemsIn(folder))
    if (item.extension() == kUnfinished && FirstLine(item) == std::string(kFirstWords) + fOwner)
      fs::remove_all(item, error);
}

bool IsPartOfSet(const fs::path& item) {
  std::error_code error;
  return fs::is_directory(item, error) ? FirstLine(item).starts_with(kFirstWords)
                                       : ReadHead(item).isCopy;
}

// --- A new one ---

// Who makes the folder has the number, on disks of the network, too.
NewSet::NewSet(const BackupSets& sets, const fs::path& folder, BackupSets::Kind kind,
               int firstNumber)
    : fExtension(sets.fExtension) {
  // An existing work folder means that the number is taken, and the next one is tried. Other
  // errors end the search with fWork empty and fError set.
  for (int number = firstNumber; fWork.empty(); ++number) {
    fPlace = folder / sets.NameOf(kind, number);
    const fs::path work = fPlace.string() + kUnfinished;
    if (fs::create_directory(work, fError)) {
      std::error_code error;
      // A finished set has no work folder any more, so its final names are checked, too. This
      // comes after creating the folder: checked before, another program could finish the same
      // number in between.
      if (fs::exists(fPlace, error) || fs::exists(fPlace.string() + fExtension, error))
        fs::remove(work, error);
      else
        fWork = work;
    } else if (fError && fError != std::errc::file_exists) {
      return;
    }
  }
  std::error_code unknown;  // to disks that know no rights
  fs::permissions(fWork, fs::perms::owner_all, unknown);
  std::ofstream(fWork / kContents) << kFirstWords << sets.GetOwner() << '\n';
}

NewSet::~NewSet() {
  std::error_code error;
  // After a Finish without other files, this clears away the work folder that the database has
  // left.
  if (!fWork.empty()) fs::remove_all(fWork, error);
}

fs::path NewSet::Database() const { return fWork / (fPlace.filename().string() + fExtension); }

fs::path NewSet::Result() const { return fPlace.string() + fExtension; }

fs::path NewSet::PlaceFor(const fs::path& item) {
  std::string name = item.filename();
  // A line end in a name would make two lines of it in the contents file.
  std::ranges::replace_if(
      name, [](unsigned char c) { return c < ' '; }, ' ');
  const fs::path given = name;
  std::error_code error;
  // A second "a.txt" becomes "a 2.txt", a third "a 3.txt". Only what already lies in the folder is
  // seen, so each item has to be copied before the next place is asked for.
  for (int i = 2; fs::exists(fWork / name, error); ++i)
    name = given.stem().string() + ' ' + std::to_string(i) + given.extension().string();
  std::ofstream(fWork / kContents, std::ios::app) << name << '\n';
  fHasFiles = true;
  return fWork / name;
}

void NewSet::NoteMissing() {
  std::ofstream(fWork / kContents, std::ios::app) << '\n';
  // Makes Finish keep the folder even if nothing was copied, as the empty line in it is what
  // IsWhole looks for.
  fHasFiles = true;
}

// The database comes last: whoever sees it finds all the rest.
bool NewSet::Finish() {
  // Taken before fWork changes below; the name inside the folder stays the same.
  const fs::path database = Database().filename();
  if (const int disk = open(fWork.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC); disk >= 0) {
    syncfs(disk);
    close(disk);
  }
  if (fHasFiles) {
    fs::rename(fWork, fPlace, fError);
    if (fError) return false;
    // The database now lies in the renamed folder. If the second rename fails, the destructor
    // removes that folder rather than leaving it without its database.
    fWork = fPlace;
  }
  fs::rename(fWork / database, Result(), fError);
  if (fError) return false;
  // From here on the folder belongs to the finished set, and the destructor must not remove it.
  if (fHasFiles) fWork.clear();
  return true;
}

}  // namespace zv::server
