/*
 * Keeps up to two scroll bar controls beside the visible part of a form and turns presses,
 * keyboard commands and the wheel into scrolling. The form holds the real position, and the bars
 * mirror it. Steps, pages, commands and the wheel end in ScrollBarTo, which limits the position,
 * asks the form, sets the bar and then moves the form. A dragged thumb has already moved its bar,
 * so it goes straight to ScrollFormTo. The other way round, the Sync methods copy position, range
 * and view size from the form to the bars.
 */
#include "forms/model/runtime/form_scroller.h"

#include <algorithm>

#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/wheel_lines.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

using Drawing = VFormContext::ScrollDrawing;

void InvalBar(ControlRef bar) {
  Rect bounds;
  InvalProcessWindowRect(GetControlOwner(bar), *GetControlBounds(bar, &bounds));
}

int32_t StepOf(VFormContext& form, bool vertical, int16_t part) {
  // The arrows move by the form's scroll step, the page areas by a whole visible height or width.
  if (part == kUpButtonPart || part == kDownButtonPart)
    return vertical ? form.GetVerticalScrollStep() : form.GetHorizontalScrollStep();
  return vertical ? form.GetVisibleHeight() : form.GetVisibleWidth();
}

}  // namespace

// The window is looked up once and kept, so the scroller follows no later change of the form's
// window.
VFormScroller::VFormScroller(VFormContext& context, bool vertical, bool horizontal, bool showNow)
    : fContext(context), fWindow(FindFormWindowRef(context)) {
  if (vertical) fVertical = MakeBar(true, showNow);
  if (horizontal) fHorizontal = MakeBar(false, showNow);
}

VFormScroller::~VFormScroller() {
  for (ControlRef bar : {fVertical, fHorizontal}) {
    if (!bar || !IsValidControlHandle(bar)) continue;  // it may have gone with its window
    // The area is marked for redrawing while the control still exists to tell its bounds.
    InvalBar(bar);
    SetControlVisibility(bar, false, false);
    DisposeControl(bar);
  }
}

ControlRef VFormScroller::MakeBar(bool vertical, bool showNow) {
  const Rect bounds = BarRect(vertical);
  // The bar starts hidden, so that it does not show before it has its range. Its reference holds
  // this scroller, because TrackPart is static and has no other way to find it.
  const ControlRef bar = NewControl(fWindow, &bounds, ""_p, false, 0, 0, 0, kThemeLiveScrollBarProc,
                                    reinterpret_cast<intptr_t>(this));
  SetControlAction(bar, TrackPart);
  SetBarValues(bar, 0, vertical ? fContext.GetMaxScrollV() : fContext.GetMaxScrollH(),
               vertical ? fContext.GetVisibleHeight() : fContext.GetVisibleWidth());
  SetControlVisibility(bar, showNow, false);
  if (showNow) InvalBar(bar);
  return bar;
}

// Just outside the part of the form that shows.
Rect VFormScroller::BarRect(bool vertical) const {
  // With a visible part of top 0, left 0, bottom 300, right 400 and bars 15 wide, the vertical bar
  // spans 400 to 415 across and the horizontal one 300 to 315 down.
  const Rect visible = fContext.GetVisibleRect(false);
  const int16_t width = GetScrollBarWidth();
  if (vertical)
    return {visible.top, visible.right, visible.bottom,
            static_cast<int16_t>(visible.right + width)};
  return {visible.bottom, visible.left, static_cast<int16_t>(visible.bottom + width),
          visible.right};
}

void VFormScroller::SetBarValues(ControlRef bar, int32_t value, int32_t maximum, int32_t viewSize) {
  if (GetControl32BitMaximum(bar) == maximum && GetControl32BitValue(bar) == value &&
      GetControlViewSize(bar) == viewSize)
    return;
  const bool isVisible = IsControlVisible(bar);
  // Hidden during the changes, so that no half-set state is drawn; one invalidation at the end
  // redraws the bar.
  if (isVisible) SetControlVisibility(bar, false, false);
  // The maximum goes first, because a control holds its value within its range and would cut off a
  // larger new value.
  SetControl32BitMaximum(bar, maximum);
  SetControl32BitValue(bar, value);
  SetControlViewSize(bar, viewSize);
  if (!isVisible) return;
  SetControlVisibility(bar, true, false);
  InvalBar(bar);
}

void VFormScroller::SyncHorizontalBar() {
  if (!fHorizontal) return;
  const int32_t maximum = fContext.GetMaxScrollH();
  // The content may have shrunk. If the bar stands at 350 and the maximum is now 200, the form
  // first goes back to 200. It is told not to sync the bar, which would lead back here.
  if (maximum < GetControl32BitValue(fHorizontal))
    fContext.ScrollToH(maximum, false, Drawing::kNow);
  SetBarValues(fHorizontal, fContext.GetScrollH(), maximum, fContext.GetVisibleWidth());
}

void VFormScroller::SyncVerticalBar() {
  if (!fVertical) return;
  const int32_t maximum = fContext.GetMaxScrollV();
  if (maximum < GetControl32BitValue(fVertical)) fContext.ScrollToV(maximum, false, Drawing::kNow);
  SetBarValues(fVertical, fContext.GetScrollV(), maximum, fContext.GetVisibleHeight());
}

void VFormScroller::Update() {
  const StPort port(GetWindowPort(fWindow));
  // Bars are placed before they are synced, because syncing may scroll the form and draw it at
  // once.
  if (fVertical) PlaceBar(fVertical, true);
  if (fHorizontal) PlaceBar(fHorizontal, false);
  SyncHorizontalBar();
  SyncVerticalBar();
}

