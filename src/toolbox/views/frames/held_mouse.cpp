#include "toolbox/views/frames/held_mouse.h"

#include "toolbox/core/keys.h"
#include "toolbox/core/processes.h"

namespace zv {

bool HeldMouse::Next() {
  gProcesses.YieldIfSliceElapsed();
  const WindowRef window = fFrame && !gProcesses.MustStop() ? fFrame->GetWindowRef() : nullptr;
  Point local;
  if (!window || !TrackMouseInWindow(window, local)) return false;
  int32_t h, v;
  fFrame->GetOrigin(h, v);
  fPlace.Set(local.h - h, local.v - v);
  return true;
}

}  // namespace zv
