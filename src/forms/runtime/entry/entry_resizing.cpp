// The size of an entry's window, and the objects that follow its edges.
#include <algorithm>
#include <ranges>

#include "forms/model/runtime/splitter_moves.h"
#include "forms/runtime/entry/browser_host.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/form_resizing.h"
#include "forms/runtime/entry/navigator.h"
#include "forms/runtime/entry/saisierec.h"
#include "platform/ui/ui_windows.h"
#include "shell/app_window.h"

namespace zv {
namespace {

// The upper end when nothing else limits a window. It still fits into the 16 bits of a Point's
// coordinates.
constexpr int16_t kLargestWindow = 32000;

// A Point takes the vertical value first, so height comes before width here and in the limits
// below.
Point SizeOf(const Rect& rect) {
  return {ClampToWord(rect.bottom - rect.top), ClampToWord(rect.right - rect.left)};
}

Rect PortBoundsOf(WindowRef window) {
  Rect bounds;
  GetWindowPortBounds(window, &bounds);
  return bounds;
}

struct SizeRange {
  int32_t minimum = 0, maximum = kLargestWindow;
};

SizeRange RecordEntryGetWidthLimits(saisierec& entry, Point present) {
  const FormSizeRule& rule = entry.GetForm()->size;
  // Equal limits leave no room to resize: a window 400 wide gets 400 as minimum and maximum.
  if (rule.hasFixedWidth) return {present.h, present.h};
  const bool needsRoom = entry.IsHorizontalExtentFree() && !entry.window.ObjectsGiveWay();
  // The vertical bar takes its width from the form and is added to what the form needs. With a
  // rule of 300, a form of 380 and a bar of 16 the minimum is 396.
  const int32_t needed = needsRoom ? GetFormMinimumWidth(entry) + entry.GetVScrollBarWidth() : 0;
  return {std::max<int32_t>(rule.minimumWidth, needed), rule.maximumWidth};
}

SizeRange RecordEntryGetHeightLimits(saisierec& entry, Point present) {
  const FormSizeRule& rule = entry.GetForm()->size;
  if (rule.hasFixedHeight) return {present.v, present.v};
  const bool needsRoom = entry.IsVerticalExtentFree() && !entry.window.ObjectsGiveWay();
  const int32_t needed = needsRoom ? GetFormMinimumHeight(entry) + entry.GetHScrollBarHeight() : 0;
  return {std::max<int32_t>(rule.minimumHeight, needed), rule.maximumHeight};
}

// The part of a window's port that the form has, beside the scroll bars.
Rect RecordEntryFormToWindowOffset(saisierec& entry, Rect port) {
  // The navigator takes its room at the left, the bars at the right and bottom. A port from 0 to
  // 800 with a navigator of 150 and a bar of 16 leaves 150 to 784 for the form.
  if (entry.navigator) port.left = ClampToWord(port.left + entry.navigator->Width());
  port.right = ClampToWord(port.right - entry.GetVScrollBarWidth());
  port.bottom = ClampToWord(port.bottom - entry.GetHScrollBarHeight());
  return port;
}

}  // namespace

// A child entry answers for the window in place of its parent. Without sizing options the range
// stays 0 to kLargestWindow.
EntrySizeLimits EntryWindow::GetSizeLimits() {
  if (fEntry.child) return fEntry.child->window.GetSizeLimits();
  SizeRange width, height;
  if (fEntry.HasSizingOptions()) {
    const Point present = SizeOf(PortBoundsOf(fEntry.GetEntryWindow()));
    width = RecordEntryGetWidthLimits(fEntry, present);
    height = RecordEntryGetHeightLimits(fEntry, present);
  }
  return {{ClampToWord(height.minimum), ClampToWord(width.minimum)},
          {ClampToWord(height.maximum), ClampToWord(width.maximum)}};
}

void KeepWindowWithin(WindowRef window, const EntrySizeLimits& limits) {
  const Point size = SizeOf(PortBoundsOf(window));
  // The minimum is applied last and wins over a smaller maximum: a size of 500 with a maximum of
  // 300 and a minimum of 400 becomes 400.
  const int16_t width = std::max(std::min(size.h, limits.maximum.h), limits.minimum.h);
  const int16_t height = std::max(std::min(size.v, limits.maximum.v), limits.minimum.v);
  if (width != size.h || height != size.v) SizeWindow(window, width, height, true);
}

void EntryWindow::GrowToFitForm() {
  const WindowRef window = fEntry.GetEntryWindow();
  if (!IsShown() || !fEntry.formLoaded || gBrowserHost.ShowsForms()) return;
  const Point needed = GetSizeLimits().minimum, room = GetRoomOfWindow(window);
  // The window only grows here, up to the room there is, as the open maximum keeps a larger one
  // from shrinking. If 900 are needed and there is room for 700, it gets at least 700 and counts
  // as cut.
  KeepWindowWithin(window, {{std::min(needed.v, room.v), std::min(needed.h, room.h)},
                            {kLargestWindow, kLargestWindow}});
  const TaskUser* user = CurrentTaskUser();
  const bool isCut = needed.v > room.v || needed.h > room.h ||
                     (user && !user->windows.empty() && user->windows.back().isCut);
  const VFormContext::Size form = fEntry.GetContentSize();
  const bool isLarger = form.height > room.v || form.width > room.h;
  // The exchange comes last in the condition, so the flag is set only when bars are needed, and
  // MakeScroller runs only if they weren't shown yet.
  if (isCut && isLarger && !std::exchange(fEntry.showScrollBars, true)) MakeScroller();
  FitWindow();
}

void EntryWindow::TakeDesignedSize() {
  // Scroll bars lie beside what was designed.
  const VFormContext::Size size = fEntry.GetContentSize();
  fEntry.SetVisibleWidth(ClampToWord(size.width + fEntry.GetVScrollBarWidth()));
  fEntry.SetVisibleHeight(ClampToWord(size.height + fEntry.GetHScrollBarHeight()));
  fEntry.UpdateScrollBars(true);
}

void EntryWindow::FollowSize(Point before, Point now) {
  fEntry.BeforeLeave();
  // Objects get the old size and the difference, so going from 400 to 460 passes 400 and 60. The
  // visible size is set after that.
  FormApplyWidthChange(fEntry, before.h, now.h - before.h);
  fEntry.SetVisibleWidth(now.h);
  FormApplyHeightChange(fEntry, before.v, now.v - before.v);
  fEntry.SetVisibleHeight(now.v);
  fEntry.UpdateScrollBars(true);
  // What is left to scroll may have become less.
  fEntry.ScrollToH(fEntry.GetScrollH(), true, VFormContext::ScrollDrawing::kLater);
  fEntry.ScrollToV(fEntry.GetScrollV(), true, VFormContext::ScrollDrawing::kLater);
  // Window rectangles come last, when objects, bars and scroll position have their final values.
  for (FormObjectRecord& record : fEntry.CurrentChain()) {
    if (VFormObject* object = ObjectOf(&record)) object->UpdateWindowRect();
  }
}

void EntryWindow::FitWindow(ResizeEvent when) {
  if (fEntry.child) return fEntry.child->window.FitWindow(when);
  if (!IsShown() || !fEntry.formLoaded) return;
  if (gBrowserHost.ShowsForms()) return;  // as it was designed
  const Point before = SizeOf(fEntry.GetVisibleRect(false));
  const Point now =
      SizeOf(RecordEntryFormToWindowOffset(fEntry, PortBoundsOf(fEntry.GetEntryWindow())));
  // An unchanged size ends here and makes no resize event due.
  if (now.h == before.h && now.v == before.v) return;
  // A row is left for it, and what was typed there may run a method that ends here.
  if (std::exchange(fFollowsSize, true)) return;

  const WholePortClip port(fEntry);
  FollowSize(before, now);
  // Cleared before the event runs, so that a resize method which changes the window again gets it
  // fitted.
  fFollowsSize = false;
  Invalidate();
  // While other events run, or when the caller doesn't want it now, the event stays due. Several
  // changes of size until then give a single event.
  fResizeEventIsDue = true;
  if (when == ResizeEvent::kNow && fEntry.CountRunningEvents() == 0) RunDueResizeEvent();
}

void EntryWindow::RunDueResizeEvent() {
  if (!std::exchange(fResizeEventIsDue, false)) return;
  RecordEntryExecuteEvent(fEntry, kEventResize);
}

void EntryWindow::RegisterSplitterMove(VFormObject& splitter, int16_t distance) {
  // Each splitter has one move, the latest, at the end of the list. After A by 10, B by 5 and A by
  // 20 the list holds B by 5 and A by 20, and ApplySplitterMoves begins with A.
  std::erase_if(fSplitterMoves, [&](const auto& move) { return move.splitter.get() == &splitter; });
  fSplitterMoves.push_back({ObjectGuard(&splitter), distance});
}

void EntryWindow::ApplySplitterMoves() {
  // The list is emptied first, so a move registered while these are applied waits for the next
  // call.
  const auto moves = std::exchange(fSplitterMoves, {});
  for (const auto& [splitter, distance] : moves | std::views::reverse) {
    if (splitter && distance != 0) MoveFormSplitterBy(*splitter.get(), distance);
  }
}

}  // namespace zv
