// The folders that the program keeps on disk, by number. Plug-ins ask with the same numbers.
#pragma once

#include <cstdint>
#include <memory>

#include "toolbox/core/pstring.h"
#include "toolbox/system/files/folder.h"

namespace zv {

enum SpecialLocation : int32_t {
  kExecutableFolder = 0,
  kApplicationFolder = 1,  // in which the application lies
  // For the server at hand: its name and address, or one for all servers when the file
  // "ClientLocalPrefs.xml" in the folder "ClientLocal" beside the application says so.
  kClientLocalFolder = 3,
  kPreferencesFolder = 5,
  kExtensionsFolder = 6,
  kWindowsPluginsFolder = 9,  // from the server
  kMacPluginsFolder = 10,
  kComponentsFolder = 13,
  kFavoritesFolder = 15,  // files of servers
  kTemporaryFolder = 17,
  kPluginsFolder = 18,
  kPluginArchivesFolder = 19,  // the same
  kPluginCacheFolder = 20,
  kOwnPluginsFolder = 21,
  kOwnPluginArchivesFolder = 22,  // the same
  kOwnPluginCacheFolder = 23,
  kExtrasFolder = 24,
  kExtrasCacheFolder = 25,
  kSharedDataFolder = 26,   // beside the program, for all users
  kOwnDataFolder = 27,      // the user's
  kServerFilesFolder = 28,  // plain files from the server: no code is ever loaded from there
};

// Null: there is no such folder, and it wasn't to be made or couldn't be.
std::unique_ptr<VFolder> GetSpecialLocation(int32_t kind, bool create);

// Called with each connection.
void SetLocationServer(PView name, PView address);

// Where a path in an old file call begins: 0 and 0 when it is a full one, else the program's
// folder.
void FindLastPathColon(PView path, int16_t& volume, int32_t& folder);

}  // namespace zv
