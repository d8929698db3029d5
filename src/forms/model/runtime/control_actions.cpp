// What presses and keys do to a control, and what follows from it.
#include <algorithm>

#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/button_tracking.h"
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/drop_list.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/popup_menu.h"
#include "forms/model/runtime/tab_control.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr uint8_t kLastAction = 34;

// These work with what the object's methods have done; all others come before the methods, which
// then only run when the action succeeds.
bool ActsAfterMethods(uint8_t action) {
  return (action >= 8 && action <= 14) || (action >= 28 && action <= 30) || action == 33;
}

char KeyOf(const EventRecord& event) { return static_cast<char>(event.message & 0xFF); }

}  // namespace

uint8_t VFormObject_Control::GetStandardAction() const {
  if (!fActive || fActive->standardAction > kLastAction) return 0;
  switch (fActive->displayType) {
    case kButtonDisplay:
    case kArrayDisplay:
    case kInvisibleButtonDisplay:
    case kHighlightButtonDisplay:
    case kTabControlDisplay:
    case kPictureMenuDisplay:
    case kBevelButtonDisplay:
    case kPopupListDisplay:
    case kButtonGridDisplay:
    case kComboBoxDisplay:
    case kDropDownListDisplay:
    case kPictureButtonDisplay:
    case kDefaultButtonDisplay: return fActive->standardAction;
    default: return 0;
  }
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

void VFormObject_Control::Click(VClic& click) {
  const int32_t event = click.IsDoubleClick() ? kEventDoubleClick : kEventClick;
  const Point press{static_cast<int16_t>(click.GetY()), static_cast<int16_t>(click.GetX())};
  const ObjectGuard guard(this);
  bool counts = false;
  if (VFilteredTextEdit* editor = Editor()) {
    if (fActive || IsFieldEnterable()) editor->Click(click);
    counts = guard && fActive && fActive->displayType == kShownTextDisplay;
  } else if (!fActive) {
    if (FieldTypeOf() == kBooleanField && IsFieldEnterable())
      counts = ClickBooleanField(*this, press);
  } else {
    switch (fActive->displayType) {
      case kShownTextDisplay: counts = true; break;
      case kButtonDisplay:
      case kDefaultButtonDisplay: counts = TrackButton(*this, press); break;
      case kRadioButtonDisplay: counts = TrackRadioButton(*this, press); break;
      case kCheckBoxDisplay: counts = TrackCheckBox(*this, press); break;
      case kInvisibleButtonDisplay:
        counts = !IsDisabled();
        if (counts) SetBoolValue(true);
        break;
      case kHighlightButtonDisplay: counts = TrackHighlightButton(*this, PressedBy::kMouse); break;
      case kRadioPictureDisplay: counts = TrackRadioPicture(*this, PressedBy::kMouse); break;
      case kTabControlDisplay: counts = TrackTabControl(*this, press); break;
      case kButtonGridDisplay: counts = TrackButtonGrid(*this, press); break;
      case kPopupDisplay5:
      case kPopupListDisplay:
      case kDropDownListDisplay:
        counts = IsPopupListRecord(*fActive) && GetFormatText() != "!"
                     ? RunDropDownList(*this, GetWindowRect())
                     : RunPopUpMenu(*this, GetWindowRect());
        break;
      case kHierarchicalPopupDisplay:
        if (HList* list = IsDisabled() ? nullptr : ListOfObject(*this)) {
          HListPopUpMenu(*list);
          counts = true;
        }
        break;
      default: break;
    }
  }
  if (counts && guard) RunStandardAction(event);
  if (guard && (fActive ? IsEnterable() : IsFieldEnterable())) ShowChoicesOnEntry();
}

void VFormObject_Control::KeyDown(const EventRecord& event) {
  ScrollIntoView();
  const char key = KeyOf(event);
  const bool deletes = key == kBackspaceCharacter || key == kForwardDeleteCharacter;
  const bool presses = key == ' ' || key == kReturnCharacter;
  if (Editor()) return TextKeyDown(event);
  if (!fActive || fActive->displayType == kEntryDisplay) {
    if (FieldTypeOf() == kBooleanField && key == ' ' && IsFieldEnterable()) {
      SetBoolValue(!GetBoolValue());
      InvalidateVisible(false);
      RunStandardAction(kEventClick);
    } else if (deletes) {
      Clear();
    }
    return;
  }
  switch (fActive->displayType) {
    case kButtonDisplay:
    case kDefaultButtonDisplay:
      if (presses) PerformClick(event);
      return;
    case kCheckBoxDisplay:
      if (key == ' ') PerformClick(event);
      return;
    case kRadioButtonDisplay: {
      if (key == ' ') return PerformClick(event);
      if (key < kLeftArrowCharacter || key > kDownArrowCharacter) return;
      const bool backwards = key == kLeftArrowCharacter || key == kUpArrowCharacter;
      EntryHost* host = GetEntryHost();
      if (VFormObject* other = host ? FindRadioByKey(*this, backwards) : nullptr)
        host->ActivateObject(other, FocusReason::kKeyboard);
      return;
    }
    case kPopupListDisplay:
    case kDropDownListDisplay: {
      if (IsDisabled() || key < kLeftArrowCharacter || key > kDownArrowCharacter) return;
      TypedValue value;
      GetValue(value);
      const int32_t step = key == kLeftArrowCharacter || key == kUpArrowCharacter ? -1 : 1;
      if (ChooseElement(*this, NextElement(*this, value, ChosenElement(value), step)))
        RunStandardAction(kEventClick);
      return;
    }
    default: return;
  }
}

void VFormObject_Control::PerformClick(const EventRecord&) {
  if (IsHidden() || !fActive || IsDisabled()) return;
  const ObjectGuard guard(this);
  switch (fActive->displayType) {
    case kButtonDisplay:
    case kDefaultButtonDisplay:
    case kBevelButtonDisplay:
      FlashButton(*this);
      if (!guard) return;
      SetBoolValue(true);
      InvalidateVisible(false);
      break;
    case kRadioButtonDisplay:
    case kBevelRadioButtonDisplay: SelectInGroup(*this); break;
    case kCheckBoxDisplay:
    case kBevelCheckBoxDisplay:
      SetBoolValue(!GetBoolValue());
      InvalidateVisible(false);
      break;
    case kInvisibleButtonDisplay: SetBoolValue(true); break;
    case kHighlightButtonDisplay:
      if (!TrackHighlightButton(*this, PressedBy::kKeyboard)) return;
      break;
    case kRadioPictureDisplay:
      if (!TrackRadioPicture(*this, PressedBy::kKeyboard)) return;
      break;
    default: return;
  }
  RunStandardAction(kEventClick);
}

}  // namespace zv
