/*
 * Gives items numbers that outlast renames and moves, and finds the path for a number again.
 * NodeTable holds folder, name and identity for each number, with two maps leading back from place
 * and from identity. NodeOfPath and NodeInFolder turn what stands on disk into numbers. PathOfNode
 * goes the other way, checks the disk at each level and corrects the table where the two disagree.
 * FSRef carries nothing but volume and number, so the table must know the number for a ref to lead
 * anywhere below a volume's root.
 */
#include "platform/files/file_nodes.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>

#include <climits>
#include <cstdlib>
#include <deque>
#include <memory>
#include <unordered_map>

#include "platform/base/text_encodings.h"
#include "platform/files/file_names.h"
#include "platform/files/volumes.h"

namespace zv {
namespace {

// Find gives null for smaller numbers. ParentOfNode and NameOfNode rely on that to recognize a
// volume's root.
constexpr int32_t kFirstNumber = 16;

// Tells a file from every other one, also from a later one that was given the same inode.
struct FileIdentity {
  uint64_t device = 0;
  uint64_t inode = 0;
  int64_t birth = 0;  // nanoseconds; 0 where the disk doesn't say

  bool operator==(const FileIdentity&) const = default;

  static FileIdentity Of(const struct statx& status) {
    const bool hasBirth = status.stx_mask & STATX_BTIME;
    // The major device number fills the upper 32 bits and the minor the lower, so different pairs
    // can't give the same value.
    return {static_cast<uint64_t>(status.stx_dev_major) << 32 | status.stx_dev_minor,
            status.stx_ino,
            hasBirth ? status.stx_btime.tv_sec * 1000000000 + status.stx_btime.tv_nsec : 0};
  }
};

struct IdentityHash {
  size_t operator()(const FileIdentity& id) const {
    return std::hash<uint64_t>()(id.inode * 31 + id.device * 17 + static_cast<uint64_t>(id.birth));
  }
};

struct Node {
  NodeID folder;  // number 0: the item is gone
  std::string name;
  FileIdentity identity;
};

class NodeTable {
 public:
  Node* Find(int32_t number) {
    // For a number below 16 the index wraps to a huge value, but the next line refuses the number
    // before the index is used.
    const size_t index = static_cast<size_t>(number) - kFirstNumber;
    if (number < kFirstNumber || index >= fNodes.size()) return nullptr;
    return fNodes[index].folder.number ? &fNodes[index] : nullptr;
  }

  int32_t AtPlace(NodeID folder, const std::string& name) const {
    const auto found = fPlaces.find(PlaceKey(folder, name));
    return found == fPlaces.end() ? 0 : found->second;
  }

  int32_t WithIdentity(const FileIdentity& identity) const {
    const auto found = fIdentities.find(identity);
    return found == fIdentities.end() ? 0 : found->second;
  }

  int32_t Add(NodeID folder, const std::string& name, const FileIdentity& identity) {
    // Nodes are only appended and removed ones keep their slot, so a number is never given out
    // twice. The first item gets 16 + 1 - 1 = 16.
    fNodes.push_back({folder, name, identity});
    const int32_t number = kFirstNumber + static_cast<int32_t>(fNodes.size()) - 1;
    fPlaces[PlaceKey(folder, name)] = number;
    // With several links to one file, the link entered last owns the identity. That is why the
    // entry is compared with the number before it is erased elsewhere.
    fIdentities[identity] = number;
    return number;
  }

  void SetIdentity(int32_t number, const FileIdentity& identity) {
    // The number must be in the table, since the result of Find is used unchecked.
    Node& node = *Find(number);
    // Has to come before the assignment, while the node still holds the old key.
    if (WithIdentity(node.identity) == number) fIdentities.erase(node.identity);
    node.identity = identity;
    fIdentities[identity] = number;
  }

  void SetPlace(int32_t number, NodeID folder, const std::string& name) {
    Node& node = *Find(number);
    // The old key is built from the node's folder and name, so the entry must go before they are
    // overwritten.
    LeavePlace(number, node);
    // Whatever was known at the new place has been replaced there and loses its number. An item
    // set to its own place must not remove itself.
    if (const int32_t other = AtPlace(folder, name); other && other != number) Remove(other);
    node.folder = folder;
    node.name = name;
    fPlaces[PlaceKey(folder, name)] = number;
  }

