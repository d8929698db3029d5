// What keys do to a control, and what follows when it was pressed.
#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/boolean_field.h"
#include "forms/model/runtime/button_tracking.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/drop_list.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/radio_group.h"

namespace zv {
namespace {

constexpr uint8_t kLastAction = 34;

// These work with what the object's methods have done; all others come before the methods, which
// then only run when the action succeeds.
bool ActsAfterMethods(uint8_t action) {
  return (action >= kNextPageAction && action <= kOpenNewRecordAction) ||
         (action >= kOpenNewRecordAction2 && action <= kShowRecordAction) ||
         action == kAddRowAction;
}

}  // namespace

void VFormObject_Control::KeyDown(const EventRecord& event) {
  ScrollIntoView();
  const char key = KeyOf(event);
  if (TextFrame()) return TextKeyDown(event);
  if (FieldTypeOf() == kBooleanField) {
    if (IsFieldEnterable()) TypeInBooleanField(*this, key);
  } else if (IsText()) {
    if (key == kBackspaceCharacter || key == kForwardDeleteCharacter) Clear();
  } else if (IsPopupListRecord(*fActive)) {
    const ObjectGuard guard(this);
    if (DropDownKeyDown(*this, key, fTypeAhead) && guard) CallObjectMethod(kEventClick);
  } else if (HasDisplayType({kButtonDisplay, kDefaultButtonDisplay})) {
    if (key == ' ' || key == kReturnCharacter) PerformClick(event);
  } else if (HasDisplayType({kCheckBoxDisplay, kRadioButtonDisplay}) && key == ' ') {
    PerformClick(event);
  } else if (HasDisplayType({kRadioButtonDisplay})) {
    RadioKeyDown(key);
  }
}

void VFormObject_Control::RadioKeyDown(char key) {
  const int32_t step = StepOfArrowKey(key);
  EntryHost* host = GetEntryHost();
  if (VFormObject* other = host && step != 0 ? FindRadioByKey(*this, step < 0) : nullptr)
    host->ActivateObject(other, FocusReason::kKeyboard);
}

void VFormObject_Control::PerformClick(const EventRecord&) {
  if (IsHidden() || !fActive || IsDisabled()) return;
  const ObjectGuard guard(this);
  if (HasDisplayType({kButtonDisplay, kDefaultButtonDisplay})) FlashButton(*this);
  if (!guard) return;
  switch (fActive->displayType) {
    case kButtonDisplay:
    case kDefaultButtonDisplay:
    case kBevelButtonDisplay:
    case kInvisibleButtonDisplay: SetBoolValue(true); break;
    case kRadioButtonDisplay:
    case kBevelRadioButtonDisplay: SelectInGroup(*this); break;
    case kCheckBoxDisplay:
    case kBevelCheckBoxDisplay: SetBoolValue(!GetBoolValue()); break;
    case kHighlightButtonDisplay:
      if (!TrackHighlightButton(*this, PressedBy::kKeyboard)) return;
      break;
    case kRadioPictureDisplay:
      if (!TrackRadioPicture(*this, PressedBy::kKeyboard)) return;
      break;
    default: return;
  }
  InvalidateVisible(false);
  RunStandardAction(kEventClick);
}

uint8_t VFormObject_Control::GetStandardAction() const {
  const bool hasAction =
      HasDisplayType({kButtonDisplay, kDefaultButtonDisplay, kInvisibleButtonDisplay,
                      kHighlightButtonDisplay, kBevelButtonDisplay, kPictureButtonDisplay,
                      kButtonGridDisplay, kArrayDisplay, kTabControlDisplay, kPictureMenuDisplay,
                      kPopupListDisplay, kComboBoxDisplay, kDropDownListDisplay});
  return hasAction && fActive->standardAction <= kLastAction ? fActive->standardAction : uint8_t{0};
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
