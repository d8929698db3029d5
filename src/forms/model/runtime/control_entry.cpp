// Entering text in a control.
#include "forms/model/runtime/control.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"
#include "platform/ui_scrap.h"
#include "toolbox/controls/bridge/cursor.h"
#include "toolbox/core/keys.h"
#include "toolbox/core/window_help.h"
#include "toolbox/system/host/system_services.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

// Keys that only move the caret.
bool IsNavigationKey(uint8_t key) {
  switch (key) {
    case kHomeCharacter:
    case kEndCharacter:
    case kPageUpCharacter:
    case kPageDownCharacter:
    case kLeftArrowCharacter:
    case kRightArrowCharacter:
    case kUpArrowCharacter:
    case kDownArrowCharacter: return true;
    default: return false;
  }
}

bool ClipboardHas(uint32_t type) {
  ScrapRef scrap;
  int32_t size = 0;
  return !GetCurrentScrap(&scrap) && !GetScrapFlavorSize(scrap, type, &size) && size > 0;
}

}  // namespace

bool VFormObject_Control::IsModified() const {
  return Editor() ? Editor()->IsModified() : fControl.isModified;
}

void VFormObject_Control::SetModified(bool modified) {
  fControl.isModified = modified;
  if (VFilteredTextEdit* editor = Editor()) editor->SetModified(modified);
}

// --- Beginning and end ---

void VFormObject_Control::GainFocus(FocusReason reason) {
  const ObjectGuard guard(this);
  if (reason != FocusReason::kRestored) CallObjectMethod(kEventGainFocus);
  if (!guard) return;
  EntryHost* host = GetEntryHost();
  if (host) host->ClearPendingValue();
  InvalidateVisible(false);
  VFilteredTextEdit* editor = Editor();
  if (!editor) return;

  if (fControl.entry) editor->SetFilterFormat(fControl.entry->filter);
  const FieldInfo info = GetFieldInfo();
  if (FieldTypeOf() == kAlphaField && !editor->GetMask().IsTemplate())
    editor->SetMaxLength(info.definition.Field(info.field).length);
  LoadEditor(true);
  editor->SetFocusState(true);
  editor->SetOption(kTextSelectionWhenInactive, true);
  if (reason != FocusReason::kClick) editor->SelectAll();
  if (IsFormWindowActive(GetContext()))
    VSystem::SetCurrentScript(RetainTextConverter()->GetDialect());
  if (reason != FocusReason::kClick && reason != FocusReason::kRestored && IsEnterable())
    ShowChoicesOnEntry();
}

bool VFormObject_Control::LoseFocus(bool validated) {
  const ObjectGuard guard(this);
  if (validated) {
    CallObjectMethod(kEventLoseFocus, Preparation::kResetModifiedFlags);
    if (!guard) return true;
    const bool accepted = Validate(false);
    if (!guard) return true;
    if (!accepted) return false;
  }
  if (VFilteredTextEdit* editor = Editor()) {
    editor->SetFilterFormat({});
    LoadEditor(false);
    editor->SetFocusState(false);
    editor->SetOption(kTextSelectionWhenInactive, false);
  }
  InvalidateVisible(false);
  if (EntryHost* host = GetEntryHost()) host->ClearPendingValue();
  return true;
}

bool VFormObject_Control::Validate(bool) {
  EntryHost* host = GetEntryHost();
  if (!host || !Editor() || !IsModified()) return true;
  VText typed;
  GetEditText(typed);
  const FieldInfo info = GetFieldInfo();
  if (host->IsQueryByForm() && info) {
    if (EntryHost::Criterion* criterion = host->GetCriterion(info.definition, info.field))
      criterion->text = typed.ToNewHandle(kMacCharSet, false);
    return true;
  }

  const ObjectGuard guard(this);
  bool accepted = host->StoreTypedText(*this);
  if (accepted && guard && info) host->LookUpRelatedRecord(*this);
  if (accepted && guard && IsFocused()) {
    host->ExecuteEvent(kEventDataChange, this, &GetContext());
    accepted = !guard || !host->IsRejectedObject(*this);
  }
  if (!guard) return true;
  // What was refused stays, to be corrected.
  if (VFilteredTextEdit* editor = Editor();
      editor && !accepted && IsFocused() && !editor->GetMask().IsTemplate()) {
    SetEditText(typed);
    editor->SelectAll();
  }
  SetModified(!accepted);
  return accepted;
}

void VFormObject_Control::ShowChoicesOnEntry() {
  if (IsOptionKeyDown() || !Editor()) return;
  const FieldInfo info = GetFieldInfo();
  const bool hasList =
      (fControl.entry && fControl.entry->choiceList != DisplayAttributes::kNoList) ||
      (info.definition.HasField(info.field) &&
       info.definition.Field(info.field).attributes & kFieldHasChoiceList);
  if (EntryHost* host = GetEntryHost(); host && hasList) host->ChooseFromList(*this);
}

// --- Keys ---

