// The size of an entry's window, and the objects that follow its edges.
#include <algorithm>

#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_window.h"
#include "platform/ui_windows.h"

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

}  // namespace

EntrySizeLimits RecordEntryGetWindowSizeLimits(saisierec&) {
  return {{0, 0}, {kLargestWindow, kLargestWindow}};
}

void KeepWindowWithin(WindowRef window, const EntrySizeLimits& limits) {
  const Point size = SizeOf(PortBoundsOf(window));
  const int16_t width = std::max(std::min(size.h, limits.maximum.h), limits.minimum.h);
  const int16_t height = std::max(std::min(size.v, limits.maximum.v), limits.minimum.v);
  if (width != size.h || height != size.v) SizeWindow(window, width, height, true);
}

Rect RecordEntryFormToWindowOffset(saisierec& entry, Rect port) {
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
  const Point before = SizeOf(entry.GetVisibleRect(false));
  const Point now =
      SizeOf(RecordEntryFormToWindowOffset(entry, PortBoundsOf(entry.GetEntryWindow())));
  if (now.h == before.h && now.v == before.v) return;

  const WholePortClip port(entry);
  entry.BeforeLeave();
  entry.SetVisibleWidth(now.h);
  entry.SetVisibleHeight(now.v);
  entry.UpdateScrollBars(true);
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

void ApplyPendingSplitterMoves(saisierec& entry) { entry.splitterMoves.clear(); }

}  // namespace zv
