/*
 * Fills a click either from the mouse and keys as they are now or from an event. Both ways end
 * with the same point in fX, fY and in fTakenAt; later moves into a receiver's coordinates change
 * the former alone.
 */
#include "toolbox/views/frames/click.h"

#include "platform/base/clock.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/system/host/input_state.h"

namespace zv {

VClic::VClic()
    : fTicks(TickCount()),
      fReleased(!Button()),
      fCommandKey(IsCommandKeyDown()),
      fOptionKey(IsOptionKeyDown()),
      fShiftKey(IsShiftKeyDown()) {
  Point mouse;
  GetGlobalMouse(&mouse);
  Set(mouse.h, mouse.v);
  fTakenAt.Set(fX, fY);
  fSecondary = !fReleased && IsControlKeyDown();
}

VClic::VClic(const EventRecord& event, WindowRef window, bool isDouble) {
  SetFromEvent(event, window);
  // Has to follow SetFromEvent, which sets the count back to 0.
  if (isDouble) fClickCount = 2;
}

void VClic::SetFromEvent(const EventRecord& event, WindowRef window) {
  Point place = event.where;
  if (!window) FindWindow(place, &window);
  if (window) {
    const StPort port(GetWindowPort(window));
    GlobalToLocal(&place);
  }
  Set(place.h, place.v);
  fTakenAt.Set(fX, fY);
  fTicks = event.when;
  // Events other than a press or release, such as a wheel turn, go by the button as it is now.
  fReleased = event.what == kMouseUp || (event.what != kMouseDown && !Button());
  fWheelDelta = event.what == kWheelEvent ? static_cast<int16_t>(event.message) : int16_t{0};
  fSecondary = (event.modifiers & kControlModifier) != 0;
  fCommandKey = (event.modifiers & kCommandModifier) != 0;
  fOptionKey = (event.modifiers & kOptionModifier) != 0;
  fShiftKey = (event.modifiers & kShiftModifier) != 0;
  fEvent = event;
  fClickCount = 0;
}

void VClic::GetEventRecord(EventRecord& event) const {
  if (fEvent) event = *fEvent;
}

void VClic::CountClicks() {
  // The event's own place is global, so the count does not depend on the coordinates that the
  // click has been moved into.
  const Point place =
      fEvent ? fEvent->where : Point{ClampToPort(fTakenAt.GetY()), ClampToPort(fTakenAt.GetX())};
  fClickCount = VSystem::CountClicks(place, fTicks, fReleased);
}

}  // namespace zv
