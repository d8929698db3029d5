/*
 * Ties a tree of frames to a window of the platform, either one made here or a given one, which is
 * followed but not moved or disposed of. Updates, clicks, the wheel and mouse moves go down the
 * tree, keys go to the focus manager, and other messages to the owner or the task. Calls into
 * frames can destroy the window, so many methods test a FrameRef to it before they use members
 * again.
 */
#include "toolbox/views/frames/window.h"

#include <algorithm>

#include "platform/draw/draw_port.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/painter/painter_kinds.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/system/host/screens.h"
#include "toolbox/system/host/task.h"

namespace zv {
namespace {

// At most one for each window of the platform.
std::vector<VWindow*>& Windows() {
  static std::vector<VWindow*> windows;
  return windows;
}

struct KindTraits {
  uint32_t windowClass;
  bool takesCloseBox, takesOtherBoxes, hasTitleBar;
  VEngine::HostWindowClass hostClass = VEngine::kUsualWindow;
};
// From ToolboxWindow::kMovableAlert on.
constexpr KindTraits kKinds[] = {
    {kMovableAlertWindow, false, false, false},
    {kMovableAlertWindow, true, false, true},
    {kAlertWindow, false, false, false},
    {kMovableAlertWindow, false, false, false},
    {kDocumentWindow, true, true, true},
    {kFloatingWindow, true, true, true, VEngine::kFloatingHostWindow},
    {kHelpWindow, false, false, false, VEngine::kDropDownWindow},
    {kHelpWindow, false, false, false, VEngine::kDropDownWindow},
};

uint32_t AttributesOf(ToolboxWindow kind, const WindowBoxes& boxes) {
  uint32_t attributes = 0;
  if (kind == ToolboxWindow::kDocument) attributes |= kWindowCollapseBox;
  if (boxes.close) attributes |= kWindowCloseBox;
  if (boxes.size) attributes |= kWindowResizable;
  if (boxes.zoom) attributes |= kWindowFullZoom;
  return attributes;
}

constexpr uint32_t kActiveWithProgram = 1;

VRect GlobalBounds(WindowRef window, WindowRegionCode region) {
  Rect bounds{};
  GetWindowBounds(window, region, &bounds);
  return VRect(bounds.left, bounds.top, bounds.right - bounds.left, bounds.bottom - bounds.top);
}

int32_t CountUsers(VFocusMgr& manager) {
  int32_t users = 0;
  manager.HandleMessage(nullptr, kQueryFocusManagerUsers, reinterpret_cast<intptr_t>(&users));
  return users;
}

}  // namespace

// The window belongs to somebody else, who may show it without telling us; the handler then reads
// its place and visibility again.
VWindow::VWindow(MessageTarget* owner, WindowRef window)
    : VView(nullptr),
      fOwner(owner),
      fIsGiven(true),
      fWindow(window),
      fFocusMgr(new VFocusMgr(this)) {
  VWindow::UpdateOrigin(false);
  ReadKind();
  JoinWindowList();
  constexpr EventTypeSpec kShown[] = {{kWindowEvents, kWindowShown}};
  InstallEventHandler(GetWindowEventTarget(window), FollowShowing, kShown, this, &fShowHandler);
}

// The event counts as not handled, so that other handlers get it as well.
OSStatus VWindow::FollowShowing(EventHandlerCallRef, EventRef, void* window) {
  static_cast<VWindow*>(window)->UpdateOrigin(false);
  return kEventNotHandledErr;
}

VWindow::VWindow(MessageTarget* owner, ToolboxWindow kind, WindowBoxes boxes)
    : VView(nullptr), fOwner(owner), fIsGiven(false), fFocusMgr(new VFocusMgr(this)) {
  CreateMacWindow(kind, boxes);
  JoinWindowList();
}

void VWindow::CreateMacWindow(ToolboxWindow kind, WindowBoxes boxes) {
  // Kinds count from 1 and the table from 0. A kind outside the table takes the nearest entry: 0
  // gives index 0, and 9 gives index 7, the last.
  const KindTraits& traits =
      kKinds[std::clamp(static_cast<int>(kind), 1, static_cast<int>(std::size(kKinds))) - 1];
  fKind = kind;
  fHasTitleBar = traits.hasTitleBar;
  fBoxes.close = traits.takesCloseBox && boxes.close;
  fBoxes.size = traits.takesOtherBoxes && boxes.size;
  fBoxes.zoom = traits.takesOtherBoxes && boxes.zoom;

  constexpr Rect kOffScreen{-500, -500, -400, -400};
  // The class is meant for this one window, so it is put back right after, whether or not the
  // window could be made.
  VEngine::SetNextWindowClass(traits.hostClass);
  const OSStatus error =
      CreateNewWindow(traits.windowClass, AttributesOf(kind, fBoxes), &kOffScreen, &fWindow);
  VEngine::SetNextWindowClass(VEngine::kUsualWindow);
  fVisible = false;
  if (error != 0) {
    fWindow = nullptr;
    return;
  }
  if (traits.windowClass == kHelpWindow) SetWindowActivationScope(fWindow, kActiveWithProgram);
  SetWRefCon(fWindow, reinterpret_cast<intptr_t>(this));
  VEngine::SetWindowState(fWindow, fActive);
  VWindow::UpdateOrigin(false);
  SetPortWindowPort(fWindow);
}

// A given window was not made from kKinds, so its kind and boxes are read from the platform. An
// unknown window kind counts as kOther, with a title bar.
void VWindow::ReadKind() {
  uint32_t attributes = 0;
  GetWindowAttributes(fWindow, &attributes);
  constexpr int16_t kResizableVariant = 2;
  fBoxes = {(GetWVariant(fWindow) & kResizableVariant) != 0, (attributes & kWindowFullZoom) != 0,
            (attributes & kWindowCloseBox) != 0};
  switch (GetWindowKind(fWindow)) {
    case 0:
    case 4:
    case kApplicationKind:
    case 12: fKind = ToolboxWindow::kDocument; break;
    case 1: fKind = ToolboxWindow::kMovableAlert; break;
    case kDialogKind: fKind = ToolboxWindow::kAlert; break;
    case 3: fKind = ToolboxWindow::kPlainMovableAlert; break;
    case 5: fKind = ToolboxWindow::kModalDialog; break;
    default: fKind = ToolboxWindow::kOther; break;
  }
  fHasTitleBar = fKind == ToolboxWindow::kDocument || fKind == ToolboxWindow::kModalDialog ||
                 fKind == ToolboxWindow::kOther;
}

// The frames inside go first, while the window, its painter and the focus manager are still there.
// A window made here is disposed of last; a given one stays.
VWindow::~VWindow() {
  VWindow::MarkDestroying();
  fPainter.reset();
  DropFocusMgr();
  RemoveEventHandler(fShowHandler);
  LeaveWindowList();
  SetTask(nullptr);
  if (!fIsGiven && fWindow) DisposeWindow(fWindow);
}

// If A has the window and B joins, the list holds B instead, with A as its fOlder, and
// GetOwnerWindow finds B.
void VWindow::JoinWindowList() {
  if (VWindow* older = GetOwnerWindow(fWindow)) {
    std::erase(Windows(), older);
    fOlder = older;
    older->fNewer = this;
  }
  Windows().push_back(this);
}

// When the newest leaves, the next older one returns to the list. When B leaves from between A and
// C, those two are linked and C stays listed.
void VWindow::LeaveWindowList() {
  std::erase(Windows(), this);
  if (fOlder) fOlder->fNewer = fNewer;
  if (fNewer) {
    fNewer->fOlder = fOlder;
  } else if (fOlder) {
    Windows().push_back(fOlder);
  }
}

VWindow* VWindow::GetOwnerWindow(WindowRef window) {
  // After a failed CreateNewWindow an object has null as its window, and must not be found by
  // that.
  if (!window) return nullptr;
  const auto found = std::find_if(Windows().begin(), Windows().end(),
                                  [&](const VWindow* known) { return known->fWindow == window; });
  return found == Windows().end() ? nullptr : *found;
}

// Null also when the window was disposed of elsewhere.
WindowRef VWindow::GetWindowRef() { return IsValidWindowPtr(fWindow) ? fWindow : nullptr; }

void VWindow::SetTask(VTask* task) {
  if (task == fTask) return;
  if (fTask) fTask->RemoveWindow(this);
  fTask = task;
  if (fTask) fTask->AddWindow(this);
}

void VWindow::DetachOwner(const MessageTarget* owner) {
  if (fOwner == owner) fOwner = nullptr;
}

// Copies place, size and visibility from the platform. The position counts on the screen, but the
// origin stays 0, 0, as frames inside count from the corner of the content. With content at 101,
// 122 and structure at 100, 100, the left inset is 1 and the top one 22.
void VWindow::UpdateOrigin(bool) {
  if (!GetWindowRef()) return;
  const VRect content = GlobalBounds(fWindow, kWindowContentRgn);
  const VRect structure = GlobalBounds(fWindow, kWindowStructureRgn);
  fPositionH = content.GetX();
  fPositionV = content.GetY();
  fWidth = content.GetWidth();
  fHeight = content.GetHeight();
  fOriginH = fOriginV = 0;
  fInsets = {content.GetX() - structure.GetX(), content.GetY() - structure.GetY(),
             structure.GetRight() - content.GetRight(),
             structure.GetBottom() - content.GetBottom()};
  const bool isVisible = IsWindowVisible(fWindow);
  // The new value is stored before the call, since children are suspended by what IsVisible()
  // says, not by the argument.
  if (std::exchange(fVisible, isVisible) != isVisible) VView::SetSuspended(false);
}

void VWindow::SetPosition(int32_t h, int32_t v, Redraw redraw) {
  if (fIsGiven || !fWindow) return UpdateOrigin(false);
  MoveWindow(fWindow, ClampToPort(h), ClampToPort(v), false);
  VView::SetPosition(h, v, redraw);
}

void VWindow::SetSize(int32_t width, int32_t height, Redraw redraw) {
  if (fIsGiven || !fWindow) return UpdateOrigin(false);
  SizeWindow(fWindow, ClampToPort(width), ClampToPort(height), false);
  VView::SetSize(width, height, redraw);
  if (GetChildren().size() != 1) return;
  VFrame* child = GetChildren().front();
  child->SetPosition(0, 0, Redraw::kLater);
  child->SetSize(width, height, Redraw::kLater);
}

// The first call saves the bounds and fills the main screen, the second goes back. On a screen of
// 1024 by 768 with a menu bar of 22 and a title bar, top is 22 + 10 + 20 = 52 and the size 1004 by
// 706. Hiding keeps the steps between out of sight.
void VWindow::ToggleZoom() {
  constexpr int32_t kMargin = 10, kTitleHeight = 20;
  VRect bounds = fSavedBounds;
  if (!fIsZoomed) {
    fSavedBounds = VRect(fPositionH, fPositionV, fWidth, fHeight);
    const Rect screen = VSystem::GetMainScreenRect();
    const int32_t top =
        screen.top + VSystem::GetMenuBarHeight(false) + kMargin + (fHasTitleBar ? kTitleHeight : 0);
    bounds = VRect(screen.left + kMargin, top, screen.right - screen.left - 2 * kMargin,
                   screen.bottom - kMargin - top);
  }
  fIsZoomed = !fIsZoomed;
  SetVisible(false);
  SetPosition(bounds.GetX(), bounds.GetY(), Redraw::kLater);
  SetSize(bounds.GetWidth(), bounds.GetHeight(), Redraw::kLater);
  SetVisible(true);
}

void VWindow::DragWindow() {
  const FrameRef self(this);
  // With the command key down, a window is dragged without taking the focus.
  if (!IsCommandKeyDown()) TakeFocus();
  if (!self) return;
  Point mouse;
  GetGlobalMouse(&mouse);
  zv::DragWindow(fWindow, mouse, nullptr);
  if (self) UpdateOrigin(false);
}

void VWindow::SetName(const VString& name) {
  fTitle = name;
  PStr<255> title;
  fTitle.ToPString(title);
  if (fWindow) SetWTitle(fWindow, title);
}

// Reads the title back from the platform, so a name over 255 bytes comes back cut. The result
// points to fTitle and changes with the next SetName or GetName.
VString* VWindow::GetName() {
  PStr<255> title;
  if (fWindow) GetWTitle(fWindow, title.bytes);
  fTitle.FromPString(title);
  return &fTitle;
}

void VWindow::SetVisible(bool visible) {
  if (visible == fVisible || !fWindow) return;
  VView::SetVisible(visible);
  if (visible) {
    ShowWindow(fWindow);
    TakeFocus();
  } else {
    LoseFocus(nullptr);
    HideWindow(fWindow);
  }
}

void VWindow::SetActive(bool active) {
  if (active == fActive) return;
  fActive = active;
  if (fWindow) VEngine::SetWindowState(fWindow, active);
}

bool VWindow::IsWindowHilited() { return fWindow && zv::IsWindowHilited(fWindow); }

KeyResult VWindow::HandleKey(VKeySwitch& key) { return fFocusMgr->HandleKey(key, true); }

// The frames hear of it first, then the focus manager, and the focus flag falls last; TakeFocus
// goes the opposite way. Either does nothing if the state is already right.
void VWindow::LoseFocus(VFrame*) {
  if (!HasFocus()) return;
  const FrameRef self(this);
  PropagateWindowActivated(false);
  if (!self) return;
  fFocusMgr->Deactivate();
  if (self) SetFocused(false);
}

void VWindow::TakeFocus() {
  if (HasFocus()) return;
  const FrameRef self(this);
  SetFocused(true);
  fFocusMgr->Activate();
  if (self) PropagateWindowActivated(true);
}

MessageTarget* VWindow::TaskTarget() const { return dynamic_cast<MessageTarget*>(fTask); }

intptr_t VWindow::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  switch (message) {
    case kFrameLeaves:
      if (fHover == static_cast<VFrame*>(sender)) fHover = {};
      break;
    case kDeactivateWindow: {
      const FrameRef self(this);
      LoseFocus(nullptr);
      if (self) PropagateWindowActivated(false);
      return 0;
    }
    case kActivateWindow: {
      const FrameRef self(this);
      PropagateWindowActivated(true);
      if (self) TakeFocus();
      return 0;
    }
    case kQueryWindowActive: return HasFocus();
    case kQueryHoverFrame: *reinterpret_cast<VFrame**>(parameter) = fHover.get(); return 1;
    case kDrawGrowIcon: DrawSizeBox(reinterpret_cast<VPainter*>(parameter)); return 1;
    default: break;
  }
  if (message == kFrameLeaves || (message >= kFirstFocusMessage && message <= kLastFocusMessage)) {
    return fFocusMgr ? fFocusMgr->HandleMessage(sender, message, parameter) : 0;
  }
  // An owner takes the message for good, and the task is asked only without one. GetCommand goes
  // the other way round: the task comes before the owner.
  if (fOwner) return fOwner->HandleMessage(sender, message, parameter);
  MessageTarget* task = TaskTarget();
  return task ? task->HandleMessage(sender, message, parameter) : 0;
}

