/*
 * Shows a live scroll bar along the right edge of an area and turns presses on it into the number
 * of rows to scroll past. While the button is down, TrackPart gets the control, finds its
 * RowScrollBar through the control's reference and hands a clamped row to fScroll. It leaves the
 * bar's value to SetRows, which like PlaceIn works through Quietly, so that the bar shows such
 * changes when Draw is called.
 */
#include "forms/model/runtime/row_scroll_bar.h"

#include <algorithm>

#include "platform/ui/ui_controls.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

Rect RightEdgeOf(Rect area) {
  area.left = static_cast<int16_t>(area.right - GetScrollBarWidth());
  return area;
}

// 0, as for the thumb, makes TrackPart report the value that the bar already has.
int32_t StepOf(int16_t part, int32_t page) {
  switch (part) {
    case kUpButtonPart: return -1;
    case kDownButtonPart: return 1;
    case kPageUpPart: return -page;
    case kPageDownPart: return page;
    default: return 0;
  }
}

}  // namespace

RowScrollBar::RowScrollBar(WindowRef window, const Rect& area, std::function<void(int32_t)> scroll)
    : fScroll(std::move(scroll)) {
  const Rect bounds = RightEdgeOf(area);
  fBar = NewControl(window, &bounds, ""_p, false, 0, 0, 0, kThemeLiveScrollBarProc,
                    reinterpret_cast<intptr_t>(this));
}

RowScrollBar::~RowScrollBar() {
  // Disposing of a window disposes of its controls too, so the handle may be stale by now.
  if (!IsValidControlHandle(fBar)) return;
  SetVisible(false);
  DisposeControl(fBar);
}

template <class Change>
void RowScrollBar::Quietly(const Change& change) {
  // A visible control would redraw at each change; a bar that was hidden stays hidden.
  const bool wasVisible = IsControlVisible(fBar);
  SetVisible(false);
  change();
  SetVisible(wasVisible);
}

void RowScrollBar::PlaceIn(const Rect& area) {
  const Rect bounds = RightEdgeOf(area);
  Quietly([&] { SetControlBounds(fBar, &bounds); });
}

void RowScrollBar::SetRows(int32_t scrolledPast, int32_t shown, int32_t count) {
  Quietly([&] {
    // With 8 of 20 rows shown the maximum is 12. It goes before the value, which the Control
    // Manager pins to the range.
    SetControl32BitMaximum(fBar, std::max(count - shown, 0));
    SetControl32BitValue(fBar, scrolledPast);
    SetControlViewSize(fBar, shown);
  });
}

void RowScrollBar::SetVisible(bool visible) { SetControlVisibility(fBar, visible, false); }

void RowScrollBar::Draw() {
  if (IsControlVisible(fBar)) Draw1Control(fBar);
}

bool RowScrollBar::Track(Point local) {
  Rect bounds;
  if (!PtInRect(local, GetControlBounds(fBar, &bounds))) return false;
  if (TestControl(fBar, local)) TrackControl(fBar, local, TrackPart);
  return true;
}

void RowScrollBar::TrackPart(ControlRef bar, int16_t part) {
  if (part == kNoPart) return;
  const int32_t wanted = GetControl32BitValue(bar) + StepOf(part, GetControlViewSize(bar));
  // At row 10 with a page of 8 and a maximum of 12, paging down wants 18 and reports 12.
  reinterpret_cast<RowScrollBar*>(GetControlReference(bar))
      ->fScroll(std::clamp(wanted, 0, GetControl32BitMaximum(bar)));
}

}  // namespace zv