  void Remove(int32_t number) {
    Node* node = Find(number);
    if (!node) return;
    // Items inside a removed folder keep their nodes, but PathOfNode fails for them, as it can't
    // find their folder.
    LeavePlace(number, *node);
    if (WithIdentity(node->identity) == number) fIdentities.erase(node->identity);
    *node = {};
  }

 private:
  static std::string PlaceKey(NodeID folder, const std::string& name) {
    // A disk name contains no "/", so the three parts can't run together: "Notes" in folder 16 of
    // volume 2 is "2/16/Notes".
    return std::to_string(folder.volume) + '/' + std::to_string(folder.number) + '/' + name;
  }

  void LeavePlace(int32_t number, const Node& node) {
    const auto place = fPlaces.find(PlaceKey(node.folder, node.name));
    if (place != fPlaces.end() && place->second == number) fPlaces.erase(place);
  }

  // Appending to a deque doesn't move its elements, so pointers from Find stay valid while nodes
  // are added.
  std::deque<Node> fNodes;
  std::unordered_map<std::string, int32_t> fPlaces;
  std::unordered_map<FileIdentity, int32_t, IdentityHash> fIdentities;
};

NodeTable& Table() {
  static NodeTable table;
  return table;
}

bool HoldsItem(const std::string& path, const FileIdentity& identity) {
  struct statx status;
  return StatItem(path, &status) == 0 && FileIdentity::Of(status) == identity;
}

// The name that a renamed item has now; empty when it isn't in the folder any more.
std::string FindRenamed(NodeID folder, const std::string& folderPath,
                        const FileIdentity& identity) {
  const std::unique_ptr<DIR, int (*)(DIR*)> listing(opendir(folderPath.c_str()), closedir);
  while (const dirent* entry = listing ? readdir(listing.get()) : nullptr) {
    const std::string name = entry->d_name;
    // The inode in the listing rules out most entries without a statx call. Names that already
    // have a number are passed over, so another known link isn't mistaken for the renamed item.
    if (entry->d_ino == identity.inode && !Table().AtPlace(folder, name) &&
        HoldsItem(PathInFolder(folderPath, name), identity))
      return name;
  }
  return {};
}

struct StoredRef {
  char tag[4];
  be16 volume;
  be32 number;
};
constexpr char kRefTag[] = {'Z', 'v', 'F', 'R'};

}  // namespace

FSRef RefOfNode(NodeID node) {
  FSRef ref;
  StoredRef stored;
  std::memcpy(stored.tag, kRefTag, sizeof kRefTag);
  stored.volume = node.volume;
  stored.number = node.number;
  std::memcpy(ref.hidden, &stored, sizeof stored);
  return ref;
}

OSErr NodeOfRef(const FSRef& ref, NodeID* node) {
  StoredRef stored;
  std::memcpy(&stored, ref.hidden, sizeof stored);
  // The tag shows that RefOfNode filled the ref. Whether the number still leads to an item only
  // comes out in PathOfNode.
  if (std::memcmp(stored.tag, kRefTag, sizeof kRefTag) != 0) return kErrInvalidRef;
  *node = {stored.volume, stored.number};
  return 0;
}

OSErr NodeOfFolder(int16_t volume, int32_t folder, NodeID* node) {
  if (volume == kDefaultVolume) {
    int32_t workingDirectory;
    if (const OSErr error = HGetVol(&volume, &workingDirectory)) return error;
    // Folder 0 means the working directory on the default volume, but the root on a volume given
    // by number.
    if (folder == 0) folder = workingDirectory;
  }
  if (!FindVolume(volume)) return kErrNoSuchVolume;
  *node = {volume, folder ? folder : kRootID};
  return 0;
}

OSErr PathOfNode(NodeID id, std::string* path, struct statx* status) {
  struct statx ownStatus;
  if (!status) status = &ownStatus;
  if (id.number == kRootID) {
    const MountedVolume* volume = FindVolume(id.volume);
    if (!volume) return kErrNoSuchVolume;
    *path = volume->root;
    return StatItem(*path, status) == 0 ? 0 : ErrorOfErrno(errno);
  }
  const Node* node = Table().Find(id.number);
  // A number counts only together with its volume, which is kept in the node's folder.
  if (!node || node->folder.volume != id.volume) return kErrNotFound;
  std::string folderPath;
  // Climbs to the volume's root and builds the path on the way back, so a renamed folder higher up
  // is corrected before its contents are looked for.
  if (const OSErr error = PathOfNode(node->folder, &folderPath)) return error;

  *path = PathInFolder(folderPath, node->name);
  if (StatItem(*path, status) == 0) {
    const FileIdentity identity = FileIdentity::Of(*status);
    // Another file now stands under the same name, as when a program saves by replacing. The
    // number stays with the name and takes on the new identity.
    if (identity != node->identity) Table().SetIdentity(id.number, identity);
    return 0;
  }
  // Only a missing name may mean a rename; other failures are reported as they are.
  if (errno != ENOENT) return ErrorOfErrno(errno);
  // Searches the same folder only. An item moved elsewhere gets its number back when NodeInFolder
  // meets it there.
  const std::string name = FindRenamed(node->folder, folderPath, node->identity);
  if (name.empty()) return kErrNotFound;
  Table().SetPlace(id.number, node->folder, name);
  *path = PathInFolder(folderPath, name);
  return StatItem(*path, status) == 0 ? 0 : ErrorOfErrno(errno);
}

OSErr NodeOfPath(const std::string& path, NodeID* node) {
  // Links are followed on the way, so only what stands before the last name is resolved.
  const size_t end = path.find_last_not_of('/');
  // Trailing slashes are skipped: for "/a/b/" the name is "b" and the slash is the one before it.
  const size_t slash = end == path.npos ? path.npos : path.rfind('/', end);
  std::string name = slash == path.npos ? "" : path.substr(slash + 1, end - slash);
  const bool isPlainName = !name.empty() && name != "." && name != "..";
  char resolved[PATH_MAX];
  // "." and ".." aren't names of items, so such a path is resolved whole. Otherwise the part up to
  // and including the slash is, which leaves "/" for an item at the top.
  if (!realpath(isPlainName ? path.substr(0, slash + 1).c_str() : path.c_str(), resolved))
    return ErrorOfErrno(errno);
  const std::string full = isPlainName ? PathInFolder(resolved, name) : resolved;

  const MountedVolume& volume = VolumeOfPath(full);
  NodeID found = {volume.number, kRootID};
  std::string folderPath = volume.root;
  // The first name starts behind the root and its slash: at 1 for "/", at 12 for "/media/disk".
  // When the path is the root itself, the loop doesn't run.
  size_t start = folderPath == "/" ? 1 : folderPath.size() + 1;
  while (start < full.size()) {
    name = full.substr(start, full.find('/', start) - start);
    start += name.size() + 1;
    struct statx status;
    const std::string itemPath = PathInFolder(folderPath, name);
    if (StatItem(itemPath, &status) != 0) return ErrorOfErrno(errno);
    // Each folder on the way gets its number first, as the place of the next item is keyed by it.
    found = NodeInFolder(found, folderPath, name, status);
    folderPath = itemPath;
  }
  *node = found;
  return 0;
}

// Looks for a known number by place, then by identity, and adds a node only when both fail. The
// status must be that of the item itself, for its identity is taken from there.
NodeID NodeInFolder(NodeID folder, const std::string& folderPath, const std::string& diskName,
                    const struct statx& status) {
  const std::string path = PathInFolder(folderPath, diskName);
  const MountedVolume& volume = VolumeOfPath(path);
  // The item is where another volume is mounted, so it is represented by that volume's root.
  if (volume.number != folder.volume) return {volume.number, kRootID};

  const FileIdentity identity = FileIdentity::Of(status);
  if (const int32_t number = Table().AtPlace(folder, diskName)) {
    if (Table().Find(number)->identity != identity) Table().SetIdentity(number, identity);
    return {folder.volume, number};
  }
  // Somebody else may have moved it here; a second link to a file is an item of its own.
  if (const int32_t number = Table().WithIdentity(identity)) {
    const Node& known = *Table().Find(number);
    std::string oldFolder;
    // The number moves along only if the old place no longer holds this file. If it does, this is
    // a further link and gets its own number.
    const bool isGoneThere = PathOfNode(known.folder, &oldFolder) != 0 ||
                             !HoldsItem(PathInFolder(oldFolder, known.name), identity);
    if (isGoneThere && known.folder.volume == folder.volume) {
      Table().SetPlace(number, folder, diskName);
      return {folder.volume, number};
    }
  }
  return {folder.volume, Table().Add(folder, diskName, identity)};
}

NodeID ParentOfNode(NodeID id) {
  const Node* node = Table().Find(id.number);
  return node ? node->folder : NodeID{id.volume, kParentOfRootID};
}

std::u16string NameOfNode(NodeID id) {
  // The root has no node and is called by its volume's name.
  if (const Node* node = Table().Find(id.number)) return CatalogName(node->name);
  const MountedVolume* volume = FindVolume(id.volume);
  return volume ? volume->name : std::u16string();
}

void NodeWasMoved(NodeID node, NodeID folder, const std::string& diskName) {
  // Meant for after the move on disk. The number stays the same, and a node known at the target is
  // dropped.
  if (Table().Find(node.number)) Table().SetPlace(node.number, folder, diskName);
}

void NodeWasDeleted(NodeID node) { Table().Remove(node.number); }

std::string MacNameOfNode(NodeID node) {
  constexpr size_t kLongest = 63, kBeginning = 40, kLongestExtension = 8;
  const std::u16string name = NameOfNode(node);
  std::string text;
  // A name that fits and converts is used unchanged; the others are shortened and marked with
  // their number.
  if (TextFromUnicode(name, kTextEncodingMacRoman, text) && text.size() <= kLongest) return text;

  const auto toMac = [](std::u16string_view part) {
    std::string converted, character;
    // Converting one character at a time confines a failure to that character, which becomes "_".
    for (const UniChar c : ComposeUnicode(part))
      converted += TextFromUnicode({&c, 1}, kTextEncodingMacRoman, character) ? character : "_";
    return converted;
  };
  const size_t dot = name.rfind(u'.');
  // The dot counts toward the eight characters, and a dot at the very start doesn't begin an
  // extension.
  const bool hasExtension = dot != name.npos && dot > 0 && name.size() - dot <= kLongestExtension;
  char number[16];
  std::snprintf(number, sizeof number, "#%X", static_cast<unsigned>(node.number));
  const std::u16string_view beginning =
      std::u16string_view(name).substr(0, hasExtension ? dot : name.npos);
  // At one byte a character this gives at most 40 + 9 + 8 = 57, within the 63 allowed. Number 26
  // adds "#1A".
  return toMac(beginning.substr(0, kBeginning)) + number +
         (hasExtension ? toMac(std::u16string_view(name).substr(dot)) : "");
}

NodeID NodeOfShortName(NodeID folder, std::u16string_view name) {
  const size_t mark = name.rfind(u'#');
  if (mark == name.npos) return {};
  std::string digits;
  for (const UniChar c : name.substr(mark + 1, 8)) {
    // Stops at the first character above "F", and strtoul at the first that is no hex digit:
    // "1A.text" is collected as "1A." and read as 26.
    if (c > 'F') break;
    digits.push_back(static_cast<char>(c));
  }
  const NodeID node = {folder.volume,
                       static_cast<int32_t>(std::strtoul(digits.c_str(), nullptr, 16))};
  std::string given;
  // The name is made anew and compared, so an ordinary name that happens to contain "#1A" isn't
  // taken for a shortened one.
  const bool isIt = Table().Find(node.number) && ParentOfNode(node) == folder &&
                    TextFromUnicode(name, kTextEncodingMacRoman, given) &&
                    given == MacNameOfNode(node);
  return isIt ? node : NodeID{};
}

std::string PathInFolder(const std::string& folder, std::string_view diskName) {
  std::string path = folder;
  if (!path.ends_with('/')) path += '/';
  return path.append(diskName);
}

int StatItem(const std::string& path, struct statx* status) {
  // Links aren't followed: a link is an item of its own, and one that leads nowhere still exists.
  return statx(AT_FDCWD, path.c_str(), AT_SYMLINK_NOFOLLOW, STATX_BASIC_STATS | STATX_BTIME,
               status);
}

// Call it with errno right after the failure, before another call can change it. Unlisted values
// become kErrInputOutput.
OSErr ErrorOfErrno(int hostErrno) {
  switch (hostErrno) {
    case 0: return 0;
    case ENOSPC:
    case EDQUOT:
    case EFBIG: return kErrDiskFull;
    case ENAMETOOLONG: return kErrBadName;
    case EMFILE:
    case ENFILE: return kErrTooManyFiles;
    case ENOENT:
    case ELOOP: return kErrNotFound;
    case EROFS: return kErrVolumeLocked;
    case ENOTEMPTY:
    case EBUSY: return kErrBusy;
    case EEXIST: return kErrExists;
    case EINVAL:
    case EXDEV: return kErrParameter;
    case ENOMEM: return kErrNoMemory;
    case ENOTDIR: return kErrNoSuchFolder;
    case EACCES:
    case EPERM: return kErrAccessDenied;
    default: return kErrInputOutput;
  }
}

}  // namespace zv
