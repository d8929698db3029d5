// What the calls to network components need of rooms above them. Each works by itself until a
// higher room fills it in its Install...().
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"
#include "zvnet.h"

namespace zv {

struct NetworkHost {
  // The component for TCP that the program brings along; null: there is none.
  ZvNetEntry builtInComponent = nullptr;

  // A server session failed. May ask the user what to do, and so may yield.
  void (*ReportRequestError)(int32_t error) = [](int32_t) {};
  void (*PostNotification)(PView text) = [](PView) {};

  // Seconds that the running process waits for a server to answer. 0: as long as the connection is
  // alive; below 0: as before.
  int32_t (*ReceiveTimeout)() = [] { return 0; };
  // As the user wrote it: one that begins with "^" is reached over an encrypted connection.
  PView (*NameOfServer)() = [] { return PView(); };
};
inline constinit NetworkHost gNetworkHost;

}  // namespace zv
