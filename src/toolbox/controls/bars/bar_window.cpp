/*
 * Puts a floating tool bar into a window of its own and keeps that window tied to the dock the bar
 * came from. Focus, shortcuts, hilite state and commands are looked up in or passed on to the dock
 * through the bar, and fall back when either is gone. The open windows are listed per process, and
 * the event loop offers each event to that list before it handles it itself.
 */
#include "toolbox/controls/bars/bar_window.h"

#include <vector>

#include "platform/ui/ui_windows.h"
#include "toolbox/controls/bars/tool_bar.h"
#include "toolbox/core/processes.h"
#include "toolbox/views/frames/window_events.h"

namespace zv {
namespace {

struct BarWindows {
  std::vector<VWindow*> open;
  WindowEvents events{nullptr};
};
PerProcess<BarWindows> gBars;

// In front of dialogs, whose bars they may be, and behind alerts.
WindowGroupRef GroupOfBars() {
  static const WindowGroupRef group = [] {
    // Stays null if no group can be made; the constructor then leaves the window in the group it
    // has.
    WindowGroupRef made = nullptr;
    if (CreateWindowGroup(0, &made) == 0)
      SendWindowGroupBehind(made, GetWindowGroupOfClass(kAlertWindow));
    return made;
  }();
  return group;
}

}  // namespace

VToolBarWindow::VToolBarWindow(VToolBar& bar)
    : VWindow(bar.GetDock(), ToolboxWindow::kFloating, {.close = true}),
      fBar(&bar),
      fProcess(gProcesses.Current()) {
  SetLookID(bar.GetDock()->GetLookID());
  if (bar.GetName()) VWindow::SetName(*bar.GetName());
  const int32_t width = bar.GetWidth(), height = bar.GetHeight();
  if (GroupOfBars() && GetWindowRef()) SetWindowGroup(GetWindowRef(), GroupOfBars());
  bar.SetParent(this);
  bar.SetPosition(0, 0, Redraw::kNone);
  bar.SetVisible(true);
  VWindow::SetSize(width, height, Redraw::kLater);
  // From here on the window gets events, as TakeToolBarEvent passes this list on.
  gBars->open.push_back(this);
}

VToolBarWindow::~VToolBarWindow() {
  // Another process may be the current one by now, so the list is looked up by the process that
  // made the window; it may be gone already.
  if (BarWindows* bars = gBars.Of(fProcess)) std::erase(bars->open, this);
}

VBarDock* VToolBarWindow::Dock() const {
  return fBar ? static_cast<VToolBar*>(fBar.get())->GetDock() : nullptr;
}

// The focus is the dock's, also for controls in here.
void VToolBarWindow::TakeFocus() { SetFocused(true); }

bool VToolBarWindow::IsWindowHilited() { return Dock() && Dock()->IsWindowHilited(); }

// Behind a dialog that its tool has opened nothing may change. Its dock shows it again.
void VToolBarWindow::PropagateState(bool busy) {
  if (!busy && !IsWindowHilited()) return SetVisible(false);
  VWindow::PropagateState(busy);
}

VShortcut* VToolBarWindow::GetShortcut(int32_t command) {
  return Dock() ? Dock()->GetShortcut(command) : nullptr;
}

// What is typed beside the click has to be valid first.
bool VToolBarWindow::DispatchClick(VClic& click) {
  // CanResignFocus may lead to the end of this window; `self` is then null and no member may be
  // touched any more.
  const FrameRef self(this);
  if (VFrame* focus = Dock() && !click.IsReleased() ? Dock()->GetFocusFrame() : nullptr) {
    const FramePlace place = focus->GetPlace();
    // The window is compared first: a focus in another window has its place in other coordinates,
    // which could contain the point by chance.
    const bool isInside =
        focus->GetWindow() == this &&
        VRect(place.originH, place.originV, place.width, place.height).Contains(click);
    if (!isInside && (!focus->CanResignFocus() || !self)) return true;
  }
  return VView::DispatchClick(click);
}

intptr_t VToolBarWindow::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  VBarDock* const dock = Dock();
  if (!dock) return VWindow::HandleMessage(sender, message, parameter);
  // The close box does what the menu's hide command does: the bar gets its docked place back, but
  // isn't shown there.
  if (message == kCloseRequest) return fBar->HandleMessage(this, kHideBarCommand, 0);
  // Both have to hear that a frame leaves: the window here, the dock below.
  if (message == kFrameLeaves) VWindow::HandleMessage(sender, message, parameter);
  const bool isOfFocus = message >= kFirstFocusMessage && message <= kLastFocusMessage;
  return message > 0 || isOfFocus || message == kFrameLeaves || message == kBarMenuOpens
             ? dock->HandleMessage(sender, message, parameter)
             : VWindow::HandleMessage(sender, message, parameter);
}

bool IsToolBarWindow(WindowRef window) {
  return dynamic_cast<VToolBarWindow*>(VWindow::GetOwnerWindow(window)) != nullptr;
}

bool TakeToolBarEvent(const EventRecord& event) {
  BarWindows& bars = *gBars;
  if (bars.open.empty()) return false;
  WindowRef window = nullptr;
  if (event.what == kMouseDown || event.what == kMouseUp)
    FindWindow(event.where, &window);
  else if (event.what == kUpdateEvent || event.what == kActivateEvent)
    window = reinterpret_cast<WindowRef>(event.message);
  const bool isTheirs = window && IsToolBarWindow(window);
  // Null events reach the bars but still answer false, so the calling loop gets its idle time too.
  // Keys find no window here and are left to the caller.
  if (isTheirs || event.what == kNullEvent) bars.events.Handle(bars.open, event);
  return isTheirs;
}

}  // namespace zv
