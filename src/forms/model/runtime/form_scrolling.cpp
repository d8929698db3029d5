/*
 * Keeps a form's scroll position within its content and has the window redrawn when it changes.
 * UpdateScrollBars measures the content, and what exceeds the visible part is the furthest
 * position. ScrollToH and ScrollToV limit the position, draw what is pending, store the new value,
 * sync the bar and let Scrolled update the objects and invalidate the view. ScrollRectIntoView
 * works out how far to move and takes the same path, leaving the drawing for later.
 */
#include <algorithm>

#include "forms/model/runtime/form_context.h"
#include "lang/interp/scheduler/window_updates.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

constexpr int32_t kMargin = 10;  // that stays around what is brought into view

int32_t WidthOf(const Rect& rect) { return rect.right - rect.left; }
int32_t HeightOf(const Rect& rect) { return rect.bottom - rect.top; }

// Counts only fields and active objects whose top lies from the header marker up to, but not
// including, the detail marker. Without any, the result is 0.
int32_t EndOfColumns(FormPageTable& form, const ListMarkers& markers) {
  int32_t end = 0;
  for (int32_t page = form.PageCount(); page > 0; --page)
    for (const FormObjectRecord& object : FormRootGetPart(&form, page)) {
      const bool hasValue = object.kind == kFieldObject || object.kind == kActiveObject;
      const bool isInRow =
          object.bounds.top >= markers.header && object.bounds.top < markers.detail;
      if (hasValue && isInRow) end = std::max<int32_t>(end, object.bounds.right);
    }
  return end;
}

}  // namespace

// Content 800 wide in a view of 500 can scroll by 300; content that fits gives 0, not a negative
// range.
int32_t VFormContext::GetMaxScrollH() { return std::max(fContentWidth - GetVisibleWidth(), 0); }

int32_t VFormContext::GetMaxScrollV() { return std::max(fContentHeight - GetVisibleHeight(), 0); }

void VFormContext::ScrollToH(int32_t position, bool syncBar, ScrollDrawing drawing) {
  position = std::clamp(position, 0, GetMaxScrollH());
  if (position == fScrollH) return;
  DrawPendingUpdate(drawing);
  // The new position must be stored before the bar syncs, because the bar reads it back from here.
  // The scroller passes false for syncBar, as it sets the bar itself.
  const int32_t before = std::exchange(fScrollH, position);
  if (syncBar && fScroller) fScroller->SyncHorizontalBar();
  Scrolled(position - before, 0, drawing);
}

void VFormContext::ScrollToV(int32_t position, bool syncBar, ScrollDrawing drawing) {
  position = std::clamp(position, 0, GetMaxScrollV());
  if (position == fScrollV) return;
  DrawPendingUpdate(drawing);
  const int32_t before = std::exchange(fScrollV, position);
  if (syncBar && fScroller) fScroller->SyncVerticalBar();
  Scrolled(0, position - before, drawing);
}

// Before the origin changes: what is invalid now would be drawn at another place.
void VFormContext::DrawPendingUpdate(ScrollDrawing drawing) {
  if (drawing == ScrollDrawing::kLater) return;
  const WindowRef window = FindFormWindowRef(*this);
  if (window && WindowHasPendingUpdate(window)) DrawFormFrameNow(*this);
}

void VFormContext::Scrolled(int32_t dh, int32_t dv, ScrollDrawing drawing) {
  for (FormObjectRecord& record : CurrentChain()) {
    if (VFormObject* object = ObjectOf(&record)) object->UpdateWindowRect();
  }
  FormFrameInvalRect(*this, GetScrollingRect(dh != 0, dv != 0));
  if (drawing == ScrollDrawing::kNow) DrawFormFrameNow(*this);
}

void VFormContext::ScrollRectIntoView(const Rect& inForm, int32_t row) {
  // Both rectangles are in window coordinates. One pair serves both calls, since a horizontal
  // scroll leaves top and bottom as they were.
  const Rect inWindow = FormToWindowRect(inForm, row), visible = GetVisibleRect(false);
  const bool scrolledH = ScrollHToShow(inWindow.left, inWindow.right, visible.left, visible.right);
  const bool scrolledV = ScrollVToShow(inWindow.top, inWindow.bottom, visible.top, visible.bottom);
  if (scrolledH || scrolledV) FormFrameInvalRect(*this, GetScrollingRect(scrolledH, scrolledV));
}

