// Entering text in a control.
#include "forms/model/runtime/text_entry.h"

#include <tuple>
#include <utility>

#include "forms/model/runtime/entry_observer.h"
#include "forms/model/runtime/entry_text.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/values/value_kinds.h"
#include "platform/draw/draw_screen.h"
#include "toolbox/core/keys.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/system/host/system_services.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
// --- Beginning and end ---

void VFormObject_TextEntry::GainFocus(FocusReason reason) {
  const ObjectGuard guard(this);
  // This may run code that removes the object, so the guard is asked before its frame is touched.
  VFormObject_Control::GainFocus(reason);
  VFilteredTextEdit* frame = guard ? TextFrame() : nullptr;
  if (!frame) return;

  UpdateTextFrameEnterable();
  // A click sets the caret itself, so the text isn't selected for it.
  LoadEditText(reason != FocusReason::kClick);
  // Taken after loading, because the text for entry can differ from the one shown before.
  // TellOfTyping compares with it and reports it as the value from before.
  fFoundText = GetEditedText();
  fFoundDate = GetDate();
  fHasEntered = false;
  SetModified(false);
  if (IsFormWindowActive(GetContext())) {
    frame->SetFocusState(true);
    VSystem::SetCurrentScript(RetainTextConverter()->GetDialect());
  }
  frame->SetOption(kTextSelectionWhenInactive, true);
  if (reason != FocusReason::kClick && reason != FocusReason::kRestored && IsEnterable())
    ShowChoiceListOnEntry();
}

void VFormObject_TextEntry::LoadEditText(bool selectAll) {
  VFilteredTextEdit& frame = *TextFrame();
  const VNoDrawFrameTextEdit quiet(&frame);
  EntryHost* host = GetEntryHost();
  const bool isCriterion = host && host->IsQueryByForm();  // which may begin with a sign
  frame.SetFilterFormat(Settings().entry && !isCriterion ? PView(Settings().entry->filter)
                                                         : PView());
  // The length of the field limits what is stored in it, but not a criterion.
  if (const FieldInfo info = GetFieldInfo(); FieldTypeOf() == kAlphaField && !isCriterion)
    frame.SetMaxLength(info.definition.Field(info.field).length);
  LoadFrameText(true);
  // The answer isn't needed: the call notes the loaded value as known, so that RefreshValue reacts
  // to later changes only.
  HasValueChanged(true);
  if (!selectAll || frame.GetMask().IsTemplate()) return;  // a template begins at its first place
  // What is typed takes the place of a number or date, however high the field is.
  if (!frame.GetOption(kTextMultiLine) || !IsTextType(GetValueType())) return frame.SelectAll();

  // One key must not wipe out a long text. The user goes on at its end, if that shows.
  VText text;
  int32_t width = 0, height = 0;
  const int32_t length = frame.GetText(text);
  frame.MeasureText(width, height);
  const Rect area = GetWindowRect();
  // A text 40 high in an area of 30 gets the caret at its start, one 20 high at its end.
  const int32_t caret = height <= area.bottom - area.top ? length : 0;
  frame.SetSelection(caret, caret);
}

bool VFormObject_TextEntry::LoseFocus(bool validated) {
  const ObjectGuard guard(this);
  if (!VFormObject_Control::LoseFocus(validated)) return false;
  VFilteredTextEdit* frame = guard ? TextFrame() : nullptr;
  if (!frame) return true;
  // Must come before LoadFrameText, which replaces the typed text by the one for display.
  if (validated) TellOfTyping();
  const VNoDrawFrameTextEdit quiet(frame);
  // The text for display needn't fit the filter for entry, so the filter goes first.
  frame->SetFilterFormat({});
  LoadFrameText(false);
  frame->SetFocusState(false);
  frame->SetOption(kTextSelectionWhenInactive, false);
  SetModified(false);
  return true;
}

void VFormObject_TextEntry::TellOfEntry(EnteredValue before) {
  // A host that is no observer, or none at all, gives null here and nothing is reported.
  if (auto* observer = dynamic_cast<EntryObserver*>(GetEntryHost()))
    observer->HasEntered(*this, std::move(before));
}

void VFormObject_TextEntry::TellOfTyping() {
  // Typing is reported only once Validate has taken it up, and not if the text has come back to
  // what it was.
  if (fHasEntered && GetEditedText() != fFoundText)
    TellOfEntry({.text = fFoundText, .date = fFoundDate, .whole = {}});
}

// Reports the typing so far and makes the present text the new starting point. The editor forgets
// its own changes too, so that they can't be undone a second time one by one.
void VFormObject_TextEntry::EndTyping() {
  if (!TextFrame()) return;
  TellOfTyping();
  fFoundText = GetEditedText();
  fFoundDate = GetDate();
  TextFrame()->ForgetChanges();
}

std::u16string VFormObject_TextEntry::GetEditedText() {
  VText text;
  GetEditText(text);
  return std::u16string(std::u16string_view(UniView(text)));
}

DateRecord VFormObject_TextEntry::GetDate() {
  TypedValue value;
  return GetValue(value) && value.type == kZvDate ? value.date : DateRecord{};
}

