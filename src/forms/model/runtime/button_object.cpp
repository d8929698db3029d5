/*
 * Carries out presses of push buttons, invisible areas, highlighted areas and grids. For the first
 * three, Track answers the mouse and Press a key or a method; when the press counts, both leave
 * the variable on. A grid has its own Click instead, which keeps the number of the cell, turns the
 * page if asked, and then commits the event.
 */
#include "forms/model/runtime/button_object.h"

#include "forms/look/look_context.h"
#include "forms/look/look_drawing.h"
#include "forms/model/runtime/button_tracking.h"
#include "forms/model/runtime/form_window.h"
#include "platform/draw/draw_port.h"

namespace zv {

// --- Push buttons ---

// A default button shows that it is one; a frame around it would say it twice.
bool VFormObject_Button::HasBorder() const {
  return Active()->displayType != kDefaultButtonDisplay;
}

void VFormObject_Button::DescribeLook(VIObj& context) {
  VFormObject_Control::DescribeLook(context);
  context.isDefaultButton = Active()->displayType == kDefaultButtonDisplay;
}

void VFormObject_Button::DrawValue(VPainter*, bool) {
  // Push buttons leave no mark on paper.
  if (!IsDrawingOnPaper()) DrawByLook();
}

void VFormObject_Button::KeyDown(const EventRecord& event) {
  if (event.what == kAutoKey) return;  // held, it presses no second time
  ScrollIntoView();
  if (KeyOf(event) == ' ' || KeyOf(event) == kReturnCharacter) PerformClick(event);
}

bool VFormObject_Button::Track(VClic& click) { return TrackButton(*this, PointOf(click)); }

bool VFormObject_Button::Press() {
  const ObjectGuard guard(this);
  FlashButton(*this);
  // The flash takes a while and lets others run, so the object may be gone by now.
  if (guard) SetBoolValue(true);
  return static_cast<bool>(guard);
}

// --- Areas ---

bool VFormObject_InvisibleButton::Track(VClic&) { return !IsDisabled() && Press(); }

bool VFormObject_InvisibleButton::Press() {
  SetBoolValue(true);
  return true;
}

void VFormObject_HighlightButton::DrawValue(VPainter*, bool) {
  // An enabled area draws nothing; a disabled one is painted over with the form's background.
  if (IsDisabled()) EraseWithFormBackground(GetWindowRect());
}

bool VFormObject_HighlightButton::Track(VClic&) {
  return TrackHighlightButton(*this, PressedBy::kMouse);
}

bool VFormObject_HighlightButton::Press() {
  return TrackHighlightButton(*this, PressedBy::kKeyboard);
}

// --- Grids ---

// Of its standard actions only the one that turns pages is done.
void VFormObject_ButtonGrid::Click(VClic& click) {
  const ObjectGuard guard(this);
  DrawFormFrameNow(GetContext());
  const bool hasChanged = guard && TrackButtonGrid(*this, PointOf(click));
  EntryHost* host = guard && !IsDisabled() ? GetEntryHost() : nullptr;
  if (!host) return;
  // The page turns before the event is committed, and may take the object with it.
  if (hasChanged && Active()->standardAction == kTabPageAction && GetLongValue() >= 1)
    host->PerformStandardAction(*this, kEventClick);
  if (!guard) return;
  // The second press on the same cell changes nothing, so a double click is asked for first and
  // needs no change.
  if (click.IsDoubleClick() && GetEventMask() >> kEventDoubleClick & 1) {
    host->CommitObject(*this, kEventDoubleClick);
  } else if (hasChanged) {
    host->CommitObject(*this, kEventClick);
  }
}

}  // namespace zv
