/*
 * Finds the folders for settings, documents and the like, and makes and follows aliases. A folder
 * request goes through one table that gives, for each type, a function for the user's folder and
 * one for the machine's; these read the environment anew at each call. Alias records hold a full
 * path and, if a starting item is given, a relative one, and resolving tries the relative one
 * first. Alias files and links of the host are followed one step at a time, and the loop over
 * these steps limits their number. Calls that take an FSSpec convert it and use the FSRef
 * versions.
 */
#include "platform/files/folders.h"

#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/files/catalog.h"
#include "platform/files/file_names.h"
#include "platform/files/file_nodes.h"
#include "platform/files/forks.h"
#include "platform/files/res_file.h"

namespace zv {
namespace {

namespace fs = std::filesystem;

// Ends chains that lead back to themselves. Sixteen steps are followed; if the item reached then
// is still an alias, the result is kErrNotFound.
constexpr int kLongestAliasChain = 16;
// Stands after the first six bytes of a record. ResolveAliasRecord refuses a record without it, so
// changing it makes all stored aliases unusable.
constexpr OSType kAliasTag = "ZvA1"_4;

// An empty HOME counts as none; then the user database decides, and the root is the last resort.
fs::path Home() {
  if (const char* home = std::getenv("HOME"); home && *home) return home;
  const passwd* entry = getpwuid(getuid());
  return entry ? entry->pw_dir : "/";
}

// A variable that names a folder by its full path, else a folder of the user.
fs::path FolderOr(const char* variable, const char* inHome) {
  // A relative value is ignored, since it would depend on the working directory.
  const char* value = std::getenv(variable);
  return value && *value == '/' ? fs::path(value) : Home() / inHome;
}

fs::path Configuration() { return FolderOr("XDG_CONFIG_HOME", ".config"); }
fs::path UserData() { return FolderOr("XDG_DATA_HOME", ".local/share"); }

// The desktop notes the places in lines such as XDG_DOCUMENTS_DIR="$HOME/Papers".
fs::path FolderOfDesktop(const std::string& name, const char* inHome) {
  // For "DOCUMENTS" the key is XDG_DOCUMENTS_DIR=" with its opening quote, so the value is what
  // stands between the key and the closing quote: $HOME/Papers becomes Papers in the home folder.
  // Values that start in neither of the two ways are passed over. Without the file the loop
  // doesn't run and the default is used.
  constexpr std::string_view kHome = "$HOME/";
  const std::string key = "XDG_" + name + "_DIR=\"";
  std::ifstream settings(Configuration() / "user-dirs.dirs");
  for (std::string line; std::getline(settings, line);) {
    if (!line.starts_with(key) || !line.ends_with('"')) continue;
    const std::string value = line.substr(key.size(), line.size() - key.size() - 1);
    if (value.starts_with(kHome)) return Home() / value.substr(kHome.size());
    if (value.starts_with('/')) return value;
  }
  return Home() / inHome;
}

fs::path Temporary() {
  const char* value = std::getenv("TMPDIR");
  return value && *value == '/' ? value : "/tmp";
}

// What all users of the machine share, as far as we may write there.
fs::path Library() {
  // The test also fails when the shared folder is missing, and then the "machine's" folders lie
  // among the user's data.
  constexpr char kShared[] = "/var/lib/zvclient";
  return access(kShared, W_OK) == 0 ? fs::path(kShared) : UserData() / "zvclient/Library";
}

// A null function means that the domain has no such folder; FSFindFolder answers kErrNotFound for
// it.
struct SpecialFolder {
  OSType type;
  fs::path (*ofUser)();
  fs::path (*ofMachine)();
};

const SpecialFolder kFolders[] = {
    {"pref"_4, Configuration, [] { return Library() / "Preferences"; }},
    {"docs"_4, [] { return FolderOfDesktop("DOCUMENTS", "Documents"); }, nullptr},
    {"desk"_4, [] { return FolderOfDesktop("DESKTOP", "Desktop"); }, nullptr},
    {"down"_4, [] { return FolderOfDesktop("DOWNLOAD", "Downloads"); }, nullptr},
    {"asup"_4, UserData, [] { return Library() / "Application Support"; }},
    {"strt"_4, [] { return Configuration() / "autostart"; },
     [] { return Library() / "Startup Items"; }},
    {"shdf"_4, [] { return Configuration() / "shutdown"; },
     [] { return Library() / "Shutdown Items"; }},
    {"temp"_4, Temporary, Temporary},
    {"empz"_4, Temporary, Temporary},
    {"font"_4, [] { return UserData() / "fonts"; }, [] { return fs::path("/usr/share/fonts"); }},
    {"macs"_4, nullptr, [] { return fs::path("/"); }},
    {"extn"_4, nullptr, [] { return Library() / "Extensions"; }},
    {"ctrl"_4, nullptr, [] { return Library() / "Control Panels"; }},
    {"amnu"_4, nullptr, [] { return Library() / "Apple Menu Items"; }},
};

// Where an item of this folder leads from: a folder itself, or the folder of a file.
fs::path StartOfRelativePaths(const FSRef& item) {
  // An empty result means that the item has no path. Callers then do without the relative path.
  std::string path;
  if (FSRefMakePath(item, &path) != 0) return {};
  std::error_code error;
  return fs::is_directory(path, error) ? fs::path(path) : fs::path(path).parent_path();
}

Handle MakeAliasRecord(const FSRef* relativeTo, const std::string& path, bool isFolder) {
  // The length field counts the whole record: 12 bytes before the strings, both strings and a
  // closing zero for each. Paths of 4 and 1 characters give 14 + 4 + 1 = 19. The relative path is
  // worked out from the text alone, so the target need not exist: from "/u/Docs" to "/u/Pics/a" it
  // is "../Pics/a".
  const fs::path start = relativeTo ? StartOfRelativePaths(*relativeTo) : fs::path();
  const std::string relative =
      start.empty() ? "" : fs::path(path).lexically_relative(start).string();
  ByteWriter record;
  record.U32(0);
  record.U16(static_cast<uint16_t>(14 + path.size() + relative.size()));
  record.U32(kAliasTag);
  record.U8(isFolder);
  record.U8(0);
  record.CString(path);
  record.CString(relative);
  return NewHandleOf(record.Data(), record.Size());
}

// Must read the fields in the order in which MakeAliasRecord writes them. The two bytes skipped
// after the tag are the folder mark and a zero. Ok is asked once, after the last field, and covers
// the record being too short at any point.
OSErr ResolveAliasRecord(const FSRef* relativeTo, std::string_view record, FSRef* target) {
  ByteReader reader(record);
  reader.Skip(6);
  const bool isOurs = reader.U32() == kAliasTag;
  reader.Skip(2);
  const std::string path(reader.CString()), relative(reader.CString());
  if (!isOurs || !reader.Ok()) return kErrNotFound;
  const fs::path start = relativeTo ? StartOfRelativePaths(*relativeTo) : fs::path();
  // Trying this first lets an alias and its target move together, even if something else now
  // stands at the old full path.
  if (!relative.empty() && !start.empty() &&
      FSPathMakeRef((start / relative).lexically_normal().string(), target) == 0)
    return 0;
  return FSPathMakeRef(path, target);
}

OSErr FollowAliasFile(const FSRef& item, FSRef* target) {
  int16_t fork;
  std::string bytes;
  HFSUniStr255 name;
  FSGetResourceForkName(&name);
  if (const OSErr error = FSOpenFork(item, name, kPermRead, &fork)) return error;
  const OSErr error = ReadWholeFork(fork, &bytes);
  // Closed before the result is looked at, so that a failed read doesn't keep the fork open.
  FSCloseFork(fork);
  ResFile resources;
  if (error || ReadResFile(bytes, resources) != 0) return kErrNotFound;
  // The alias file itself is the start for the relative path, which means the folder that it lies
  // in.
  const Resource* record = resources.Find("alis"_4, 0);
  return record ? ResolveAliasRecord(&item, record->data, target) : kErrNotFound;
}

OSErr FollowLink(const std::string& path, FSRef* target) {
  std::error_code error;
  const fs::path link = fs::read_symlink(path, error);
  if (error) return kErrNotFound;
  // An absolute link replaces the folder in this join; a relative one is taken from the folder of
  // the link.
  return FSPathMakeRef((fs::path(path).parent_path() / link).string(), target);
}

// One step. `isAlias` false: there is nothing to follow.
OSErr FollowAlias(const FSRef& item, Boolean* isAlias, FSRef* target) {
  std::string path;
  struct stat status;
  if (const OSErr error = FSRefMakePath(item, &path)) return error;
  *isAlias = true;
  // Links come first, and lstat is needed to see them: the other calls may tell of the item behind
  // the link.
  if (lstat(path.c_str(), &status) == 0 && S_ISLNK(status.st_mode)) return FollowLink(path, target);
  FSCatalogInfo info;
  if (const OSErr error = FSGetCatalogInfo(item, kCatNodeFlags | kCatFinderInfo, &info))
    return error;
  *isAlias = !(info.nodeFlags & kNodeFolder) && (info.finderInfo.fdFlags & kFlagAlias);
  return *isAlias ? FollowAliasFile(item, target) : 0;
}

}  // namespace

OSErr FSFindFolder(int16_t domain, OSType type, bool create, FSRef* folder) {
  for (const SpecialFolder& known : kFolders) {
    if (known.type != type) continue;
    // On the startup disk the user's folder wins where the table has one: "pref"_4 gives the
    // user's settings, "macs"_4 the root. Domains other than these two mean the machine, so
    // "docs"_4 isn't found there.
    const bool isUsers = domain == kUserDomain || (domain == kOnStartUpDisk && known.ofUser);
    const auto find = isUsers ? known.ofUser : known.ofMachine;
    if (!find) return kErrNotFound;
    const fs::path path = find();
    std::error_code error;
    // Missing parents are made too. Without `create` nothing is made and FSPathMakeRef reports a
    // missing folder.
    if (create && !fs::exists(path, error)) fs::create_directories(path, error);
    return error ? ErrorOfErrno(error.value()) : FSPathMakeRef(path.string(), folder);
  }
  return kErrNotFound;
}

OSErr FindFolder(int16_t domain, OSType type, bool create, int16_t* volume, int32_t* folder) {
  FSRef ref;
  FSCatalogInfo info;
  if (const OSErr error = FSFindFolder(domain, type, create, &ref)) return error;
  if (const OSErr error = FSGetCatalogInfo(ref, kCatVolume | kCatNodeID, &info)) return error;
  *volume = info.volume;
  *folder = info.nodeID;
  return 0;
}

OSErr FSNewAliasUnicode(const FSRef* relativeTo, const FSRef& parent, std::u16string_view name,
                        bool isFolder, Handle* alias) {
  *alias = nullptr;
  std::string folder, path, diskName;
  FSRef target;
  // Kept to the end as the result: kErrNotFound goes back to the caller together with a usable
  // handle. Other errors end the call with a null handle.
  const OSErr found = FSMakeFSRefUnicode(parent, name, &target);
  if (found == 0) {
    if (const OSErr error = FSRefMakePath(target, &path)) return error;
  } else {
    if (found != kErrNotFound) return found;
    if (const OSErr error = FSRefMakePath(parent, &folder)) return error;
    if (const OSErr error = DiskName(name, &diskName)) return error;
    path = PathInFolder(folder, diskName);
  }
  *alias = MakeAliasRecord(relativeTo, path, isFolder);
  return *alias ? found : kErrNoMemory;
}

OSErr FSResolveAlias(const FSRef* relativeTo, Handle alias, FSRef* target) {
  if (!alias) return kErrParameter;
  // The reader sees the handle's own bytes, not a copy, so the handle must stay as it is during
  // the call.
  return ResolveAliasRecord(relativeTo, {*alias, static_cast<size_t>(GetHandleSize(alias))},
                            target);
}

OSErr ResolveAlias(const FSSpec* relativeTo, Handle alias, FSSpec* target) {
  FSRef from, found;
  // A start that can't be found is no error; the full path alone is used then.
  const bool hasStart = relativeTo && FSpMakeFSRef(*relativeTo, &from) == 0;
  if (const OSErr error = FSResolveAlias(hasStart ? &from : nullptr, alias, &found)) return error;
  return FSGetCatalogInfo(found, kCatNone, nullptr, nullptr, target);
}

OSErr FSIsAliasFile(const FSRef& item, Boolean* isAlias, Boolean* isFolder) {
  FSCatalogInfo info;
  if (const OSErr error = FSGetCatalogInfo(item, kCatNodeFlags | kCatFinderInfo, &info))
    return error;
  *isFolder = (info.nodeFlags & kNodeFolder) != 0;
  *isAlias = !*isFolder && (info.finderInfo.fdFlags & kFlagAlias);
  return 0;
}

// The caller's item changes only when all has succeeded. If a later step fails, `wasAlias` may
// already be true while the item is still the old one.
OSErr FSResolveAliasFile(FSRef* item, bool followChain, Boolean* isFolder, Boolean* wasAlias) {
  *wasAlias = false;
  FSRef found = *item;
  for (int step = 0;; ++step) {
    Boolean isAlias;
    FSRef next;
    if (const OSErr error = FollowAlias(found, &isAlias, &next)) return error;
    if (!isAlias) break;
    if (step == kLongestAliasChain) return kErrNotFound;
    *wasAlias = true;
    found = next;
    if (!followChain) break;
  }
  FSCatalogInfo info;
  if (const OSErr error = FSGetCatalogInfo(found, kCatNodeFlags, &info)) return error;
  *isFolder = (info.nodeFlags & kNodeFolder) != 0;
  *item = found;
  return 0;
}

OSErr ResolveAliasFile(FSSpec* item, bool followChain, Boolean* isFolder, Boolean* wasAlias) {
  FSRef ref;
  if (const OSErr error = FSpMakeFSRef(*item, &ref)) return error;
  if (const OSErr error = FSResolveAliasFile(&ref, followChain, isFolder, wasAlias)) return error;
  // An item that was no alias keeps the specification it came with, instead of one made from its
  // reference.
  return *wasAlias ? FSGetCatalogInfo(ref, kCatNone, nullptr, nullptr, item) : 0;
}

}  // namespace zv