VCommand* VWindow::GetCommand(int32_t number) {
  if (MessageTarget* task = TaskTarget()) return task->GetCommand(number);
  return fOwner ? fOwner->GetCommand(number) : nullptr;
}

void VWindow::DrawSizeBox(VPainter* painter) {
  if (!fBoxes.size) return;
  const bool isOwn = !painter;
  // Without a painter it borrows the window's, which must be given back, or later calls to
  // GetPainter get null.
  if (isOwn) painter = GetPainter();
  if (!painter) return;
  painter->SaveClip();
  painter->ClipToPortRect(VRect(0, 0, fWidth, fHeight), false);
  int32_t h, v;
  painter->PortToLocalPoint(h, v);
  painter->PushOrigin(-h, -v);
  painter->DrawWindowGrowIcon();
  painter->PopOrigin();
  painter->RestoreClip();
  if (isOwn) ReleasePainter();
}

void VWindow::MarkDestroying() {
  // The focus manager lets go while the frames still exist. This may run again from the
  // destructor, hence the tests.
  if (fFocusMgr && !IsDestroying()) fFocusMgr->Deactivate();
  VView::MarkDestroying();
}

void VWindow::PropagateState(bool busy) {
  const FrameRef self(this);
  if (!busy && HasFocus()) fFocusMgr->EnsureFocus();
  if (self) VView::PropagateState(busy);
}

