// The program as code outside the interpreter calls it: plug-ins, the toolbox and its dialogs. All
// come through one function, which hands the call to the service that is entered under the
// selector.
#pragma once

#include <cstdint>
#include <span>

#include "zvplugin.h"

namespace zv {

// What ToolboxInit and plug-ins get. A service that nobody has entered answers the error -1.
void PluginCallback(int16_t selector, HostCallBlock* call);

// Sisters share a routine and tell themselves apart by the selector, which is never negative.
using HostServiceRoutine = void (*)(HostCallBlock& call, int16_t selector);

struct HostService {
  int16_t selector;
  HostServiceRoutine routine;
  // Works on records, variables and forms, and does nothing for the design environment.
  bool isForUsersOnly = false;
  // Holds an address that the service can't do without. A call without it answers kNoSuchService.
  intptr_t HostCallBlock::*address = nullptr;
};
void RegisterHostServices(std::span<const HostService> services);
bool IsHostServiceRegistered(int16_t selector);

constexpr int16_t kLastHostSelector = 607;
constexpr int16_t kNoSuchService = -1;

}  // namespace zv
