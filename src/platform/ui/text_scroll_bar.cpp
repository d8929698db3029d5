/*
 * Wraps a scroll bar control that reports to its owner through an action function. The owner sets
 * place, range and value; Track hands the mouse to the control, whose action then turns the
 * pressed part into a distance with ScrollStepOf.
 */
#include "platform/ui/text_scroll_bar.h"

#include "platform/ui/ui_appearance.h"

namespace zv {

int16_t TextScrollBar::Width() {
  int32_t width = 0;
  GetThemeMetric(kMetricScrollBarWidth, &width);
  return static_cast<int16_t>(width);
}

TextScrollBar::TextScrollBar(WindowRef window, ControlActionUPP action, void* owner) {
  const Rect nowhere{};
  fControl = NewControl(window, &nowhere, nullptr, true, 0, 0, 0, kThemeLiveScrollBarProc,
                        reinterpret_cast<intptr_t>(owner));
  SetControlAction(fControl, action);
}

void TextScrollBar::PlaceIn(const Rect& place) {
  Rect before;
  GetControlBounds(fControl, &before);
  if (before != place) SetControlBounds(fControl, &place);
}

void TextScrollBar::Set(int32_t value, int32_t least, int32_t greatest, int32_t shown) {
  SetControl32BitMinimum(fControl, least);
  SetControl32BitMaximum(fControl, greatest);
  // After the limits, since a control pins its value to those it has at that moment.
  SetControl32BitValue(fControl, value);
  SetControlViewSize(fControl, shown);
}

bool TextScrollBar::Track(Point local) const {
  Rect place;
  GetControlBounds(fControl, &place);
  if (!PtInRect(local, &place)) return false;
  // This constant makes the control call the action set in the constructor.
  TrackControl(fControl, local, kOwnControlAction);
  return true;
}

int32_t ScrollStepOf(int16_t part, int32_t line, int32_t page) {
  switch (part) {
    case kUpButtonPart: return -line;
    case kDownButtonPart: return line;
    case kPageUpPart: return -page;
    case kPageDownPart: return page;
    // The thumb lands here, too: its way comes from the control's value.
    default: return 0;
  }
}

}  // namespace zv
