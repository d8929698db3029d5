// What the link keeps for a process. It is a part of the process's record.
#pragma once

#include <cstdint>
#include <memory>

#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"

namespace zv {

class ServerConnection;

// How the server knows a user. The password is scrambled, as users keep it.
struct UserIdentity {
  PStr<31> name, password;
};

struct LinkState {
  ProcessNumber process = 0;
  PStr<31> processName;
  bool yieldsAfterRequests = false;  // it runs the database's event method

  // Of its own, closed with the state. Null: the process shares the application's.
  std::shared_ptr<ServerConnection> connection;
  ProcessLock opening;  // held by the process that opens the connection

  int32_t receiveTimeout = 0;  // seconds; 0: as long as the connection is alive
  bool alertsAllowed = true;   // network failures may be shown
  bool alertShowing = false;   // requests fail at once meanwhile
  bool pausedByReconnection = false;
  uint64_t requestCount = 0;
};

}  // namespace zv
