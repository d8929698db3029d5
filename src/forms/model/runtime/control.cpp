#include "forms/model/runtime/control.h"

#include <algorithm>

#include "data/structure/tables.h"
#include "forms/look/look_context.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/form_context.h"
#include "lang/values/value_ops.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

bool IsOneOf(DisplayType type, std::initializer_list<DisplayType> types) {
  return std::ranges::find(types, type) != types.end();
}

bool IsTextDisplay(DisplayType type) {
  return IsOneOf(type, {kEntryDisplay, kShownTextDisplay, kArrayDisplay, kComboBoxDisplay,
                        kDropDownListDisplay});
}

}  // namespace

VFormObject_Control::VFormObject_Control(VFormContext& context, ControlRecord& record, int32_t part)
    : VFormObject(context, record, part), fControl(record), fActive(AsActiveRecord(&record)) {}

VFormObject_Control::~VFormObject_Control() { DestroyFrame(fEditor.get()); }

// --- Settings ---

template <class Value>
bool VFormObject_Control::Change(Value& stored, const Value& value) {
  if (stored == value) return false;
  stored = value;
  MarkDirty();
  return true;
}

void VFormObject_Control::SetFontNumber(int16_t font, const VFormObjectRef*) {
  if (Change(fControl.text.font, font)) ApplyTextStyle();
}

void VFormObject_Control::SetFontSize(int16_t size, const VFormObjectRef*) {
  if (Change(fControl.text.size, size)) ApplyTextStyle();
}

void VFormObject_Control::SetFontStyle(uint8_t face, const VFormObjectRef*) {
  if (Change(fControl.text.face, face)) ApplyTextStyle();
}

void VFormObject_Control::SetColours(int32_t fore, int32_t, int32_t back, int32_t,
                                     const VFormObjectRef*) {
  const bool isNewFore = Change(fControl.text.foreColour, fore);
  if (Change(fControl.text.backColour, back) || isNewFore) ApplyEditorColours();
}

void VFormObject_Control::SetJustification(int16_t justification, const VFormObjectRef*) {
  MarkDirty();
  if (VFilteredTextEdit* editor = Editor()) {
    const VNoDrawFrameTextEdit quiet(editor);
    editor->SetAlignment(AlignmentOf(justification));
  }
  if (!fActive || IsTextDisplay(fActive->displayType)) fControl.text.justification = justification;
}

int16_t VFormObject_Control::GetJustification(const VFormObjectRef*) {
  return fControl.text.justification;
}

PStr<255> VFormObject_Control::GetFormatText(const VFormObjectRef*) {
  return FieldTypeOf() == kTextField ? PStr<255>() : fControl.format;
}

void VFormObject_Control::SetFormatText(PView format, const VFormObjectRef*) {
  fControl.format = format;
  fFormatChanged = Editor() != nullptr;
  MarkDirty(true);
}

bool VFormObject_Control::IsEnterable(const VFormObjectRef*) {
  if (fControl.entry) return fControl.entry->isEnterable;
  return !fActive || IsOneOf(fActive->displayType, {kEntryDisplay, kComboBoxDisplay});
}

void VFormObject_Control::SetEnterable(bool enterable, const VFormObjectRef*) {
  GetOrCreateEditHandle(true)->isEnterable = enterable;
  MarkDirty();
  if (fActive && fActive->displayType <= kShownTextDisplay)
    fActive->displayType = enterable ? kEntryDisplay : kShownTextDisplay;
  ApplyEditorColours();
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
  if (const FieldInfo info = GetFieldInfo())
    data.field = MakeFieldReference(info.definition, info.field);
  return data;
}

// --- Kind and focus ---

uint8_t VFormObject_Control::FieldTypeOf() {
  const FieldInfo info = GetFieldInfo();
  return info.definition.HasField(info.field) ? info.definition.Field(info.field).type
                                              : uint8_t{kZvUndefined};
}

bool VFormObject_Control::IsTextEntryKind() {
  return fActive && IsOneOf(fActive->displayType,
                            {kButtonDisplay, kInvisibleButtonDisplay, kHighlightButtonDisplay,
                             kTabControlDisplay, kPopupListDisplay, kComboBoxDisplay,
                             kDropDownListDisplay, kDefaultButtonDisplay});
}

