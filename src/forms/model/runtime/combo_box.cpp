/*
 * Joins a text editor with a drop-down list over one array variable. Typed text is converted and
 * stored in element 0, which becomes the choice. An element chosen from the list stays the choice
 * and is copied to element 0, then loaded into the editor as if typed. When drawing, the look
 * shows the text only where no text frame does.
 */
#include "forms/model/runtime/combo_box.h"

#include "forms/look/look_context.h"
#include "forms/model/runtime/cut_number.h"
#include "forms/model/runtime/drop_list.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/entry_text.h"
#include "forms/model/runtime/form_window.h"
#include "forms/model/runtime/list_objects.h"
#include "forms/model/runtime/value_text.h"
#include "lang/interp/process/array_element.h"
#include "lang/interp/run/value_display.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"

namespace zv {

bool VFormObject_ComboBox::AcceptsFocus(FocusReason reason) {
  TypedValue value;
  GetValue(value);
  // Without an array of choices there is nowhere to store what is typed.
  return IsChoiceArray(value) && VFormObject_TextEntry::AcceptsFocus(reason);
}

void VFormObject_ComboBox::PrepareChoices() { FillListObjectFromArray(*this, ArrayUse::kList); }

void VFormObject_ComboBox::Draw(VPainter* painter, bool withValue) {
  if (IsHidden() || !withValue || !HasTitleFormat(*this)) return;
  const FontSaver font;
  const StNormalizeDrawingState state;
  // The frame belongs to the entered row, so other rows of a list leave the text to the look.
  bool hasFrame = TextFrame() && !IsInOtherRow();
  VText text;
  TypedValue value;
  // The title must be read before the number in it can be judged. Marks in place of a number are
  // drawn by the look, so the frame then stays out.
  if (GetValue(value) && GetElementTitle(*this, value, ChosenElement(value), text) &&
      HidesNumber(value, text))
    hasFrame = false;
  // Otherwise the text would be drawn twice, by the look and by the frame.
  if (hasFrame) text.Empty();
  VIObj look(*this);
  look.focused = ShowsFocus();
  text.ToPString(look.title);
  look.Draw();
  if (hasFrame) DrawTextFrame(painter);
}

// The editor keeps it whole, for who types or copies there.
bool VFormObject_ComboBox::HidesNumber(const TypedValue& array, VText& number) {
  const TypedValue element{.type = ElementTypeOf(array.type)};
  if (IsFocused() || !MisleadsWhenCut(element, number)) return false;
  const Rect area = TextFrameRect();
  // A copy, so that trimming it to judge the width doesn't change the number itself.
  VText counts = number;
  KeepWhatCounts(counts, element.type == kZvReal && GetFormatText().View().empty());
  // In an area from 10 to 90, a width of up to 80 fits, not counting the room behind the text.
  if (WidthInOneLine(counts, area) - kBehindText <= area.right - area.left) return false;
  HideCutNumber(number, area);
  return true;
}

void VFormObject_ComboBox::Click(VClic& click) {
  const ObjectGuard guard(this);
  DrawFormFrameNow(GetContext());
  if (!guard) return;
  if (!IsInDropDownButton(PointOf(click))) {
    if (TextFrame()) TextFrame()->Click(click);
    return;
  }
  if (!RunDropDownList(*this)) return;
  CopyElementToEntry();
  RunStandardAction(click.IsDoubleClick() ? kEventDoubleClick : kEventClick);
  // The standard action may remove the object before this event.
  if (guard) CallObjectMethod(kEventTextChange);
}

void VFormObject_ComboBox::KeyDown(const EventRecord& event) {
  ScrollIntoView();
  const char key = KeyOf(event);
  if (key != kUpArrowCharacter && key != kDownArrowCharacter) return TextKeyDown(event);
  if (!DropDownKeyDown(*this, key, fTypeAhead)) return;
  CopyElementToEntry();
  if (EntryHost* host = GetEntryHost()) host->SetTypedKey(static_cast<uint8_t>(key));
  const ObjectGuard guard(this);
  CallObjectMethod(kEventBeforeKey);
  if (guard) CallObjectMethod(kEventTextChange);
}

void VFormObject_ComboBox::EnterElement(int32_t element) {
  ChooseElement(*this, element);
  CopyElementToEntry();
}

Rect VFormObject_ComboBox::TextFrameRect() { return VIObj(*this).GetPopupTextRect(); }

int16_t VFormObject_ComboBox::GetFrameText(bool forEntry, VString& text) {
  TypedValue value, chosen;
  GetValue(value);
  text.Empty();
  if (!IsChoiceArray(value)) return GetJustification();
  if (forEntry && IsArrayType(value.type)) {  // it is read again, so no format may cut it
    GetArrayElementValue(value, ChosenElement(value), kNoElement, chosen);
    WriteValueAsEntryText(chosen, Settings().entry ? PView(Settings().entry->filter) : PView(),
                          GetFormatText(), *RetainTextConverter(), text);
    ReleaseElementValue(chosen);
  } else {
    GetElementDisplayText(*this, value, ChosenElement(value), text);
  }
  return GetJustification();
}

// It becomes element 0, which is then the choice.
bool VFormObject_ComboBox::StoreTypedText(EntryHost&) {
  TypedValue value, entry;
  GetValue(value);
  if (!IsChoiceArray(value)) return true;
  // Element 0 is read for its type, which the typed text must convert to.
  GetArrayElementValue(value, 0, kNoElement, entry);
  DisplayAttributes filter;  // tells whether the text has the century
  if (Settings().entry) filter.filter = Settings().entry->filter;
  bool isStored = ConvertEntryToValue(GetTypedCharacters(*this, entry.type), entry, &filter,
                                      EntryMessages::kShown);
  if (isStored) {
    ChangeVariable(
        [&](TypedValue& array) {
          isStored = SetArrayElementValue(array, 0, kNoElement, entry);
          // Only a stored text becomes the choice; if it is refused, the previous choice stands.
          if (isStored) array.array.current = 0;
        },
        true);
  }
  ReleaseElementValue(entry);
  return isStored;
}

// The right edge of the text already belongs to the button: with the edge at 90, 89 is text and 90
// is button.
bool VFormObject_ComboBox::IsInDropDownButton(Point point) {
  return point.h >= TextFrameRect().right;
}

// The chosen element counts as typed.
void VFormObject_ComboBox::CopyElementToEntry() {
  // The chosen index stays as it is, unlike with typed text; element 0 only gets a copy.
  ChangeVariable(
      [](TypedValue& array) {
        TypedValue chosen;
        GetArrayElementValue(array, array.array.current, kNoElement, chosen);
        SetArrayElementValue(array, 0, kNoElement, chosen);
        ReleaseElementValue(chosen);
      },
      false);
  HasValueChanged(true);
  LoadFrameText(true);
  SetModified(true);
  SelectAll();
  InvalidateVisible(false);
}

}  // namespace zv
