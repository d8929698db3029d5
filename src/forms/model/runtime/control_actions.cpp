// What the mouse does to a control, and what follows when it was pressed.
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/splitter_moves.h"
#include "forms/model/runtime/without_updates.h"
#include "platform/draw/draw_screen.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

constexpr int16_t kQueryCursor = 306, kResizeUpDownCursor = 352;

void ShowSplitterCursor(const ActiveObjectRecord& splitter, bool isVertical, WindowRef window) {
  if (splitter.splitterOption == 0) {
    SetThemeCursor(kThemeOpenHand);
  } else if (isVertical) {
    SetThemeCursor(kThemeResizeLeftRight);
  } else {
    UpdateCursor(GetCursor(kResizeUpDownCursor), window);
  }
}

// These work with what the object's methods have done; all others come before the methods, which
// then only run when the action succeeds.
bool ActsAfterMethods(uint8_t action) {
  return (action >= kNextPageAction && action <= kOpenNewRecordAction) ||
         (action >= kOpenNewRecordAction2 && action <= kShowRecordAction) ||
         action == kAddRowAction;
}

}  // namespace

void VFormObject_Control::Click(VClic& click) {
  const ObjectGuard guard(this);
  DrawFormFrameNow(GetContext());  // the focus has just moved
  if (guard && IsSplitter() && !click.IsDoubleClick()) return TrackSplit(*this);
  if (guard && Track(click))
    RunStandardAction(click.IsDoubleClick() ? kEventDoubleClick : kEventClick);
}

void VFormObject_Control::PerformClick(const EventRecord&) {
  if (IsHidden() || IsDisabled() || !Press()) return;
  InvalidateVisible(false);
  RunStandardAction(kEventClick);
}

void VFormObject_Control::GainFocus(FocusReason reason) {
  const ObjectGuard guard(this);
  if (reason != FocusReason::kRestored) {
    const WithoutUpdates still(FindFormWindowRef(GetContext()));
    CallObjectMethod(kEventGainFocus);
  }
  if (guard) InvalidateVisible(false);
}

bool VFormObject_Control::LoseFocus(bool validated) {
  const ObjectGuard guard(this);
  if (validated) CallObjectMethod(kEventLoseFocus, Preparation::kResetModifiedFlags);
  if (validated && guard && !Validate(false)) return false;
  if (!guard) return true;
  SetModified(false);
  InvalidateVisible(false);
  return true;
}

void VFormObject_Control::MouseMove(Point point) {
  AdjustCursor(point);
  VFormObject::MouseMove(point);
}

void VFormObject_Control::AdjustCursor(Point) {
  const WindowRef window = FindFormWindowRef(GetContext());
  if (bool isVertical = false; IsSplitter(&isVertical) && !IsDisabled())
    return ShowSplitterCursor(*fActive, isVertical, window);
  EntryHost* host = GetEntryHost();
  UpdateCursor(host && host->IsQueryByForm() ? GetCursor(kQueryCursor) : nullptr, window);
}

bool VFormObject_Control::RunStandardAction(int32_t event) {
  EntryHost* host = GetEntryHost();
  if (!host) return false;
  const uint8_t action = GetStandardAction();
  const ObjectGuard guard(this);
  if (action == 0) return host->CommitObject(*this, event) && guard;
  if (ActsAfterMethods(action)) {
    host->CommitObject(*this, event);
    return guard && host->PerformStandardAction(*this, event);
  }
  return host->PerformStandardAction(*this, event) && guard && host->CommitObject(*this, event);
}

}  // namespace zv
