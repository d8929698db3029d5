/*
 * Reads and writes an item's Finder information, creation date and locked mark, each stored under
 * an extended attribute of its own. Writers try the attribute first and turn to the side file only
 * when the disk answers ENOTSUP. Readers try the same two places, and for type and creation date
 * then fall back on the extension and the times in the caller's statx. Attribute changes pass
 * through WithWriteAccess, whose errno decides which way the writers go.
 */
#include "platform/files/file_marks.h"

#include <sys/stat.h>
#include <sys/xattr.h>

#include <algorithm>
#include <cerrno>

#include "platform/files/file_nodes.h"
#include "platform/files/side_file.h"

namespace zv {
namespace {

constexpr char kFinderInfoName[] = "user.zv.finfo";
constexpr char kCreatedName[] = "user.zv.created";
constexpr char kLockedName[] = "user.zv.locked";

// These bytes go to disk as they lie here, in the attribute and in the side entry alike, so the
// order and size of the fields are the format.
struct StoredFinderInfo {
  beu32 type;
  beu32 creator;
  beu16 flags;
  bePoint location;
  be16 folder;
  char extended[16];
};
static_assert(sizeof(StoredFinderInfo) == 32);

struct StoredDate {
  beu16 highSeconds;
  beu32 lowSeconds;
  beu16 fraction;
};
static_assert(sizeof(StoredDate) == 8);

// Seconds since 2000.
struct StoredSideDates {
  be32 created, modified, backup, accessed;
};
// 96 years with 24 leap days: 35064 days of 86400 seconds.
constexpr int64_t kSecondsFrom1904To2000 = 3029529600;

constexpr uint32_t kLockedBit = 1;

struct TypeOfExtension {
  std::string_view extension;
  OSType type, creator;
};
constexpr TypeOfExtension kTypes[] = {
    {".txt", "TEXT"_4, 0},   {".ZCT", "CTDC"_4, "Zv06"_4}, {".ZIL", "ZvLB"_4, "ZvIN"_4},
    {".Zxr", "ZvRS"_4, 0},   {".REA", "BASA"_4, 0},        {".zvlink", "paTH"_4, "Zv06"_4},
    {".zvnet", "NCZv"_4, 0},
};

bool EndsWithIgnoringCase(std::string_view text, std::string_view end) {
  // The text must be longer than the ending, so a file called just ".txt" has no extension. This
  // also keeps the iterator below from starting before the text.
  return text.size() > end.size() &&
         std::equal(end.begin(), end.end(), text.end() - static_cast<ptrdiff_t>(end.size()),
                    [](char a, char b) { return std::tolower(a) == std::tolower(b); });
}

template <class Record>
bool ReadAttribute(const std::string& path, const char* name, Record* record) {
  // Only a value of exactly the record's size counts. A shorter one may have overwritten part of
  // the record, so after a failure its contents can't be used.
  return lgetxattr(path.c_str(), name, record, sizeof *record) == sizeof *record;
}

// Attributes of a read-only file can only be changed while its owner may write to it.
template <class Change>
int WithWriteAccess(const std::string& path, Change change) {
  const int result = change();
  struct stat status;
  if (result == 0 || errno != EACCES || stat(path.c_str(), &status) != 0 ||
      chmod(path.c_str(), (status.st_mode & 07777) | S_IWUSR) != 0)
    return result;
  const int second = change();
  // The chmod that restores the mode may change errno, and callers still need the one from the
  // change itself.
  const int savedErrno = errno;
  chmod(path.c_str(), status.st_mode & 07777);
  errno = savedErrno;
  return second;
}

int SetAttribute(const std::string& path, const char* name, const void* value, size_t size) {
  return WithWriteAccess(path, [&] { return lsetxattr(path.c_str(), name, value, size, 0); });
}

}  // namespace

FInfo ReadFinderInfo(const std::string& path, const struct statx& status) {
  // Without a slash rfind gives npos, and npos + 1 is 0: the whole path is the name.
  const std::string_view name = std::string_view(path).substr(path.rfind('/') + 1);
  FInfo info;
  StoredFinderInfo stored;
  if (ReadAttribute(path, kFinderInfoName, &stored) ||
      ReadSideEntry(path, kSideFinderInfo, &stored, sizeof stored)) {
    info = {stored.type, stored.creator, stored.flags, stored.location, stored.folder};
  }
  // The extension is a last resort: a stored type or creator, even one alone, keeps the table out.
  if (info.fdType == 0 && info.fdCreator == 0 && !S_ISDIR(status.stx_mode)) {
    for (const TypeOfExtension& known : kTypes) {
      if (!EndsWithIgnoringCase(name, known.extension)) continue;
      info.fdType = known.type;
      info.fdCreator = known.creator;
    }
  }
  if (name.starts_with('.')) info.fdFlags |= kFlagInvisible;
  if (S_ISLNK(status.stx_mode)) info.fdFlags |= kFlagAlias;
  return info;
}

OSErr WriteFinderInfo(const std::string& path, const FInfo& info) {
  StoredFinderInfo stored = {};
  // Reading first preserves the extended bytes, which FInfo doesn't carry. After a failed read the
  // record is cleared again, since a value of another size may have filled part of it.
  if (!ReadAttribute(path, kFinderInfoName, &stored)) stored = {};
  stored.type = info.fdType;
  stored.creator = info.fdCreator;
  stored.flags = info.fdFlags;
  stored.location = info.fdLocation;
  stored.folder = info.fdFldr;
  if (SetAttribute(path, kFinderInfoName, &stored, sizeof stored) == 0) return 0;
  if (errno != ENOTSUP) return ErrorOfErrno(errno);
  return WriteSideEntry(path, kSideFinderInfo, &stored, sizeof stored);
}

UTCDateTime ReadCreationDate(const std::string& path, const struct statx& status) {
  StoredDate stored;
  if (ReadAttribute(path, kCreatedName, &stored))
    return {stored.highSeconds, stored.lowSeconds, stored.fraction};
  StoredSideDates dates;
  // A creation date of 0 in the side entry counts as not set.
  if (ReadSideEntry(path, kSideDates, &dates, sizeof dates) && dates.created != 0)
    return SecondsToUTC(dates.created + kSecondsFrom1904To2000);
  // A copy may be younger than its contents.
  const bool hasBirth = status.stx_mask & STATX_BTIME;
  // The earlier time wins: with birth at 500 and modification at 200, the item counts as created
  // at 200.
  const int64_t created = hasBirth ? std::min(status.stx_btime.tv_sec, status.stx_mtime.tv_sec)
                                   : status.stx_mtime.tv_sec;
  return SecondsToUTC(created + kSecondsFrom1904To1970);
}

OSErr WriteCreationDate(const std::string& path, const UTCDateTime& date) {
  StoredDate stored;
  stored.highSeconds = date.highSeconds;
  stored.lowSeconds = date.lowSeconds;
  stored.fraction = date.fraction;
  if (SetAttribute(path, kCreatedName, &stored, sizeof stored) == 0) return 0;
  if (errno != ENOTSUP) return ErrorOfErrno(errno);
  StoredSideDates dates = {};
  // The entry holds four dates; the other three are read first so that they are written back
  // unchanged.
  if (!ReadSideEntry(path, kSideDates, &dates, sizeof dates)) dates = {};
  // Signed 32-bit seconds reach about 68 years to either side of 2000; dates beyond that stick at
  // the limit.
  dates.created = static_cast<int32_t>(
      std::clamp<int64_t>(UTCToSeconds(date) - kSecondsFrom1904To2000, INT32_MIN, INT32_MAX));
  return WriteSideEntry(path, kSideDates, &dates, sizeof dates);
}

bool IsLocked(const std::string& path) {
  // The mark is the attribute's existence. Its value is never read, only its size asked for.
  if (lgetxattr(path.c_str(), kLockedName, nullptr, 0) >= 0) return true;
  beu32 attributes;
  // The side file counts only where the disk has no attributes. Elsewhere a missing attribute
  // already means unlocked.
  return errno == ENOTSUP && ReadSideEntry(path, kSideAttributes, &attributes, sizeof attributes) &&
         (attributes & kLockedBit);
}

OSErr SetLocked(const std::string& path, bool locked) {
  if (locked == IsLocked(path)) return 0;
  struct stat status;
  if (stat(path.c_str(), &status) != 0) return ErrorOfErrno(errno);
  const mode_t mode = status.st_mode & 07777;

  // The mark changes before the mode, so when it can't be stored the write bits stay as they were.
  const int changed =
      locked ? SetAttribute(path, kLockedName, "1", 1)
             : WithWriteAccess(path, [&] { return lremovexattr(path.c_str(), kLockedName); });
  if (changed != 0) {
    if (errno != ENOTSUP) return ErrorOfErrno(errno);
    beu32 attributes(locked ? kLockedBit : 0);
    if (const OSErr error = WriteSideEntry(path, kSideAttributes, &attributes, sizeof attributes))
      return error;
  }
  // Locking turns 0644 into 0444. Unlocking gives back the owner's write bit alone, which makes
  // 0644 again.
  return chmod(path.c_str(), locked ? mode & ~0222 : mode | S_IWUSR) == 0 ? 0 : ErrorOfErrno(errno);
}

}  // namespace zv
