/*
 * Turns addresses and paths into files and folders on disk, and keeps the root in which visitors'
 * files must lie. WebFindFile resolves the root, asks gRecentlyFound, or else walks the address
 * part by part, opens what it finds and compares the real path of the open file with the root.
 * gRoot remembers a setting with its outcome, so that the folder isn't looked for at each request.
 * WebFolderFromPath serves that setting as well as other paths, and makes no comparison with the
 * root.
 */
#include "web/pages/web_folder.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <climits>
#include <optional>
#include <unordered_map>

#include "net/link/server_session.h"
#include "platform/base/clock.h"
#include "platform/files/catalog.h"
#include "platform/files/folders.h"
#include "platform/files/resources.h"
#include "platform/files/volumes.h"
#include "shell/base/locations.h"
#include "toolbox/core/string.h"
#include "toolbox/system/files/safe_file_name.h"
#include "web/pages/page_cache.h"
#include "web/server/web_settings.h"

namespace zv {
namespace {

constexpr std::string_view kFirstPage = "index.html";
constexpr int16_t kFirstPageResource = 1;  // 'Html'

// The setting starts as none, which differs even from a blank one, so the first call of
// WebResolveRootFolder looks for the folder in any case.
struct {
  std::optional<PStr<255>> setting;  // that was resolved last
  FSRef folder;
  std::string path;  // on disk; empty: there is none
} gRoot;

bool IsParentStep(std::string_view segment) { return segment == ".." || segment == "__"; }

// Names that could mean something else to the file system, or that hold what belongs to a file.
bool IsPlainFileName(std::string_view name) {
  // The length is given because the last of the four is a null character, at which the text would
  // otherwise end. In a name it would cut the path short for open.
  constexpr std::string_view kForbidden(":/\\\0", 4);
  return !name.empty() && name.find_first_of(kForbidden) == name.npos && !name.starts_with("._") &&
         name != ".";
}

// Follows an alias to its target, so the item may lie outside the folder. That is why WebFindFile
// judges where the file lies in the end, not the way to it.
OSErr FindItem(const FSRef& folder, std::string_view name, FSRef& item) {
  const VStr<255> wideName{PView(name)};
  if (const OSErr error = FSMakeFSRefUnicode(folder, wideName.GetView(), &item)) return error;
  Boolean isFolder, wasAlias;
  return FSResolveAliasFile(&item, true, &isFolder, &wasAlias);
}

OSErr ParentOf(FSRef& folder) {
  FSRef parent;
  const OSErr error = FSGetCatalogInfo(folder, kCatNone, nullptr, nullptr, nullptr, &parent);
  if (error == 0) folder = parent;
  return error;
}

// The next part between two "/", which is taken off the path.
std::string_view TakeSegment(std::string_view& path) {
  const size_t slash = path.find('/');
  const std::string_view segment = path.substr(0, slash);
  // "a/b" gives "a" and leaves "b"; then "b" gives itself and leaves nothing. "a/" leaves nothing
  // either, so a slash at the end adds no empty part.
  path.remove_prefix(std::min(slash == path.npos ? path.size() : slash + 1, path.size()));
  return segment;
}

// The system's link for an open descriptor names where the file lies now, with links resolved.
// readlink writes no null at the end, so its length counts; a failure gives -1 and thus an empty
// path, which IsInRoot refuses.
std::string PathOfDescriptor(int descriptor) {
  char path[PATH_MAX];
  const std::string link = "/proc/self/fd/" + std::to_string(descriptor);
  const ssize_t length = readlink(link.c_str(), path, sizeof path);
  return std::string(path, static_cast<size_t>(std::max<ssize_t>(length, 0)));
}

std::string PathOnDisk(const FSRef& folder) {
  std::string path;
  if (FSRefMakePath(folder, &path) != 0) return {};
  // Opened just to learn the path in the same form as that of files, since IsInRoot compares the
  // two as text. O_PATH needs no right to read the folder.
  const int descriptor = open(path.c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
  if (descriptor < 0) return {};
  path = PathOfDescriptor(descriptor);
  close(descriptor);
  return path;
}

bool IsInRoot(std::string_view path) {
  // With the root "/srv/web", "/srv/web/a.html" has "/" at index 8 and passes, while
  // "/srv/website/a.html" has "s" there and fails. The root itself fails, being no longer than its
  // own path.
  return !gRoot.path.empty() && path.size() > gRoot.path.size() && path.starts_with(gRoot.path) &&
         (gRoot.path == "/" || path[gRoot.path.size()] == '/');
}

// Where web folders of databases without one of their own lie.
std::optional<FSRef> DefaultFolder() {
  const std::unique_ptr<VFolder> preferences = GetSpecialLocation(kPreferencesFolder, true);
  if (!preferences) return {};
  const PStr<31> name =
      gCurrentServer.name.IsEmpty() ? PStr<31>("Web") : PStr<31>(gCurrentServer.name);
  VFolder folder(*preferences, SafeFileName(VText(name)));
  // The result isn't looked at: whether there is a folder shows below, when its path becomes a
  // reference.
  folder.Create();
  VStr<255> path;
  folder.GetPath(path);
  FSRef reference;
  if (RefFromColonPath(path.GetView(), &reference) != 0) return {};
  return reference;
}

void WriteFirstPage(const FSRef& folder) {
  const Handle page = GetResource("Html"_4, kFirstPageResource);
  std::string path;
  if (!page || FSRefMakePath(folder, &path) != 0) return;
  path += '/';
  path += kFirstPage;
  // O_EXCL makes this fail when the page exists, so one that is already there isn't overwritten. A
  // page that could be written only in part is removed again.
  const int file = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  if (file < 0) return;
  const auto size = static_cast<size_t>(GetHandleSize(page));
  if (write(file, *page, size) != static_cast<ssize_t>(size)) unlink(path.c_str());
  close(file);
}

OSErr MakeFolder(PView name, FSRef& folder) {
  const std::optional<FSRef> parent = DefaultFolder();
  if (!parent) return kErrNotFound;
  const VStr<63> wideName(name);
  const OSErr error =
      FSCreateDirectoryUnicode(*parent, wideName.GetView(), kCatNone, nullptr, &folder);
  if (error == 0) WriteFirstPage(folder);
  return error;
}

OSErr LookForFile(const FSRef& start, std::string_view url, std::string& path) {
  FSRef item = start;
  int depth = 0;
  if (url.starts_with('/')) url.remove_prefix(1);
  while (!url.empty()) {
    const bool isLast = url.find('/') == url.npos;
    const std::string_view segment = TakeSegment(url);
    if (IsParentStep(segment) && !isLast) {
      // The depth below the start keeps ".." from climbing above it: "a/../b" counts 1, 0, 1,
      // while "../b" meets 0 and isn't found.
      if (depth-- == 0 || ParentOf(item) != 0) return kErrNotFound;
      continue;
    }
    FSRef next;
    if (!IsPlainFileName(segment) || FindItem(item, segment, next) != 0) return kErrNotFound;
    item = next;
    ++depth;
  }
  // An empty address, or one like "a/../", ends at the start itself with depth 0 and names no
  // file.
  return depth == 0 || FSRefMakePath(item, &path) != 0 ? kErrNotFound : 0;
}

}  // namespace

// A busy page is asked for thousands of times in a second.
class RecentlyFound {
 public:
  bool Has(const FSRef& folder, std::string_view url) const { return Find(folder, url) != nullptr; }
  // False: it wasn't found lately, or another file has taken its place.
  bool Open(const FSRef& folder, std::string_view url, WebFile& file) const {
    const File* known = Find(folder, url);
    if (!known || !file.Open(known->path) || file.fIdentity != known->identity) return false;
    file.fPath = known->place;
    return true;
  }
  void Note(const FSRef& folder, std::string_view url, const std::string& path,
            const WebFile& file) {
    constexpr size_t kMost = 500;
    // Dropping all of them at once bounds the memory without keeping an order; a dropped file is
    // just looked for again.
    if (fFiles.size() >= kMost) fFiles.clear();
    fFiles[KeyOf(folder, url)] = {path, file.fPath, file.fIdentity, TickCount()};
  }

