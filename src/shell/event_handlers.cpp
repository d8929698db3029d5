/*
 * Handles the mouse and window events that the platform sends directly. The mouse handler notes
 * what kind of press came last, for WasDoubleClick and WasContextualMenuClick to tell later, and
 * turns wheel events into records for the scheduler. The window handler keeps the window table and
 * the front process up to date, and has windows snapped and laid out while their bounds change.
 * Apart from those bounds events the handlers answer that nothing was handled, so the platform
 * goes on with its own work.
 */
#include "shell/event_handlers.h"

#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_events.h"
#include "shell/window_snapping.h"
#include "toolbox/system/host/event_queue.h"

namespace zv {
namespace {

bool gSecondaryButton = false, gDoubleClick = false, gContextualMenuClick = false;

void DispatchWheel(EventRef event) {
  int32_t delta;
  HIPoint place;
  uint16_t axis;
  constexpr uint16_t kHorizontalAxis = 0;
  // All three values are needed; if one is missing, the turn of the wheel is dropped.
  if (!GetEventValue(event, kParamWheelDelta, "long"_4, delta) ||
      !GetEventValue(event, kParamMouseLocation, "hipt"_4, place) ||
      !GetEventValue(event, kParamWheelAxis, "mwax"_4, axis))
    return;
  // The distance travels as the message and the direction as a modifier. The place loses its
  // fraction: 120.7 becomes 120.
  const EventRecord record{
      .what = kMouseWheel,
      .message = delta,
      .when = TickCount(),
      .where = {.v = static_cast<int16_t>(place.y), .h = static_cast<int16_t>(place.x)},
      .modifiers = axis == kHorizontalAxis ? kHorizontalWheel : uint16_t{0},
  };
  DispatchWindowEvent(MakeCounted<VZvEvent>(record));
}

OSStatus HandleMouseEvent(EventHandlerCallRef, EventRef event, void*) {
  constexpr uint16_t kSecondButton = 2;
  uint16_t button;
  if (GetEventKind(event) == kMouseEventWheel) {
    DispatchWheel(event);
  } else if (GetEventValue(event, kParamMouseButton, "mbtn"_4, button)) {
    gSecondaryButton = button == kSecondButton;
    uint32_t clicks;
    // The count is looked at only if the event has one, as it is unset otherwise. A third click
    // counts as double, too.
    gDoubleClick = GetEventValue(event, kParamClickCount, "magn"_4, clicks) && clicks > 1;
  }
  gContextualMenuClick = IsShowContextualMenuEvent(event);
  // The handler only watches: the event has to go on to the window that it is meant for.
  return kEventNotHandledErr;
}

void WindowActivated(WindowRef window) {
  PurgeWindowTable();
  const int32_t kind = GetWindowEntryKind(window);
  // Windows of other kinds can be activated without becoming the selected window of their process.
  if (kind == kDocumentKind || kind == kModalKind || kind == kDocumentKind6)
    SelectProcessWindow(window);
  UpdateFrontProcess();
}

OSStatus WindowBoundsChanging(WindowRef window, EventRef event) {
  uint32_t change;
  Rect content;
  // The snapped bounds are written back into the event, from which the platform takes the place
  // for the window. Without a snap they stay as proposed.
  if (GetEventValue(event, kParamAttributes, "magn"_4, change) &&
      GetEventValue(event, kParamCurrentBounds, "qdrt"_4, content) &&
      SnapWindow(window, change, content))
    SetEventValue(event, kParamCurrentBounds, "qdrt"_4, content);
  return 0;
}

// The window lays itself out while the user still holds its corner.
OSStatus WindowBoundsChanged(WindowRef window, EventRef event) {
  // Read only once GetEventValue has filled it. Moves, and sizes that the program sets by itself,
  // lack the flag for the user's resizing and end as not handled.
  uint32_t change;
  const WindowEntry* entry = FindWindowEntry(window);
  const bool isResized = GetEventValue(event, kParamAttributes, "magn"_4, change) &&
                         (change & kBoundsUserResize) && entry && entry->events.function;
  if (!isResized) return kEventNotHandledErr;
  const StSuspendUpdates suspended;
  // A copy, so that nothing depends on the entry once the function runs, which may change the
  // window table.
  const WindowEventCallback events = entry->events;
  events.function(window, nullptr, events.data);
  return 0;
}

OSStatus HandleWindowEvent(EventHandlerCallRef, EventRef event, void*) {
  WindowRef window;
  if (!GetEventValue(event, kParamDirect, "wind"_4, window)) return kEventNotHandledErr;
  switch (GetEventKind(event)) {
    case kWindowActivated: WindowActivated(window); break;
    case kWindowShown:
      PurgeWindowTable();
      UpdateFrontProcess();
      break;
    case kWindowBoundsChanging: return WindowBoundsChanging(window, event);
    case kWindowBoundsChanged: return WindowBoundsChanged(window, event);
    case kWindowClosed:
      // The window leaves the table first, so that it can't count when the front process is worked
      // out.
      UnregisterWindow(window);
      UpdateFrontProcess();
      break;
  }
  return kEventNotHandledErr;
}

}  // namespace

void InstallApplicationEventHandlers() {
  // No other mouse events arrive, which is why HandleMouseEvent may take whatever isn't the wheel
  // for a press.
  constexpr EventTypeSpec kMouse[] = {{kMouseEvents, kMouseEventDown},
                                      {kMouseEvents, kMouseEventWheel}};
  InstallEventHandler(GetApplicationEventTarget(), HandleMouseEvent, kMouse, nullptr);
}

void InstallWindowEventHandlers(WindowRef window) {
  // Keep this in step with the switch in HandleWindowEvent: a case there is reached only if its
  // event is listed here.
  constexpr EventTypeSpec kWindow[] = {
      {kWindowEvents, kWindowActivated},      {kWindowEvents, kWindowShown},
      {kWindowEvents, kWindowBoundsChanging}, {kWindowEvents, kWindowBoundsChanged},
      {kWindowEvents, kWindowClosed},
  };
  InstallEventHandler(GetWindowEventTarget(window), HandleWindowEvent, kWindow, nullptr);
}

bool WasDoubleClick() { return gDoubleClick; }
bool WasContextualMenuClick() { return gContextualMenuClick; }

}  // namespace zv
