#include "plugins/host_entry.h"

#include <array>
#include <cstdlib>
#include <cstring>
#include <string>

#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/scheduler/activity_profile.h"
#include "net/link/process_status.h"
#include "platform/base/numbers.h"
#include "platform/base/unmet_needs.h"
#include "plugins/plugin_call.h"
#include "shell/base/debug_log.h"
#include "shell/environment.h"
#include "toolbox/core/grow_zone.h"
#include "zvservices.h"

namespace zv {
namespace {

std::array<HostService, kLastHostSelector + 1> gServices{};

// Some have something else in place of the real, or do nothing but convert it.
bool ConvertsOnEntry(int selector) {
  return selector != kZvRealToExtended && selector != kZvHostInformation;
}
bool ConvertsOnExit(int selector) {
  return selector != kZvExtendedToReal && selector != kZvHostInformation;
}

void ExtendedToDouble(HostCallBlock& call) {
  be80 extended;
  std::memcpy(&extended, call.real80, sizeof extended);
  call.real = x80tod(&extended);
}

void DoubleToExtended(HostCallBlock& call) {
  be80 extended;
  dtox80(&call.real, &extended);
  std::memcpy(call.real80, &extended, sizeof extended);
}

void Serve(HostCallBlock& call, int selector) {
  if (selector == kZvRealToExtended || selector == kZvExtendedToReal) return;
  const StProfile profile(kProfileSystem);
  const HostService service = selector <= kLastHostSelector ? gServices[selector] : HostService{};
  if (!service.routine) {
    NoteUnmetNeed("selector", selector);
    call.error = kNoSuchService;
  } else if (service.address && !(call.*service.address)) {
    call.error = kNoSuchService;
  } else if (!service.isForUsersOnly || !IsDesignProcess()) {
    service.routine(call, static_cast<int16_t>(selector));
  }
}

}  // namespace

void PluginCallback(int16_t selector, HostCallBlock* block) {
  HostCallBlock& call = *block;
  const int service = std::abs(selector);
  call.nativeReal = selector < 0;
  if (!call.nativeReal && ConvertsOnEntry(service)) ExtendedToDouble(call);
  call.error = 0;
  const PlugInRecord* plugin = gDebugLogIsFull ? PluginOfNumber(CurrentPlugin().number) : nullptr;
  const LoggedCall logged(
      plugin, kLogOfPlugins,
      plugin ? LogLineOf(*plugin, "externCall: ", std::to_string(service)) : std::string(),
      LoggedCall::kCommand);
  const bool reserveWasHeld = gReserveIsHeld;

  Serve(call, service);

  gReserveIsHeld = reserveWasHeld;
  if (!call.nativeReal && ConvertsOnExit(service)) DoubleToExtended(call);
  // Services report in the block. Who has left meanwhile has left the method around it, too.
  if (PendingRuntimeError() != kUserLeaves) PendingRuntimeError() = 0;
}

void RegisterHostServices(std::span<const HostService> services) {
  for (const HostService& service : services) gServices[service.selector] = service;
}

bool IsHostServiceRegistered(int16_t selector) { return gServices[selector].routine != nullptr; }

}  // namespace zv
