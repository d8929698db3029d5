/*
 * Turns folders into path texts of at most 255 characters. The functions find a folder through
 * GetSpecialLocation(), FSFindFolder() or its volume and number, and hand it to PathOf(), which
 * gives an empty text for whatever is missing or too long. The temporary folder is the one with a
 * state: a static object makes it at the first request and removes it when the program ends.
 */
#include "shell/base/folder_paths.h"

#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <string>

#include "platform/files/catalog.h"
#include "platform/files/folders.h"
#include "shell/base/locations.h"

namespace zv {
namespace {

PStr<255> PathText(const VString& path) {
  PStr<255> text;
  if (path.GetLength() <= 255) path.ToPString(text);
  return text;
}

PStr<255> PathOf(const VFolder* folder, bool withSlashes = false) {
  if (!folder || !folder->Exists()) return {};
  if (!withSlashes) return PathText(folder->GetPathText());
  VText path;
  folder->GetPosixPath(path);
  // The slash counts towards the length: a path of 255 characters without one at its end grows to
  // 256 and comes out empty.
  if (!path.EndsWith(VText("/"))) path.AppendCString("/");
  return PathText(path);
}

PStr<255> SystemFolder(FolderDomain domain, OSType type, bool create) {
  FSRef folder;
  if (FSFindFolder(domain, type, create, &folder) != 0) return {};
  const VFolder found(folder);
  return PathOf(&found);
}

// Two programs on one machine would write over each other's documents in a common folder.
class OwnTemporaryFolder {
 public:
  ~OwnTemporaryFolder() {
    // With an error code remove_all() reports failure without throwing, which a destructor must
    // not do.
    std::error_code ignored;
    if (!fPath.empty()) std::filesystem::remove_all(fPath, ignored);
  }

  // Made anew when somebody has tidied up. Empty: there is no room for one.
  const std::string& Path() {
    // Asked each time, since the folder may have been deleted or locked since the last call. Then
    // the old path is dropped and another folder is made.
    if (!fPath.empty() && access(fPath.c_str(), W_OK) == 0) return fPath;
    fPath.clear();
    FSRef common;
    std::string path;
    // mkdtemp() writes the final name over the X's in path itself, so path holds the real name
    // afterwards. On failure fPath stays empty and the next call tries again.
    if (FSFindFolder(kLocalDomain, "temp"_4, true, &common) == 0 &&
        FSRefMakePath(common, &path) == 0 && mkdtemp((path += "/ZvClient-XXXXXX").data()))
      fPath = path;
    return fPath;
  }

 private:
  std::string fPath;
};

}  // namespace

PStr<255> GetShownPath(PView path) {
  const VFolder folder(0, 0, path);
  // PathOf() ends with a slash, which is cut off for people: "/Work/Data/" is shown as
  // "/Work/Data". A path to no existing folder is shown as it was given.
  const PStr<255> shown = PathOf(&folder, true);
  return shown.IsEmpty() ? PStr<255>(path)
                         : PStr<255>(shown.View().substr(0, shown.View().size() - 1));
}

PStr<255> GetLocationPath(int32_t location, bool create, bool withSlashes) {
  // The folder lives until the end of the whole expression, so the bare pointer is valid while
  // PathOf() runs.
  return PathOf(GetSpecialLocation(location, create).get(), withSlashes);
}

PStr<255> FolderPathWithColon(int16_t volume, int32_t folder) {
  const VFolder found(volume, folder);
  return PathOf(&found);
}

// Counted from the folder of the executable: in Zv.app/Contents/MacOS the parent is Contents and
// the result Zv.app.
PStr<255> GetAppFolderGrandparentPath() {
  const auto program = GetSpecialLocation(kExecutableFolder, false);
  const auto parent = program ? program->GetParentFolder() : nullptr;
  return PathOf(parent ? parent->GetParentFolder().get() : nullptr);
}

PStr<255> GetFolderPathByType(int32_t type) {
  switch (type) {
    case 0: return GetLocationPath(kPreferencesFolder, false);
    case 1: {
      const PStr<255> shared = GetLocationPath(kSharedDataFolder, true);
      // The user's own folder is made only when the shared one is neither there nor can be made.
      return shared.IsEmpty() ? GetLocationPath(kOwnDataFolder, true) : shared;
    }
    case 2: return GetLocationPath(kExtrasFolder, true);
    case 3:
    case 4: return GetLocationPath(kClientLocalFolder, false);
    case 5: return GetLocationPath(kClientLocalFolder, false, true);
    default: return {};
  }
}

PStr<255> GetSystemFolderPath(int32_t type) {
  // The type is the index of the row, so rows must keep their places: 3 gives the user's "pref".
  // Numbers outside 0 to 11 give an empty text.
  constexpr struct {
    FolderDomain domain;
    OSType folder;
    bool create;
  } kFolders[] = {
      {kLocalDomain, "macs"_4, false}, {kLocalDomain, "font"_4, false},
      {kLocalDomain, "pref"_4, true},  {kUserDomain, "pref"_4, true},
      {kLocalDomain, "strt"_4, true},  {kUserDomain, "strt"_4, true},
      {kLocalDomain, "shdf"_4, true},  {kUserDomain, "shdf"_4, true},
      {kLocalDomain, "amnu"_4, false}, {kLocalDomain, "amnu"_4, false},
      {kLocalDomain, "extn"_4, false}, {kLocalDomain, "ctrl"_4, false},
  };
  if (type < 0 || type >= std::ssize(kFolders)) return {};
  const auto& [domain, folder, create] = kFolders[type];
  return SystemFolder(domain, folder, create);
}

PStr<255> GetTemporaryFolderPath() {
  static OwnTemporaryFolder own;
  FSRef folder;
  if (FSPathMakeRef(own.Path(), &folder) != 0) return {};
  const VFolder found(folder);
  return PathOf(&found);
}

}  // namespace zv
