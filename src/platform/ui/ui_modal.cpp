/*
 * Serves one window with a nested event loop until the caller's test says it is done, and keeps
 * the hooks by which a program takes part in that. In each round an Apple event is held back, a
 * press elsewhere only beeps, and anything else is dispatched; what no handler takes goes first to
 * the window's frame, then to the caller. The held events are posted again after the loop, before
 * the leave hook runs.
 */
#include "platform/ui/ui_modal.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/base/clock.h"
#include "platform/ui/key_codes.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_window_list.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

constexpr double kIdleSeconds = 1.0 / 60;

void (*gReturnKeys)() = [] {};
bool (*gHasUser)() = [] { return true; };
void (*gLeave)() = [] {};

// A press in another window or in the menu bar.
bool IsPressElsewhere(EventRef event, WindowRef window) {
  EventRecord record;
  WindowRef pressed;
  // The order counts: FindWindow fills `pressed`, which is compared only after that.
  return GetEventClass(event) == kMouseEvents && ConvertEventRefToEventRecord(event, &record) &&
         record.what == kMouseDown &&
         (FindWindow(record.where, &pressed) == kInMenuBar || pressed != window);
}

// True: the press was on the window's frame.
bool FollowFrame(WindowRef window, const EventRecord& record) {
  WindowRef pressed;
  if (record.what != kMouseDown) return false;
  switch (FindWindow(record.where, &pressed)) {
    case kInDrag: DragWindow(window, record.where, nullptr); return true;
    case kInGrow: {
      // Not a place but limits: height 200 to 2000, width 320 to 3000.
      const Rect limits = {200, 320, 2000, 3000};
      ResizeWindow(window, record.where, &limits, nullptr);
      return true;
    }
    default: return false;
  }
}

}  // namespace

void UiRunModal(WindowRef window, const std::function<bool()>& isDone,
                const std::function<void(EventRecord& record)>& others) {
  // Nothing here clears the flag, so UiIsOwnDialog and UiHideLeftDialogs still know the window
  // after the loop.
  if (UiIsWindow(window)) window->runsModal = true;
  gReturnKeys();
  std::vector<EventRef> postponed;
  bool isLeaving = false;
  while (!isDone()) {
    // Tested anew in each round, but the exchange lets Escape be posted once. The loop itself goes
    // on until `isDone` answers true.
    const bool mustEnd = HostMustEnd() || std::ranges::any_of(postponed, UiIsRequestToQuit);
    if (mustEnd && !std::exchange(isLeaving, true))
      HostPostInput({.kind = HostInputKind::kKeyDown, .keyCode = kKeyEscape, .text = u"\x1B"});
    EventRef event;
    EventRecord record;
    if (ReceiveNextEvent({}, kIdleSeconds, true, &event) != 0) {
      record.when = TickCount();
      GetGlobalMouse(&record.where);
      if (others) others(record);
      continue;
    }
    if (GetEventClass(event) == kAppleEvents) {
      // Not released here: the list keeps the reference until the event has been posted again.
      postponed.push_back(event);
      continue;
    }
    // A window of the program that hears only here that it was active asks for the keys.
    SetUserFocusWindow(window);
    const bool isElsewhere = IsPressElsewhere(event, window);
    // `record` is filled only if the dispatcher refused the event and the conversion worked; the
    // code below reads it only then.
    const bool isLeft = !isElsewhere &&
                        SendEventToEventTarget(event, GetEventDispatcherTarget()) != 0 &&
                        ConvertEventRefToEventRecord(event, &record);
    ReleaseEvent(event);
    if (isElsewhere) SysBeep(1);
    if (isLeft && !FollowFrame(window, record) && others) others(record);
  }
  for (const EventRef event : postponed) {
    PostEvent(event);
    ReleaseEvent(event);
  }
  if (isLeaving) UiLeave();
}

bool UiIsOwnDialog(WindowRef window) { return UiIsWindow(window) && window->runsModal; }

void UiHideLeftDialogs() {
  // A copy, so that hiding a window can't disturb the walk.
  const std::vector<WindowRef> windows = UiWindows();
  for (const WindowRef window : windows)
    if (window->runsModal && window->visible) HideWindow(window);
}

void UiSetUserProbe(bool (*hasUser)()) { gHasUser = hasUser; }

bool UiHasUser() { return gHasUser(); }

void UiSetLeaver(void (*leave)()) { gLeave = leave; }

void UiLeave() { gLeave(); }

void UiSetKeyReturner(void (*returnKeys)()) { gReturnKeys = returnKeys; }

}  // namespace zv
