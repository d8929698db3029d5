/*
 * Turns file specs, references, colon paths and slash paths into one another and works on the
 * items they name. Names are looked up into a Place or a NodeID, which leads to the path on disk
 * that the system calls get; answers go back through SpecOfNode and RefOfNode. Making, moving and
 * deleting also take care of the item's side file, count up gChanges and, for moves and deletions,
 * tell the node functions, in that order after the disk has changed. Listings leave out side files
 * and share one sorted order.
 */
#include "platform/files/catalog.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <cstdio>
#include <vector>

#include "platform/files/file_marks.h"
#include "platform/files/file_names.h"
#include "platform/files/file_nodes.h"
#include "platform/files/side_file.h"
#include "platform/files/volumes.h"

namespace zv {
namespace {

constexpr uint8_t kSharedVolume = 0x20;

// Grows with every change that we make, so that kept listings are read anew.
uint32_t gChanges = 0;

// A place in an existing folder, taken or free. An empty name means the folder itself.
struct Place {
  std::string folder;
  std::string name;      // on disk; of a missing item: as it would be made
  std::u16string given;  // as the caller wrote it
  bool exists = false;

  std::string Path() const { return name.empty() ? folder : PathInFolder(folder, name); }
};

// Tries the name as an item on disk, then as a short name that stands for a node. If both fail,
// the place still gets the name under which the item could be made, and kErrNotFound tells the
// caller that it is free. Another error means that no such name can be made.
OSErr FindPlace(NodeID folder, const std::string& folderPath, std::u16string_view name,
                Place* place) {
  place->folder = folderPath;
  place->given = name;
  place->name = FindNameInFolder(folderPath, name);
  place->exists = !place->name.empty();
  if (place->exists) return 0;
  std::string path;
  if (const NodeID node = NodeOfShortName(folder, name);
      node.number && PathOfNode(node, &path) == 0) {
    // The node's path ends in the full name on disk, which replaces the short one from here on.
    place->name = path.substr(path.rfind('/') + 1);
    place->exists = true;
    return 0;
  }
  const OSErr error = DiskName(name, &place->name);
  return error ? error : kErrNotFound;
}

bool IsFolder(const std::string& path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

// "Disk:file" is full, ":Sub:file" and "file" are not. An empty path has no colon, so front() is
// not reached.
bool IsFullColonPath(std::u16string_view path) {
  return path.find(u':') != path.npos && path.front() != u':';
}

// kErrNotFound: only the last name is missing.
OSErr FindColonPath(NodeID base, std::u16string_view path, Place* place) {
  if (IsFullColonPath(path)) {
    const size_t colon = path.find(u':');
    const MountedVolume* volume = FindVolume(path.substr(0, colon));
    if (!volume) return kErrNoSuchVolume;
    // A full path names its own volume, so the base that was passed in no longer counts.
    base = {volume->number, kRootID};
    path.remove_prefix(colon + 1);
  } else if (path.starts_with(u':')) {
    path.remove_prefix(1);
  }

  NodeID folder = base;
  std::string folderPath;
  // A missing base folder must not give kErrNotFound, which callers take to mean that the last
  // name is free.
  if (const OSErr error = PathOfNode(folder, &folderPath))
    return error == kErrNotFound ? kErrNoSuchFolder : error;
  *place = {folderPath, "", u"", true};
  // Each round takes one name, and a name is entered as a folder only when another follows. "A::B"
  // finds A, enters it, goes back up at the empty name and looks for B beside A. In "A:" nothing
  // follows, so A is not checked to be a folder.
  while (!path.empty()) {
    const std::u16string_view name = path.substr(0, path.find(u':'));
    // The colon goes with the name; the minimum covers the last name, which may have none.
    path.remove_prefix(std::min(path.size(), name.size() + 1));
    if (!place->name.empty()) {  // the name before this one must be a folder
      folderPath = place->Path();
      if (!place->exists || !IsFolder(folderPath)) return kErrNoSuchFolder;
      if (const OSErr error = NodeOfPath(folderPath, &folder)) return error;
      *place = {folderPath, "", u"", true};
    }
    if (name.empty()) {
      folder = ParentOfNode(folder);
      if (PathOfNode(folder, &folderPath) != 0) return kErrNoSuchFolder;
      *place = {folderPath, "", u"", true};
      continue;
    }
    const OSErr error = FindPlace(folder, folderPath, name, place);
    // A missing name passes for now: if it was the last, the place is free, otherwise the next
    // round answers kErrNoSuchFolder.
    if (error && error != kErrNotFound) return error;
  }
  return place->exists ? 0 : kErrNotFound;
}

// Finds the item a spec names. With the parent of the root as folder, the name is that of the
// volume itself, compared without regard to case; an empty name elsewhere means the folder.
OSErr FindSpec(const FSSpec& spec, Place* place) {
  const std::u16string name = NameFromMac(spec.name);
  NodeID folder;
  if (spec.parID == kParentOfRootID) {
    const MountedVolume* volume = FindVolume(spec.vRefNum);
    if (!volume) return kErrNoSuchVolume;
    if (FoldedName(volume->name) != FoldedName(name)) return kErrNotFound;
    *place = {volume->root, "", u"", true};
    return 0;
  }
  if (const OSErr error = NodeOfFolder(spec.vRefNum, spec.parID, &folder)) return error;
  std::string folderPath;
  if (const OSErr error = PathOfNode(folder, &folderPath)) return error;
  *place = {folderPath, "", u"", true};
  return name.empty() ? 0 : FindPlace(folder, folderPath, name, place);
}

// Writes a length byte and the characters after it, with no zero at the end. Longer names are cut
// at 63 bytes.
void SetMacName(std::string_view name, Str63 out) {
  out[0] = static_cast<unsigned char>(std::min<size_t>(name.size(), 63));
  std::copy_n(name.begin(), out[0], out + 1);
}

FSSpec SpecOfNode(NodeID node) {
  const NodeID folder = ParentOfNode(node);
  FSSpec spec = {folder.volume, folder.number, {}};
  SetMacName(MacNameOfNode(node), spec.name);
  return spec;
}

// A folder that can't be opened counts as 0 items.
uint32_t CountItems(const std::string& folder) {
  uint32_t count = 0;
  DIR* listing = opendir(folder.c_str());
  while (const dirent* entry = listing ? readdir(listing) : nullptr) {
    const std::string_view name = entry->d_name;
    count += name != "." && name != ".." && !IsSideFileName(name);
  }
  if (listing) closedir(listing);
  return count;
}

// The status describes a link itself, so for links the target is looked up for its size. Folders,
// broken links and links to folders have size 0.
int64_t DataSize(const std::string& path, const struct statx& status) {
  if (S_ISREG(status.stx_mode)) return static_cast<int64_t>(status.stx_size);
  struct stat target;
  const bool isLinkToFile =
      S_ISLNK(status.stx_mode) && stat(path.c_str(), &target) == 0 && S_ISREG(target.st_mode);
  return isLinkToFile ? target.st_size : 0;
}

UTCDateTime DateOf(const statx_timestamp& time) {
  UTCDateTime date = SecondsToUTC(time.tv_sec + kSecondsFrom1904To1970);
  // The fraction counts 65536ths of a second: 500000000 ns give 32768. The shift needs 64 bits.
  date.fraction = static_cast<uint16_t>((uint64_t{time.tv_nsec} << 16) / 1000000000);
  return date;
}

timespec TimeOf(const UTCDateTime& date) {
  // Rounded up, so that reading it back gives the same fraction.
  const int64_t nanoseconds = (int64_t{date.fraction} * 1000000000 + 65535) >> 16;
  return {UTCToSeconds(date) - kSecondsFrom1904To1970, nanoseconds};
}

// Writes only the fields asked for and leaves the others in `info` as they were. The status must
// belong to the same path.
void FillInfo(NodeID node, const std::string& path, const struct statx& status, uint32_t fields,
              FSCatalogInfo* info) {
  const bool isFolder = S_ISDIR(status.stx_mode);
  if (fields & kCatNodeFlags) {
    info->nodeFlags =
        static_cast<uint16_t>((isFolder ? kNodeFolder : 0) | (IsLocked(path) ? kNodeLocked : 0));
  }
  if (fields & kCatVolume) info->volume = node.volume;
  if (fields & kCatParentDirID) info->parentDirID = ParentOfNode(node).number;
  if (fields & kCatNodeID) info->nodeID = node.number;
  if (fields & kCatSharingFlags) {
    const MountedVolume* volume = FindVolume(node.volume);
    info->sharingFlags = node.number == kRootID && volume && volume->isRemote ? kSharedVolume : 0;
  }
  if (fields & kCatCreateDate) info->createDate = ReadCreationDate(path, status);
  if (fields & kCatContentModDate) info->contentModDate = DateOf(status.stx_mtime);
  if (fields & kCatPermissions) {
    info->permissions = {status.stx_uid, status.stx_gid,
                         static_cast<uint16_t>(status.stx_mode & 07777)};
  }
  if (fields & kCatFinderInfo) info->finderInfo = ReadFinderInfo(path, status);
  if (fields & kCatDataSize) info->dataLogicalSize = DataSize(path, status);
  if (fields & kCatResourceSize) info->rsrcLogicalSize = ResourceForkSize(path);
}

// Applies the lock flag, Finder info, creation date, permissions and modification date; other
// field bits have no effect. Unlocking comes first and locking last, so that the writes between
// them meet an unlocked item whenever the caller sets the flag. The first error ends it, and
// changes made before it stay.
OSErr SetInfo(const std::string& path, uint32_t fields, const FSCatalogInfo& info) {
  const bool setsLock = fields & kCatNodeFlags;
  // When the caller doesn't set the lock, its present state is still needed for the permissions
  // below.
  const bool lock = setsLock ? info.nodeFlags & kNodeLocked : IsLocked(path);
  if (setsLock && !lock)
    if (const OSErr error = SetLocked(path, false)) return error;
  if (fields & kCatFinderInfo)
    if (const OSErr error = WriteFinderInfo(path, info.finderInfo)) return error;
  if (fields & kCatCreateDate)
    if (const OSErr error = WriteCreationDate(path, info.createDate)) return error;
  if (fields & kCatPermissions) {
    // A locked item gets no write bits, whatever was asked: 0644 becomes 0444.
    const mode_t mode = info.permissions.mode & 07777 & (lock ? ~0222 : ~0);
    if (chmod(path.c_str(), mode) != 0) return ErrorOfErrno(errno);
  }
  // Set after the other information, so that writing that can't replace the date asked for.
  if (fields & kCatContentModDate) {
    // The access time stays as it is, and a link gets the date itself instead of its target.
    const timespec times[2] = {{0, UTIME_OMIT}, TimeOf(info.contentModDate)};
    if (utimensat(AT_FDCWD, path.c_str(), times, AT_SYMLINK_NOFOLLOW) != 0)
      return ErrorOfErrno(errno);
  }
  return setsLock && lock ? SetLocked(path, true) : 0;
}

// The first step of most calls on a reference: from it to the node, and from there to the present
// path, with the status if wanted.
OSErr PathOfRef(const FSRef& ref, NodeID* node, std::string* path, struct statx* status = nullptr) {
  if (const OSErr error = NodeOfRef(ref, node)) return error;
  return PathOfNode(*node, path, status);
}

// A free place for a new item. kErrExists also when a name differs only in case.
OSErr FindFreePlace(const FSRef& parent, std::u16string_view name, Place* place) {
  NodeID folder;
  std::string folderPath;
  if (const OSErr error = PathOfRef(parent, &folder, &folderPath)) return error;
  const OSErr error = FindPlace(folder, folderPath, name, place);
  // The answers of FindPlace change sides: a found item is the error, a missing one the success.
  if (error == 0) return kErrExists;
  return error == kErrNotFound ? 0 : error;
}

// Fails if anything has the name, even a broken link, so an existing file is never opened or
// emptied. Like mkdir it returns 0, or -1 with errno set, so that MakeItem can use either.
int MakeFile(const char* path) {
  const int file = open(path, O_CREAT | O_EXCL | O_WRONLY | O_NOFOLLOW | O_CLOEXEC, 0666);
  return file < 0 ? -1 : close(file);
}
int MakeFolder(const char* path) { return mkdir(path, 0777); }

// Makes a file or folder with `make`, then sets its information and fills the outputs that aren't
// null. A side file already at that path is removed first, or the new item would take over its
// contents.
OSErr MakeItem(int (*make)(const char*), const FSRef& parent, std::u16string_view name,
               uint32_t fields, const FSCatalogInfo* info, FSRef* ref, FSSpec* spec,
               int32_t* number) {
  Place place;
  if (const OSErr error = FindFreePlace(parent, name, &place)) return error;
  const std::string path = place.Path();
  unlink(SideFilePath(path).c_str());  // left over from a file that others deleted
  if (make(path.c_str()) != 0) return ErrorOfErrno(errno);
  ++gChanges;
  NodeID node;
  OSErr error = NodeOfPath(path, &node);
  if (!error && info) error = SetInfo(path, fields, *info);
  // An item whose information couldn't be set is removed again, so that the caller can retry under
  // the same name.
  if (error) {
    std::remove(path.c_str());
    NodeWasDeleted(node);
    return error;
  }
  if (ref) *ref = RefOfNode(node);
  if (spec) *spec = SpecOfNode(node);
  if (number) *number = node.number;
  return 0;
}

// Side files without their file, which no listing shows, would keep a folder from being deleted.
void DeleteLostSideFiles(const std::string& folder) {
  // With other items present the folder can't be deleted anyway, and the side files may belong to
  // them.
  if (CountItems(folder) != 0) return;
  DIR* listing = opendir(folder.c_str());
  while (const dirent* entry = listing ? readdir(listing) : nullptr)
    if (IsSideFileName(entry->d_name)) unlink(PathInFolder(folder, entry->d_name).c_str());
  if (listing) closedir(listing);
}

// Renames on disk, takes the side file along and then tells the node functions the new folder and
// name. Callers have checked for locks and for a free name.
OSErr MoveItem(NodeID node, const std::string& from, NodeID folder, const std::string& folderPath,
               const std::string& name) {
  const std::string to = PathInFolder(folderPath, name);
  if (from == to) return 0;
  // With this flag the system itself refuses a taken name, so an item that others made since the
  // caller's check is not replaced.
  if (renameat2(AT_FDCWD, from.c_str(), AT_FDCWD, to.c_str(), RENAME_NOREPLACE) != 0) {
    // Some disks don't know the flag; the caller found the place free.
    if (errno != EINVAL || access(to.c_str(), F_OK) == 0 ||
        std::rename(from.c_str(), to.c_str()) != 0)
      return ErrorOfErrno(errno);
  }
  // This also fails when the item has no side file. One lying at the new path must then go, or it
  // would be taken for this item's.
  if (std::rename(SideFilePath(from).c_str(), SideFilePath(to).c_str()) != 0)
    unlink(SideFilePath(to).c_str());  // left over from a file that others deleted
  ++gChanges;
  NodeWasMoved(node, folder, name);
  return 0;
}

// Sorts by folded name and, where those are equal, by the name on disk, so the order doesn't
// depend on how the disk lists them. A folder that can't be opened gives an empty list.
std::vector<std::string> SortedNames(const std::string& folder) {
  std::vector<std::pair<std::u16string, std::string>> names;
  DIR* listing = opendir(folder.c_str());
  while (const dirent* entry = listing ? readdir(listing) : nullptr) {
    const std::string name = entry->d_name;
    if (name != "." && name != ".." && !IsSideFileName(name))
      names.emplace_back(FoldedName(CatalogName(name)), name);
  }
  if (listing) closedir(listing);
  std::sort(names.begin(), names.end());
  std::vector<std::string> sorted;
  for (auto& [key, name] : names) sorted.push_back(std::move(name));
  return sorted;
}

}  // namespace

// Resolves the name to a place and describes it as a spec. An existing item gets its spec from its
// node; for a missing one the spec holds the folder's node and the name as the caller wrote it.
OSErr FSMakeFSSpec(int16_t volume, int32_t folder, ConstStr255Param name, FSSpec* spec) {
  constexpr size_t kLongestName = 31;
  const std::u16string path = name ? NameFromMac(name) : std::u16string();
  NodeID base = {kStartUpVolume, kRootID};
  // A full path needs neither volume nor folder, so wrong ones don't matter there.
  if (path.empty() || !IsFullColonPath(path))
    if (const OSErr error = NodeOfFolder(volume, folder, &base)) return error;
  Place place;
  const OSErr error = FindColonPath(base, path, &place);
  if (error && error != kErrNotFound) return error;
  if (place.given.size() > kLongestName) return kErrBadName;

  NodeID node;
  if (const OSErr failed = NodeOfPath(place.exists ? place.Path() : place.folder, &node))
    return failed;
  if (place.exists) {
    *spec = SpecOfNode(node);
    return 0;
  }
  *spec = {node.volume, node.number, {}};
  // The last name is copied from the caller's own bytes, counted from the end, one byte for each
  // 16-bit character. ":Sub:new" has 8 bytes, so it starts at 8 - 3 - 0 = 5; ":Sub:new:" has 9,
  // and 9 - 3 - 1 is 5 too.
  const size_t start = name[0] - place.given.size() - (path.back() == u':');
  SetMacName({reinterpret_cast<const char*>(name) + 1 + start, place.given.size()}, spec->name);
  return kErrNotFound;
}

OSErr FSpMakeFSRef(const FSSpec& spec, FSRef* ref) {
  Place place;
  if (const OSErr error = FindSpec(spec, &place)) return error;
  NodeID node;
  const OSErr error = NodeOfPath(place.Path(), &node);
  if (!error) *ref = RefOfNode(node);
  return error;
}

OSErr FSMakeFSRefUnicode(const FSRef& parent, std::u16string_view name, FSRef* ref) {
  NodeID folder;
  std::string folderPath;
  // The parent is resolved first; only the name within it is looked up, so the name can't be a
  // path.
  if (const OSErr error = PathOfRef(parent, &folder, &folderPath)) return error;
  Place place;
  if (const OSErr error = FindPlace(folder, folderPath, name, &place)) return error;
  struct statx status;
  if (StatItem(place.Path(), &status) != 0) return ErrorOfErrno(errno);
  *ref = RefOfNode(NodeInFolder(folder, folderPath, place.name, status));
  return 0;
}

// Makes a full path out of the three forms, a volume path, a relative one or one that starts with
// "/", and gets the node from that.
OSErr FSPathMakeRef(std::string_view path, FSRef* ref, Boolean* isFolder) {
  constexpr std::string_view kVolumes = "/Volumes/";
  std::string full(path);
  // Only where the system has no /Volumes of its own. "/Volumes/Disk/a" gives the name "Disk" from
  // position 9 to 13, and the rest, "/a", is put behind the root of that volume. Without a further
  // slash the name runs to the end.
  if (path.starts_with(kVolumes) && access("/Volumes", F_OK) != 0) {
    const std::string_view name =
        path.substr(kVolumes.size(), path.find('/', kVolumes.size()) - kVolumes.size());
    const MountedVolume* volume = FindVolume(CatalogName(name));
    if (!volume) return kErrNotFound;
    full = volume->root;
    full += path.substr(kVolumes.size() + name.size());
  } else if (!path.starts_with('/')) {
    char directory[PATH_MAX];
    if (path.empty() || !getcwd(directory, sizeof directory)) return kErrNotFound;
    full = PathInFolder(directory, path);
  }
  NodeID node;
  if (const OSErr error = NodeOfPath(full, &node)) return error;
  *ref = RefOfNode(node);
  // IsFolder follows links, so a link to a folder answers true although the reference stands for
  // the link.
  if (isFolder) *isFolder = IsFolder(full);
  return 0;
}

OSErr FSRefMakePath(const FSRef& ref, std::string* path) {
  NodeID node;
  return PathOfRef(ref, &node, path);
}

extern "C" OSStatus FSRefMakePath(const FSRef* ref, uint8_t* path, uint32_t size) {
  std::string text;
  if (const OSErr error = FSRefMakePath(*ref, &text)) return error;
  // The final zero needs room too: a path of 10 bytes takes a size of 11.
  if (text.size() >= size) return kErrBadName;
  std::copy_n(text.c_str(), text.size() + 1, path);
  return 0;
}

OSErr RefFromColonPath(std::u16string_view path, FSRef* ref) {
  if (path.empty()) return kErrNotFound;
  NodeID base = {kStartUpVolume, kRootID};
  // Relative paths start from folder 0 of the default volume.
  if (!IsFullColonPath(path))
    if (const OSErr error = NodeOfFolder(kDefaultVolume, 0, &base)) return error;
  Place place;
  // Here a missing last name is an error like the others, since a reference needs an existing
  // item.
  if (const OSErr error = FindColonPath(base, path, &place)) return error;
  NodeID node;
  const OSErr error = NodeOfPath(place.Path(), &node);
  if (!error) *ref = RefOfNode(node);
  return error;
}

OSErr ColonPathOfRef(const FSRef& ref, std::u16string* path) {
  NodeID node;
  std::string diskPath;
  if (const OSErr error = PathOfRef(ref, &node, &diskPath)) return error;
  *path = NameOfNode(node);
  // Goes up from the item and puts each parent's name in front, until the volume's name comes
  // first. The root itself gives just that name.
  while (node.number != kRootID) {
    node = ParentOfNode(node);
    *path = NameOfNode(node) + u':' + *path;
  }
  return 0;
}

OSErr FSGetCatalogInfo(const FSRef& ref, uint32_t fields, FSCatalogInfo* info, HFSUniStr255* name,
                       FSSpec* spec, FSRef* parent) {
  NodeID node;
  std::string path;
  struct statx status;
  if (const OSErr error = PathOfRef(ref, &node, &path, &status)) return error;
  // One status serves all the fields; work for outputs that are null is skipped.
  if (info) FillInfo(node, path, status, fields, info);
  if (name) SetName(NameOfNode(node), name);
  if (spec) *spec = SpecOfNode(node);
  if (parent) *parent = RefOfNode(ParentOfNode(node));
  return 0;
}

OSErr FSSetCatalogInfo(const FSRef& ref, uint32_t fields, const FSCatalogInfo& info) {
  NodeID node;
  std::string path;
  if (const OSErr error = PathOfRef(ref, &node, &path)) return error;
  return SetInfo(path, fields, info);
}

OSErr FSCreateFileUnicode(const FSRef& parent, std::u16string_view name, uint32_t fields,
                          const FSCatalogInfo* info, FSRef* ref, FSSpec* spec) {
  return MakeItem(MakeFile, parent, name, fields, info, ref, spec, nullptr);
}

OSErr FSCreateDirectoryUnicode(const FSRef& parent, std::u16string_view name, uint32_t fields,
                               const FSCatalogInfo* info, FSRef* ref, FSSpec* spec,
                               int32_t* number) {
  return MakeItem(MakeFolder, parent, name, fields, info, ref, spec, number);
}

OSErr PBCreateDirectoryUnicodeSync(const FSRef& parent, std::u16string_view name, int32_t* number) {
  return FSCreateDirectoryUnicode(parent, name, kCatNone, nullptr, nullptr, nullptr, number);
}

// Refuses roots and locked items before anything on disk changes. The item's own side file goes
// only after the item, so that a deletion that fails doesn't lose what it holds.
OSErr FSDeleteObject(const FSRef& ref) {
  NodeID node;
  std::string path;
  struct statx status;
  if (const OSErr error = PathOfRef(ref, &node, &path, &status)) return error;
  if (node.number == kRootID) return kErrBusy;
  if (IsLocked(path)) return kErrFileLocked;
  // Must come before the removal, which only works on an empty folder.
  if (S_ISDIR(status.stx_mode)) DeleteLostSideFiles(path);
  if (std::remove(path.c_str()) != 0) return ErrorOfErrno(errno);
  unlink(SideFilePath(path).c_str());
  ++gChanges;
  NodeWasDeleted(node);
  return 0;
}

OSErr FSpDelete(const FSSpec& spec) {
  FSRef ref;
  const OSErr error = FSpMakeFSRef(spec, &ref);
  return error ? error : FSDeleteObject(ref);
}

OSErr FSRenameUnicode(const FSRef& ref, std::u16string_view name, FSRef* renamed) {
  NodeID node;
  std::string path, newName;
  if (const OSErr error = PathOfRef(ref, &node, &path)) return error;
  if (const OSErr error = DiskName(name, &newName)) return error;
  if (node.number == kRootID) return kErrVolumeLocked;
  if (IsLocked(path)) return kErrFileLocked;
  const size_t slash = path.rfind('/');
  // For "/a" the slash is at 0, and the folder is "/" rather than an empty path.
  const std::string folderPath = path.substr(0, slash ? slash : 1);
  const std::string taken = FindNameInFolder(folderPath, name);
  // The lookup ignores case, so it may find the item itself: "readme" may become "README", but not
  // the name of a neighbour.
  if (!taken.empty() && taken != path.substr(slash + 1)) return kErrExists;
  if (const OSErr error = MoveItem(node, path, ParentOfNode(node), folderPath, newName))
    return error;
  // The node stays the same under its new name, so the old reference serves as the new one.
  if (renamed) *renamed = ref;
  return 0;
}

OSErr FSMoveAndRename(const FSRef& ref, const FSRef& folder, std::u16string_view name) {
  NodeID node, target;
  std::string path, targetPath, newName;
  if (const OSErr error = PathOfRef(ref, &node, &path)) return error;
  if (const OSErr error = PathOfRef(folder, &target, &targetPath)) return error;
  if (const OSErr error = DiskName(name, &newName)) return error;
  // Within one folder the name may match the item itself, which FSRenameUnicode allows for. Below,
  // a match is another item.
  if (ParentOfNode(node) == target) return FSRenameUnicode(ref, name);
  if (node.volume != target.volume || node.number == kRootID) return kErrParameter;
  if (IsLocked(path)) return kErrFileLocked;
  if (!FindNameInFolder(targetPath, name).empty()) return kErrExists;
  return MoveItem(node, path, target, targetPath, newName);
}

// Reads the names once, when it is made, and looks at each item only when Next reaches it. An item
// whose status can't be read is passed over without ending the walk.
class FolderListing {
 public:
  FolderListing(NodeID folder, const std::string& path)
      : fFolder(folder), fPath(path), fNames(SortedNames(path)) {}

