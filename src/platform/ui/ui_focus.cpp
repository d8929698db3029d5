/*
 * Moves the keyboard focus among a dialog's stops, which are lines of text and controls. A line
 * knows by itself whether it has the focus, while a control's focus is kept in the window's
 * ControlPane, so UiFocus sets both sides and HasFocus asks the one that fits.
 */
#include "platform/ui/ui_focus.h"

#include "platform/ui/ui_control_list.h"
#include "platform/ui/ui_controls.h"

namespace zv {
namespace {

bool HasFocus(const ControlPane* pane, const FocusStop& stop) {
  return stop.field ? stop.field->HasFocus() : pane && pane->focus == stop.control;
}

bool CanTakeFocus(const FocusStop& stop) {
  return stop.field || (stop.control && UiCanBeHit(*stop.control));
}

}  // namespace

void UiFocus(WindowRef window, const std::vector<FocusStop>& stops, const FocusStop& wanted) {
  for (const FocusStop& stop : stops)
    if (stop.field) stop.field->Focus(stop.field == wanted.field);
  SetKeyboardFocus(window, wanted.control, wanted.control ? kButtonPart : kNoPart);
  if (wanted.field) wanted.field->SetText(wanted.field->Text(), wanted.field->Text().size());
}

void UiMoveFocus(WindowRef window, const std::vector<FocusStop>& stops, bool backwards) {
  const ControlPane* pane = UiControlsOf(window);
  const size_t count = stops.size();
  // Without a focused stop the first step lands on the first stop, or backwards on the last: with
  // 3 stops, (2 + 1) % 3 is 0 and (0 + 2) % 3 is 2.
  size_t at = backwards ? 0 : count - 1;
  for (size_t i = 0; i < count; ++i)
    if (HasFocus(pane, stops[i])) at = i;
  for (size_t step = 0; step < count; ++step) {
    at = (at + (backwards ? count - 1 : 1)) % count;
    if (CanTakeFocus(stops[at])) return UiFocus(window, stops, stops[at]);
  }
}

ControlRef UiFocusedButton(WindowRef window) {
  const ControlPane* pane = UiControlsOf(window);
  const bool isButton = pane && pane->focus && pane->focus->traits.kind == ControlKind::kPushButton;
  return isButton && UiCanBeHit(*pane->focus) ? pane->focus : nullptr;
}

}  // namespace zv
