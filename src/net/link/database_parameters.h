// The numbered settings of the running system, which methods, plug-ins and dialogs read and change.
// Rooms enter those that they keep; the server keeps all others, for each table.
#pragma once

#include <cstdint>
#include <optional>

namespace zv {

enum DatabaseParameterSelector : int32_t {
  kSchedulerParameter = 12,       // see DecodeSchedulerSetting; the server keeps it too
  kTimeoutParameter = 13,         // the server waits so much longer; seconds below 0: no longer
  kNetworkTimeoutParameter = 14,  // minutes
  kFewestWebProcessesParameter = 19,
  kMostIdleWebProcessesParameter = 20,
  kLargestWebRequestParameter = 21,  // bytes
  kWebPortParameter = 22,
  kWebAddressParameter = 23,  // its lowest byte comes first
  kWebCharactersParameter = 24,
  kMostWebProcessesParameter = 25,
  kDatabaseWebLogParameter = 29,
  kClientWebLogParameter = 30,
  kRealDigitsParameter = 32,
  kNoDelayParameter = 33,
  kDebugLogParameter = 34,
  kInterfaceStyleParameter = 37,
  kNetworkPollParameter = 38,  // microseconds; below 0: as often as possible
};

// A new value is held within its limits. The answer is then mostly the value before, else 0.
int32_t DatabaseParameter(int16_t table, int32_t selector, std::optional<int32_t> value = {});

using ParameterRoutine = int32_t (*)(std::optional<int32_t> value);
void RegisterDatabaseParameter(DatabaseParameterSelector selector, ParameterRoutine routine);

void InstallDatabaseParameters();  // those of the network and of the toolbox

}  // namespace zv
