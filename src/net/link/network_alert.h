#pragma once

#include <cstdint>

#include "toolbox/core/processes.h"

namespace zv {

// Tells the user that a session failed, and asks how to go on: without the server, which ends the
// running process, or not at all.
void ReportRequestError(int32_t error);
// The same for a server that answers again, but knows nothing of the session any more.
void ReportForgottenSession();

// How long the process has waited for an answer, over its own connection or the application's.
uint32_t TicksWithoutAnswer(ProcessNumber process);
// For a user who wants to quit while the process waits for a server that has long been silent.
// True: it counts as lost, and the user is asked as above.
[[nodiscard]] bool GiveUpSilentServer(ProcessNumber process);
// The same for all that have waited so long.
void GiveUpSilentServers(uint32_t ticks);
// For those whose server has announced what it doesn't send.
void GiveUpMissingPieces();

// Lets the calls to network components report their failures here and ask for what they need.
void InstallRequestLink();

}  // namespace zv
