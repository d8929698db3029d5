/*
 * Follows a press to its end and, if it counts, changes the object's value. Buttons with a look
 * leave the following to that look; highlighted areas and radio pictures are inverted here
 * instead. Either way nothing is stored when the object is disabled, has gone meanwhile, or the
 * press came to nothing. Running the events is left to the callers, who go by the answer.
 */
#include "forms/model/runtime/button_tracking.h"

#include <optional>

#include "forms/look/look_context.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/radio_group.h"
#include "platform/draw/draw_shapes.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/processes.h"
#include "toolbox/graphics/quickdraw/hilite.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

// The value that the look leaves when the press counts; none: it doesn't, or the object is gone.
std::optional<int32_t> TrackByLook(VFormObject& object, Point press) {
  if (object.IsDisabled()) return std::nullopt;
  const ObjectGuard guard(&object);
  VIObj look(object);
  if (!look.Track(press) || !guard) return std::nullopt;
  object.InvalidateVisible(false);
  return look.value;
}

void ShowNowAndWait(WindowRef window) {
  constexpr int32_t kFlashTicks = 3;
  // Without the flush the change might not reach the screen before the wait. Its condition never
  // holds, so it lasts the full three ticks, a twentieth of a second.
  if (window) QDFlushPortBuffer(GetWindowPort(window), nullptr);
  WaitYielding([] { return false; }, kFlashTicks);
}

// Inverts the area as long as the mouse is in it. Answers whether the button was released there,
// with the area as it was.
bool TrackInversion(VFormObject_Control& object, PressedBy by) {
  if (object.IsDisabled()) return false;
  const Rect area = object.GetWindowRect();
  const WindowRef window = FindFormWindowRef(object.GetContext());
  const ObjectGuard guard(&object);
  InvertHighlightArea(object);
  bool isInside = true;
  if (by == PressedBy::kKeyboard) {
    ShowNowAndWait(window);
  } else {
    for (Point mouse; TrackMouseInWindowOld(window, mouse) && guard;) {
      // Inverts only when the mouse crosses the edge, as each inversion undoes the last.
      if (PtInRect(mouse, &area) == isInside) continue;
      isInside = !isInside;
      InvertHighlightArea(object);
    }
  }
  // Outside, the last crossing has already taken the inversion back; with the object gone, nothing
  // of it may be touched.
  if (!guard || !isInside) return false;
  InvertHighlightArea(object);
  return true;
}

}  // namespace

bool TrackButton(VFormObject_Control& object, Point press) {
  // Tests whether there is a value, not what it is: 0 would count too.
  if (!TrackByLook(object, press)) return false;
  object.SetBoolValue(true);
  return true;
}

bool TrackCheckBox(VFormObject_Control& object, Point press) {
  const std::optional<int32_t> value = TrackByLook(object, press);
  if (value) object.SetLongValue(*value);
  return value.has_value();
}

bool TrackRadioButton(VFormObject_Control& object, Point press) {
  if (!TrackByLook(object, press)) return false;
  SelectInGroup(object);
  return true;
}

bool TrackButtonGrid(VFormObject_Control& object, Point press) {
  const std::optional<int32_t> cell = TrackByLook(object, press);
  // From cell 3, pressing 3 again doesn't count, while pressing 5 stores 5.
  if (!cell || *cell == object.GetLongValue()) return false;
  object.SetLongValue(*cell);
  return true;
}

bool TrackHighlightButton(VFormObject_Control& object, PressedBy by) {
  if (!TrackInversion(object, by)) return false;
  object.SetBoolValue(true);
  return true;
}

bool TrackRadioPicture(VFormObject_Control& object, PressedBy by) {
  if (!TrackInversion(object, by)) return false;
  // Turns over, so pressing the one that is on turns it off.
  object.SetBoolValue(!object.GetBoolValue());
  object.InvalidateVisible(false);
  ClearRadioGroup(object);
  return true;
}

// Needs an active object, as its record keeps how the area is inverted.
void InvertHighlightArea(VFormObject_Control& object) {
  const Rect area = object.GetWindowRect();
  const StPortColors colours;
  object.SetDrawingColours(false);
  std::optional<bool>& hasPlainGround = object.Active()->hasPlainGround;
  // Found once and kept: an area already inverted could be judged otherwise, and the second call
  // must invert the same way to restore it.
  if (!hasPlainGround) hasPlainGround = RectShowsBackOrHiliteColor(area);
  if (*hasPlainGround) {
    InvertRectHilite(area);
  } else {
    InvertRect(&area);
  }
}

void FlashButton(VFormObject_Control& object) {
  VIObj look(object);
  look.state = kStatePressed;
  look.Draw();
  ShowNowAndWait(FindFormWindowRef(object.GetContext()));
}

bool IsMomentaryControl(VFormObject& object) {
  const auto* control = dynamic_cast<const VFormObject_Control*>(&object);
  return control && control->IsMomentary();
}

}  // namespace zv
