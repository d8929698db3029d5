/*
 * Keeps one list of windows with the area of each that still has to be drawn, and turns it into
 * update events for the owning processes. Areas enter through InvalProcessWindowRgn and
 * CollectWindowUpdate; HasUpdateFor and MakeUpdateEvent only look at the list, and handling the
 * event runs the window's update callback. BeginWindowUpdate gives the pending area back to the
 * platform, so that drawing is clipped to it, and needs a matching EndWindowUpdate to take back
 * its counts. Shared counters, the counts in the window's entry and the state of its owner decide
 * whether drawing may start.
 */
#include "lang/interp/scheduler/window_updates.h"

#include <algorithm>
#include <list>
#include <utility>

#include "lang/interp/scheduler/process_entry.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "net/link/process_status.h"
#include "platform/base/clock.h"
#include "platform/draw/draw_region.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

struct PendingUpdate {
  WindowRef window;
  // Kept free of the port's origin, so that a change of origin before the drawing does not shift
  // the area.
  OwnedRegion area;  // from the top left of the window's content
};
std::list<PendingUpdate> gPending;  // newest first

// Above 0, MayBeDrawn refuses the windows of all processes.
SharedCounter gCallbacksSuspended;
// Above 0, FindUpdateOf finds nothing, but areas are still collected and are offered once the
// count is back at 0.
SharedCounter gUpdatesHeld;
// Also counts windows that have no entry; at 0 it spares IsAnyWindowUpdating the walk.
SharedCounter gWindowsUpdating;

std::list<PendingUpdate>::iterator FindPendingUpdate(WindowRef window) {
  return std::ranges::find(gPending, window, &PendingUpdate::window);
}

// A window that is already listed keeps its place, a new one goes to the front, where FindUpdateOf
// looks first.
PendingUpdate& GetOrCreatePendingUpdate(WindowRef window) {
  const auto found = FindPendingUpdate(window);
  if (found != gPending.end()) return *found;
  return gPending.emplace_front(window, MakeRegion());
}

// Of the port, which begins where the content does.
Point OriginOf(WindowRef window) {
  Rect bounds;
  GetWindowPortBounds(window, &bounds);
  return {bounds.top, bounds.left};
}

void AddToPending(WindowRef window, RgnHandle area) {
  // An empty area must not make an entry, which would count as a pending update and lead to an
  // event with nothing to draw.
  if (!EmptyRgn(area)) {
    const RgnHandle pending = GetOrCreatePendingUpdate(window).area.get();
    UnionRgn(pending, area, pending);
  }
}

// Null: there is none, or it may not be drawn now.
const PendingUpdate* FindUpdateOf(ProcessNumber process) {
  if (gUpdatesHeld.Value() > 0) return nullptr;
  // Windows that are passed over stay in the list and are found again when their counts are back
  // at 0.
  for (const PendingUpdate& update : gPending) {
    const WindowEntry* entry = FindWindowEntry(update.window);
    if (entry && entry->owner == process && entry->updateSuspension == 0 &&
        entry->updateNesting == 0 && IsValidWindowPtr(update.window))
      return &update;
  }
  return nullptr;
}

bool MayBeDrawn(const WindowEntry& entry) {
  const ProcessEntry* owner = FindProcess(entry.owner);
  // A paused process draws only while it waits for an event, and a running callback keeps a second
  // one from starting in the same process.
  return owner && entry.updateSuspension == 0 && entry.updateNesting == 0 && !owner->ioWaitWord &&
         !owner->runsUpdateCallback && (!owner->isPaused || owner->waitsForEvent) &&
         !owner->isHidden && owner->updateNesting.Value() == 0 && gCallbacksSuspended.Value() == 0;
}

// What drawing leaves behind is none of the code's that the process is running.
void CallUpdateCallback(const WindowEntry& entry) {
  ProcessEntry& process = *CurrentProcess();
  const ProcessStatus status = *gProcessStatus;
  const OSErr error = LastError;
  // Copied first, since the callback may exchange the callbacks of the window or close it, which
  // ends the entry.
  const WindowUpdateCallback callback = entry.update;
  process.runsUpdateCallback = true;
  callback.function(entry.window, callback.data);
  process.runsUpdateCallback = false;
  LastError = error;
  *gProcessStatus = status;
}

// Beginning moves the pending area to the platform and takes up all that is invalid there; ending
// at once discards both without drawing.
void DropUpdate(WindowRef window) {
  BeginWindowUpdate(window);
  EndWindowUpdate(window);
}

// True: nothing is left for the process to do.
bool RunWindowUpdateCallback(ProcessNumber process, WindowRef window) {
  if (!IsWindowVisible(window)) {
    DropUpdate(window);
    return true;
  }
  const WindowEntry* entry = FindWindowEntry(window);
  // After false the pending area is still in the list, so the window can be offered again.
  if (!entry || !entry->update.function || process != GetCurrentProcessNumber() ||
      entry->owner != process || !MayBeDrawn(*entry))
    return false;
  CallUpdateCallback(*entry);
  return true;
}

class VZvUpdateEvent final : public VZvEvent {
 public:
  using VZvEvent::VZvEvent;

 private:
  bool Handle(ProcessNumber process) override {
    const WindowRef window = reinterpret_cast<WindowRef>(GetRecord().message);
    return RunWindowUpdateCallback(process, window);
  }
};

}  // namespace

void InvalProcessWindowRect(WindowRef window, const Rect& area) {
  InvalProcessWindowRgn(window, MakeRegion(area).get());
}

