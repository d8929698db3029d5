/*
 * Holds what fields and active objects share: the settings in their record, the data they stand
 * for, and whether they take the focus. A font, alignment or colour that differs is stored, marks
 * the object dirty and lets the kind react through StyleChanged. The focus depends on what the
 * kind answers in TakesFocus, together with the record's settings, the reason, and whether the
 * form is a dialog.
 */
#include "forms/model/runtime/control.h"

#include "data/structure/tables.h"
#include "forms/model/runtime/form_context.h"
#include "shell/design_host.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {

// Settings stay in the record, which must outlive the object; for a field fActive is null.
VFormObject_Control::VFormObject_Control(VFormContext& context, ControlRecord& record, int32_t part)
    : VFormObject(context, record, part), fControl(record), fActive(AsActiveRecord(&record)) {}

// --- Settings ---

template <class Value>
bool VFormObject_Control::Change(Value& stored, const Value& value) {
  // An equal value is no change: nothing is marked dirty, and the caller needn't react.
  if (stored == value) return false;
  stored = value;
  MarkDirty();
  return true;
}

void VFormObject_Control::SetJustification(int16_t justification, const VFormObjectRef*) {
  if (HasAlignment() && Change(fControl.text.justification, justification)) StyleChanged();
}

int16_t VFormObject_Control::GetJustification(const VFormObjectRef*) {
  return fControl.text.justification;
}

PStr<255> VFormObject_Control::GetFormatText(const VFormObjectRef*) {
  // For a text field the format in the record is ignored.
  return FieldTypeOf() == kTextField ? PStr<255>() : fControl.format;
}

void VFormObject_Control::SetFormatText(PView format, const VFormObjectRef*) {
  fControl.format = format;
  MarkDirty(true);
}

void VFormObject_Control::SetFontNumber(int16_t font, const VFormObjectRef*) {
  if (Change(fControl.text.font, font)) StyleChanged();
}

void VFormObject_Control::SetFontSize(int16_t size, const VFormObjectRef*) {
  if (Change(fControl.text.size, size)) StyleChanged();
}

void VFormObject_Control::SetFontStyle(uint8_t face, const VFormObjectRef*) {
  if (Change(fControl.text.face, face)) StyleChanged();
}

void VFormObject_Control::SetColours(int32_t fore, int32_t, int32_t back, int32_t,
                                     const VFormObjectRef*) {
  // Stored first, on its own, because with both calls joined by || a new fore colour would skip
  // storing the back colour.
  const bool isNewFore = Change(fControl.text.foreColour, fore);
  if (Change(fControl.text.backColour, back) || isNewFore) StyleChanged();
}

bool VFormObject_Control::IsEnterable(const VFormObjectRef*) {
  return fControl.entry && fControl.entry->isEnterable;
}

void VFormObject_Control::SetEnterable(bool enterable, const VFormObjectRef*) {
  GetOrCreateEditHandle(true)->isEnterable = enterable;
  MarkDirty();
  StyleChanged();
}

void VFormObject_Control::SetEntryFilter(PView filter, const VFormObjectRef*) {
  GetOrCreateEditHandle(true)->filter = filter;
  MarkDirty();
}

void VFormObject_Control::SetChoiceList(int16_t id, const VFormObjectRef*) {
  GetOrCreateEditHandle(true)->choiceList = id;
}

DataDesignation VFormObject_Control::GetDesignation() {
  DataDesignation data;
  if (fActive) {
    data.kind = DataDesignation::kVariable;
    data.variable.name = fActive->variable;
    data.variable.scope = fActive->isInterprocess ? kInterprocessScope : kProcessScope;
    return data;
  }
  data.kind = DataDesignation::kField;
  // A field number that the definition doesn't have leaves the reference unset.
  if (const FieldInfo info = GetFieldInfo(); info.definition.HasField(info.field))
    data.field = MakeFieldReference(info.definition, info.field);
  return data;
}

void VFormObject_Control::ShowHelpTip(Point) {
  if (!IsMouseOverFormWindow(GetContext())) return;
  const HelpTipRef& help = fControl.helpTip;
  // A list number of 0 leaves the tip to the design host; an empty tip opens no window.
  const PStr<255> tip = help.stringList != 0 ? GetIndexedString(help.stringList, help.stringItem)
                                             : gDesignHost.GetHelpTipText(*this);
  if (!tip.IsEmpty()) gDesignHost.ShowTipWindow(tip, GetWindowRect());
}

// --- Kind and focus ---

uint8_t VFormObject_Control::FieldTypeOf() {
  const FieldInfo info = GetFieldInfo();
  return info.definition.HasField(info.field) ? info.definition.Field(info.field).type
                                              : uint8_t{kZvUndefined};
}

uint8_t VFormObject_Control::GetStandardAction() const {
  // Action 35 and above read as 0, and so does any action where the kind has none.
  constexpr uint8_t kLastAction = 34;
  return fActive && HasStandardAction() && fActive->standardAction <= kLastAction
             ? fActive->standardAction
             : uint8_t{0};
}

bool VFormObject_Control::IsEnterableKind() { return !IsDisabled(); }

bool VFormObject_Control::IsEnterableInOtherRow(int32_t) { return true; }

bool VFormObject_Control::AcceptsFocus(FocusReason reason) {
  EntryHost* host = GetEntryHost();
  // The host comes first, as the next questions are put to it. While a search is being entered,
  // the focus is refused here.
  return host && host->MayModify() && !host->IsQueryByForm() && TakesFocusFor(reason) &&
         !IsDisabled();
}

// Neither the host nor the disabled state is asked, only kind and settings.
bool VFormObject_Control::AcceptsFocusInOtherRow(FocusReason reason, int32_t) {
  return TakesFocusFor(reason);
}

bool VFormObject_Control::TakesFocusFor(FocusReason reason) {
  // Comes before the rest, so an active object without a variable takes no focus even in a dialog.
  if (fActive && fActive->variable.IsEmpty()) return false;
  const Focus focus = TakesFocus();
  // In the program's dialogs keys reach all that can be pressed.
  if (focus == Focus::kIfAsked && IsInDialog() && (reason == FocusReason::kKeyboard || IsFocused()))
    return true;
  // Counts for the keyboard alone; in dialogs, kinds that take the focus if asked have passed
  // already.
  if (reason == FocusReason::kKeyboard && !fControl.isTabStop) return false;
  return focus == Focus::kAlways || (focus == Focus::kIfAsked && fControl.takesFocus);
}

bool VFormObject_Control::IsInIdleRow() const {
  return IsInRowBand(false) && GetContext().AsFormListContext()->GetEnteredRow() == kNoRow;
}

bool VFormObject_Control::IsInOtherRow() const {
  if (!IsInRowBand(false)) return false;
  ListHost* list = GetContext().AsFormListContext();
  // Drawing row 3 while row 5 is entered is another row; so is row 3 while none is entered.
  return list->GetDrawingRow() != list->GetEnteredRow();
}

bool VFormObject_Control::IsInDialog() const {
  // The topmost context is asked, so an object in a form nested in a dialog counts as well.
  return GetContext().GetTopContext().GetDialogContext() != nullptr;
}

}  // namespace zv
