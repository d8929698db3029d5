/*
 * Turns the host's mount table and the ZV_VOLUMES list into named, numbered volumes, and answers
 * lookups by number, name or path. Lookups go through one VolumeTable, which checks at each call
 * whether its sources changed and scans again if so. A scan refills the list of mounted volumes
 * but keeps the numbers and the records, so pointers given out earlier stay valid. The default
 * volume is resolved through the working directory, and a flush can run at once or be put off to a
 * later wait.
 */
#include "platform/files/volumes.h"

#include <fcntl.h>
#include <mntent.h>
#include <poll.h>
#include <pwd.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>
#include <map>
#include <memory>

#include "platform/files/file_names.h"
#include "platform/files/file_nodes.h"
#include "platform/files/process.h"

namespace zv {
namespace {

constexpr char kMountTable[] = "/proc/self/mounts";

struct Mount {
  std::string name;
  std::string path;
  bool isRemote = false;
};

bool IsRemoteFileSystem(std::string_view type) {
  constexpr std::array kRemote = {"nfs", "nfs4", "cifs", "smb3", "fuse.sshfs"};
  return std::find(kRemote.begin(), kRemote.end(), type) != kRemote.end();
}

// The folders in which the host mounts disks for its user.
bool IsPlaceForVolumes(const std::string& folder) {
  static const std::string user = [] {
    const passwd* entry = getpwuid(getuid());
    return std::string(entry ? entry->pw_name : "");
  }();
  // The user's name is looked up once. Without an entry for the user it is empty, and then only
  // "/mnt" can match, because the folders passed in carry no "/" at the end.
  return folder == "/mnt" || folder == "/media/" + user || folder == "/run/media/" + user;
}

std::vector<Mount> ReadMounts() {
  std::vector<Mount> mounts;
  const std::unique_ptr<FILE, int (*)(FILE*)> table(setmntent(kMountTable, "r"), endmntent);
  while (const mntent* entry = table ? getmntent(table.get()) : nullptr) {
    const std::string path = entry->mnt_dir;
    const size_t slash = path.rfind('/');
    // Only direct children of those places count: "/mnt/usb" has the folder "/mnt" and the name
    // "usb", while "/mnt/usb/inner" is left out. For "/" the name comes out empty; Scan puts its
    // own in its place.
    if (path == "/" || IsPlaceForVolumes(path.substr(0, slash)))
      mounts.push_back({path.substr(slash + 1), path, IsRemoteFileSystem(entry->mnt_type)});
  }
  return mounts;
}

// "Name=/path;..."
std::vector<Mount> ReadAddedVolumes(std::string_view list) {
  std::vector<Mount> volumes;
  while (!list.empty()) {
    const std::string_view item = list.substr(0, list.find(';'));
    // The item's own ";" goes too, but the last item has none, hence the minimum: "A=/x;B=/y"
    // loses 5 characters, then the 4 that are left.
    list.remove_prefix(std::min(list.size(), item.size() + 1));
    const size_t equals = item.find('=');
    if (equals == item.npos) continue;
    char path[PATH_MAX];
    // An item whose path does not exist is skipped. Resolved paths are needed because VolumeOfPath
    // compares roots with paths that have no links.
    if (realpath(std::string(item.substr(equals + 1)).c_str(), path))
      volumes.push_back({std::string(item.substr(0, equals)), path});
  }
  return volumes;
}

class VolumeTable {
 public:
  const std::vector<const MountedVolume*>& Mounted() {
    const char* added = getenv("ZV_VOLUMES");
    // After the first scan the list is never empty, since the start-up volume is added without
    // condition. The next scan clears and refills the returned vector, so callers must not hold on
    // to it, only to the records.
    if (fMounted.empty() || MountsChanged() || fAdded != (added ? added : "")) {
      fAdded = added ? added : "";
      Scan();
    }
    return fMounted;
  }

 private:
  // The kernel marks the open table when a mount comes or goes.
  bool MountsChanged() {
    // With a timeout of 0 this asks without waiting. If the table could not be opened, poll passes
    // over the negative descriptor and reports no change.
    pollfd table = {fTable, POLLPRI, 0};
    return poll(&table, 1, 0) > 0;
  }

  void Scan() {
    std::vector<Mount> mounts = ReadMounts();
    // New paths get their numbers in this order, so it should not hang on the order in which the
    // disks were mounted.
    std::sort(mounts.begin(), mounts.end(),
              [](const Mount& a, const Mount& b) { return a.name < b.name; });
    Mount startUp = {"Disk", "/"};
    std::erase_if(mounts, [&](const Mount& mount) {
      if (mount.path == "/") startUp.isRemote = mount.isRemote;
      return mount.path == "/";
    });
    for (Mount& volume : ReadAddedVolumes(fAdded)) {
      // An added item for "/" makes no second volume; it only renames the start-up disk, as
      // "Main=/" does.
      if (volume.path == "/")
        startUp.name = volume.name;
      else
        mounts.push_back(std::move(volume));
    }
    fMounted.clear();
    // The start-up volume goes first: it gets the first number, has first claim to its name, and
    // VolumeOfPath relies on finding it at the front.
    Add(startUp);
    for (const Mount& mount : mounts) Add(mount);
  }