void VFormObject_TextEntry::ExchangeEntered(EnteredValue& other) {
  if (!TextFrame()) return;
  // Swaps the two values: `other` gets what the editor holds now, and the old value becomes the
  // starting point. A second call with the same `other` thus swaps them back.
  fFoundText = std::exchange(other.text, GetEditedText());
  fFoundDate = std::exchange(other.date, GetDate());
  KeepCentury(*this, fFoundDate);
  VText text;
  text.SetUniChars(fFoundText);
  SetEditText(text);
  // Where the editor hasn't taken the text unchanged, it is put in as a stored value instead.
  if (GetEditedText() != fFoundText) ShowStoredValue(*TextFrame(), text, GetValueType());
  SelectAll();
  SetModified(true);
  InvalidateVisible(false);
  const ObjectGuard guard(this);
  CallObjectMethod(kEventTextChange);
  if (!guard) return;
  // Marked as modified above, the text goes through Validate like a typed one. Validate sets
  // fHasEntered, which is cleared again so that the exchange itself isn't reported as typing.
  std::ignore = Validate(false);
  if (guard) fHasEntered = false;
}

void VFormObject_TextEntry::AdjustCursor(Point point) {
  const Rect own = GetWindowRect(), frame = TextFrameRect();
  const bool isOverText = UsesTextFrame() && PtInRect(point, &own) && PtInRect(point, &frame);
  if (!isOverText || IsInIdleRow() || !CanTakeFocus(FocusReason::kClick))
    return VFormObject_Control::AdjustCursor(point);
  UpdateCursor(GetCursor(kCursorIBeam), FindFormWindowRef(GetContext()));
}

// --- What was typed ---

bool VFormObject_TextEntry::IsModified() const {
  return TextFrame() ? TextFrame()->IsModified() : Settings().isModified;
}

void VFormObject_TextEntry::SetModified(bool modified) {
  Settings().isModified = modified;
  if (TextFrame()) TextFrame()->SetModified(modified);
}

bool VFormObject_TextEntry::Validate(bool) {
  EntryHost* host = GetEntryHost();
  // Text that wasn't changed counts as valid and isn't stored again.
  if (!host || !TextFrame() || !IsModified()) return true;
  fHasEntered = true;
  if (host->IsQueryByForm()) return StoreCriterion(*host);

  VText typed;
  GetEditText(typed);
  const ObjectGuard guard(this);
  const bool isAccepted = StoreAndAnnounce(*host);
  // With the object gone there is nothing left to correct, so the caller may go on.
  if (!guard) return true;
  // What was refused stays, to be corrected.
  if (!isAccepted && TextFrame() && IsFocused() && !TextFrame()->GetMask().IsTemplate()) {
    VText shown;
    GetEditText(shown);
    // Setting it would forget what can be undone.
    if (std::u16string_view(UniView(shown)) != std::u16string_view(UniView(typed)))
      SetEditText(typed);
    SelectAll();
  }
  // A refused text stays modified, so the next Validate tries it again instead of letting it pass.
  SetModified(!isAccepted);
  return isAccepted;
}

bool VFormObject_TextEntry::StoreCriterion(EntryHost& host) {
  const FieldInfo info = GetFieldInfo();
  VText typed;
  GetEditText(typed);
  // An object without a field has no criterion; its text is accepted but kept nowhere.
  if (auto* criterion = info ? host.GetCriterion(info.definition, info.field) : nullptr)
    criterion->text = typed.ToNewHandle(kMacCharSet, false);
  return true;
}

// False: the text was refused, or a method has refused the value.
bool VFormObject_TextEntry::StoreAndAnnounce(EntryHost& host) {
  const ObjectGuard guard(this);
  const FieldInfo info = GetFieldInfo();
  host.ResetModifiedFlags(info ? info.definition : GetContext().GetTable(), info.buffer);
  Settings().isModified = true;  // as its methods see it
  // Storing, looking up the related record and redrawing can each run code that removes the
  // object; hence the guard before each further step.
  if (!StoreTypedText(host)) return false;
  if (guard && info && !host.LookUpRelatedRecord(*this)) return false;
  if (guard) host.Redraw();
  // If the focus has moved meanwhile, the value counts as accepted and no data change event is
  // sent.
  if (!guard || !IsFocused()) return true;
  host.ExecuteEvent(kEventDataChange, this, &GetContext());
  return !guard || !host.IsRejectedObject(*this);
}

// --- Keys ---

namespace {

// Alt with a letter that no menu has taken: nothing is typed.
bool IsForMenus(const EventRecord& event) {
  const VKeySwitch key(event);
  return key.HasOptionKey() && static_cast<uint8_t>(KeyOf(event)) >= ' ' && !key.GetCharacter();
}

}  // namespace