  // False at the end.
  bool Next(NodeID* node, std::string* path, struct statx* status) {
    while (fNext < fNames.size()) {
      const std::string& name = fNames[fNext++];
      *path = PathInFolder(fPath, name);
      if (StatItem(*path, status) != 0) continue;
      *node = NodeInFolder(fFolder, fPath, name, *status);
      return true;
    }
    return false;
  }

  const std::vector<std::string>& Names() const { return fNames; }

 private:
  NodeID fFolder;
  std::string fPath;
  std::vector<std::string> fNames;
  size_t fNext = 0;
};

// The caller owns the listing and gives it back with FSCloseIterator. On an error `iterator` is
// not set.
OSErr FSOpenIterator(const FSRef& folder, FSIterator* iterator) {
  NodeID node;
  std::string path;
  struct statx status;
  if (const OSErr error = PathOfRef(folder, &node, &path, &status)) return error;
  if (!S_ISDIR(status.stx_mode)) return kErrNoSuchFolder;
  // SortedNames would give an empty list for an unreadable folder, which would then pass for an
  // empty one.
  if (access(path.c_str(), R_OK) != 0) return ErrorOfErrno(errno);
  *iterator = new FolderListing(node, path);
  return 0;
}

// Item n goes to index n of each array given. With 3 items left and a maximum of 10, the count is
// 3 and the answer kErrNoMoreItems; with exactly 10 left the answer is 0, and the next call
// reports the end with a count of 0.
OSErr FSGetCatalogInfoBulk(FSIterator iterator, int32_t maximum, int32_t* count, uint32_t fields,
                           FSCatalogInfo* infos, FSRef* refs, HFSUniStr255* names) {
  *count = 0;
  while (*count < maximum) {
    NodeID node;
    std::string path;
    struct statx status;
    if (!iterator->Next(&node, &path, &status)) return kErrNoMoreItems;
    if (infos) FillInfo(node, path, status, fields, &infos[*count]);
    if (refs) refs[*count] = RefOfNode(node);
    if (names) SetName(NameOfNode(node), &names[*count]);
    ++*count;
  }
  return 0;
}

OSErr FSCloseIterator(FSIterator iterator) {
  delete iterator;
  return 0;
}

// Keeps the sorted names of the last folder asked for, so that walking by index doesn't read the
// folder again for each item. Taking turns between two folders reads them anew each time.
OSErr GetIndexedItem(int16_t volume, int32_t folder, int32_t index, FSSpec* spec, uint32_t fields,
                     FSCatalogInfo* info) {
  NodeID node;
  std::string path;
  struct statx status;
  if (const OSErr error = NodeOfFolder(volume, folder, &node)) return error;
  if (const OSErr error = PathOfNode(node, &path, &status))
    return error == kErrNotFound ? kErrNoSuchFolder : error;
  if (!S_ISDIR(status.stx_mode)) return kErrNoSuchFolder;

  struct Kept {
    std::string path;
    int64_t seconds;
    uint32_t nanoseconds;
    // Two changes can fall within one step of the disk's clock and leave the date the same; the
    // count tells our own apart.
    uint32_t changes;
    bool operator==(const Kept&) const = default;
  };
  static Kept kept;
  static std::vector<std::string> names;
  // The date was read before the names, so a change made while they are being read shows as a
  // newer date at the next call.
  const Kept wanted = {path, status.stx_mtime.tv_sec, status.stx_mtime.tv_nsec, gChanges};
  if (kept != wanted) {
    names = SortedNames(path);
    kept = wanted;
  }
  // Zero and negative indexes must be caught before the cast, which would turn them into huge
  // ones.
  if (index < 1 || static_cast<size_t>(index) > names.size()) return kErrNotFound;

  const std::string& name = names[index - 1];
  const std::string itemPath = PathInFolder(path, name);
  if (StatItem(itemPath, &status) != 0) return ErrorOfErrno(errno);
  const NodeID item = NodeInFolder(node, path, name, status);
  if (spec) *spec = SpecOfNode(item);
  if (info) FillInfo(item, itemPath, status, fields, info);
  return 0;
}

OSErr FSpCreate(const FSSpec& spec, OSType creator, OSType type) {
  // With an empty name the spec means the folder itself, which gives the reference to the parent.
  const FSSpec folder = {spec.vRefNum, spec.parID, {}};
  FSRef parent;
  if (const OSErr error = FSpMakeFSRef(folder, &parent)) return error;
  FSCatalogInfo info;
  info.finderInfo.fdType = type;
  info.finderInfo.fdCreator = creator;
  // Only the Finder info bit is passed, so the other fields of `info` are not applied.
  return FSCreateFileUnicode(parent, NameFromMac(spec.name), kCatFinderInfo, &info);
}

OSErr FSpGetFInfo(const FSSpec& spec, FInfo* info) {
  FSRef ref;
  if (const OSErr error = FSpMakeFSRef(spec, &ref)) return error;
  FSCatalogInfo catalog;
  const OSErr error = FSGetCatalogInfo(ref, kCatNodeFlags | kCatFinderInfo, &catalog);
  // Folders are turned away before `info` is written.
  if (!error && (catalog.nodeFlags & kNodeFolder)) return kErrNotFound;
  *info = catalog.finderInfo;
  return error;
}

OSErr FSpSetFInfo(const FSSpec& spec, const FInfo& info) {
  FSRef ref;
  if (const OSErr error = FSpMakeFSRef(spec, &ref)) return error;
  FSCatalogInfo catalog;
  catalog.finderInfo = info;
  return FSSetCatalogInfo(ref, kCatFinderInfo, catalog);
}

// Works from the name and Finder info alone; nothing is read from inside the item.
OSErr LSCopyItemInfoForRef(const FSRef& ref, LSItemInfo* info) {
  FSCatalogInfo catalog;
  HFSUniStr255 uniName;
  if (const OSErr error = FSGetCatalogInfo(ref, kCatNodeFlags | kCatFinderInfo, &catalog, &uniName))
    return error;
  const FInfo& finder = catalog.finderInfo;
  const std::u16string name(uniName.unicode, uniName.length);
  const size_t dot = name.rfind(u'.');
  *info = {};
  info->type = finder.fdType;
  info->creator = finder.fdCreator;
  // "a.tar.gz" has the extension "gz". A dot at the start doesn't count, so ".profile" has none.
  if (dot != name.npos && dot > 0) info->extension = name.substr(dot + 1);
  info->isFolder = catalog.nodeFlags & kNodeFolder;
  const std::u16string folded = FoldedName(info->extension);
  // The extension is folded first, so "Game.APP" is a package as well. A file is never one,
  // whatever its name or flags.
  info->isPackage = info->isFolder &&
                    (folded == u"app" || folded == u"bundle" || (finder.fdFlags & kFlagHasBundle));
  info->isInvisible = finder.fdFlags & kFlagInvisible;
  info->isAlias = finder.fdFlags & kFlagAlias;
  return 0;
}

}  // namespace zv
