/*
 * Gives a frame its place in the tree, its geometry, its drawing and its link to the focus. What
 * it can't answer itself goes up through fParent: messages, commands, the painter and the visible
 * region; without a parent the answer is mostly 0 or null. fOriginH and fOriginV cache the place
 * in the window, so whatever moves a frame or its parent must be followed by UpdateOrigin. At its
 * end a frame first says that it leaves, while its parent can still pass the message on, then
 * turns its references null, and then quits the parent.
 */
#include "toolbox/views/frames/frame.h"

#include <cstdlib>

#include "platform/draw/draw_port.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "resources/toolbox/system.h"
#include "toolbox/controls/bridge/cursor.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/views/frames/command.h"
#include "toolbox/views/frames/context_menus.h"
#include "toolbox/views/frames/key_switch.h"
#include "toolbox/views/frames/window.h"

namespace zv {
namespace {

constexpr int32_t kLongestName = 255;

intptr_t AddressOf(void* result) { return reinterpret_cast<intptr_t>(result); }

// Cleared first, so that without a host file the text is empty and not the caller's old one.
void GetUndoItem(VString& text, TextId verb) {
  text.Clear();
  if (VMacResFile* file = VEngine::GetHostResFile()) file->GetString(text, verb.list, verb.item);
}

// Whether frames inside the view can't be seen, whatever they say themselves.
bool HidesChildren(const VView* view) { return view && !view->IsVisible(); }

}  // namespace

// All references to a frame share one cell that holds its address. MarkDestroying writes null into
// the cell, which outlives the frame for as long as a reference holds it. A frame whose end has
// begun gets an empty reference.
FrameRef::FrameRef(VFrame* frame) {
  if (!frame || frame->IsDestroying()) return;
  if (!frame->fSelf) frame->fSelf = std::make_shared<VFrame*>(frame);
  fFrame = frame->fSelf;
}

void DestroyFrame(VFrame* frame) {
  if (!frame || frame->IsDestroying()) return;
  // Called before delete, while the object is still whole, so that overrides in derived classes
  // run. The destructor's own call then finds the flag set and does nothing.
  frame->MarkDestroying();
  delete frame;
}

VFrame::VFrame(VView* parent, const VRect* bounds) : fParent(parent) {
  if (parent) {
    parent->AddChild(this);
    fWidth = parent->fWidth;
    fHeight = parent->fHeight;
    // Inside a hidden view the new frame starts out hidden too, though fVisible stays true.
    fSuspended = HidesChildren(parent);
  }
  if (bounds) {
    fPositionH = bounds->GetX();
    fPositionV = bounds->GetY();
    fWidth = bounds->GetWidth();
    fHeight = bounds->GetHeight();
  }
  VFrame::UpdateOrigin(parent && parent->HasScrollOffset());
  VFrame::Refresh(Redraw::kLater);
}

VFrame::~VFrame() {
  VFrame::MarkDestroying();
  if (fParent) fParent->RemoveChild(this);
}

void VFrame::MarkDestroying() {
  if (fIsDestroying) return;
  // Before the flag and the null: the focus manager may still tell its listeners about this frame,
  // and references to it must work until then.
  HandleMessage(this, kFrameLeaves, 0);
  fIsDestroying = true;
  if (fSelf) *fSelf = nullptr;
}

VFrame* VFrame::Clone(VView* parent, VPainter* measure) const {
  // The constructor already puts the copy into the parent, which then owns it; with a null parent
  // the caller does.
  auto* copy = new VFrame(parent);
  copy->CopyFrom(parent, *this, measure);
  return copy;
}

void VFrame::CopyFrom(VView*, const VFrame& source, VPainter*) {
  fPositionH = source.fPositionH;
  fPositionV = source.fPositionV;
  fWidth = source.fWidth;
  fHeight = source.fHeight;
  // Worked out from the new parent, like the suspended state below; the source's origin would be
  // that of another place.
  UpdateOrigin(fParent && fParent->HasScrollOffset());
  fCursorID = source.fCursorID;
  fFocusable = source.fFocusable;
  fID = source.fID;
  fLookID = source.fLookID;
  fVisible = source.fVisible;
  fEnabled = source.fEnabled;
  fSuspended = HidesChildren(fParent);
  // By the setter, not the field, so that the copy is registered as a stop of the tab key above
  // its new parent. The focus itself and the next key handler are not copied.
  SetActive(source.fActive);
  if (source.fName) SetName(*source.fName);
}

void VFrame::SetOwnName(const VString& name) {
  if (!fName) fName = std::make_unique<VStr<kLongestName>>();
  *fName = name;
  if (IsVisible()) Refresh(Redraw::kLater);
}

void VFrame::SetName(const VString& name) { SetOwnName(name); }

void VFrame::SetNameFromPString(PView name) {
  VStr<kLongestName> text;
  text.FromPString(name);
  SetName(text);
}

void VFrame::SetNameFromCString(const char* name) { SetNameFromPString(name ? name : ""); }

void VFrame::SetPosition(int32_t h, int32_t v, Redraw redraw) {
  if (h == fPositionH && v == fPositionV) return;
  // The old place, while the origin still points there. It is left to the next update even for
  // kNow, since drawing the frame where it is about to vanish would be useless.
  if (fParent && redraw != Redraw::kNone) Refresh(Redraw::kLater);
  fPositionH = h;
  fPositionV = v;
  if (!fParent) return;
  UpdateOrigin(fParent->HasScrollOffset());
  Refresh(redraw);
}

void VFrame::SetSize(int32_t width, int32_t height, Redraw redraw) {
  if (width == fWidth && height == fHeight) return;
  // The old size is invalidated as well as the new one: when a width of 100 shrinks to 60, this
  // call covers the 40 that come free.
  if (IsVisible() && redraw != Redraw::kNone) Refresh(Redraw::kLater);
  fWidth = width;
  fHeight = height;
  if (IsVisible()) Refresh(redraw);
}

// The parent's origin must be right already, so a tree is updated from the top down. With the
// parent's origin at 20, a position of 30 and a scroll offset of 12, the origin becomes 20 + 30 -
// 12 = 38.
void VFrame::UpdateOrigin(bool parentScrolls) {
  if (!fParent) return;
  fOriginH = fParent->fOriginH + fPositionH;
  fOriginV = fParent->fOriginV + fPositionV;
  if (!parentScrolls) return;
  int32_t scrollH, scrollV;
  fParent->GetScrollOffset(scrollH, scrollV);
  fOriginH -= scrollH;
  fOriginV -= scrollV;
}

FramePlace VFrame::GetPlace() const {
  FramePlace place{fPositionH, fPositionV, fWidth, fHeight, fOriginH, fOriginV};
  GetScrollOffset(place.scrollH, place.scrollV);
  return place;
}

void VFrame::GetScreenOrigin(int32_t& h, int32_t& v) const {
  h = fOriginH;
  v = fOriginV;
  const WindowRef window = const_cast<VFrame*>(this)->GetWindowRef();
  Rect content;
  // Without a window or its bounds, the answer stays in window coordinates.
  if (!window || GetWindowBounds(window, kWindowContentRgn, &content) != 0) return;
  h += content.left;
  v += content.top;
}

void VFrame::GetScreenOriginPoint(VPoint& point) const {
  int32_t h, v;
  GetScreenOrigin(h, v);
  point.Set(h, v);
}

// Goes by way of the screen. From a frame at (100, 50) to one at (80, 60), the point (5, 5) moves
// by (20, -10) and becomes (25, -5). With a null target the subtracted origin is 0.
void VFrame::ConvertPoint(const VFrame& from, const VFrame* to, VPoint& point) {
  int32_t h, v, toH = 0, toV = 0;
  from.GetScreenOrigin(h, v);
  if (to) to->GetScreenOrigin(toH, toV);
  point.Offset(h - toH, v - toV);
}

void VFrame::GetMouseLocal(int32_t& h, int32_t& v) const {
  Point mouse;
  GetGlobalMouse(&mouse);
  GetScreenOrigin(h, v);
  h = mouse.h - h;
  v = mouse.v - v;
}

// The right and bottom edges lie outside: a width of 10 takes 0 to 9.
bool VFrame::ContainsLocalPoint(const VPoint& point) const {
  return point.GetX() >= 0 && point.GetX() < fWidth && point.GetY() >= 0 && point.GetY() < fHeight;
}

bool VFrame::ContainsPoint(const VPoint& inParent) const {
  // Calls this class's test by name and so passes by overrides: a class with another shape has to
  // override both methods.
  return VFrame::ContainsLocalPoint({inParent.GetX() - fPositionH, inParent.GetY() - fPositionV});
}

bool VFrame::FramesOverlap(const VFrame& a, const VFrame& b) { return VRect(a).Overlaps(VRect(b)); }

// Both edges must lie less than 3 from the window's: with a window 400 wide, a right edge at 398
// counts and one at 397 doesn't.
bool VFrame::TouchesGrowBox() const {
  constexpr int32_t kNear = 3;
  const VWindow* window = const_cast<VFrame*>(this)->GetWindow();
  return window && window->HasSizeBox() &&
         std::abs(fOriginH + fWidth - window->GetWidth()) < kNear &&
         std::abs(fOriginV + fHeight - window->GetHeight()) < kNear;
}

void VFrame::SetParent(VView* parent) {
  if (parent == fParent) return;
  // The focus and the registrations are given up while the old parent can still pass the messages
  // on. Of these, just the stop of the tab key is registered again below; a listener or default
  // focus has to sign in anew.
  if (fFocused) LoseFocus(nullptr);
  HandleMessage(this, kFrameLeaves, 0);
  if (fParent) {
    Refresh(Redraw::kLater);
    fParent->RemoveChild(this);
  }
  // Cleared here because AttachTo would otherwise remove the frame from the old parent a second
  // time.
  fParent = nullptr;
  AttachTo(parent);
  if (!parent) return;
  if (fActive) HandleMessage(this, kRegisterFocusable, true);
  Refresh(Redraw::kLater);
}

void VFrame::AttachTo(VView* parent) {
  if (parent == fParent) return;
  if (fParent) fParent->RemoveChild(this);
  fParent = parent;
  SetSuspended(HidesChildren(parent));
  if (!parent) return;
  parent->AddChild(this);
  UpdateOrigin(parent->HasScrollOffset());
}

bool VFrame::IsAncestorOf(const VFrame& frame, const VView& view, bool directOnly) {
  // Starts at the parent, so a frame is not its own ancestor. With directOnly the loop doesn't
  // run, and the direct parent alone is compared.
  const VView* parent = frame.fParent;
  while (parent && parent != &view && !directOnly) parent = parent->fParent;
  return parent == &view;
}

VWindow* VFrame::GetWindow() { return fParent ? fParent->GetWindow() : nullptr; }

WindowRef VFrame::GetWindowRef() {
  VWindow* window = GetWindow();
  return window ? window->GetWindowRef() : nullptr;
}

// Climbs until a class above overrides this and answers. The sender stays the frame that spoke
// first, which is how the receiver knows whom it concerns.
intptr_t VFrame::HandleMessage(VObject* sender, int32_t message, intptr_t parameter) {
  return fParent ? fParent->HandleMessage(sender, message, parameter) : 0;
}

void VFrame::SetVisible(bool visible) {
  if (visible == fVisible) return;
  fVisible = visible;
  SetSuspended(HidesChildren(fParent));
  // Needed for hiding too: kLater invalidates the area without asking whether the frame is
  // visible, so what lay beneath gets drawn.
  Refresh(Redraw::kLater);
}

void VFrame::Draw(VPainter& painter) {
  painter.SetLineWidth(1);
  painter.SetLineColorIndex(kLookBlackRole);
  painter.SetFillColorIndex(kLookWhiteRole);
  painter.DrawRect(0, 0, fWidth, fHeight);
}

void VFrame::DrawAll(VPainter& painter) {
  const VRect area(0, 0, fWidth, fHeight);
  if (!IsVisible() || !painter.IsRectVisible(area)) return;
  painter.SaveClip();
  painter.ClipToRect(area, true);
  painter.SetColorTableKind(fLookID);
  Draw(painter);
  painter.RestoreClip();
}

void VFrame::Refresh(Redraw redraw) {
  if (redraw != Redraw::kByParent) {
    RefreshRect(0, 0, fWidth, fHeight, redraw);
  } else if (fParent) {
    fParent->RefreshChild(*this);
  } else {
    Refresh(Redraw::kLater);
  }
}

void VFrame::RefreshRect(int32_t h, int32_t v, int32_t width, int32_t height, Redraw redraw) {
  const WindowRef window = redraw == Redraw::kNone ? nullptr : GetWindowRef();
  if (!window) return;
  const VRect area(fOriginH + h, fOriginV + v, width, height);
  VRegion drawn;
  if (redraw == Redraw::kNow) {
    GetVisibleRegion(drawn);
    if (drawn.IsEmpty()) return;
  }
  // When the painter is in use, kNow falls back to the next update, as kLater does.
  if (redraw != Redraw::kNow || !DrawAtOnce(drawn))
    return InvalidateWindowRect(window, &area, false);
  // What stands around the frame or in front of it hasn't been drawn.
  InvalWindowRegion(window, &drawn, true);
  // Drawing at once covers the frame, not the rectangle, which may stick out. For a frame 100 wide
  // and a rectangle from -4 with a width of 108, the strips of 4 on both sides are left for the
  // update.
  VRegion around(area);
  around.DiffRect(fOriginH, fOriginV, fWidth, fHeight);
  if (!around.IsEmpty()) InvalWindowRegion(window, &around, false);
}

// Once the painter is lent, every path must reach ReleasePainter, with clips and origins undone in
// reverse order. The early return comes before anything is taken.
bool VFrame::DrawAtOnce(const VRegion& visible) {
  VPainter* painter = GetPainter();
  if (!painter) return false;
  painter->SaveClip();
  painter->ClipToRegionUnscaled(visible, true);
  if (fTransparent && fParent) {
    // A transparent frame needs what lies behind it, so the parent draws, clipped to this
    // rectangle. The origin is moved back to the parent's for that. The difference of the origins
    // includes scrolling: a position of 30 in a parent scrolled by 12 gives 18.
    const int32_t h = fOriginH - fParent->fOriginH, v = fOriginV - fParent->fOriginV;
    painter->PushOrigin(-h, -v);
    painter->BeginFrame(*fParent);
    painter->SaveClip();
    painter->ClipToRect(VRect(h, v, fWidth, fHeight), true);
    fParent->DrawAll(*painter);
    painter->RestoreClip();
    painter->BeginDrawingRect(VRect(h, v, fWidth, fHeight), false);
    painter->PopOrigin();
  } else {
    const FramePlace place = GetPlace();
    painter->PushOrigin(place.scrollH, place.scrollV);
    painter->BeginFrame(*this);
    DrawAll(*painter);
    painter->BeginDrawing(false);
    painter->PopOrigin();
  }
  painter->RestoreClip();
  ReleasePainter();
  return true;
}

// Climbs to a view that overrides it; at the top of the tree the child is simply invalidated.
void VFrame::RefreshChild(VFrame& child) {
  if (fParent) {
    fParent->RefreshChild(child);
  } else {
    child.Refresh(Redraw::kLater);
  }
}

void VFrame::RefreshArea(const VRect& inWindow) {
  if (fParent) fParent->RefreshArea(inWindow);
}

void VFrame::InvalidateWindowRect(WindowRef window, const VRect* rect, bool validate) {
  if (fParent) {
    fParent->InvalidateWindowRect(window, rect, validate);
  } else {
    InvalWindowArea(window, rect, validate);
  }
}

// Works from the top of the tree down: the parent's visible region is cut to this rectangle, then
// loses what siblings in front cover. If the parent shows 0 to 200, the frame spans 150 to 250 and
// a sibling in front spans 180 to 220, then 150 to 180 is left.
void VFrame::GetVisibleRegion(VRegion& region) {
  const VRect area(fOriginH, fOriginV, fWidth, fHeight);
  if (!fParent) {
    region.SetRect(area);
    return;
  }
  fParent->GetVisibleRegion(region);
  if (region.IsEmpty()) return;
  region.IntersectRect(area);
  fParent->SubtractFrontSiblings(*this, region);
}

void VFrame::Scroll(int32_t dh, int32_t dv, VRegion& exposed) {
  const WindowRef window = GetWindowRef();
  // Moved by its whole width or height or more, none of the old pixels stays in the frame, so all
  // of it has to be drawn.
  if (!window || std::abs(dh) >= fWidth || std::abs(dv) >= fHeight) {
    exposed.SetRect(0, 0, fWidth, fHeight);
    return;
  }
  const StPort port(GetWindowPort(window));
  VRegion visible;
  GetVisibleRegion(visible);
  ClipSaver clip;
  // Keeps the pixels of frames that stand in front from being moved along.
  clip.ClipTo(visible.ApplyOffset());
  Rect area;
  VRect(fOriginH, fOriginV, fWidth, fHeight).ToQDRect(area);
  OwnedRegion uncovered = MakeRegion();
  ScrollWindowRect(window, &area, static_cast<int16_t>(dh), static_cast<int16_t>(dv), 0,
                   uncovered.get());
  exposed.SetRgn(std::move(uncovered));
  // From window coordinates into the frame's own, as in the early return above: with an origin of
  // 40, a strip at 140 becomes one at 100.
  exposed.SetPosition(exposed.GetX() - fOriginH, exposed.GetY() - fOriginV);
}

// The request climbs to whoever lends the painter, and on the way back the parents add their
// places first, so the origin ends at this frame. The innermost look is set last and wins. When
// null comes back, nothing has been pushed here.
VPainter* VFrame::GetPainter() {
  VPainter* painter = fParent ? fParent->GetPainter() : nullptr;
  if (!painter) return nullptr;
  painter->SetColorTableKind(fLookID);
  painter->PushOrigin(fPositionH, fPositionV);
  return painter;
}

void VFrame::ReleasePainter() {
  if (fParent) fParent->ReleasePainter();
}

// An ID of kParentsLook or below means that the parent's look counts. If even the top of the tree
// has none of its own, the current handler is taken.
VLookHandler* VFrame::GetLookHandler() const {
  const VFrame* frame = this;
  while (frame->fLookID <= kParentsLook && frame->fParent) frame = frame->fParent;
  return frame->fLookID <= kParentsLook ? GetCurrentLookHandler()
                                        : zv::GetLookHandler(frame->fLookID);
}

void VFrame::DrawTextInRect(VPainter& painter, const VString& text, int32_t horizontal,
                            int32_t vertical, const VRect* rect) {
  painter.DrawTextInRect(text, horizontal, vertical, rect ? *rect : VRect(0, 0, fWidth, fHeight),
                         true);
}

bool VFrame::DispatchClick(VClic& click) {
  if (click.IsReleased()) {
    return click.IsSecondary() ? HandleContextMouseUp(click) : HandleMouseUp(click);
  }
  return click.IsSecondary() ? HandleContextClick(click) : HandleClick(click);
}

// Turns the wheel into scroll messages for the views above: a delta of 1 becomes -48, one of -2
// becomes 96. A message may destroy the frame, so the reference is tested before the next one is
// sent.
void VFrame::HandleWheel(VClic& click) {
  constexpr int32_t kLeastHeight = 6, kPixelsOfLine = 48;
  if (fHeight < kLeastHeight) return;
  const FrameRef self(this);
  const int32_t way = click.GetWheelDelta() * -kPixelsOfLine;
  HandleMessage(this, kScrollsBegin, 0);
  if (self) HandleMessage(this, click.HasShiftKey() ? kScrollH : kScrollV, way);
  if (self) HandleMessage(this, kScrollsEnd, 0);
}

VFrame* VFrame::HitTest(const VPoint& point) {
  return IsVisible() && ContainsLocalPoint(point) ? this : nullptr;
}

// The point is not looked at here: a caller that cares has to test it first.
VFrame* VFrame::GetFocusTarget(const VPoint&, bool focusableOnly) {
  return IsVisible() && (fFocusable || !focusableOnly) ? this : nullptr;
}

void VFrame::MouseMoved(VClic& click, bool entered) {
  if (entered) {
    AdjustCursor(click);
  } else {
    MouseWithin(click);
  }
}

void VFrame::AdjustCursor(VClic& click) {
  if (VCursor* cursor = GetToolboxCursor()) cursor->SetCursorID(GetCursorID(click));
}

int32_t VFrame::PopUpContextMenu(ResourceSource& file, int16_t menu, int32_t h, int32_t v) {
  int32_t left, top;
  GetScreenOrigin(left, top);
  // A Point holds v before h. The sums are made in 64 bits, so that they can't overflow before
  // they are clamped.
  const Point place{ClampToPort(int64_t{top} + v), ClampToPort(int64_t{left} + h)};
  return gContextMenus.PopUp(*this, file, menu, place);
}

// The next handler is read before the key is handled, because the key may destroy the handler. A
// next one that is destroyed meanwhile ends the chain. The chain must not form a ring, or a key
// that nobody uses would go round forever.
KeyResult VFrame::DispatchKeyChain(VFrame& frame, VKeySwitch& key) {
  FrameRef handler(&frame);
  KeyResult result = kKeyNotUsed;
  while (handler) {
    const FrameRef next = handler->fNextKeyHandler;
    result = handler->HandleKey(key);
    if (result != kKeyNotUsed) break;
    handler = next;
  }
  return result;
}

// Registration doesn't depend on visibility: a hidden frame keeps its place in the tab order, and
// the focus manager skips it because IsActive is false.
void VFrame::SetActive(bool active) {
  if (active == fActive) return;
  HandleMessage(this, kRegisterFocusable, active);
  fActive = active;
}

bool VFrame::RequestFocus() {
  // The focus manager answers after it has moved the focus, and TakeFocus has run by then. Without
  // a manager above, the answer is 0 and the frame stays without focus.
  if (!fFocused) fFocused = HandleMessage(this, kRequestFocus, 0) != 0;
  return fFocused;
}

// Runs when the focus manager gives the focus, and may also be called directly; the message then
// makes the manager follow and take the focus from its old holder.
void VFrame::TakeFocus() {
  fFocused = true;
  HandleMessage(this, kFocusTaken, 0);
}

void VFrame::LoseFocus(VFrame* next) {
  fFocused = false;
  HandleMessage(this, kFocusLost, AddressOf(next));
}

void VFrame::SetFocusListener(bool listens) {
  HandleMessage(this, kRegisterFocusListener, listens);
}

void VFrame::MakeDefaultFocus() { HandleMessage(this, kBecomeDefaultFocus, 0); }

// The receiver writes through the address during the call. The variable starts as null because
// nobody writes to it when no manager is above.
VFocusMgr* VFrame::GetFocusMgr() {
  VFocusMgr* result = nullptr;
  HandleMessage(this, kQueryFocusManager, AddressOf(&result));
  return result;
}

VFrame* VFrame::GetDefaultFocus() {
  VFrame* result = nullptr;
  HandleMessage(this, kQueryDefaultFocus, AddressOf(&result));
  return result;
}

VFrame* VFrame::GetFocusFrame() {
  VFrame* result = nullptr;
  HandleMessage(this, kQueryFocus, AddressOf(&result));
  return result;
}

bool VFrame::IsWindowHilited() { return fParent && fParent->IsWindowHilited(); }

VCommand* VFrame::GetCommand(int32_t number) {
  return fParent ? fParent->GetCommand(number) : nullptr;
}

VShortcut* VFrame::GetShortcut(int32_t command) {
  return fParent ? fParent->GetShortcut(command) : nullptr;
}

void VFrame::SetCommandEnabled(int32_t number, bool enabled) {
  if (VCommand* command = GetCommand(number)) command->SetEnabled(enabled, Redraw::kLater);
}

void VFrame::GetCommandName(VString& name, int32_t number) {
  const VString* found = GetCommandNamePtr(number);
  name.Clear();
  if (found) name = *found;
}

const VString* VFrame::GetCommandNamePtr(int32_t number) {
  const VCommand* command = GetCommand(number);
  return command ? &command->GetNameString() : nullptr;
}

void VFrame::SetCommandLong(int32_t number, int32_t value) {
  if (VCommand* command = GetCommand(number)) command->SetLong(nullptr, value, Redraw::kLater);
}

int32_t VFrame::GetCommandLong(int32_t number) {
  const VCommand* command = GetCommand(number);
  return command ? command->GetLong() : 0;
}

void VFrame::SetCommandValue(int32_t number, const VValue& value) {
  if (VCommand* command = GetCommand(number)) command->SetValue(value, Redraw::kLater);
}

void VFrame::GetCommandText(VString& text, int32_t number) {
  text.Clear();
  const VCommand* command = GetCommand(number);
  // A command may exist without a value; the text then stays empty as well.
  if (command && command->GetValue()) command->GetValue()->GetString(text);
}

void VFrame::GetUndoText(VString& text) const { GetUndoItem(text, kUndoVerbText); }
void VFrame::GetRedoText(VString& text) const { GetUndoItem(text, kRedoVerbText); }

PainterLease::PainterLease(VFrame& frame) : fFrame(&frame) {
  VRegion visible;
  frame.GetVisibleRegion(visible);
  // A frame that is fully covered gets an empty lease too, and the painter isn't asked for.
  if (visible.IsEmpty()) return;
  fPainter = frame.GetPainter();
  if (!fPainter) return;
  fPainter->SaveClip();
  fPainter->ClipToRegionUnscaled(visible, true);
  fPainter->BeginFrame(frame);
}

PainterLease::~PainterLease() {
  // The frame may have been destroyed while the lease was held, so it is reached through its
  // reference. An empty lease has nothing to give back.
  if (!fPainter || !fFrame) return;
  fPainter->BeginDrawing(false);
  fPainter->RestoreClip();
  fFrame->ReleasePainter();
}

}  // namespace zv
