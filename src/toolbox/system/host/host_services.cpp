#include "toolbox/system/host/host_services.h"

#include "platform/ui/ui_events.h"
#include "toolbox/core/startup.h"

namespace zv {
namespace {

// Negative: called by the toolbox.
constexpr int16_t kSetProcessOfWindow = -92, kStartProcess = -158, kOfferToDialogs = -360,
                  kGetProcessEvent = -361;

}  // namespace

ProcessNumber StartLanguageProcess(void (*main)(), PView name, int32_t stackBytes) {
  constexpr intptr_t kPlainFunction = "MACH"_4;
  HostCallBlock call{};
  call.handle = reinterpret_cast<intptr_t>(main);
  call.long1 = kPlainFunction;
  call.long3 = -stackBytes;
  PBuffer(call.name).Assign(name);
  CallHost(kStartProcess, call);
  return call.error ? 0 : static_cast<ProcessNumber>(call.long1);
}

bool GetProcessEvent(uint16_t mask, int32_t ticks, EventRecord& event) {
  HostCallBlock call{};
  call.handle = reinterpret_cast<intptr_t>(&event);
  call.long1 = mask;
  call.long2 = ticks;
  CallHost(kGetProcessEvent, call);
  if (call.error) return WaitNextEvent(mask, &event, static_cast<uint32_t>(ticks), nullptr);
  return call.long4 != 0;
}

bool OfferEventToDialogs(EventRecord& event) {
  HostCallBlock call{};
  call.handle = reinterpret_cast<intptr_t>(&event);
  CallHost(kOfferToDialogs, call);
  return !call.error && call.long2 != 0;
}

void SetProcessOfWindow(WindowRef window, ProcessNumber process) {
  HostCallBlock call{};
  call.handle = reinterpret_cast<intptr_t>(window);
  call.long1 = process;
  CallHost(kSetProcessOfWindow, call);
}

}  // namespace zv
