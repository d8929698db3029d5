// Code from a server. The methods of its database and the plug-ins that it offers run in this
// program, and can do whatever the user can.
#pragma once

#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"

namespace zv {

bool IsServerOnThisMachine();
// Asks before the first connection to a server on another machine. The client's preferences may
// list addresses of servers that are always let in, for machines without a user.
bool MayRunCodeOfServer();
// False: the archive is damaged or didn't fit. Without a title no progress is shown.
[[nodiscard]] bool ExpandServerArchive(VFile& archive, const VFolder& destination,
                                       PView progressTitle = {});

}  // namespace zv
