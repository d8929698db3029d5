// Code from a server: plug-ins, extras and new clients come in archives. Nothing of them is
// expanded, loaded or run unless the user has agreed.
#pragma once

#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"

namespace zv {

// Asks once for each server and content of an archive. The client's preferences may list
// addresses of servers whose code is always let in, for machines without a user.
bool MayInstallFromServer(VFile& archive);
// One that was let in. False: it is damaged or didn't fit. Without a title no progress is shown.
[[nodiscard]] bool ExpandServerArchive(VFile& archive, const VFolder& destination,
                                       PView progressTitle = {});

}  // namespace zv