 private:
  struct File {
    std::string path, place;  // the latter is without links
    std::pair<uint64_t, uint64_t> identity;
    uint32_t time;
  };
  const File* Find(const FSRef& folder, std::string_view url) const {
    constexpr uint32_t kTrusted = kTicksPerSecond;
    const auto found = fFiles.find(KeyOf(folder, url));
    const bool isRecent = found != fFiles.end() && TickCount() - found->second.time < kTrusted;
    return isRecent ? &found->second : nullptr;
  }
  static std::string KeyOf(const FSRef& folder, std::string_view url) {
    // The bytes of the reference have a fixed length, so two different pairs of folder and address
    // can't give the same key.
    return std::string(reinterpret_cast<const char*>(folder.hidden), sizeof folder.hidden) +
           std::string(url);
  }
  std::unordered_map<std::string, File> fFiles;
};
static RecentlyFound gRecentlyFound;

std::string_view WebFile::Name() const {
  return std::string_view(fPath).substr(fPath.rfind('/') + 1);
}

bool WebFile::Open(const std::string& path) {
  Close();
  // Without waiting for whoever writes into a pipe.
  fDescriptor = open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
  struct stat status;
  // The open descriptor is asked, not the path, so the answers belong to the very file that will
  // be read. Folders, pipes and devices are refused; their descriptor stays until Close or the
  // next Open.
  if (fDescriptor < 0 || fstat(fDescriptor, &status) != 0 || !S_ISREG(status.st_mode)) return false;
  fIdentity = {status.st_dev, status.st_ino};
  fSize = status.st_size;
  fModified = status.st_mtime;
  return true;
}

bool WebFile::Read(std::string& bytes, size_t most) {
  bytes.resize(most);
  size_t length = 0;
  while (length < most) {
    // A read may give less than was asked for, so this goes on until the buffer is full or the
    // file ends. With most at 100 and 60 bytes left, the result is 60 bytes and true; the next
    // call gives no bytes and true.
    const ssize_t got = read(fDescriptor, bytes.data() + length, most - length);
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) return false;
    if (got == 0) break;
    length += static_cast<size_t>(got);
  }
  bytes.resize(length);
  return true;
}

void WebFile::Close() {
  if (fDescriptor >= 0) close(fDescriptor);
  fDescriptor = -1;
}

bool WebHasFile(const FSRef& start, std::string_view url) {
  WebFile file;
  return gRecentlyFound.Has(start, url) || WebFindFile(start, url, file) == 0;
}

OSErr WebFindFile(const FSRef& start, std::string_view url, WebFile& file) {
  if (!WebResolveRootFolder(false)) return kErrNotFound;
  // The root is compared here, too: gRecentlyFound isn't cleared when the root changes, so it may
  // still hold files of the earlier one.
  if (gRecentlyFound.Open(start, url, file) && IsInRoot(file.Path())) return 0;
  std::string path;
  if (LookForFile(start, url, path) != 0 || !file.Open(path)) return kErrNotFound;
  // It is open: where it lies now can't be changed any more.
  file.fPath = PathOfDescriptor(file.fDescriptor);
  if (IsInRoot(file.Path())) {
    gRecentlyFound.Note(start, url, path, file);
    return 0;
  }
  file.Close();
  return kErrNotFound;
}

bool WebResolveRootFolder(bool create) {
  const PStr<255>& setting = gWebSettings.folder;
  // A failure also counts as the answer for this setting, unless the folder may be made now.
  if (gRoot.setting == setting && (!create || !gRoot.path.empty())) return !gRoot.path.empty();
  gRoot.setting = setting;
  FSRef folder;
  OSErr error =
      WebFolderFromPath(setting == "/" ? std::string_view() : setting.View(), nullptr, folder);
  // Just a single name is made, in the default folder; a setting with "/" in it must lead to a
  // folder that exists.
  if (error != 0 && create && setting.View().find('/') == std::string_view::npos)
    error = MakeFolder(setting, folder);
  gRoot.folder = folder;
  gRoot.path = error == 0 ? PathOnDisk(folder) : std::string();
  WebCacheReset();
  return !gRoot.path.empty();
}

const FSRef& WebRootFolder() { return gRoot.folder; }

OSErr WebFolderFromPath(std::string_view path, const FSRef* current, FSRef& folder) {
  FSRef place;
  if (path.starts_with('/')) {
    // "/Disk//a" gives the volume "Disk" and leaves "/a", whose empty first part the loop below
    // skips.
    path.remove_prefix(std::min(path.find_first_not_of('/'), path.size()));
    const VStr<255> volumeName{PView(TakeSegment(path))};
    const MountedVolume* volume = FindVolume(volumeName.GetView());
    if (!volume) return kErrNoSuchVolume;
    if (const OSErr error = FSPathMakeRef(volume->root, &place)) return error;
  } else if (current && !path.empty()) {
    place = *current;
  } else {
    const std::optional<FSRef> defaultFolder = DefaultFolder();
    if (!defaultFolder) return kErrNotFound;
    place = *defaultFolder;
  }
  while (!path.empty()) {
    const std::string_view segment = TakeSegment(path);
    if (segment.empty()) continue;
    FSRef next = place;
    // No depth is counted here, unlike in LookForFile, so ".." may lead above the start.
    const OSErr error = IsParentStep(segment) ? ParentOf(next) : FindItem(place, segment, next);
    if (error != 0) return error;
    place = next;
  }
  FSCatalogInfo info;
  if (const OSErr error = FSGetCatalogInfo(place, kCatNodeFlags, &info)) return error;
  if (!(info.nodeFlags & kNodeFolder)) return kErrNoSuchFolder;
  // Set after all tests, so that an error leaves the caller's folder as it was.
  folder = place;
  return 0;
}

std::string FolderPathText(const FSRef& folder) {
  std::u16string path;
  if (ColonPathOfRef(folder, &path) != 0) return {};
  return std::string(ByteView(VText(path))) + ':';
}

}  // namespace zv