void VFormObject_Control::TextKeyDown(const EventRecord& event) {
  EntryHost* host = GetEntryHost();
  if (!host || !Editor()) return;
  const auto typed = static_cast<uint8_t>(event.message & 0xFF);
  const ObjectGuard guard(this);
  int32_t start, end;
  Editor()->GetSelection(start, end);
  host->SetTypedKey(typed);
  CallObjectMethod(kEventBeforeKey, Preparation::kClearFieldMarks);
  if (!guard || !Editor()) return;

  const uint8_t key = host->GetTypedKey();
  KeyResult result = kKeyUsed;
  if (key == kEnterCharacter && typed != key) return host->MoveFocus(true);
  if (key != 0) {
    EventRecord changed = event;
    changed.message = (event.message & ~uint32_t{0xFF}) | key;
    VKeySwitch stroke(changed);
    if (key != typed && !IsNavigationKey(key))
      stroke.SetCharacter(RetainTextConverter()->CharToUnicode(key));
    Editor()->SetSelection(start, end);  // a method may have moved it
    result = Editor()->HandleKey(stroke);
    host->SetTypedKey(key);
    CallObjectMethod(kEventAfterKey, Preparation::kClearFieldMarks);
    if (guard && !IsNavigationKey(key)) RunEditEvent();
    if (!guard || !Editor()) return;
  }
  if (!IsNavigationKey(key)) SetModified(true);
  if (result == kKeyLeavesForward) host->MoveFocus(false);
}

std::bitset<256> VFormObject_Control::GetKeySet() {
  std::bitset<256> keys = VFormObject::GetKeySet();
  const VFilteredTextEdit* editor = Editor();
  const bool keepsReturn = editor && editor->GetOption(kTextMultiLine) &&
                           (fActive || GetFieldInfo().field != 0) && FieldTypeOf() != kAlphaField;
  if (keepsReturn) keys.reset(kReturnCharacter).reset(kEnterCharacter);
  return keys;
}

// --- Edit commands ---

// The method may end the object.
bool VFormObject_Control::RunEditEvent() {
  const ObjectGuard guard(this);
  CallObjectMethod(kEventTextChange);
  return guard.get() != nullptr;
}

EditStatus VFormObject_Control::GetEditStatus() {
  const VFilteredTextEdit* editor = Editor();
  if (!editor) {
    const bool isPicture = GetValueType() == kZvPicture;
    return {.cut = isPicture, .copy = isPicture, .paste = ClipboardHas("PICT"_4), .clear = true};
  }
  int32_t start, end;
  editor->GetSelection(start, end);
  const bool mayChange = !editor->GetOption(kTextReadOnly);
  const bool mayCopy = end > start && !editor->GetOption(kTextPassword);
  return {.undo = editor->CanUndo(),
          .redo = editor->CanRedo(),
          .cut = mayCopy && mayChange,
          .copy = mayCopy,
          .paste = mayChange && ClipboardHas("TEXT"_4),
          .clear = mayChange,
          .selectAll = true};
}

void VFormObject_Control::Undo() {
  if (!Editor()) return;
  Editor()->Undo();
  RunEditEvent();
}

void VFormObject_Control::Redo() {
  if (!Editor()) return;
  Editor()->Redo();
  RunEditEvent();
}

void VFormObject_Control::Cut() {
  if (!Editor()) return VFormObject::Cut();
  Editor()->Cut();
  RunEditEvent();
}

void VFormObject_Control::Copy() {
  if (Editor()) return Editor()->Copy();
  constexpr int32_t kTrailerSize = 6;  // of the picture's place in the object
  TypedValue value;
  GetValue(value);
  if (value.type != kZvPicture || !value.bytes.data) return;
  const int32_t size = GetHandleSize(value.bytes.data) - kTrailerSize;
  ScrapRef scrap;
  if (size <= 0 || ClearCurrentScrap() || GetCurrentScrap(&scrap)) return;
  PutScrapFlavor(scrap, "PICT"_4, 0, size, *value.bytes.data);
}

void VFormObject_Control::Paste() {
  if (!Editor()) return;
  Editor()->Paste();
  RunEditEvent();
}

void VFormObject_Control::Clear() {
  if (VFilteredTextEdit* editor = Editor()) {
    editor->Clear(false);
    RunEditEvent();
    return;
  }
  const bool mayChange = fActive ? IsEnterable() && !IsDisabled() : IsFieldEnterable();
  if (!mayChange || GetValueType() != kZvPicture) return;
  OwnedValue empty;
  empty.type = kZvPicture;
  empty.bytes = {};
  SetValue(empty, false);
  SetModified(true);
  InvalidateVisible(false);
  CallObjectMethod(kEventDataChange);
}

void VFormObject_Control::SelectAll() {
  if (Editor()) Editor()->SelectAll();
}

void VFormObject_Control::SetSelection(int32_t start, int32_t end) {
  if (!Editor()) return;
  Editor()->SetSelection(start, end);
  Editor()->ScrollToSelection(false, true, true);
}

bool VFormObject_Control::GetEditText(VString& text) {
  text.Empty();
  if (Editor()) Editor()->GetText(text);
  return Editor() != nullptr;
}

void VFormObject_Control::SetEditText(const VString& text) {
  const VNoDrawFrameTextEdit quiet(Editor());
  if (Editor()) Editor()->SetText(text);
}

bool VFormObject_Control::IsEditFrameLocked() {
  return Editor() && Editor()->GetOption(kTextReadOnly);
}

// --- The window ---

void VFormObject_Control::Activate(bool active, bool takeFocus) {
  if (!IsFocused()) return;
  const bool countsAsActive = !takeFocus || IsFormWindowActive(GetContext());
  if (Editor() && countsAsActive) Editor()->SetFocusState(active);
  InvalidateVisible(false);
}

void VFormObject_Control::Idle() {
  if (Editor() && IsFormWindowActive(GetContext())) Editor()->FocusIdle();
}

void VFormObject_Control::AdjustCursor(Point point) {
  if (Editor() && CanTakeFocus(FocusReason::kClick)) {
    VClic click;
    Editor()->AdjustCursor(click);
  } else {
    VFormObject::AdjustCursor(point);
  }
}

}  // namespace zv
