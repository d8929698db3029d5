/*
 * Turns the raw events of a loop into calls on the windows that the loop serves. Handle wraps the
 * windows in references that become null when a window is deleted, then picks the receiver by the
 * event's place, by which window is active, or by its message. A press sets a flag that the next
 * null event reads and clears, which decides whether a frame may follow the mouse. Tasks reach all
 * this through the hooks that InstallWindows fills.
 */
#include "toolbox/views/frames/window_events.h"

#include "platform/base/clock.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/window_host.h"
#include "toolbox/screen/help_tip.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/system/host/task.h"
#include "toolbox/system/host/task_windows.h"
#include "toolbox/views/frames/key_switch.h"
#include "toolbox/views/frames/resting_tip.h"

namespace zv {
namespace {

using Windows = std::vector<FrameRef>;

VWindow* AsWindow(const FrameRef& frame) { return static_cast<VWindow*>(frame.get()); }

// Gives the newest view around the window, but null when this loop doesn't serve that view.
VWindow* FindIn(const Windows& windows, WindowRef window) {
  VWindow* found = VWindow::GetOwnerWindow(window);
  for (const FrameRef& known : windows) {
    if (found && known == found) return found;
  }
  return nullptr;
}

void Propagate(const Windows& windows, bool busy) {
  // Each reference is tested just before its use, as the call for one window may delete another
  // further on.
  for (const FrameRef& window : windows) {
    if (!window || !window->IsVisible() || !window->GetWindowRef()) continue;
    const StPort port(GetWindowPort(window->GetWindowRef()));
    window->PropagateState(busy);
  }
}

void SendKey(const Windows& windows, const EventRecord& event) {
  for (const FrameRef& window : windows) {
    if (!window || !gWindowHost.IsActive(window->GetWindowRef())) continue;
    VKeySwitch key(event);
    window->HandleKey(key);
    return;
  }
}

void Grow(VWindow& window, Point start) {
  const Rect limits = GetMainScreenBounds();
  // The result packs the height above the width: 19661200 is 300 * 65536 + 400, so 400 wide and
  // 300 high. Zero means that the size stays.
  const int32_t size = GrowWindow(window.GetWindowRef(), start, &limits);
  if (size != 0) window.SetSize(LowOfPair(size), HighOfPair(size), Redraw::kLater);
}

void Update(const Windows& windows, WindowRef reference) {
  if (VWindow* window = FindIn(windows, reference)) {
    const FrameRef self(window);
    window->PropagateState(true);
    // Propagating the state may have deleted the window, which the reference shows.
    if (self) window->Update();
  } else {
    // An empty update still clears the update region; without it the same event would come again
    // and again.
    BeginUpdate(reference);
    EndUpdate(reference);
  }
}

class EventsOfTask final : public TaskEvents {
 public:
  explicit EventsOfTask(VTask& task) : fTask(task), fEvents(&task) {}
  // The list is asked for anew with each event, so windows that the task gains or loses in between
  // are taken into account.
  void Handle(const EventRecord& event) override { fEvents.Handle(fTask.GetWindows(), event); }

