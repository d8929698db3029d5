/*
 * Reads a file into a string in one go, and replaces a file by writing a temporary neighbour and
 * renaming it over the old one. Until the rename the old file is untouched, so a failure on the
 * way costs only the temporary. Targets that are neither files nor folders are written directly.
 */
#include "platform/files/whole_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>

#include "platform/files/file_nodes.h"

namespace zv {
namespace {

bool WriteAll(int file, std::string_view bytes) {
  while (!bytes.empty()) {
    const ssize_t written = write(file, bytes.data(), bytes.size());
    // A signal before the first byte is no failure, and a write may take only part of the bytes;
    // the loop goes on with the rest.
    if (written < 0 && errno == EINTR) continue;
    if (written <= 0) return false;
    bytes.remove_prefix(written);
  }
  return true;
}

// As far as the disk and our rights allow.
void CopyProperties(const char* from, int to) {
  struct stat status;
  if (stat(from, &status) != 0) return;
  // The owner comes before the mode, because a change of owner can clear the set-user and
  // set-group bits that fchmod restores below.
  [[maybe_unused]] const int owned = fchown(to, status.st_uid, status.st_gid);
  char names[4096], value[4096];
  const ssize_t length = listxattr(from, names, sizeof names);
  // The names lie back to back, each with its own zero. If listing fails, the length is -1 and the
  // loop does not run.
  for (const char* name = names; name < names + length; name += std::string_view(name).size() + 1) {
    const ssize_t size = getxattr(from, name, value, sizeof value);
    if (size >= 0) fsetxattr(to, name, value, size, 0);
  }
  fchmod(to, status.st_mode & 07777);
}

bool IsDevice(const std::string& path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 && !S_ISREG(status.st_mode) && !S_ISDIR(status.st_mode);
}

// It takes the bytes itself: no file may stand in its place.
OSErr WriteToDevice(const std::string& path, std::string_view bytes, int* opened) {
  const int device = open(path.c_str(), O_RDWR | O_CLOEXEC);
  if (device < 0) return ErrorOfErrno(errno);
  const OSErr error = WriteAll(device, bytes) ? 0 : ErrorOfErrno(errno);
  if (!error && opened)
    *opened = device;
  else
    close(device);
  return error;
}

}  // namespace

OSErr ReadWholeFile(const std::string& path, std::string* bytes, int64_t longest) {
  const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return ErrorOfErrno(errno);
  struct stat status;
  // Refused before `bytes` is touched; a read that fails later leaves what was read so far.
  if (fstat(file, &status) == 0 && status.st_size > longest) {
    close(file);
    return kErrNoMemory;
  }
  bytes->clear();
  char block[65536];
  ssize_t count;
  while ((count = read(file, block, sizeof block)) > 0) bytes->append(block, count);
  const OSErr error = count < 0 ? ErrorOfErrno(errno) : 0;
  close(file);
  return error;
}

OSErr ReplaceWholeFile(const std::string& path, std::string_view bytes, int* opened) {
  // A link stays and its target is replaced.
  char* resolved = realpath(path.c_str(), nullptr);
  // A path that does not exist yet cannot be resolved and is taken as it stands.
  const std::string target = resolved ? resolved : path;
  std::free(resolved);
  if (IsDevice(target)) return WriteToDevice(target, bytes, opened);

  // Named like a side file, so that no listing shows it.
  std::string temporary = target.substr(0, target.rfind('/') + 1) + "._newXXXXXX";
  // It lies in the target's own folder because rename works only within one file system.
  const int file = mkostemp(temporary.data(), O_CLOEXEC);
  if (file < 0) return ErrorOfErrno(errno);
  const bool isNew = access(target.c_str(), F_OK) != 0;
  OSErr error = 0;
  if (!WriteAll(file, bytes) || fsync(file) != 0) error = ErrorOfErrno(errno);
  if (isNew) {
    // The mask can be read only by setting it, so it is put back at once. With a mask of 022 a new
    // file gets 0644.
    const mode_t mask = umask(0);
    umask(mask);
    fchmod(file, 0666 & ~mask);
  } else {
    CopyProperties(target.c_str(), file);
  }
  if (!error && rename(temporary.c_str(), target.c_str()) != 0) error = ErrorOfErrno(errno);
  if (error) unlink(temporary.c_str());
  if (!error && opened)
    *opened = file;
  else
    close(file);
  return error;
}

}  // namespace zv
