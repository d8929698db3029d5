// A client can register with the server under a name. Others then ask it to run methods of the
// database, which it does in a process of its own.
#pragma once

#include <cstdint>
#include <optional>

#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct ClientRegistration {
  PStr<31> name;
  ProcessNumber process = 0;  // 0: not registered
  int32_t pollTicks = 120;    // between two questions for work
};
inline ClientRegistration gRegistration;

struct RegisteredClientHost {
  // What the last method has left open, before the next one runs: its transaction, the destination
  // of its queries, its print job, its records and windows.
  void (*CloseWhatIsLeft)() = [] {};
};
inline constinit RegisteredClientHost gRegisteredClientHost;

// The process, once it is registered; 0, and ProcessOK too, when it could not be or there is one
// already. No name: that of the user's computer. The name of a marked process has a "$" in front.
ProcessNumber StartRegisteredClient(std::optional<PView> name = {}, bool isMarked = false);
// Waits until it has ended.
void StopRegisteredClient();

}  // namespace zv
