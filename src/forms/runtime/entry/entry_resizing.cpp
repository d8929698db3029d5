// The size of an entry's window, and the objects that follow its edges.
#include <algorithm>
#include <ranges>

#include "forms/model/runtime/splitter_moves.h"
#include "forms/runtime/entry/browser_host.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_window.h"
#include "forms/runtime/entry/form_resizing.h"
#include "forms/runtime/entry/navigator.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

constexpr int16_t kLargestWindow = 32000;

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
  if (rule.hasFixedWidth) return {present.h, present.h};
  const int32_t needed =
      entry.IsHorizontalExtentFree() ? GetFormMinimumWidth(entry) + entry.GetVScrollBarWidth() : 0;
  return {std::max<int32_t>(rule.minimumWidth, needed), rule.maximumWidth};
}

SizeRange RecordEntryGetHeightLimits(saisierec& entry, Point present) {
  const FormSizeRule& rule = entry.GetForm()->size;
  if (rule.hasFixedHeight) return {present.v, present.v};
  const int32_t needed =
      entry.IsVerticalExtentFree() ? GetFormMinimumHeight(entry) + entry.GetHScrollBarHeight() : 0;
  return {std::max<int32_t>(rule.minimumHeight, needed), rule.maximumHeight};
}

void FollowSize(saisierec& entry, Point before, Point now) {
  entry.BeforeLeave();
  FormApplyWidthChange(entry, before.h, now.h - before.h);
  entry.SetVisibleWidth(now.h);
  FormApplyHeightChange(entry, before.v, now.v - before.v);
  entry.SetVisibleHeight(now.v);
  entry.UpdateScrollBars(true);
  // What is left to scroll may have become less.
  entry.ScrollToH(entry.GetScrollH(), true, VFormContext::ScrollDrawing::kLater);
  entry.ScrollToV(entry.GetScrollV(), true, VFormContext::ScrollDrawing::kLater);
  for (FormObjectRecord& record : entry.CurrentChain()) {
    if (VFormObject* object = ObjectOf(&record)) object->UpdateWindowRect();
  }
}

}  // namespace

EntrySizeLimits RecordEntryGetWindowSizeLimits(saisierec& entry) {
  if (entry.childEntry) return RecordEntryGetWindowSizeLimits(*entry.childEntry);
  SizeRange width, height;
  if (entry.HasSizingOptions()) {
    const Point present = SizeOf(PortBoundsOf(entry.GetEntryWindow()));
    width = RecordEntryGetWidthLimits(entry, present);
    height = RecordEntryGetHeightLimits(entry, present);
  }
  return {{ClampToWord(height.minimum), ClampToWord(width.minimum)},
          {ClampToWord(height.maximum), ClampToWord(width.maximum)}};
}

void KeepWindowWithin(WindowRef window, const EntrySizeLimits& limits) {
  const Point size = SizeOf(PortBoundsOf(window));
  const int16_t width = std::max(std::min(size.h, limits.maximum.h), limits.minimum.h);
  const int16_t height = std::max(std::min(size.v, limits.maximum.v), limits.minimum.v);
  if (width != size.h || height != size.v) SizeWindow(window, width, height, true);
}

Rect RecordEntryFormToWindowOffset(saisierec& entry, Rect port) {
  if (entry.navigator) port.left = ClampToWord(port.left + entry.navigator->Width());
  port.right = ClampToWord(port.right - entry.GetVScrollBarWidth());
  port.bottom = ClampToWord(port.bottom - entry.GetHScrollBarHeight());
  return port;
}

void TakeDesignedSize(saisierec& entry) {
  const VFormContext::Size size = entry.GetContentSize();
  entry.SetVisibleWidth(ClampToWord(size.width));
  entry.SetVisibleHeight(ClampToWord(size.height));
  entry.UpdateScrollBars(true);
}

void RecordEntryFitWindow(saisierec& entry, ResizeEvent when) {
  if (entry.childEntry) return RecordEntryFitWindow(*entry.childEntry, when);
  if (!entry.isOpen || !entry.formLoaded || entry.detached) return;
  if (gBrowserHost.ShowsForms()) return;  // as it was designed
  const Point before = SizeOf(entry.GetVisibleRect(false));
  const Point now =
      SizeOf(RecordEntryFormToWindowOffset(entry, PortBoundsOf(entry.GetEntryWindow())));
  if (now.h == before.h && now.v == before.v) return;

  const WholePortClip port(entry);
  FollowSize(entry, before, now);
  RecordEntryInvalWindow(entry);
  entry.pendingActivateEvent = true;
  if (when == ResizeEvent::kNow && entry.eventNesting == 0) RecordEntryRunEvent29(entry);
}

void RecordEntryRunEvent29(saisierec& entry) {
  entry.pendingActivateEvent = false;
  RecordEntryExecuteEvent(entry, kEventResize);
}

void RecordEntryRegisterSplitterMove(saisierec& entry, VFormObject& splitter, int16_t distance) {
  if (entry.noSplitterMoves > 0) return;
  std::erase_if(entry.splitterMoves,
                [&](const auto& move) { return move.splitter.get() == &splitter; });
  entry.splitterMoves.push_back({ObjectGuard(&splitter), distance});
}

void ApplyPendingSplitterMoves(saisierec& entry) {
  const auto moves = std::exchange(entry.splitterMoves, {});
  for (const auto& [splitter, distance] : moves | std::views::reverse) {
    if (splitter && distance != 0) MoveFormSplitterBy(*splitter.get(), distance);
  }
}

}  // namespace zv
