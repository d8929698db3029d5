#include "shell/work_hook.h"

#include <utility>

#include "lang/interp/scheduler/process_events.h"
#include "platform/ui/ui_windows.h"
#include "zvservices.h"

namespace zv {

WorkHookUse::~WorkHookUse() {
  if (fIsRunning) --fHook.running;
}

bool WorkHookUse::Begin(const HookedWork& work) {
  if (!fHook.Call || fIsRunning) return fIsRunning;
  fWork = work;
  fIsRunning = true;
  ++fHook.running;
  Send({.what = kZvWorkBegins});
  return true;
}

bool WorkHookUse::GoOn(int32_t value, int32_t maximum) {
  constexpr uint16_t kOfUser =
      EventMaskOf(kMouseDown) | EventMaskOf(kKeyDown) | EventMaskOf(kAutoKey);
  fWork.value = value;
  fWork.maximum = maximum;
  if (!Send({.what = kZvWorkGoesOn})) return false;
  while (const Counted<VZvEvent> event = TakeProcessEvent(gProcesses.Current(), kOfUser)) {
    const EventRecord& record = event->GetRecord();
    WindowRef clicked = nullptr;
    if (record.what == kMouseDown &&
        (FindWindow(record.where, &clicked) != kInContent || clicked != fWork.window))
      continue;
    if (!Send(record)) return false;
  }
  return true;
}

void WorkHookUse::End() {
  if (!std::exchange(fIsRunning, false)) return;
  Send({.what = kZvWorkEnds});
  --fHook.running;
}

bool WorkHookUse::Send(EventRecord event) {
  if (fHook.Call) fHook.Call(fWork, event);
  return event.what != 0;
}

}  // namespace zv