// With fClickGuard set, a press outside the focused frame needs its consent. If CanResignFocus()
// refuses, the click ends here and counts as handled; releases and presses inside the frame go
// through without asking.
bool VWindow::DispatchClick(VClic& click) {
  VFrame* focus = fClickGuard && !click.IsReleased() ? fFocusMgr->GetFocus() : nullptr;
  if (focus) {
    const FrameRef self(this);
    const FramePlace place = focus->GetPlace();
    const bool isInside =
        focus->GetWindow() == this &&
        VRect(place.originH, place.originV, place.width, place.height).Contains(click);
    if (!isInside && (!focus->CanResignFocus() || !self)) return true;
  }
  return VView::DispatchClick(click);
}

// Where no child is under the mouse the wheel is dropped, while a plain view would handle it
// itself.
void VWindow::DispatchWheel(VClic& click) {
  const auto& children = GetChildren();
  const auto isUnder = [&](VFrame* child) {
    return child->IsVisible() && child->ContainsPoint(click);
  };
  if (std::any_of(children.begin(), children.end(), isUnder)) VView::DispatchWheel(click);
}

DropTarget* VWindow::FindDropTarget(const DataDrag& drag, Point local) {
  for (VFrame* frame = FindTarget({local.h, local.v}, false); frame; frame = frame->GetParent()) {
    if (DropTarget* target = frame->GetDropTarget(drag)) return target;
  }
  return nullptr;
}

