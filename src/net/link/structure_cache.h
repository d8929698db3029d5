// The local file with the classic resources of a database: its texts, pictures and the like.
#pragma once

#include "toolbox/core/string.h"

namespace zv {

// The next connection fetches the file anew, whatever the local copy holds.
inline bool gForcesStructureDownload = false;

// False: neither the local copy nor the server's could be had, or not stored.
[[nodiscard]] bool RefreshStructureFile(bool& couldStore);
// Of the two files that the client keeps for the server at hand.
bool IsStructureFileName(const VString& name);
VText StructureFileName();  // ends with ".res"
VText ResourceCacheName();  // ".rex": of what data/pseudores fetched

}  // namespace zv
