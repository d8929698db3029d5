// Windows are drawn only by the process that owns them, and only when it may draw. Until then what
// has become invalid is collected here, so that it is drawn once.
#pragma once

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"
#include "toolbox/core/processes.h"
#include "toolbox/system/host/event_queue.h"

namespace zv {

// From any process, in coordinates of the window's port.
void InvalProcessWindowRect(WindowRef window, const Rect& area);
void InvalProcessWindowRgn(WindowRef window, RgnHandle area);
void ValidateProcessWindow(WindowRef window);
bool WindowHasPendingUpdate(WindowRef window);

// Between them drawing is limited to what is invalid.
void BeginWindowUpdate(WindowRef window);
void EndWindowUpdate(WindowRef window);

// Whether its process may draw it now.
bool IsWindowUpdatable(WindowRef window);

// No update callback runs for the windows of the process while its count is above 0; 0: for none at
// all. The end of a process takes back what it raised.
void AdjustProcessNesting(ProcessNumber process, bool decrease);
class StSuspendUpdates {
 public:
  StSuspendUpdates() { AdjustProcessNesting(0, false); }
  ~StSuspendUpdates() { AdjustProcessNesting(0, true); }
  StSuspendUpdates(const StSuspendUpdates&) = delete;
  StSuspendUpdates& operator=(const StSuspendUpdates&) = delete;
};
// While it draws a window, in its callback or at once, a process must not wait for locks or for the
// user.
bool IsProcessDrawing(ProcessNumber process);

// For the time of a print job, in which no window is drawn.
void DisposeUpdateRegions();
void EnableProcessSwitchAfterUpdate();

// The pending area joins what the platform knows to be invalid.
void InvalidatePendingUpdate(WindowRef window);
// What the platform knows to be invalid joins the pending area.
void CollectWindowUpdate(WindowRef window);
void ForgetPendingUpdate(WindowRef window);
void ForgetPendingUpdateInside(WindowRef window, RgnHandle area);  // in coordinates of the port
bool IsAnyWindowUpdating();
// For a window of the process that may be drawn; empty: none.
bool HasUpdateFor(ProcessNumber process);
Counted<VZvEvent> MakeUpdateEvent(ProcessNumber process);

}  // namespace zv
