/*
 * Finds the program's folders by number and makes them when asked. GetSpecialLocation() gets the
 * place from FindLocation(), which mostly describes it as a name within another folder and asks
 * GetSpecialLocation() for that one in turn. So parents are checked, or made, before what lies in
 * them, and one missing link makes the result null. The client local folder depends on the server
 * kept by SetLocationServer(), which has to be called first unless one folder serves all servers.
 * The path of the preferences folder is kept after the first search.
 */
#include "shell/base/locations.h"

#include <algorithm>
#include <string>

#include "platform/files/folders.h"
#include "platform/files/process.h"
#include "platform/files/resources.h"
#include "resources/app/startup.h"
#include "shell/base/xml_prefs.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/safe_file_name.h"

namespace zv {
namespace {

constexpr int16_t kPreferencesItem = 10, kFavoritesItem = 14;
// Not one of the numbers in SpecialLocation; negative, so that it can't meet one of them.
constexpr int32_t kOwnPluginsBase = -1;  // between the client local folder and its plug-ins

constexpr uint16_t kReadByAll = 0755, kOwnerAlone = 0700;  // access to folders that we make

// Folders that lie in others. Their names are texts of the list, or else these.
struct Location {
  // The number sought, and that of the folder it lies in. An item of 0 has no text in the list, so
  // the name is used.
  int32_t kind, within;
  int16_t item;
  const char* name;
};
// Rows build on each other: kOwnPluginCacheFolder leads to kOwnPluginArchivesFolder, then
// kOwnPluginsBase, then kClientLocalFolder, which gives "Zv/Plugins/Cache" within the last, if the
// list has no other text for item 13. The chain has to end at a kind that FindLocation() handles
// in its switch, and must not form a ring.
constexpr Location kLocations[] = {
    {kWindowsPluginsFolder, kClientLocalFolder, 2, "WinZvX"},
    {kMacPluginsFolder, kClientLocalFolder, 1, "MacZvX"},
    {kComponentsFolder, kExtensionsFolder, 12, "Components"},
    {kTemporaryFolder, kApplicationFolder, 0, "$TempoZvClient"},
    {kPluginsFolder, kClientLocalFolder, 0, "Plugins"},
    {kPluginArchivesFolder, kClientLocalFolder, 0, "Plugins"},
    {kPluginCacheFolder, kPluginArchivesFolder, 0, "Cache"},
    {kOwnPluginsBase, kClientLocalFolder, 13, "Zv"},
    {kOwnPluginsFolder, kOwnPluginsBase, 0, "Plugins"},
    {kOwnPluginArchivesFolder, kOwnPluginsBase, 0, "Plugins"},
    {kOwnPluginCacheFolder, kOwnPluginArchivesFolder, 0, "Cache"},
    {kExtrasFolder, kClientLocalFolder, 15, ""},
    {kExtrasCacheFolder, kExtrasFolder, 0, "Cache"},
    {kOwnDataFolder, kPreferencesFolder, 16, "Data"},
    {kServerFilesFolder, kClientLocalFolder, 0, "Server Files"},
};

using OwnedFolder = std::unique_ptr<VFolder>;

struct Server {
  VText name, address;
};
// Shared by all calls. When it changes, the client local folder of a server and everything in it
// lie elsewhere from then on.
Server& TheServer() {
  static Server server;
  return server;
}

VText FolderName(int16_t item, const char* otherwise) {
  // Starts empty, so that an item of 0 leads to the other name.
  Str255 text = {};
  if (item > 0) GetIndString(text, kFolderTexts.list, item);
  return text[0] > 0 ? VText(PView(text)) : VText(otherwise);
}

// Only describes the folder; whether it exists is for the caller to test. Null goes through, so
// calls can be nested without a test at each step.
OwnedFolder FolderWithin(const OwnedFolder& parent, const VString& name) {
  return parent && !name.IsEmpty() ? std::make_unique<VFolder>(*parent, name) : nullptr;
}

OwnedFolder ParentOf(const OwnedFolder& folder) {
  return folder ? folder->GetParentFolder() : nullptr;
}

ProcessInfo Program() {
  ProcessSerialNumber self;
  ProcessInfo program;
  GetCurrentProcess(&self);
  GetProcessInformation(self, &program);
  return program;
}

// For an executable in Zv.app/Contents/MacOS the three steps up are Contents, Zv.app and the
// folder in which Zv.app lies.
OwnedFolder ApplicationFolder() {
  // The executable lies in a folder of the application's contents.
  return ParentOf(ParentOf(ParentOf(GetSpecialLocation(kExecutableFolder, false))));
}

bool IsUsablePreferencesFolder(const OwnedFolder& folder) {
  return folder && folder->Exists() && folder->IsWritable();
}

// An alias beside it may lead to another place.
OwnedFolder GetPreferencesFolderInDomain(FolderDomain domain, bool create) {
  FSRef system;
  if (FSFindFolder(domain, "pref"_4, create, &system) != 0) return nullptr;
  const auto all = std::make_unique<VFolder>(system);
  const VText name = FolderName(kPreferencesItem, "Zv");
  VText aliasName(name);
  aliasName.AppendCString("_alias");
  const VFile alias(*all, aliasName);
  // An alias that leads nowhere or to a file is passed over, and the plain folder is used.
  if (alias.Exists() && alias.IsAlias()) {
    auto target = alias.ResolveAlias();
    // The cast relies on IsFolder() just before it. Ownership moves from the old pointer to the
    // new one.
    if (target && target->IsFolder()) return OwnedFolder(static_cast<VFolder*>(target.release()));
  }
  // The folder may be missing still, when it wasn't to be made or couldn't be; callers test for
  // that.
  auto folder = std::make_unique<VFolder>(*all, name);
  if (create && !folder->Exists()) folder->Create();
  return folder;
}

// Tries the user's folder as it is, then makes it and its access right, then turns to the one for
// all users. The second step creates even when create is false. The last result isn't tested here
// and may be null or not writable.
OwnedFolder FindPreferencesFolder(bool create) {
  OwnedFolder folder = GetPreferencesFolderInDomain(kUserDomain, create);
  if (IsUsablePreferencesFolder(folder)) return folder;
  folder = GetPreferencesFolderInDomain(kUserDomain, true);
  if (folder && folder->Exists()) folder->MakeWritable();
  if (IsUsablePreferencesFolder(folder)) return folder;
  OwnedFolder forAll = GetPreferencesFolderInDomain(kLocalDomain, true);
  if (forAll && forAll->Exists()) forAll->MakeWritable();
  return forAll;
}

// Found once; later calls go to the same place.
OwnedFolder GetPreferencesFolder(bool create) {
  // Kept as a text because each caller gets a folder object of its own. A failed search leaves it
  // empty, so the next call searches again.
  static VText path;
  if (!path.IsEmpty()) return std::make_unique<VFolder>(path);
  OwnedFolder folder = FindPreferencesFolder(create);
  if (folder) path = folder->GetPathText();
  return folder;
}

// "ClientLocal" beside the application. Null: there is none.
OwnedFolder SharedLocalFolder() {
  OwnedFolder folder =
      FolderWithin(GetSpecialLocation(kApplicationFolder, false), VText("ClientLocal"));
  return folder && folder->Exists() ? std::move(folder) : nullptr;
}

// Whether each server has a folder of its own; also when the file can't be read. What it lacks is
// added, so that users find it there.
bool UsesHierarchy(const VFolder& local) {
  VFile file(local, VText("ClientLocalPrefs.xml"));
  VXmlPrefsFile prefs(file, "/reserved/2004/clientlocal");
  if (!prefs.Load()) return true;
  bool useHierarchy, isComplete = true;
  if (!prefs.GetBoolean("/ClientLocal/UseHierarchy", useHierarchy)) {
    isComplete = false;
    prefs.SetBoolean("/ClientLocal/UseHierarchy", false);
  }
  int32_t requestLog;
  if (!prefs.GetLong("/ClientLocal/RequestClientLog", requestLog)) {
    isComplete = false;
    prefs.SetLong("/ClientLocal/RequestClientLog", 0);
  }
  // Written only when something was added, so a complete file stays untouched.
  if (!isComplete) prefs.Save();
  return useHierarchy;
}

OwnedFolder ClientLocalFolder(bool create) {
  OwnedFolder base = SharedLocalFolder();
  // Without a hierarchy the shared folder itself serves all servers, and no server needs to be
  // known.
  if (base && !UsesHierarchy(*base)) return base;
  if (!base) base = GetSpecialLocation(kPreferencesFolder, create);
  const Server& server = TheServer();
  // Before the first connection there is no name to build the folder's from.
  if (server.name.IsEmpty()) return nullptr;
  // Server "Sales" at "a.b:80" gives "Sales_a_b_80", as SetLocationServer() has replaced the
  // separators already. SafeFileName() then has the last word.
  VText name(server.name);
  name.AppendCString("_");
  name.AppendString(server.address);
  return FolderWithin(base, SafeFileName(name));
}

// Lies beside the folders of the servers, not in one of them, so it stays the same from server to
// server. Without a text in the list there is no such folder.
OwnedFolder FavoritesFolder(bool create) {
  OwnedFolder base = SharedLocalFolder();
  if (!base) base = GetSpecialLocation(kPreferencesFolder, create);
  return FolderWithin(base, FolderName(kFavoritesItem, ""));
}

OwnedFolder FindLocation(int32_t kind, bool create) {
  switch (kind) {
    case kExecutableFolder: return VFile(Program().file).GetParentFolder();
    case kApplicationFolder: return ApplicationFolder();
    case kClientLocalFolder: return ClientLocalFolder(create);
    case kPreferencesFolder: return GetPreferencesFolder(create);
    case kExtensionsFolder:
      return FolderWithin(ParentOf(GetSpecialLocation(kExecutableFolder, create)),
                          FolderName(5, "Zv Extensions"));
    case kFavoritesFolder: return FavoritesFolder(create);
    case kSharedDataFolder:
      return FolderWithin(ParentOf(GetSpecialLocation(kExecutableFolder, create)),
                          FolderName(16, "Data"));
    default: break;
  }
  // Plug-ins may ask with any number; one without a row gives null.
  const auto* row = std::ranges::find(kLocations, kind, &Location::kind);
  if (row == std::end(kLocations)) return nullptr;
  return FolderWithin(GetSpecialLocation(row->within, create), FolderName(row->item, row->name));
}

// Sets the access of a folder only when it is made here; one that was there before keeps what it
// has.
bool CreateLocation(VFolder& folder, int32_t kind) {
  if (folder.Create() != 0) return false;
  VFolder_Mac(folder.GetItem())
      .SetAccessMode(kind == kTemporaryFolder ? kOwnerAlone : kReadByAll, false);
  return true;
}

}  // namespace

std::unique_ptr<VFolder> GetSpecialLocation(int32_t kind, bool create) {
  OwnedFolder folder = FindLocation(kind, create);
  // Existence is tested first, so that create makes only what is missing.
  const bool isThere = folder && (folder->Exists() || (create && CreateLocation(*folder, kind)));
  return isThere ? std::move(folder) : nullptr;
}

void SetLocationServer(PView name, PView address) {
  TheServer().name = VText(name);
  std::string plain(address);
  for (size_t i = 0; i < plain.size(); ++i) {
    const bool separates = plain[i] == '.' || plain[i] == ',' || plain[i] == ':';
    // The second byte of a two-byte character can look like a separator, and replacing it would
    // spoil the character. The test reads the unchanged address; both texts keep the same length,
    // so i fits both.
    if (separates && IsSingleByteAt(address, i)) plain[i] = '_';
  }
  TheServer().address = VText(plain);
}

void FindLastPathColon(PView path, int16_t& volume, int32_t& folder) {
  size_t colon = path.rfind(':');
  // Passes over colons that are half of a two-byte character. It stops at position 0, where
  // nothing is left before the colon to search.
  while (colon != path.npos && colon > 0 && !IsSingleByteAt(path, colon))
    colon = path.rfind(':', colon - 1);
  // "Disk:Data" is a full path. "Data" has no colon and ":Data" begins with one, so both start at
  // the program's folder.
  const bool isFull = colon != path.npos && path[0] != ':';
  const FSSpec program = Program().file;
  volume = isFull ? int16_t{0} : program.vRefNum;
  folder = isFull ? 0 : program.parID;
}

}  // namespace zv
