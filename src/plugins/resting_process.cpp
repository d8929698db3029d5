#include "plugins/resting_process.h"

#include <algorithm>

#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_host.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_windows.h"
#include "shell/common_commands.h"
#include "shell/dialogs.h"
#include "shell/menu_bar.h"
#include "shell/menu_commands.h"

namespace zv {
namespace {

void DoCommand(int32_t command) {
  ProcHiliteMenu(0);
  if (command == 0) return;
  command == GetQuitCommand(true) ? gProcessHost.Quit() : void(HandleStandardMenuCommand(command));
}

void HandleEvent(const EventRecord& event) {
  if (HandleCommonHICommand(event) || DispatchEventToDialogs(event)) return;
  WindowRef window = nullptr;
  if (event.what == kMouseDown && FindWindow(event.where, &window) == kInMenuBar)
    DoCommand(DoMenuSelect(event));
  else
    DoMenuKey(event, DoCommand);
}

}  // namespace

void ServeWindowsWhileResting(int32_t ticks) {
  constexpr int32_t kPause = 5;  // between two idle events
  const uint32_t start = TickCount();
  bool goesOn = true;
  for (int32_t left = std::max(ticks, 0); goesOn;
       left = ticks - static_cast<int32_t>(TickCount() - start), goesOn &= left > 0) {
    const uint32_t before = TickCount();
    const int32_t pause = std::min(left, kPause);
    EventRecord event;
    const bool came = ProcGetNextEvent(kEveryEvent, event, pause);
    if (gProcesses.MustStop()) return;
    const bool isResumed =
        !GetCurrentProcessEvent() && static_cast<int32_t>(TickCount() - before) < pause;
    goesOn = came || !isResumed;
    came ? HandleEvent(event) : DispatchEventToVisibleDialogs();
  }
}

}  // namespace zv
