/*
 * Reads and rewrites AppleDouble side files: a header, a table of records, then the contents of
 * the entries. VisitEntries walks the table for both lookups and full reads. A change that fits
 * into its entry is written in place; others run through RewriteSideFile, which reads the entries,
 * lets a callback change them, lays them out anew and replaces the file. LayOut puts the resource
 * fork last, where it can grow.
 */
#include "platform/files/side_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <map>
#include <utility>

#include "platform/files/file_nodes.h"
#include "platform/files/whole_file.h"

namespace zv {
namespace {

struct SideHeader {
  beu32 magic;
  beu32 version;
  char filler[16];
  beu16 count;
};
// Padding would move the table: records are read at 26, 38, 50 and so on.
static_assert(sizeof(SideHeader) == 26);

struct SideRecord {
  beu32 id;
  beu32 offset;
  beu32 length;
};
static_assert(sizeof(SideRecord) == 12);

constexpr uint32_t kMagic = 0x00051607;
constexpr uint32_t kVersion = 0x00020000;
constexpr uint32_t kForkOffset = 4096;
constexpr uint32_t kFinderInfoSize = 32;
constexpr int kMostEntries = 64;

// Closes its file on every way out of a scope, so copies are forbidden: two would close the same
// one. After a failed open it holds -1 and closes nothing, which leaves errno as open set it.
class Descriptor {
 public:
  explicit Descriptor(int file) : fFile(file) {}
  ~Descriptor() {
    if (fFile >= 0) close(fFile);
  }
  Descriptor(const Descriptor&) = delete;
  Descriptor& operator=(const Descriptor&) = delete;
  operator int() const { return fFile; }
  int Release() { return std::exchange(fFile, -1); }

