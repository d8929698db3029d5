/*
 * Unwinds the stack of windows that a process has opened. The task's current window and lock count
 * describe the top entry, while the entries below keep their own, so each close has to bring back
 * the state of the next one.
 */
#include "lang/interp/values/process_windows.h"

#include <algorithm>

#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/task_user.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/window_host.h"

namespace zv {
namespace {

// The one below comes back as it was left.
void CloseTopWindow(TaskUser& user) {
  user.windows.pop_back();
  // Still the window just popped; it must be saved before currentWindow is overwritten.
  const WindowRef closed = user.currentWindow;
  if (user.windows.empty()) {
    user.windowLocks = 0;
    user.currentWindow = user.windowBefore;
  } else {
    const StackedWindow& top = user.windows.back();
    user.windowLocks = top.locks;
    user.currentWindow = top.window;
    gWindowHost.AllowInFront(top.window, top.mayBeInFront);
  }
  // Closed last, when the task already points to the window below.
  gWindowHost.Close(closed);
}

}  // namespace

// Levels below 1 count as 1. With three windows, level 2 closes the third and the second, and
// level 1 closes all.
void CloseProcessWindowsDownTo(int32_t level) {
  TaskUser* user = CurrentTaskUser();
  if (!user || !user->currentWindow || user->windowLocks > 0) return;
  gDebugger.CloseTraceWindow();
  while (std::ssize(user->windows) >= std::max(level, 1)) CloseTopWindow(*user);
  // Drawing goes on in the window that is now current, not in a closed one.
  if (user->currentWindow) SetPort(GetWindowPort(user->currentWindow));
}

// Searches from the top and runs down to 0 when nothing matches.
int32_t FindProcessWindowIndex(WindowRef window) {
  const TaskUser* user = CurrentTaskUser();
  if (!user) return 0;
  int32_t index = static_cast<int32_t>(user->windows.size());
  while (index > 0 && user->windows[index - 1].window != window) --index;
  return index;
}

}  // namespace zv
