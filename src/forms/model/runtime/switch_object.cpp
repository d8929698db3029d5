/*
 * Draws check boxes, radio buttons and radio pictures and changes their state. Track hands the
 * point of a click to the tracking function of the kind, while Press makes the change itself: it
 * flips a check box, selects a radio button in its group, or runs the tracking of a radio picture
 * as a key press. Radio buttons pass the keys that aren't arrows on to the check box.
 */
#include "forms/model/runtime/switch_object.h"

#include <algorithm>

#include "forms/look/look_context.h"
#include "forms/look/look_drawing.h"
#include "forms/model/runtime/button_tracking.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/radio_group.h"
#include "platform/draw/draw_port.h"

namespace zv {

// --- Check boxes ---

void VFormObject_CheckBox::DrawValue(VPainter*, bool) {
  if (!IsDrawingOnPaper()) DrawByLook();
}

void VFormObject_CheckBox::DescribeLook(VIObj& context) {
  VFormObject_Control::DescribeLook(context);
  context.hasThreeStates = Active()->hasThreeStates;
  // With three states a value of 5 becomes 2 and -1 becomes 0; with two, both become 1, as
  // whatever isn't 0 counts as on.
  context.value = context.hasThreeStates ? std::clamp(context.value, 0, 2) : context.value != 0;
}

void VFormObject_CheckBox::KeyDown(const EventRecord& event) {
  if (event.what == kAutoKey) return;  // held, it ticks once
  ScrollIntoView();
  if (KeyOf(event) == ' ') PerformClick(event);
}

bool VFormObject_CheckBox::Track(VClic& click) { return TrackCheckBox(*this, PointOf(click)); }

bool VFormObject_CheckBox::Press() {
  SetBoolValue(!GetBoolValue());
  return true;
}

// --- Radio buttons ---

void VFormObject_RadioButton::KeyDown(const EventRecord& event) {
  const int32_t step = StepOfArrowKey(KeyOf(event));
  // The test for held keys stands in the check box, so a held arrow goes on from button to button.
  if (step == 0) return VFormObject_CheckBox::KeyDown(event);
  ScrollIntoView();
  EntryHost* host = GetEntryHost();
  // Only the focus is moved here. Without a host, or when the group yields no other button, it
  // stays.
  if (VFormObject* other = host ? FindRadioByKey(*this, step < 0) : nullptr)
    host->ActivateObject(other, FocusReason::kKeyboard);
}

bool VFormObject_RadioButton::IsInSameGroup(VFormObject& other) {
  return IsOfRadioGroup(*this, other, IsInDialog());
}

bool VFormObject_RadioButton::Track(VClic& click) {
  return TrackRadioButton(*this, PointOf(click));
}

bool VFormObject_RadioButton::Press() {
  SelectInGroup(*this);
  return true;
}

// --- Radio pictures ---

bool VFormObject_RadioPicture::IsInSameGroup(VFormObject& other) {
  return IsOfRadioGroup(*this, other, IsInDialog());
}

// It has no picture of its own: it changes what lies under it.
void VFormObject_RadioPicture::DrawValue(VPainter*, bool) {
  // The background covers what lies under a disabled picture, and a value that is on isn't shown.
  if (IsDisabled()) return EraseWithFormBackground(GetWindowRect());
  if (GetBoolValue() && !IsDrawingOnPaper()) InvertHighlightArea(*this);
}

bool VFormObject_RadioPicture::Track(VClic&) { return TrackRadioPicture(*this, PressedBy::kMouse); }

bool VFormObject_RadioPicture::Press() { return TrackRadioPicture(*this, PressedBy::kKeyboard); }

}  // namespace zv