  // Paths begin with the volume's name, so no two volumes may share one.
  std::u16string UniqueName(const std::string& name) const {
    const std::u16string wanted = CatalogName(name);
    std::u16string unique = wanted;
    // Holds `unique` by reference, so each round tests the newest proposal. With "Disk" and "Disk
    // 2" taken, a third "Disk" becomes "Disk 3".
    const auto isTaken = [&](const MountedVolume* volume) {
      return FoldedName(volume->name) == FoldedName(unique);
    };
    for (int n = 2; std::any_of(fMounted.begin(), fMounted.end(), isTaken); ++n)
      unique = wanted + CatalogName(" " + std::to_string(n));
    return unique;
  }

  void Add(const Mount& mount) {
    // The size is read before the path is inserted, so the first path gets -100, the next -101. A
    // path seen before keeps its number, even after it was unmounted for a while.
    const auto [place, isNew] = fNumbers.try_emplace(
        mount.path, static_cast<int16_t>(kStartUpVolume - static_cast<int>(fNumbers.size())));
    // Map nodes do not move when others are inserted, so pointers to records survive. A rescan
    // overwrites the record in place, and its name may change.
    MountedVolume& volume = fKnown[place->second];
    volume = {place->second, UniqueName(mount.name), mount.path, mount.isRemote};
    fMounted.push_back(&volume);
  }

  const int fTable = open(kMountTable, O_RDONLY | O_CLOEXEC);
  std::string fAdded;
  std::map<std::string, int16_t> fNumbers;  // by path, for the whole run
  std::map<int16_t, MountedVolume> fKnown;
  std::vector<const MountedVolume*> fMounted;
};

const std::vector<const MountedVolume*>& Mounted() {
  static VolumeTable table;
  return table.Mounted();
}

bool Contains(const std::string& folder, const std::string& path) {
  // The character after the folder must be a "/": "/mnt/a" contains "/mnt/a/b" but not "/mnt/ab".
  return folder == "/" ||
         (path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == '/'));
}

}  // namespace

std::vector<const MountedVolume*> MountedVolumes() { return Mounted(); }

const MountedVolume* FindVolume(int16_t number) {
  int32_t folder;
  if (number == kDefaultVolume && HGetVol(&number, &folder) != 0) return nullptr;
  for (const MountedVolume* volume : Mounted())
    if (volume->number == number) return volume;
  return nullptr;
}

const MountedVolume* FindVolume(std::u16string_view name) {
  const std::u16string folded = FoldedName(name);
  for (const MountedVolume* volume : Mounted())
    if (FoldedName(volume->name) == folded) return volume;
  return nullptr;
}

const MountedVolume& VolumeOfPath(const std::string& path) {
  // The root "/" contains any absolute path, so there is always an answer; a longer matching root,
  // that is a deeper mount, wins over it.
  const MountedVolume* best = Mounted().front();
  for (const MountedVolume* volume : Mounted())
    if (Contains(volume->root, path) && volume->root.size() > best->root.size()) best = volume;
  return *best;
}

OSErr FSGetVolumeInfo(int16_t volume, int32_t index, VolumeInfo* info) {
  const MountedVolume* found = nullptr;
  // An index of 0 means that `volume` decides; a negative index, or one past the last volume,
  // finds nothing.
  if (index == 0) {
    found = FindVolume(volume);
  } else if (index > 0 && static_cast<size_t>(index) <= Mounted().size()) {
    found = Mounted()[index - 1];
  }
  if (!found) return kErrNoSuchVolume;
  struct statvfs space;
  if (statvfs(found->root.c_str(), &space) != 0) return ErrorOfErrno(errno);
  info->volume = found->number;
  SetName(found->name, &info->name);
  info->totalBytes = static_cast<int64_t>(space.f_blocks * space.f_frsize);
  // Counts the blocks open to ordinary users, without those the file system reserves.
  info->freeBytes = static_cast<int64_t>(space.f_bavail * space.f_frsize);
  return 0;
}

OSErr VolumeByName(ConstStr255Param name, int16_t* volume) {
  std::u16string text = NameFromMac(name);
  if (text.ends_with(u':')) text.pop_back();
  const MountedVolume* found = FindVolume(text);
  if (!found) return kErrNoSuchVolume;
  *volume = found->number;
  return 0;
}

OSErr HGetVol(int16_t* volume, int32_t* folder) {
  char path[PATH_MAX];
  if (!getcwd(path, sizeof path)) return ErrorOfErrno(errno);
  NodeID node;
  if (const OSErr error = NodeOfPath(path, &node)) return error;
  *volume = node.volume;
  *folder = node.number;
  return 0;
}

OSErr FlushVol(int16_t volume) {
  const MountedVolume* found = FindVolume(volume);
  if (!found) return kErrNoSuchVolume;
  // syncfs takes a descriptor and flushes the whole file system on which it lies. Its error is
  // fetched before close, which may change errno.
  const int root = open(found->root.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
  if (root < 0) return ErrorOfErrno(errno);
  const OSErr error = syncfs(root) == 0 ? 0 : ErrorOfErrno(errno);
  close(root);
  return error;
}

OSErr PBFlushVolAsync(VolumeFlush* flush) {
  if (!FindVolume(flush->volume)) return flush->result = kErrNoSuchVolume;
  // The block must live until the deferred call has run. The result is set before the completion
  // routine is called, and the block is not touched afterwards, since the routine may free it. For
  // an unknown volume the routine is not called.
  flush->result = 1;
  DeferToWait([flush] {
    flush->result = FlushVol(flush->volume);
    if (flush->completion) flush->completion(flush);
  });
  return 0;
}

}  // namespace zv
