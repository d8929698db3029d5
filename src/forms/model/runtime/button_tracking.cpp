#include "forms/model/runtime/button_tracking.h"

#include "forms/look/look_context.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "platform/draw_shapes.h"
#include "platform/ui_windows.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

constexpr int32_t kFlashTicks = 3;

void ClearOthersOfGroup(VFormObject& object) {
  for (FormObjectRecord& record : object.GetContext().CurrentChain()) {
    VFormObject* other = ObjectOf(&record);
    if (!other || other == &object || !object.IsInSameGroup(*other) || !other->GetBoolValue())
      continue;
    other->SetBoolValue(false);
    other->InvalidateVisible(false);
  }
}

void ShowNowAndWait(VFormObject& object) {
  if (WindowRef window = FindFormWindowRef(object.GetContext()))
    QDFlushPortBuffer(GetWindowPort(window), nullptr);
  WaitYielding([] { return false; }, kFlashTicks);
}

// Inverts the area as long as the mouse is in it. Answers where the button was released, with the
// area as it was.
bool TrackInversion(VFormObject& object, PressedBy by) {
  const Rect area = object.GetWindowRect();
  const ObjectGuard guard(&object);
  InvertRect(&area);
  bool isInside = true;
  if (by == PressedBy::kKeyboard) {
    ShowNowAndWait(object);
  } else {
    Point mouse;
    while (TrackMouseInWindowOld(FindFormWindowRef(object.GetContext()), mouse)) {
      if (PtInRect(mouse, &area) == isInside) continue;
      isInside = !isInside;
      InvertRect(&area);
    }
  }
  if (isInside) InvertRect(&area);
  return isInside && guard;
}

}  // namespace

bool TrackButton(VFormObject_Control& object, Point press) {
  if (object.IsDisabled()) return false;
  const ObjectGuard guard(&object);
  VIObj look(object);
  if (!look.Track(press) || !guard) return false;
  object.SetBoolValue(true);
  return true;
}

bool TrackCheckBox(VFormObject_Control& object, Point press) {
  if (object.IsDisabled()) return false;
  const ObjectGuard guard(&object);
  VIObj look(object);
  if (!look.Track(press) || !guard) return false;
  object.SetLongValue(look.value);
  object.InvalidateVisible(false);
  return true;
}

bool TrackRadioButton(VFormObject_Control& object, Point press) {
  if (object.IsDisabled()) return false;
  const ObjectGuard guard(&object);
  VIObj look(object);
  if (!look.Track(press) || !guard) return false;
  SelectInGroup(object);
  return true;
}

bool TrackButtonGrid(VFormObject_Control& object, Point press) {
  if (object.IsDisabled()) return false;
  const ObjectGuard guard(&object);
  VIObj look(object);
  if (!look.Track(press) || !guard || look.value == object.GetLongValue()) return false;
  object.SetLongValue(look.value);
  return true;
}

bool TrackHighlightButton(VFormObject_Control& object, PressedBy by) {
  if (object.IsDisabled() || !TrackInversion(object, by)) return false;
  object.SetBoolValue(true);
  return true;
}

bool TrackRadioPicture(VFormObject_Control& object, PressedBy by) {
  if (object.IsDisabled() || !TrackInversion(object, by)) return false;
  object.SetBoolValue(!object.GetBoolValue());
  object.InvalidateVisible(false);
  ClearOthersOfGroup(object);
  return true;
}

bool ClickBooleanField(VFormObject_Control& object, Point press) {
  const ObjectGuard guard(&object);
  VIObj look(object);
  if (!look.Track(press) || !guard || look.value == object.GetLongValue()) return false;
  object.SetLongValue(look.value);
  object.InvalidateVisible(false);
  return true;
}

void FlashButton(VFormObject_Control& object) {
  VIObj look(object);
  look.state = kStatePressed;
  look.Draw();
  ShowNowAndWait(object);
}

void SelectInGroup(VFormObject_Control& object) {
  object.SetBoolValue(true);
  object.InvalidateVisible(false);
  ClearOthersOfGroup(object);
}

VFormObject* FindRadioByKey(VFormObject_Control& object, bool backwards) {
  const FormChain chain = object.GetContext().CurrentChain();
  const int32_t count = chain.Count(), step = backwards ? count - 1 : 1;
  const int32_t start = chain.IndexOf(&object.GetRecord());
  for (int32_t i = (start + step) % count; i != start; i = (i + step) % count) {
    VFormObject* other = ObjectOf(chain.At(i));
    if (other && object.IsInSameGroup(*other)) return other;
  }
  return nullptr;
}

bool IsMomentaryControl(VFormObject& object) {
  const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
  if (!active) return false;
  switch (active->displayType) {
    case kButtonDisplay:
    case kInvisibleButtonDisplay:
    case kHighlightButtonDisplay:
    case kBevelButtonDisplay:
    case kDefaultButtonDisplay:
    case kSplitterDisplay: return true;
    default: return false;
  }
}

}  // namespace zv
