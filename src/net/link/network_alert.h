#pragma once

#include <cstdint>

#include "toolbox/core/processes.h"

namespace zv {

// Tells the user that a session failed, and asks how to go on: without the server, which ends the
// running process, or not at all.
void ReportRequestError(int32_t error);

// For a user who wants to quit while the process waits for a server that has long been silent.
// True: it counts as lost, and the user is asked as above.
[[nodiscard]] bool GiveUpSilentServer(ProcessNumber process);

// Lets the calls to network components report their failures here and ask for what they need.
void InstallRequestLink();

}  // namespace zv
