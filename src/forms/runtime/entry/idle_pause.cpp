/*
 * Event loops without a form sleep 5 ticks while guest windows are listed, else kWhileIdle.
 */
#include "forms/runtime/entry/idle_pause.h"

#include "lang/interp/scheduler/process_events.h"
#include "shell/guest_windows.h"

namespace zv {

int32_t SleepTicksWithoutForm() {
  return gGuestWindows.List().empty() ? kWhileIdle : kPauseWhileMoving;
}

}  // namespace zv
