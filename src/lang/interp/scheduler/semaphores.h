// Named claims that one process has at a time. Names that begin with "$" are known to the processes
// of this program only, all others to the server, and so to every client.
//
// Names are cut to 31 characters. In names of this program capital letters differ from small ones.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Waits so many ticks for its turn; who came first gets it first. False: the running process has
// the semaphore, maybe since long ago. True: somebody else does, or the server can't be asked.
[[nodiscard]] bool SetSemaphore(PView name, int32_t ticks = 0);
// Who has it, as the server or this program knows processes; 0: nobody.
int32_t TestSemaphore(PView name);
// Hands it to who waits next. Nothing happens when the running process doesn't have it.
void ClearSemaphore(PView name);

// The same of this program alone, whatever the name begins with, and for any of its processes. Only
// the running one can wait. True: the process has it.
[[nodiscard]] bool TakeLocalSemaphore(PView name, ProcessNumber process, int32_t ticks = 0);
void ReleaseLocalSemaphore(PView name, ProcessNumber process);
ProcessNumber OwnerOfLocalSemaphore(PView name);  // 0: nobody
std::vector<std::string> LocalSemaphoreNames();   // of those that somebody has

// Those of an ended process. Who waited for one goes on without it.
void ReleaseProcessSemaphores(ProcessNumber process);

void InstallSemaphores();

}  // namespace zv