void VWindow::TrackMouseOver(VClic& click) {
  const FrameRef self(this);
  // While the button is down, the hover frame first gets the last mouse position in its own
  // coordinates: 50, 60 becomes 30, 20 for an origin at 20, 40. The idle calls may remove that
  // frame, so it is tested again. Tracking may take time, so the mouse is read anew afterwards.
  if (Button() && fHover && fHover->FollowsMouse()) {
    VClic before(click);
    int32_t h, v;
    fHover->GetOrigin(h, v);
    before.Set(fLastMouse.GetX() - h, fLastMouse.GetY() - v);
    PropagateState(true);
    if (fHover) fHover->TrackWhileDown(before);
    if (!self) return;
    GetMouseLocal(h, v);
    click.Set(h, v);
  }
  fLastMouse.Set(click.GetX(), click.GetY());
  const bool isInside =
      click.GetX() >= 0 && click.GetX() <= fWidth && click.GetY() >= 0 && click.GetY() <= fHeight;
  // FindTarget does not test the point against this window, so that is done here.
  const FrameRef target(isInside ? FindTarget(click, false) : nullptr);
  const bool entered = !(fHover == target.get());
  if (entered && fHover) fHover->MouseLeave();
  if (!self) return;
  fHover = target;
  if (!target) return;
  int32_t h, v;
  target->GetOrigin(h, v);
  click.Offset(-h, -v);
  target->MouseMoved(click, entered);
}

