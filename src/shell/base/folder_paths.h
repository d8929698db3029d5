// Paths of folders as texts, for methods and plug-ins. They end with ":", or with "/" where slashes
// are asked for. Empty: there is no such folder, or its path has more than 255 characters.
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"

namespace zv {

// A path with colons as people on this machine write it, for dialogs.
PStr<255> GetShownPath(PView path);

// By the kinds of locations.h.
PStr<255> GetLocationPath(int32_t location, bool create, bool withSlashes = false);
PStr<255> FolderPathWithColon(int16_t volume, int32_t folder);
// Two folders above the program's own.
PStr<255> GetAppFolderGrandparentPath();

// The numbers that methods know.
PStr<255> GetFolderPathByType(int32_t type);
PStr<255> GetSystemFolderPath(int32_t type);
PStr<255> GetTemporaryFolderPath();  // of this program alone; it goes when the program ends

}  // namespace zv