bool VFormContext::ScrollVToShow(int32_t top, int32_t bottom, int32_t visibleTop,
                                 int32_t visibleBottom) {
  if (top >= visibleTop && bottom <= visibleBottom) return false;
  const bool fits = bottom - top < visibleBottom - visibleTop;
  // What is too tall and already fills the view stays, as no move would show more of it.
  if (!fits && top <= visibleTop && bottom >= visibleBottom) return false;
  const int32_t before = fScrollV;
  if (top < visibleTop) {
    ScrollToV(fScrollV - (visibleTop - top) - kMargin, true, ScrollDrawing::kLater);
  } else {
    // In a view from 0 to 300, an object from 320 to 340 moves the form by 40 and the margin of
    // 10, and then lies from 270 to 290.
    ScrollToV(fScrollV + (bottom - visibleBottom) + kMargin, true, ScrollDrawing::kLater);
  }
  // Near the ends of the content the limit may leave the position unchanged, which counts as not
  // scrolled.
  return fScrollV != before;
}

// The left edge counts more: it never leaves the view for the right one.
bool VFormContext::ScrollHToShow(int32_t left, int32_t right, int32_t visibleLeft,
                                 int32_t visibleRight) {
  if (left >= visibleLeft && right <= visibleRight) return false;
  const bool fits = right - left < visibleRight - visibleLeft;
  const int32_t margin = fits ? kMargin : 0, before = fScrollH;
  // Something too wide stays where it is once its left edge is in view.
  if (!fits && left >= visibleLeft && left <= visibleRight) return false;
  if (left < visibleLeft) {
    ScrollToH(fScrollH - (visibleLeft - left) - margin, true, ScrollDrawing::kLater);
  } else if (right > visibleRight) {
    int32_t amount = right - visibleRight + margin;
    // In a view from 0 to 300, an object from 8 to 303 would need 13, which puts its left edge at
    // -5, so nothing moves. One from 320 to 720 is too wide and moves by 320, which brings its
    // left edge to 0.
    if (left - amount < visibleLeft)
      amount = left >= visibleRight ? left - visibleLeft + margin : 0;
    if (amount > 0) ScrollToH(fScrollH + amount, true, ScrollDrawing::kLater);
  }
  return fScrollH != before;
}

Rect VFormContext::GetScrollingRect(bool, bool) const { return GetVisibleRect(false); }

VFormContext::Size VFormContext::GetContentSize() {
  Size content;
  // The largest page decides, so the range is the same on all pages. Without a form the result can
  // be negative; UpdateScrollBars raises it to 0.
  for (int32_t page = fForm ? fForm->PageCount() : 0; page > 0; --page) {
    const Size size = ComputeFormWindowSize(*fForm, FormRootGetPart(fForm.get(), page));
    content.width = std::max(content.width, size.width);
    content.height = std::max(content.height, size.height);
  }
  return {content.width - GetVScrollBarWidth(), content.height - GetHScrollBarHeight()};
}

int32_t VFormContext::GetVisibleWidth() const { return WidthOf(GetScrollingRect(true, false)); }

int32_t VFormContext::GetVisibleHeight() const { return HeightOf(GetScrollingRect(false, true)); }

void VFormContext::UpdateScrollBars(bool force) {
  // Measuring goes through all objects, so it is skipped until the change count moves or the
  // caller insists.
  if (!force && fChangeCount == fSeenChangeCount) return;
  const Size size = GetContentSize();
  fContentWidth = std::max(size.width, 0);
  // The width of a list counts the scroll bar, which would lie on the last digits of its rows.
  if (fIsListForm && fForm)
    fContentWidth = std::clamp(EndOfColumns(*fForm, fMarkers), fContentWidth,
                               fContentWidth + GetVScrollBarWidth());
  fContentHeight = std::max(size.height, 0);
  // The scroller comes after both sizes are set, because it derives its maximums from them.
  if (fScroller) fScroller->Update();
  fSeenChangeCount = fChangeCount;
}

int16_t VFormContext::GetVScrollBarWidth() {
  // A form inside another counts no bars of its own. Until a scroller exists, the input context
  // tells whether there will be room taken by bars.
  if (fOwner) return 0;
  const bool hasBar = fScroller ? fScroller->HasVerticalBar() : HasScrollBarFrame();
  return hasBar ? GetScrollBarWidth() : int16_t{0};
}

int16_t VFormContext::GetHScrollBarHeight() {
  if (fOwner) return 0;
  const bool hasBar = fScroller ? fScroller->HasHorizontalBar() : HasScrollBarFrame();
  return hasBar ? GetScrollBarWidth() : int16_t{0};
}

bool VFormContext::HasScrollBarFrame() {
  EntryHost* host = GetInputContext();
  return host && host->HasScrollBarFrame();
}

bool VFormContext::IsHorizontalExtentFree() const {
  return HasSizingOptions() && (!fScroller || !fScroller->HasHorizontalBar());
}

bool VFormContext::IsVerticalExtentFree() const {
  return HasSizingOptions() && (!fScroller || !fScroller->HasVerticalBar());
}

}  // namespace zv
