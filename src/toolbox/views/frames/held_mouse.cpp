/*
 * Follows a pressed mouse button step by step: Next lets other processes run, waits for the mouse
 * and records its place, and HasMovedAway loops on it to tell a drag from a click.
 */
#include "toolbox/views/frames/held_mouse.h"

#include <cstdlib>

#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/processes.h"

namespace zv {

bool HeldMouse::Next() {
  gProcesses.YieldIfSliceElapsed();
  // Looked up after the yield, since the frame may have gone meanwhile.
  const WindowRef window = fFrame && !gProcesses.MustStop() ? fFrame->GetWindowRef() : nullptr;
  if (!window) return false;
  constexpr double kStep = 0.03;
  SetPortWindowPort(window);
  Point local;
  uint32_t modifiers;
  uint16_t result;
  // The button may be up by now: what the user did before that still waits to be seen.
  const OSStatus error = TrackMouseLocationWithOptions(nullptr, kMouseTrackingLeavesMouseUp, kStep,
                                                       &local, &modifiers, &result);
  fIsGivenUp = error == 0 && result == kMouseTrackingCancelled;
  if (error != 0 || fIsGivenUp || result == kMouseTrackingUp || !Button()) return false;
  int32_t h, v;
  fFrame->GetOrigin(h, v);
  // From the window's coordinates to the frame's.
  fPlace.Set(local.h - h, local.v - v);
  return true;
}

bool HasMovedAway(VFrame& frame, const VPoint& from) {
  constexpr int32_t kSlack = 3;
  for (HeldMouse mouse(frame); mouse.Next();) {
    // From (10, 10), a move to (12, 12) isn't enough; (13, 10) is.
    if (std::abs(mouse.Place().GetX() - from.GetX()) >= kSlack ||
        std::abs(mouse.Place().GetY() - from.GetY()) >= kSlack)
      return true;
  }
  return false;
}

}  // namespace zv