 private:
  int fFile;
};

// Calls `visit` with each entry that lies wholly in the file.
template <class Visitor>
void VisitEntries(int file, Visitor visit) {
  SideHeader header;
  struct stat status;
  // Without a full header and the right magic nothing is visited, so callers see a side file
  // without entries.
  if (pread(file, &header, sizeof header, 0) != sizeof header || header.magic != kMagic ||
      fstat(file, &status) != 0)
    return;
  const int count = std::min<int>(header.count, kMostEntries);
  for (int i = 0; i < count; ++i) {
    const uint32_t at = sizeof header + i * sizeof(SideRecord);
    SideRecord record;
    if (pread(file, &record, sizeof record, at) != sizeof record) return;
    // Added in 64 bits: in 32, 0xFFFFFFFF + 2 would wrap to 1 and seem to lie in the file.
    if (int64_t{record.offset} + record.length <= status.st_size)
      visit(record.id, SideEntry{record.offset, record.length,
                                 at + static_cast<uint32_t>(offsetof(SideRecord, length))});
  }
}

using Entries = std::map<uint32_t, std::string>;

bool ReadEntries(int file, Entries* entries) {
  bool complete = true;
  VisitEntries(file, [&](uint32_t id, const SideEntry& entry) {
    // Behind these bytes others keep attributes that only hold at their old place in the file.
    const uint32_t length =
        id == kSideFinderInfo ? std::min(entry.length, kFinderInfoSize) : entry.length;
    std::string& bytes = (*entries)[id];
    bytes.resize(length);
    complete &= pread(file, bytes.data(), length, entry.offset) == static_cast<ssize_t>(length);
  });
  return complete;
}

// The fork comes last, so that it can grow in place.
std::string LayOut(Entries entries) {
  // Missing entries become zeros of full size, so later writes of up to that size find room in
  // place.
  entries[kSideFinderInfo].resize(kFinderInfoSize);
  entries[kSideDates].resize(16);
  entries[kSideAttributes].resize(4);
  const std::string fork = std::move(entries[kSideResourceFork]);
  entries.erase(kSideResourceFork);

  SideHeader header = {};
  header.magic = kMagic;
  header.version = kVersion;
  header.count = static_cast<uint16_t>(entries.size() + 1);
  std::string records(reinterpret_cast<const char*>(&header), sizeof header), contents;
  const size_t start = sizeof header + (entries.size() + 1) * sizeof(SideRecord);
  const auto addRecord = [&](uint32_t id, size_t offset, size_t length) {
    SideRecord record;
    record.id = id;
    record.offset = static_cast<uint32_t>(offset);
    record.length = static_cast<uint32_t>(length);
    records.append(reinterpret_cast<const char*>(&record), sizeof record);
  };
  for (const auto& [id, bytes] : entries) {
    addRecord(id, start + contents.size(), bytes.size());
    contents += bytes;
  }
  // With just the three small entries the table ends at 26 + 4 * 12 = 74 and the contents at 74 +
  // 52 = 126, so the fork starts at 4096 and zeros fill the gap. Contents beyond 4096 push it
  // back.
  const size_t forkOffset = std::max<size_t>(kForkOffset, start + contents.size());
  addRecord(kSideResourceFork, forkOffset, fork.size());
  records += contents;
  records.resize(forkOffset);
  return records + fork;
}

// Rewrites the side file with the entries that `change` leaves.
template <class Change>
OSErr RewriteSideFile(const std::string& path, Change change) {
  const std::string sidePath = SideFilePath(path);
  Entries entries;
  if (const Descriptor file(open(sidePath.c_str(), O_RDONLY | O_CLOEXEC)); file >= 0) {
    // Stops before the rewrite, which would otherwise drop what couldn't be read.
    if (!ReadEntries(file, &entries)) return kErrInputOutput;
  } else if (errno != ENOENT) {
    return ErrorOfErrno(errno);
  }
  change(entries);
  return ReplaceWholeFile(sidePath, LayOut(std::move(entries)));
}

// True when no entry starts behind the fork. The fork itself is visited too, hence <=.
bool ForkIsLast(int file, const SideEntry& fork) {
  bool isLast = true;
  VisitEntries(file,
               [&](uint32_t, const SideEntry& entry) { isLast &= entry.offset <= fork.offset; });
  return isLast;
}

}  // namespace

std::string SideFilePath(const std::string& path) {
  // Without a slash, npos + 1 wraps to 0 and the whole path is the name: "b" gives "._b", "a/b"
  // gives "a/._b".
  const size_t slash = path.rfind('/');
  return path.substr(0, slash + 1) + "._" + path.substr(slash + 1);
}

bool FindSideEntry(int file, SideEntryID id, SideEntry* entry) {
  bool found = false;
  VisitEntries(file, [&](uint32_t other, const SideEntry& candidate) {
    // The first entry with the id wins; the walk can't be stopped, so later ones are passed over.
    if (other != id || found) return;
    *entry = candidate;
    found = true;
  });
  return found;
}

bool ReadSideEntry(const std::string& path, SideEntryID id, void* bytes, size_t size) {
  const Descriptor file(open(SideFilePath(path).c_str(), O_RDONLY | O_CLOEXEC));
  SideEntry entry;
  return file >= 0 && FindSideEntry(file, id, &entry) && entry.length >= size &&
         pread(file, bytes, size, entry.offset) == static_cast<ssize_t>(size);
}

// Overwrites the front of an entry that is long enough and keeps its length and tail: 4 bytes
// written into 32 leave the other 28. A shorter or missing entry takes a rewrite of the whole
// file.
OSErr WriteSideEntry(const std::string& path, SideEntryID id, const void* bytes, size_t size) {
  if (const Descriptor file(open(SideFilePath(path).c_str(), O_RDWR | O_CLOEXEC)); file >= 0) {
    SideEntry entry;
    if (FindSideEntry(file, id, &entry) && entry.length >= size) {
      const bool written = pwrite(file, bytes, size, entry.offset) == static_cast<ssize_t>(size);
      return written ? 0 : ErrorOfErrno(errno);
    }
  }
  return RewriteSideFile(
      path, [&](Entries& entries) { entries[id].assign(static_cast<const char*>(bytes), size); });
}

uint32_t ResourceForkSize(const std::string& path) {
  const Descriptor file(open(SideFilePath(path).c_str(), O_RDONLY | O_CLOEXEC));
  SideEntry entry;
  return file >= 0 && FindSideEntry(file, kSideResourceFork, &entry) ? entry.length : 0;
}

// The first try may find no file, or a fork with entries behind it. A rewrite without changes
// cures both, since LayOut adds a fork entry, even an empty one, and puts it last; the second try
// opens the result. The caller has to close the descriptor.
int OpenSideFileForFork(const std::string& path) {
  const std::string sidePath = SideFilePath(path);
  for (int tries = 0; tries < 2; ++tries) {
    Descriptor file(open(sidePath.c_str(), O_RDWR | O_CLOEXEC));
    if (file < 0 && errno != ENOENT) return -1;
    SideEntry fork;
    if (file >= 0 && FindSideEntry(file, kSideResourceFork, &fork) && ForkIsLast(file, fork))
      return file.Release();
    if (RewriteSideFile(path, [](Entries&) {}) != 0) return -1;
  }
  errno = EIO;
  return -1;
}

OSErr ReplaceResourceFork(const std::string& path, std::string_view bytes) {
  return RewriteSideFile(path, [&](Entries& entries) { entries[kSideResourceFork] = bytes; });
}

}  // namespace zv