void VFormObject_TextEntry::TextKeyDown(const EventRecord& event) {
  EntryHost* host = GetEntryHost();
  if (!host || !TextFrame()) return;
  if (event.what == kTextInputEvent) return SetModified(true);
  if (IsForMenus(event)) return;
  const ObjectGuard guard(this);
  int32_t start, end;
  TextFrame()->GetSelection(start, end);
  // The host holds the key while the method runs, so the method can replace it or set it to 0. It
  // is read back below.
  host->SetTypedKey(static_cast<uint8_t>(KeyOf(event)));
  CallObjectMethod(kEventBeforeKey, Preparation::kClearFieldMarks);
  if (!guard || !TextFrame()) return;

  const uint8_t key = host->GetTypedKey();
  if (key == 0) {  // the method may have typed for the user
    if (!TextFrame()->GetOption(kTextReadOnly)) SetModified(true);
    return;
  }
  if (key == kEnterCharacter) return host->MoveFocus(true);

  int32_t nowStart, nowEnd;
  TextFrame()->GetSelection(nowStart, nowEnd);
  // The method may have moved the selection. The key must act on what the user had selected, so
  // that is restored, but only after the case in which the method took the key itself.
  if (nowStart != start || nowEnd != end) TextFrame()->SetSelection(start, end);
  // The key may have filled the last place of a mask. The events in ApplyKey can remove the object
  // or move the focus, so both are checked before moving on.
  if (ApplyKey(event, key) == kKeyLeavesForward && guard && IsFocused()) host->LeaveFullMask();
}

// --- Dropped texts ---

// Places of a template take typed characters only. Comes from the process that drags, so the record
// can't be looked at; the editor knows whether its text could be changed when it was drawn.
bool VFormObject_TextEntry::TakesDroppedText() {
  EntryHost* host = GetEntryHost();
  const bool isTemplate =
      Settings().entry && EntryMask(PView(Settings().entry->filter)).IsTemplate();
  return host && (!isTemplate || host->IsQueryByForm());
}

// Only keeps the drop; Idle takes it later, in the process of the form.
void VFormObject_TextEntry::TextDropped(const TextDrop& drop) { fDrop = drop; }

// As a click into the text and a paste would do.
void VFormObject_TextEntry::TakeDrop(const TextDrop& drop) {
  const ObjectGuard guard(this);
  EntryHost* host = GetEntryHost();
  if (!host || !TextFrame() || !MayChangeValue() || !CanTakeFocus(FocusReason::kClick)) return;
  SelectWindowEntry(host->GetEntryWindow());  // the text may come from another process
  // Activating can fail, remove the object or lead the focus elsewhere, and each of these ends the
  // drop.
  if (!host->ActivateObject(this, FocusReason::kClick) || !guard || !IsFocused()) return;
  if (!TextFrame() || TextFrame()->GetOption(kTextReadOnly)) return;
  const ObjectClip clip(*this);
  TextFrame()->TakeDrop(drop);
  SetModified(TextFrame()->IsModified());
  InvalidateVisible(false);
  CallObjectMethod(kEventTextChange);
}

// With the events that follow it. The object may be gone afterwards.
KeyResult VFormObject_TextEntry::ApplyKey(const EventRecord& event, uint8_t key) {
  EventRecord changed = event;
  // Only the low byte holds the character. A message of 0x0161 with the key 0x41 becomes 0x0141,
  // so the rest of the message is kept.
  changed.message = (event.message & ~0xFF) | key;
  VKeySwitch stroke(changed);
  // An unchanged key keeps the character it came with. For a replaced one the character is derived
  // anew, except for control codes below the space.
  if (changed.message != event.message && key >= ' ')
    stroke.SetCharacter(RetainTextConverter()->CharToUnicode(key));
  const KeyResult result = TextFrame()->HandleKey(stroke);
  SetModified(TextFrame()->IsModified());

  const ObjectGuard guard(this);
  GetEntryHost()->SetTypedKey(key);
  CallObjectMethod(kEventAfterKey, Preparation::kClearFieldMarks);
  // Navigation keys send no text change event. The result was taken before the events, so it can
  // be returned even if the object is gone.
  if (guard && !IsNavigationKey(key)) CallObjectMethod(kEventTextChange);
  return result;
}

std::bitset<256> VFormObject_TextEntry::GetKeySet() {
  std::bitset<256> keys = VFormObject::GetKeySet();
  const uint8_t type = GetValueType();
  const bool hasOneLine = IsAnyNumber(type) || type == kZvDate;  // Return would wipe it out
  // Return and Enter leave the set only where an editor of several lines holds text. Numbers and
  // dates keep both in the set, however high the object is.
  if (TextFrame() && TextFrame()->GetOption(kTextMultiLine) && !hasOneLine &&
      (Active() || FieldTypeOf() == kTextField))
    keys.reset(kReturnCharacter).reset(kEnterCharacter);
  return keys;
}

void VFormObject_TextEntry::Idle() {
  // The exchange empties fDrop first, so a drop is tried once even if it is refused. TakeDrop gets
  // a copy that doesn't belong to the object, which may be removed meanwhile.
  if (fDrop) return TakeDrop(*std::exchange(fDrop, std::nullopt));
  if (!TextFrame() || !ShowsFocus()) return;
  const ObjectClip clip(*this);
  TextFrame()->FocusIdle();
}

}  // namespace zv