// Merging comes before dropping, as the old manager may be deleted there. The window then counts
// itself among the users of the new one, which DropFocusMgr relies on.
void VWindow::SetFocusMgr(VFocusMgr* manager) {
  if (!manager || manager == fFocusMgr) return;
  manager->MergeFrom(*fFocusMgr);
  DropFocusMgr();
  fFocusMgr = manager;
  manager->HandleMessage(this, kCountFocusManagerUser, 1);
}

// The field is null first, so messages sent during the deletion pass the manager by. The last user
// deletes it; another one just counts itself out.
void VWindow::DropFocusMgr() {
  VFocusMgr* manager = std::exchange(fFocusMgr, nullptr);
  if (!manager) return;
  if (CountUsers(*manager) == 1) {
    delete manager;
  } else {
    manager->HandleMessage(this, kCountFocusManagerUser, 0);
  }
}

void VWindow::Update() {
  if (!GetWindowRef()) return;
  const CGrafPtr windowPort = GetWindowPort(fWindow);
  const StPort port(windowPort);
  BeginUpdate(fWindow);
  {
    // Painter and clip must end before EndUpdate, hence the inner block. The painter is a separate
    // one, so an update works even while the shared one is lent.
    Rect bounds;
    ClipSaver clip;
    clip.ClipTo(*GetPortBounds(windowPort, &bounds));
    VScreenPainter painter(windowPort);
    painter.SetColorTableKind(VEngine::GetHostState());
    painter.BeginFrame(*this);
    DrawAll(painter);
    painter.BeginDrawing(false);
  }
  EndUpdate(fWindow);
}

// There is one user at a time: a second call gets null until ReleasePainter. Whoever got null must
// not call ReleasePainter, as that would end the other user's loan.
VPainter* VWindow::GetPainter() {
  if (!GetWindowRef() || fPainterIsLent) return nullptr;
  if (!fPainter) fPainter = std::make_unique<VScreenPainter>(GetWindowPort(fWindow));
  fPainter->SetPort(GetWindowPort(fWindow));
  fPainter->SetColorTableKind(VEngine::GetHostState());
  fPainter->SetColorTableKind(GetLookID());
  fPainterIsLent = true;
  return fPainter.get();
}

void VWindow::ReleasePainter() {
  if (!fPainterIsLent) return;
  fPainter->EndDrawing();
  fPainter->ReleasePort(true);
  fPainterIsLent = false;
  if (fIsGiven) fPainter.reset();
}

// A null area means the whole port. With validate, the area is taken off what waits for redrawing;
// otherwise it is added.
void InvalWindowArea(WindowRef window, const VRect* area, bool validate) {
  if (!window) return;
  Rect local;
  if (area) {
    area->ToQDRect(local);
  } else {
    GetWindowPortBounds(window, &local);
  }
  (validate ? ValidWindowRect : InvalWindowRect)(window, &local);
}

void InvalWindowRegion(WindowRef window, const VRegion* area, bool validate) {
  if (!area) return InvalWindowArea(window, nullptr, validate);
  if (!window) return;
  VRegion local(*area);
  (validate ? ValidWindowRgn : InvalWindowRgn)(window, local.ApplyOffset());
}

}  // namespace zv