bool VFormObject_Control::IsEnterableKind() {
  return !fActive || fActive->displayType == kShownTextDisplay || !IsDisabled();
}

bool VFormObject_Control::IsEnterableInOtherRow(int32_t) {
  if (fActive) return fActive->displayType != kShownTextDisplay;
  if (!IsEnterable()) return false;
  constexpr uint8_t kNeeded = kFieldEnterable | kFieldModifiable;
  const FieldInfo info = GetFieldInfo();
  return !info.definition.HasField(info.field) ||
         (info.definition.Field(info.field).attributes & kNeeded) == kNeeded;
}

// Whether the user may enter something in the field now.
bool VFormObject_Control::IsFieldEnterable() {
  EntryHost* host = GetEntryHost();
  const FieldInfo info = GetFieldInfo();
  if (!host || !info.definition.HasField(info.field)) return false;
  const FieldRecord& field = info.definition.Field(info.field);
  if (host->IsQueryByForm())
    return field.type != kPictureField && field.type != kSubtableField && field.type != kBlobField;
  if (!host->MayModify() || host->IsLocked() || !(field.attributes & kFieldEnterable)) return false;
  // Some fields can only be filled in while the record is new.
  const bool mayChange = field.attributes & kFieldModifiable ||
                         info.definition != host->Context().GetTable() ||
                         (info.buffer && info.buffer->isNew);
  return mayChange && IsEnterable();
}

bool VFormObject_Control::AcceptsFocus(FocusReason reason) {
  EntryHost* host = GetEntryHost();
  if (!host || !host->MayModify()) return false;
  if (!fActive) return IsFieldEnterable() && TakesFocus(reason, false);
  return !host->IsQueryByForm() && TakesFocus(reason, false);
}

bool VFormObject_Control::AcceptsFocusInOtherRow(FocusReason reason, int32_t) {
  return TakesFocus(reason, true);
}

bool VFormObject_Control::TakesFocus(FocusReason reason, bool inOtherRow) {
  const bool isStop = fControl.isTabStop || reason != FocusReason::kKeyboard;
  if (!fActive) {
    const uint8_t type = FieldTypeOf();
    if (type == kSubtableField || type == kBlobField) return false;
    return isStop && (type != kBooleanField || fControl.takesFocus);
  }
  const DisplayType type = fActive->displayType;
  const bool always = IsOneOf(type, {kEntryDisplay, kHierarchicalListDisplay, kComboBoxDisplay});
  if (!isStop || !(fControl.takesFocus || always) || fActive->variable.IsEmpty()) return false;
  if (type == kDropDownListDisplay && !IsPopupListRecord(GetRecord())) return false;
  const bool isKind =
      always || IsOneOf(type, {kButtonDisplay, kRadioButtonDisplay, kCheckBoxDisplay,
                               kPopupListDisplay, kDropDownListDisplay, kDefaultButtonDisplay});
  if (!isKind || inOtherRow) return isKind;
  return !IsDisabled() && (type != kComboBoxDisplay || IsArrayType(GetValueType()));
}

// Radio buttons of a group have the same number, or variables that begin with the same letter.
bool VFormObject_Control::IsInSameGroup(VFormObject& other) {
  const ActiveObjectRecord* theirs = AsActiveRecord(&other.GetRecord());
  if (!fActive || !theirs || theirs->displayType != fActive->displayType ||
      !IsOneOf(fActive->displayType,
               {kRadioButtonDisplay, kRadioPictureDisplay, kBevelRadioButtonDisplay}))
    return false;
  EntryHost* host = GetEntryHost();
  const bool isDialog = host && host->Context().GetDialogContext();
  if (!isDialog && (fActive->radioGroup != 0 || theirs->radioGroup != 0))
    return fActive->radioGroup == theirs->radioGroup;
  const PView own = fActive->variable, name = theirs->variable;
  return !own.empty() && !name.empty() &&
         CompareKeyStrings(own.substr(0, 1), name.substr(0, 1)) == kTextsEqual;
}

}  // namespace zv