void InvalProcessWindowRgn(WindowRef window, RgnHandle area) {
  Rect bounds;
  GetWindowPortBounds(window, &bounds);
  const OwnedRegion inside = MakeRegion(bounds);
  // With a port from 20 to 220 across, an area from 10 to 50 is cut to 20 to 50 and stored as 0 to
  // 30.
  SectRgn(inside.get(), area, inside.get());
  OffsetRgn(inside.get(), -bounds.left, -bounds.top);
  AddToPending(window, inside.get());
}

void ValidateProcessWindow(WindowRef window) {
  const WindowEntry* entry = FindWindowEntry(window);
  // During an update only the pending area goes, because DropUpdate would put a second begin and
  // end inside the pair that is open.
  if (!entry || entry->updateNesting > 0) {
    ForgetPendingUpdate(window);
  } else {
    DropUpdate(window);
  }
}

bool WindowHasPendingUpdate(WindowRef window) {
  return IsWindowUpdatePending(window) || FindPendingUpdate(window) != gPending.end();
}

void BeginWindowUpdate(WindowRef window) {
  gWindowsUpdating.Raise();
  if (WindowEntry* entry = FindWindowEntry(window)) ++entry->updateNesting;
  // Has to come before BeginUpdate, which limits drawing to what the platform holds as invalid at
  // that moment.
  InvalidatePendingUpdate(window);
  BeginUpdate(window);
}

void EndWindowUpdate(WindowRef window) {
  // The entry may have been registered after the update began, so the count is kept from falling
  // below 0.
  if (WindowEntry* entry = FindWindowEntry(window); entry && entry->updateNesting > 0)
    --entry->updateNesting;
  EndUpdate(window);
  gWindowsUpdating.Lower();
}

// Drawing may fail with an alert, which needs the user's events, and so does who goes on with a
// paused process.
bool IsAnyWindowUpdating() {
  if (gWindowsUpdating.Value() <= 0) return false;
  bool needsUser = false;
  ForEachWindowEntry([&needsUser](const WindowEntry& entry) {
    const ProcessEntry* owner = FindProcess(entry.owner);
    return needsUser =
               entry.updateNesting > 0 && owner && (owner->waitsForEvent || owner->isPaused);
  });
  return !needsUser;
}

bool IsWindowUpdatable(WindowRef window) {
  const WindowEntry* entry = FindWindowEntry(window);
  return !entry || MayBeDrawn(*entry);
}

void AdjustProcessNesting(ProcessNumber number, bool decrease) {
  ProcessEntry* process = FindProcess(number);
  // The number of a process that has ended is ignored; without this line it would change the
  // counter meant for all processes.
  if (number != 0 && !process) return;
  SharedCounter& counter = process ? process->updateNesting : gCallbacksSuspended;
  decrease ? counter.Lower() : counter.Raise();
}

bool IsProcessDrawing(ProcessNumber process) {
  const ProcessEntry* entry = FindProcess(process);
  bool isDrawing = entry && entry->runsUpdateCallback;
  ForEachWindowEntry([&](const WindowEntry& window) {
    return isDrawing |= window.owner == process && window.updateNesting > 0;
  });
  return isDrawing;
}

void DisposeUpdateRegions() { gUpdatesHeld.Raise(); }
void EnableProcessSwitchAfterUpdate() { gUpdatesHeld.Lower(); }

void InvalidatePendingUpdate(WindowRef window) {
  const auto found = FindPendingUpdate(window);
  if (found == gPending.end()) return;
  // Taken out before the erase, which would destroy the region along with its entry.
  const OwnedRegion area = std::move(found->area);
  gPending.erase(found);
  const Point origin = OriginOf(window);
  OffsetRgn(area.get(), origin.h, origin.v);
  InvalWindowRgn(window, area.get());
}

void CollectWindowUpdate(WindowRef window) {
  if (!IsValidWindowPtr(window)) return;
  Rect content;
  GetWindowBounds(window, kWindowContentRgn, &content);
  const OwnedRegion area = MakeRegion();
  GetWindowRegion(window, kWindowUpdateRgn, area.get());
  // The update region comes in screen coordinates: with the content at 100 across, 130 is stored
  // as 30, and a port origin of 20 makes it 50 for ValidWindowRgn below.
  OffsetRgn(area.get(), -content.left, -content.top);
  AddToPending(window, area.get());
  const Point origin = OriginOf(window);
  OffsetRgn(area.get(), origin.h, origin.v);
  // From here on the area is invalid only in the list; otherwise the platform would go on asking
  // for the same update.
  ValidWindowRgn(window, area.get());
}

void ForgetPendingUpdate(WindowRef window) {
  const auto found = FindPendingUpdate(window);
  if (found != gPending.end()) gPending.erase(found);
}

void ForgetPendingUpdateInside(WindowRef window, RgnHandle area) {
  const auto found = FindPendingUpdate(window);
  if (found == gPending.end()) return;
  const Point origin = OriginOf(window);
  const OwnedRegion inside = MakeRegion();
  // Works on a copy, so that the caller's region is not shifted.
  CopyRgn(area, inside.get());
  OffsetRgn(inside.get(), -origin.h, -origin.v);
  DiffRgn(found->area.get(), inside.get(), found->area.get());
  if (EmptyRgn(found->area.get())) gPending.erase(found);
}

bool HasUpdateFor(ProcessNumber process) { return FindUpdateOf(process); }

// The event carries the window but not the area, which stays in the list until BeginWindowUpdate
// or one of the forgetting functions takes it out.
Counted<VZvEvent> MakeUpdateEvent(ProcessNumber process) {
  const PendingUpdate* update = FindUpdateOf(process);
  if (!update) return {};
  const EventRecord record{.what = kUpdateEvent,
                           .message = reinterpret_cast<intptr_t>(update->window),
                           .when = TickCount()};
  return Counted<VZvEvent>(new VZvUpdateEvent(record));
}

}  // namespace zv
