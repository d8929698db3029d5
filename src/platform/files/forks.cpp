/*
 * Opens, reads, writes and resizes the two forks of a file by number. A data fork is the file
 * itself; a resource fork is a stretch within a side file, which is opened only when it is first
 * needed. One table holds the open forks, each with its own descriptor and mark. Reads, writes and
 * size calls look up the number and ask Locate or LocateToWrite where the bytes are at that
 * moment. Writing past the end of a resource fork, or resizing it, also has to store its new size
 * in the side file.
 */
#include "platform/files/forks.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <map>
#include <utility>

#include "platform/files/catalog.h"
#include "platform/files/file_marks.h"
#include "platform/files/file_names.h"
#include "platform/files/file_nodes.h"
#include "platform/files/side_file.h"
#include "platform/files/whole_file.h"

namespace zv {
namespace {

constexpr std::u16string_view kResourceForkName = u"RESOURCE_FORK";
// Leaves 65536 bytes of the 32-bit range for what else the side file holds. Offsets count from the
// start of that file, not of the fork.
constexpr int64_t kLongestResourceFork = UINT32_MAX - 65536;  // a side file has 32-bit offsets

// One opening of a fork. The same fork may be open several times, and each opening moves its own
// mark.
struct OpenFork {
  NodeID item;
  bool isResource = false;
  bool mayWrite = false;
  int file = -1;         // the item, or its side file; -1 while that is missing
  bool canGrow = false;  // the side file was opened for a growing fork
  bool wasWritten = false;
  int64_t mark = 0;
};

// The bytes of a fork in its file.
struct Extent {
  // For a data fork only the size is filled in: it starts at 0 and the file system keeps its
  // length.
  int64_t start = 0;
  int64_t size = 0;
  uint32_t lengthAt = 0;  // where a side file keeps the size
};

// A map, because pointers to its entries stay good while other forks are opened and closed. Only
// closing the fork itself ends them.
std::map<int16_t, OpenFork>& Forks() {
  static std::map<int16_t, OpenFork> forks;
  return forks;
}

OpenFork* FindFork(int16_t number) {
  const auto found = Forks().find(number);
  return found == Forks().end() ? nullptr : &found->second;
}

// A closed number is used again as late as possible, so that a stale one is noticed.
int16_t FreeForkNumber() {
  // Starts at the last number so that the first search wraps round to the first one.
  static int16_t last = kLastForkNumber;
  for (int tries = kFirstForkNumber; tries <= kLastForkNumber; ++tries) {
    last = last == kLastForkNumber ? kFirstForkNumber : static_cast<int16_t>(last + 1);
    if (!Forks().contains(last)) return last;
  }
  // All numbers are taken; 0 is never a fork's number.
  return 0;
}

// Knows only this program's own openings. The two forks of an item count apart, so one may be open
// for writing while the other is opened.
bool IsOpenForWriting(NodeID item, bool isResource) {
  return std::any_of(Forks().begin(), Forks().end(), [&](const auto& entry) {
    const OpenFork& fork = entry.second;
    return fork.item == item && fork.isResource == isResource && fork.mayWrite;
  });
}

// Callers open anew for reading alone after each of these results.
OSErr CheckWritable(NodeID item, const std::string& path, bool isResource, bool isShared) {
  // Shared writing passes over this program's other writers, but not over a lock on the file.
  if (IsLocked(path) || (!isShared && IsOpenForWriting(item, isResource)))
    return kErrAccessConflict;
  if (access(path.c_str(), W_OK) == 0) return 0;
  return errno == EROFS ? kErrReadOnly : ErrorOfErrno(errno);
}

// Finds the fork in its file. Without `make` a missing resource fork is empty.
OSErr Locate(OpenFork& fork, bool make, Extent* extent) {
  *extent = {};
  if (!fork.isResource) {
    struct stat status;
    if (fstat(fork.file, &status) != 0) return ErrorOfErrno(errno);
    extent->size = status.st_size;
    return 0;
  }
  // A side file opened for reading can't take a growing fork, so the first write replaces its
  // descriptor by one that can. After that, reads use the new one too.
  if (fork.file < 0 || (make && !fork.canGrow)) {
    std::string path;
    if (const OSErr error = PathOfNode(fork.item, &path)) return error;
    if (fork.file >= 0) close(fork.file);
    fork.file =
        make ? OpenSideFileForFork(path) : open(SideFilePath(path).c_str(), O_RDONLY | O_CLOEXEC);
    fork.canGrow = make;
    // No side file means no resource fork, which reads as empty. The descriptor stays -1, so a
    // later call looks again.
    if (fork.file < 0) return !make && errno == ENOENT ? 0 : ErrorOfErrno(errno);
  }
  // Looked up at each call, since a write through another opening may have changed the entry.
  SideEntry entry;
  if (FindSideEntry(fork.file, kSideResourceFork, &entry))
    *extent = {entry.offset, entry.length, entry.lengthAt};
  return 0;
}

OSErr LocateToWrite(OpenFork& fork, Extent* extent) {
  if (!fork.mayWrite) return kErrReadOnly;
  // Set before the write is tried, so closing renews the item's date even if the write then fails.
  fork.wasWritten = true;
  return Locate(fork, true, extent);
}

OSErr StoreSize(const OpenFork& fork, const Extent& extent, int64_t size) {
  // The file system already knows the size of a data fork.
  if (!fork.isResource) return 0;
  const beu32 length(static_cast<uint32_t>(size));
  const bool stored = pwrite(fork.file, &length, sizeof length, extent.lengthAt) == sizeof length;
  return stored ? 0 : ErrorOfErrno(errno);
}

// Repeats `transfer` until all is done or nothing moves.
template <class Transfer>
int64_t TransferAll(int64_t count, Transfer transfer) {
  // If 4096 of 10000 bytes move at first, the next call is for 5904 at offset 4096. Zero moved
  // ends the loop as a failure does; the callers tell the two apart by errno.
  int64_t done = 0;
  while (done < count) {
    const ssize_t moved = transfer(done, count - done);
    if (moved < 0 && errno == EINTR) continue;
    if (moved <= 0) break;
    done += moved;
  }
  return done;
}

OSErr OpenItem(const FSRef& ref, bool isResource, int8_t permission, int16_t* number) {
  *number = 0;
  if (permission < kPermCurrent || permission > kPermSharedReadWrite) return kErrParameter;
  OpenFork fork;
  fork.isResource = isResource;
  std::string path;
  struct stat status;
  if (const OSErr error = NodeOfRef(ref, &fork.item)) return error;
  if (const OSErr error = PathOfNode(fork.item, &path)) return error;
  if (stat(path.c_str(), &status) != 0) return ErrorOfErrno(errno);
  if (!S_ISREG(status.st_mode)) return kErrNotFound;

  if (permission != kPermRead) {
    const OSErr error =
        CheckWritable(fork.item, path, isResource, permission == kPermSharedReadWrite);
    // Only kPermCurrent goes on after a refusal: the fork is then open for reading alone, which
    // GetForkInfo can tell. The other permissions for writing fail.
    if (error && permission != kPermCurrent) return error;
    fork.mayWrite = !error;
  }
  // Found before the file is opened, so that a full table leaves no descriptor behind.
  const int16_t free = FreeForkNumber();
  if (!free) return kErrTooManyFiles;
  // A resource fork is opened without touching its side file, so opening succeeds even where there
  // is none.
  if (!isResource) {
    fork.file = open(path.c_str(), (fork.mayWrite ? O_RDWR : O_RDONLY) | O_CLOEXEC);
    if (fork.file < 0) return ErrorOfErrno(errno);
  }
  Forks()[free] = fork;
  *number = free;
  return 0;
}

OSErr OpenSpec(const FSSpec& spec, bool isResource, int8_t permission, int16_t* fork) {
  FSRef ref;
  *fork = 0;
  const OSErr error = FSpMakeFSRef(spec, &ref);
  return error ? error : OpenItem(ref, isResource, permission, fork);
}

}  // namespace

OSErr FSGetDataForkName(HFSUniStr255* name) {
  SetName(u"", name);
  return 0;
}

OSErr FSGetResourceForkName(HFSUniStr255* name) {
  SetName(kResourceForkName, name);
  return 0;
}

OSErr FSOpenFork(const FSRef& item, const HFSUniStr255& forkName, int8_t permission,
                 int16_t* fork) {
  const std::u16string_view name(forkName.unicode, forkName.length);
  // Only two forks exist: the empty name is the data fork, and any name but the resource fork's is
  // refused.
  if (!name.empty() && name != kResourceForkName) return kErrParameter;
  return OpenItem(item, !name.empty(), permission, fork);
}

OSErr FSpOpenDF(const FSSpec& item, int8_t permission, int16_t* fork) {
  return OpenSpec(item, false, permission, fork);
}

OSErr FSpOpenRF(const FSSpec& item, int8_t permission, int16_t* fork) {
  return OpenSpec(item, true, permission, fork);
}

OSErr FSReadFork(int16_t number, int64_t count, void* buffer, int64_t* read) {
  *read = 0;
  OpenFork* fork = FindFork(number);
  if (!fork) return kErrBadFileNumber;
  if (count < 0) return kErrParameter;
  int64_t start = 0, there = count;
  if (fork->isResource) {  // a data fork ends with its file
    Extent extent;
    if (const OSErr error = Locate(*fork, false, &extent)) return error;
    start = extent.start;
    // The side file may go on behind the fork, so the count is cut here. With size 100, mark 90
    // and count 20, ten bytes are read and the result is kErrEndOfFile. A mark beyond a fork that
    // was shortened through another opening gives 0, not a negative count.
    there = std::clamp<int64_t>(extent.size - fork->mark, 0, count);
  }

  // Reading at the end of a file leaves errno as it was; without this an old value would look like
  // a failed read.
  errno = 0;
  *read = TransferAll(there, [&](int64_t done, int64_t left) {
    return pread(fork->file, static_cast<char*>(buffer) + done, left, start + fork->mark + done);
  });
  fork->mark += *read;
  if (*read < there && errno) return ErrorOfErrno(errno);
  return *read < count ? kErrEndOfFile : 0;
}

OSErr FSWriteFork(int16_t number, int64_t count, const void* buffer, int64_t* written) {
  int64_t ownWritten;
  if (!written) written = &ownWritten;
  *written = 0;
  OpenFork* fork = FindFork(number);
  if (!fork) return kErrBadFileNumber;
  if (count < 0) return kErrParameter;
  Extent extent;
  if (const OSErr error = LocateToWrite(*fork, &extent)) return error;
  // Checked before any byte is written, so a write that is too long changes nothing.
  if (fork->isResource && fork->mark + count > kLongestResourceFork) return kErrDiskFull;

  errno = 0;
  *written = TransferAll(count, [&](int64_t done, int64_t left) {
    return pwrite(fork->file, static_cast<const char*>(buffer) + done, left,
                  extent.start + fork->mark + done);
  });
  // A write that stops short without an error number is taken for a full disk.
  const OSErr error = *written < count ? ErrorOfErrno(errno ? errno : ENOSPC) : 0;
  fork->mark += *written;
  // What was written counts even if the rest failed: the mark moves and the size grows to it.
  // Writing within the fork leaves the stored size alone.
  if (fork->mark > extent.size)
    if (const OSErr failed = StoreSize(*fork, extent, fork->mark)) return failed;
  return error;
}

OSErr FSRead(int16_t fork, int64_t* count, void* buffer) {
  // The count is passed by value before FSReadFork sets the same variable to 0, so one variable
  // can serve both ways.
  return FSReadFork(fork, *count, buffer, count);
}

OSErr FSWrite(int16_t fork, int64_t* count, const void* buffer) {
  return FSWriteFork(fork, *count, buffer, count);
}

OSErr FSSetForkPosition(int16_t number, uint16_t mode, int64_t offset) {
  OpenFork* fork = FindFork(number);
  if (!fork) return kErrBadFileNumber;
  Extent extent;
  if (const OSErr error = Locate(*fork, false, &extent)) return error;
  int64_t position = fork->mark;
  switch (mode) {
    case kPosAtMark: break;
    case kPosFromStart: position = offset; break;
    case kPosFromEnd: position = extent.size + offset; break;
    case kPosFromMark: position += offset; break;
    default: return kErrParameter;
  }
  if (position < 0) return kErrPosition;
  // A position past the end puts the mark at the end and still gives an error: 150 in a fork of
  // 100 bytes leaves the mark at 100 with kErrEndOfFile. One before the start leaves the mark
  // where it was.
  fork->mark = std::min(position, extent.size);
  return position > extent.size ? kErrEndOfFile : 0;
}

OSErr SetFPos(int16_t fork, uint16_t mode, int64_t offset) {
  return FSSetForkPosition(fork, mode, offset);
}

OSErr GetFPos(int16_t number, int64_t* position) {
  const OpenFork* fork = FindFork(number);
  if (!fork) return kErrBadFileNumber;
  *position = fork->mark;
  return 0;
}

// A resource fork that was never made has size 0 and gives no error.
OSErr FSGetForkSize(int16_t number, int64_t* size) {
  OpenFork* fork = FindFork(number);
  if (!fork) return kErrBadFileNumber;
  Extent extent;
  const OSErr error = Locate(*fork, false, &extent);
  *size = extent.size;
  return error;
}

OSErr FSSetForkSize(int16_t number, int64_t size) {
  OpenFork* fork = FindFork(number);
  if (!fork) return kErrBadFileNumber;
  if (size < 0) return kErrParameter;
  Extent extent;
  if (const OSErr error = LocateToWrite(*fork, &extent)) return error;
  if (fork->isResource && size > kLongestResourceFork) return kErrDiskFull;
  // What lies behind a side file's fork is cut off first, so that growing gives zeros.
  if ((fork->isResource &&
       ftruncate(fork->file, extent.start + std::min(size, extent.size)) != 0) ||
      ftruncate(fork->file, extent.start + size) != 0)
    return ErrorOfErrno(errno);
  // Only this opening's mark is pulled back; others may still stand past the end.
  fork->mark = std::min(fork->mark, size);
  return StoreSize(*fork, extent, size);
}

OSErr GetEOF(int16_t fork, int64_t* size) { return FSGetForkSize(fork, size); }
OSErr SetEOF(int16_t fork, int64_t size) { return FSSetForkSize(fork, size); }

OSErr FSFlushFork(int16_t number) {
  const OpenFork* fork = FindFork(number);
  if (!fork) return kErrBadFileNumber;
  // Without a descriptor there is nothing to bring to the disk.
  return fork->file < 0 || fsync(fork->file) == 0 ? 0 : ErrorOfErrno(errno);
}

OSErr FSCloseFork(int16_t number) {
  const OpenFork* fork = FindFork(number);
  if (!fork) return kErrBadFileNumber;
  std::string path;
  // The resource fork's bytes went to the side file, which leaves the date of the item itself
  // unchanged.
  if (fork->isResource && fork->wasWritten && PathOfNode(fork->item, &path) == 0)
    utimensat(AT_FDCWD, path.c_str(), nullptr, 0);  // the item's date covers both forks
  // The number is given up whatever close returns; on Linux the descriptor is gone even after an
  // error, so closing again would be wrong.
  const OSErr error = fork->file < 0 || close(fork->file) == 0 ? 0 : ErrorOfErrno(errno);
  Forks().erase(number);
  return error;
}

OSErr FSClose(int16_t fork) { return FSCloseFork(fork); }

OSErr ReadWholeFork(int16_t number, std::string* bytes) {
  int64_t size, read;
  if (const OSErr error = FSGetForkSize(number, &size)) return error;
  if (size > kLongestInMemory) return kErrNoMemory;
  bytes->resize(size);
  // Can't be null, as FSGetForkSize has just found the same number.
  OpenFork& fork = *FindFork(number);
  // The read starts at 0 and moves the mark, so the caller's mark is put aside and restored
  // whether or not the read succeeds.
  const int64_t mark = std::exchange(fork.mark, 0);
  const OSErr error = FSReadFork(number, size, bytes->data(), &read);
  fork.mark = mark;
  return error;
}

OSErr ReplaceWholeFork(int16_t number, std::string_view bytes) {
  OpenFork* fork = FindFork(number);
  if (!fork) return kErrBadFileNumber;
  if (!fork->mayWrite) return kErrReadOnly;
  std::string path;
  if (const OSErr error = PathOfNode(fork->item, &path)) return error;
  // Stays -1 for a resource fork, which makes Locate open the new side file at the next use. A
  // data fork gets the descriptor of its new file.
  int file = -1;
  const OSErr error =
      fork->isResource ? ReplaceResourceFork(path, bytes) : ReplaceWholeFile(path, bytes, &file);
  if (error) return error;
  // The old descriptor is closed only after the replacement has succeeded; until then an error
  // leaves the open fork as it was. Other openings of the fork keep their own descriptors.
  if (fork->file >= 0) close(fork->file);
  fork->file = file;  // a side file is opened again when it is needed
  fork->canGrow = false;
  fork->wasWritten = true;
  fork->mark = 0;
  return 0;
}

// Each of the three results may be null if the caller doesn't want it.
OSErr GetForkInfo(int16_t number, FSRef* item, HFSUniStr255* forkName, bool* mayWrite) {
  const OpenFork* fork = FindFork(number);
  if (!fork) return kErrBadFileNumber;
  if (item) *item = RefOfNode(fork->item);
  if (forkName) SetName(fork->isResource ? kResourceForkName : u"", forkName);
  if (mayWrite) *mayWrite = fork->mayWrite;
  return 0;
}

}  // namespace zv
