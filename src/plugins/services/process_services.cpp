#include "plugins/services/services.h"

#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/semaphores.h"
#include "lang/interp/scheduler/window_table.h"
#include "plugins/services/command_run.h"
#include "plugins/services/table_service.h"
#include "resources/lang/process_commands.h"
#include "shell/app_window.h"

namespace zv {
namespace {

using Call = HostCallBlock;

// --- Processes ---

void DescribeProcess(Call& call, int16_t) {
  enum : intptr_t { kOnlyTotal = -1, kReadsTicks = -2 };
  constexpr int32_t kNameBytes = 81;
  const auto process = static_cast<ProcessNumber>(call.long1);
  if (process < 1 || process > LastProcessNumber()) return;
  const TaskUserBasic* user = GetTaskUserBasic(process);
  PBuffer(call.name, kNameBytes).Assign(user ? user->name : PStr<30>());
  call.long2 = GetProcessState(process);
  const bool resets = call.long4 != kOnlyTotal && call.long4 != kReadsTicks;
  const ProcessTicks ticks =
      GetProcessTicks(process, resets ? TickCounts::kReset : TickCounts::kStay);
  call.long3 = ticks.total;
  if (call.long4 != kOnlyTotal) call.long4 = ticks.sinceReset;
}

void TellWhetherToStop(Call& call, int16_t) {
  const auto asked = static_cast<ProcessNumber>(call.long1);
  const TaskUser* user = GetTaskUser(asked == 0 ? gProcesses.Current() : asked);
  call.flag1 = user && user->stopRequested;
}

void CallOtherProcess(Call& call, int16_t) {
  CommandArgument process;
  process.value.type = kZvLongint;
  process.value.longint = static_cast<int32_t>(call.long1);
  RunCommand(kCallProcessCommand, {&process, 1});
}

// --- Events ---

// Keys go to the window that takes them, unless a process takes all of them.
ProcessNumber TargetOf(const EventRecord& event, ProcessNumber asked) {
  const bool isForKeyWindow =
      event.what == kKeyDown && (asked == 0 || asked != GetEventCallProcess());
  const WindowRef window = isForKeyWindow ? GetEventTargetWindow(event) : nullptr;
  const ProcessNumber owner = window ? GetProcessOfWindow(window) : 0;
  return owner != 0 ? owner : asked;
}

void PostEvent(Call& call, int16_t) {
  if (!call.handle) return;
  const auto asked = static_cast<ProcessNumber>(call.long1);
  if (call.flag1 == 1) {
    const EventRecord event = *AtAddress<const EventRecord>(call.handle);
    PostProcessEvent(event, TargetOf(event, asked));
  } else {
    const auto event = Counted<VZvEvent>::Share(AtAddress<VZvEvent>(call.handle));
    PostEventToProcess(event, TargetOf(event->GetRecord(), asked));
  }
}
static_assert(sizeof(EventRecord) == sizeof(ZvEvent));

// --- Windows ---

template <bool WindowEntry::*kMark>
void TellWindowMark(Call& call, int16_t) {
  const WindowEntry* entry = FindWindowEntry(AtAddress<WindowObject>(call.handle));
  if (entry)
    call.flag1 = entry->*kMark;
  else
    call.error = kZvNoSuchService;
}

void MakeWindow(Call& call, int16_t) {
  const auto* bounds = AtAddress<const Rect>(call.long1);
  const WindowRef window = bounds ? CreateAppWindow({.content = *bounds,
                                                     .title = PView(call.text),
                                                     .type = static_cast<int16_t>(call.long2),
                                                     .closeBox = (call.long3 & 0xFF) != 0,
                                                     .show = true,
                                                     .refCon = call.long4})
                                  : nullptr;
  call.handle = reinterpret_cast<intptr_t>(window);
  if (window) SetPortWindowPort(window);
}

// --- Semaphores of this program, for any of its processes ---

enum SemaphoreError : int16_t { kNoSuchProcess = -2 };

// 0: there is no such process, which is the error of the call.
ProcessNumber ProcessOfCall(Call& call) {
  const auto process = call.long2 ? static_cast<ProcessNumber>(call.long2) : gProcesses.Current();
  if (IsProcessInUse(process)) return process;
  call.error = kNoSuchProcess;
  return 0;
}

void SetSemaphoreOfCall(Call& call, int16_t) {
  call.long1 = 1;
  if (const ProcessNumber process = ProcessOfCall(call))
    call.long1 = !TakeLocalSemaphore(PView(call.text), process);
}

void ClearSemaphoreOfCall(Call& call, int16_t) {
  if (const ProcessNumber process = ProcessOfCall(call))
    ReleaseLocalSemaphore(PView(call.text), process);
}

constexpr HostService kServices[] = {
    {kZvProcessInfo, DescribeProcess},
    {kZvMustStop, TellWhetherToStop},
    {kZvCallProcess, CallOtherProcess},
    {kZvPostEvent, PostEvent},
    {kZvCanActivateWindow, TellWindowMark<&WindowEntry::canBeActive>},
    {kZvIsWindowActive, TellWindowMark<&WindowEntry::isActive>},
    {kZvNewWindow, MakeWindow},

    {kZvSetSemaphore, SetSemaphoreOfCall},
    {kZvClearSemaphore, ClearSemaphoreOfCall},
    {kZvSemaphoreOwner,
     [](Call& call, int16_t) { call.long2 = OwnerOfLocalSemaphore(PView(call.text)); }},
    {kZvAwaitSemaphore,
     [](Call& call, int16_t) {
       call.long1 = !TakeLocalSemaphore(PView(call.text), gProcesses.Current(),
                                        static_cast<int32_t>(call.long2));
     }},
};

}  // namespace

void InstallProcessServices() { RegisterHostServices(kServices); }

}  // namespace zv
