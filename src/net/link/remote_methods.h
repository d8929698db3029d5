// Methods of the database that run elsewhere: on the server, or in another client that has
// registered with it.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "lang/values/value_ops.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct RegisteredClient {
  PStr<31> name;
  int32_t waitingCalls = 0;
};
std::optional<std::vector<RegisteredClient>> GetRegisteredClients();  // none: the request failed

struct ServerMethod {
  PStr<31> method, process;
  int32_t stackBytes = -1;
  bool isUnique = false;  // a process that bears the name already will do
};
// The process of the server; 0: it doesn't run.
[[nodiscard]] int32_t ExecuteOnServer(const ServerMethod& method,
                                      std::span<const OwnedValue> parameters = {});

// The other client runs it when it asks for work. 0 or an error.
[[nodiscard]] int16_t ExecuteOnClient(PView client, PView method,
                                      std::span<const OwnedValue> parameters = {});

}  // namespace zv