void VFormScroller::PlaceBar(ControlRef bar, bool vertical) {
  const Rect bounds = BarRect(vertical);
  Rect before;
  if (*GetControlBounds(bar, &before) == bounds) return;
  const bool isVisible = IsControlVisible(bar);
  // Both the old and the new place need redrawing. A hidden bar is moved too, but stays hidden and
  // invalidates nothing.
  if (isVisible) InvalBar(bar);
  SetControlVisibility(bar, false, false);
  SetControlBounds(bar, &bounds);
  SetControlVisibility(bar, isVisible, false);
  if (isVisible) InvalBar(bar);
}

void VFormScroller::SetVisible(bool visible, bool redraw) {
  for (ControlRef bar : {fVertical, fHorizontal}) {
    if (bar) SetControlVisibility(bar, visible, redraw);
  }
}

void VFormScroller::DrawBars() {
  for (ControlRef bar : {fVertical, fHorizontal}) {
    if (bar && IsControlVisible(bar)) Draw1Control(bar);
  }
}

bool VFormScroller::HitTest(Point global, bool* vertical) const {
  const StPort port(GetWindowPort(fWindow));
  GlobalToLocal(&global);
  ControlRef control = nullptr;
  FindControl(global, fWindow, &control);
  // This is set even when no bar was hit, so it has a meaning only when the result is true.
  if (vertical) *vertical = control != fHorizontal;
  return control && (control == fVertical || control == fHorizontal);
}

void VFormScroller::Track(const EventRecord& event) {
  const StPort port(GetWindowPort(fWindow));
  Point local = event.where;
  GlobalToLocal(&local);
  ControlRef control = nullptr;
  FindControl(local, fWindow, &control);
  // A thumb drag does not ask the form again while it runs, so this is the place where it can be
  // refused. Steps and pages ask once more in ScrollBarTo.
  if (!fContext.BeforeScroll(control != fHorizontal)) return;
  if (!control || (control != fVertical && control != fHorizontal)) return;
  TrackControl(control, local, TrackPart);
}

void VFormScroller::TrackPart(ControlRef bar, int16_t part) {
  auto& scroller = *reinterpret_cast<VFormScroller*>(GetControlReference(bar));
  const WindowEntry* entry = FindWindowEntry(scroller.fWindow);
  // Nothing moves while the pointer is off the pressed part, or when the window belongs to a
  // process other than the current one. A window without an entry passes.
  if (part == kNoPart || (entry && entry->owner != gProcesses.Current())) return;
  const bool vertical = bar == scroller.fVertical;
  int64_t position = GetControl32BitValue(bar);
  if (part == kThumbPart) {
    scroller.ScrollFormTo(vertical, static_cast<int32_t>(position));
    return;
  }
  const int32_t step = StepOf(scroller.fContext, vertical, part);
  const bool isBack = part == kUpButtonPart || part == kPageUpPart;
  // The sum is made in 64 bits so that it cannot overflow; ScrollBarTo brings it back into range.
  // From 20, a step back of 50 gives -30 and ends at 0.
  scroller.ScrollBarTo(vertical, position + (isBack ? -int64_t{step} : step));
}

void VFormScroller::ScrollFormTo(bool vertical, int32_t position) {
  if (vertical) {
    fContext.ScrollToV(position, false, Drawing::kNow);
  } else {
    fContext.ScrollToH(position, false, Drawing::kNow);
  }
}

void VFormScroller::ScrollBarTo(bool vertical, int64_t position) {
  const ControlRef bar = vertical ? fVertical : fHorizontal;
  if (!bar) return;
  // The upper limit is kept at 0 or more, since clamp needs limits in order.
  const auto value = static_cast<int32_t>(
      std::clamp<int64_t>(position, 0, std::max(GetControl32BitMaximum(bar), 0)));
  // The comparison comes first, so a bar already at its end does not ask the form for nothing.
  if (value == GetControl32BitValue(bar) || !fContext.BeforeScroll(vertical)) return;
  SetControl32BitValue(bar, value);
  ScrollFormTo(vertical, value);
}

void VFormScroller::ScrollByCommand(int32_t command) {
  const int64_t v = fContext.GetScrollV(), h = fContext.GetScrollH();
  switch (command) {
    case kScrollToStart: return ScrollBarTo(true, 0);
    // Any position beyond the range will do, as ScrollBarTo cuts it to the maximum. It also
    // ignores commands for a bar that the form does not have.
    case kScrollToEnd: return ScrollBarTo(true, INT32_MAX);
    case kScrollPageUp: return ScrollBarTo(true, v - fContext.GetVisibleHeight());
    case kScrollPageDown: return ScrollBarTo(true, v + fContext.GetVisibleHeight());
    case kScrollLeft: return ScrollBarTo(false, h - fContext.GetHorizontalScrollStep());
    case kScrollRight: return ScrollBarTo(false, h + fContext.GetHorizontalScrollStep());
    case kScrollUp: return ScrollBarTo(true, v - fContext.GetVerticalScrollStep());
    case kScrollDown: return ScrollBarTo(true, v + fContext.GetVerticalScrollStep());
  }
}

void VFormScroller::ScrollByWheel(const EventRecord& event) {
  const bool vertical = !(event.modifiers & kShiftModifier);
  const int64_t step =
      vertical ? fContext.GetVerticalScrollStep() : fContext.GetHorizontalScrollStep();
  const int64_t position = vertical ? fContext.GetScrollV() : fContext.GetScrollH();
  // Positive lines lead back to the start: from 100, 3 lines with a step of 20 give 40.
  ScrollBarTo(vertical, position - WheelLines(event) * step);
}

}  // namespace zv