 private:
  VTask& fTask;
  WindowEvents fEvents;
};

}  // namespace

void InstallWindows() {
  gTaskWindows.EventsOf = [](VTask& task) -> std::unique_ptr<TaskEvents> {
    return std::make_unique<EventsOfTask>(task);
  };
  gTaskWindows.ReferenceOf = [](const VWindow& window) {
    return const_cast<VWindow&>(window).GetWindowRef();
  };
  gTaskWindows.IsVisible = [](const VWindow& window) { return window.IsVisible(); };
  gTaskWindows.Idle = [](VWindow& window) { window.PropagateState(false); };
}

void WindowEvents::Handle(const std::vector<VWindow*>& all, const EventRecord& event) {
  const Windows windows(all.begin(), all.end());
  switch (event.what) {
    case kNullEvent: FollowMouse(windows, event); break;
    case kMouseDown: PressMouse(windows, event); break;
    case kMouseUp: ReleaseMouse(windows, event); break;
    case kKeyDown:
    case kAutoKey:
      EndTips();
      SendKey(windows, event);
      break;
    case kUpdateEvent: Update(windows, reinterpret_cast<WindowRef>(event.message)); break;
    default: break;
  }
}

// The window that the mouse has left is told once.
void WindowEvents::FollowMouse(const Windows& windows, const EventRecord& event) {
  Point mouse;
  GetGlobalMouse(&mouse);
  WindowRef reference = nullptr;
  FindWindow(mouse, &reference);
  VWindow* over = FindIn(windows, reference);
  // Read before fUnderMouse changes: when the mouse goes from a window to the desktop, the old
  // window is still the target here, and at the next move there is none.
  VWindow* target = over ? over : AsWindow(fUnderMouse);
  const bool hasMoved = mouse != fMouse;
  fMouse = mouse;
  if (hasMoved) fUnderMouse = over;
  if (hasMoved && target) {
    EventRecord now = event;
    now.where = mouse;
    VClic click(now, target->GetWindowRef());
    // Just the first null event after a press looks for a frame that follows the mouse; a release
    // before it clears the flag, and the window tracks the mouse instead.
    VFrame* follower = fWasPressed ? target->FindTarget(click, false) : nullptr;
    if (follower && follower->FollowsMouse()) {
      int32_t h, v;
      follower->GetOrigin(h, v);
      click.Offset(-h, -v);
      follower->TrackMouse(click);
    } else {
      target->TrackMouseOver(click);
    }
  }
  Propagate(windows, false);
  fWasPressed = false;
  ShowTip(hasMoved);
}

void WindowEvents::ShowTip(bool hasMoved) {
  VWindow* const window = AsWindow(fUnderMouse);
  VFrame* hover = nullptr;
  if (window) window->HandleMessage(window, kQueryHoverFrame, reinterpret_cast<intptr_t>(&hover));
  if (hasMoved) fMouseCame = TickCount();
  if (!(fHover == hover)) fTipIsDone = false;
  fHover = hover;
  // A frame can be found only through a window, so the window isn't null once hover is set.
  if (!hover || fTipIsDone || !window->IsWindowHilited()) return;
  const StPort port(GetWindowPort(window->GetWindowRef()));
  // While this gives false, the next null event tries again with the same resting time.
  fTipIsDone = ShowRestingTip(hover, window, fMouseCame);
}

void WindowEvents::EndTips() {
  fTipIsDone = true;
  SetTipFlag(true);
}

void WindowEvents::PressMouse(const Windows& windows, const EventRecord& event) {
  EndTips();
  Propagate(windows, true);
  fWasPressed = true;
  WindowRef reference = nullptr;
  const int16_t part = FindWindow(event.where, &reference);
  // Looked up after Propagate, which may have deleted windows.
  VWindow* window = FindIn(windows, reference);
  if (!window) return;
  const StPort port(GetWindowPort(reference));
  switch (part) {
    case kInContent:
      // A press in a window without the focus brings it to the front and is used up by that; its
      // frames don't see it.
      if (window->HasFocus()) {
        VClic click(event, reference);
        click.CountClicks();
        window->DispatchClick(click);
      } else {
        SelectWindow(reference);
        window->TakeFocus();
      }
      break;
    case kInDrag: window->DragWindow(); break;
    case kInGrow: Grow(*window, event.where); break;
    case kInGoAway:
      if (TrackGoAway(reference, event.where)) window->HandleMessage(fSender, kCloseRequest, 0);
      break;
    case kInZoomIn:
    case kInZoomOut:
      if (TrackBox(reference, event.where, part)) window->ToggleZoom();
      break;
    default: break;
  }
}

void WindowEvents::ReleaseMouse(const Windows& windows, const EventRecord& event) {
  EndTips();
  fWasPressed = false;
  WindowRef reference = nullptr;
  FindWindow(event.where, &reference);
  if (VWindow* window = FindIn(windows, reference)) {
    VClic click(event, reference);
    window->DispatchClick(click);
  }
}

}  // namespace zv
