#include "forms/model/runtime/control.h"

#include <algorithm>

#include "data/records/table_state.h"
#include "data/structure/structure_prefs.h"
#include "data/structure/tables.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "shell/design_host.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

bool IsRecordLocked(EntryHost& host, TableDefinition table) {
  const StructurePrefs* prefs = GetStructurePrefs();
  if (host.IsLocked() && !(prefs && prefs->entersLockedRecords)) return true;
  const TableState* state = StateOfTable(table->number);
  return table != host.Context().GetTable() && state && state->lockedByOther;
}

}  // namespace

VFormObject_Control::VFormObject_Control(VFormContext& context, ControlRecord& record, int32_t part)
    : VFormObject(context, record, part), fControl(record), fActive(AsActiveRecord(&record)) {}

VFormObject_Control::~VFormObject_Control() { DisposeTextFrame(); }

// --- Settings ---

template <class Value>
bool VFormObject_Control::Change(Value& stored, const Value& value) {
  if (stored == value) return false;
  stored = value;
  MarkDirty();
  return true;
}

void VFormObject_Control::SetJustification(int16_t justification, const VFormObjectRef*) {
  if (!IsText() && !HasDisplayType({kArrayDisplay, kComboBoxDisplay, kDropDownListDisplay})) return;
  if (Change(fControl.text.justification, justification) && TextFrame()) {
    VText shown;
    AlignTextFrame(GetFrameText(IsFocused(), shown));
  }
}

int16_t VFormObject_Control::GetJustification(const VFormObjectRef*) {
  return fControl.text.justification;
}

PStr<255> VFormObject_Control::GetFormatText(const VFormObjectRef*) {
  return FieldTypeOf() == kTextField ? PStr<255>() : fControl.format;
}

void VFormObject_Control::SetFormatText(PView format, const VFormObjectRef*) {
  fControl.format = format;
  fFormatChanged = TextFrame() != nullptr;
  MarkDirty(true);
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
  if (Change(fControl.text.backColour, back) || isNewFore) UpdateTextFrameEnterable();
}

bool VFormObject_Control::IsEnterable(const VFormObjectRef*) {
  if (HasDisplayType({kShownTextDisplay})) return false;
  if (fControl.entry) return fControl.entry->isEnterable;
  return !fActive || HasDisplayType({kEntryDisplay, kComboBoxDisplay});
}

void VFormObject_Control::SetEnterable(bool enterable, const VFormObjectRef*) {
  GetOrCreateEditHandle(true)->isEnterable = enterable;
  MarkDirty();
  if (fActive && IsText()) fActive->displayType = enterable ? kEntryDisplay : kShownTextDisplay;
  UpdateTextFrameEnterable();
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
  if (const FieldInfo info = GetFieldInfo(); info.definition.HasField(info.field))
    data.field = MakeFieldReference(info.definition, info.field);
  return data;
}

void VFormObject_Control::ShowHelpTip(Point) {
  if (!IsMouseOverFormWindow(GetContext())) return;
  const PStr<255> tip = gDesignHost.GetHelpTipText(*this);
  if (!tip.IsEmpty()) gDesignHost.ShowTipWindow(tip, GetWindowRect());
}

// --- Kind and focus ---

bool VFormObject_Control::HasDisplayType(std::initializer_list<DisplayType> types) const {
  return fActive && std::ranges::find(types, fActive->displayType) != types.end();
}

uint8_t VFormObject_Control::FieldTypeOf() {
  const FieldInfo info = GetFieldInfo();
  return info.definition.HasField(info.field) ? info.definition.Field(info.field).type
                                              : uint8_t{kZvUndefined};
}

bool VFormObject_Control::IsFieldEnterable() {
  EntryHost* host = GetEntryHost();
  const FieldInfo info = GetFieldInfo();
  if (!host || !info.definition.HasField(info.field)) return false;
  const FieldRecord& field = info.definition.Field(info.field);
  if (host->IsQueryByForm())
    return field.type != kPictureField && field.type != kSubtableField && field.type != kBlobField;
  if (!host->MayModify() || !(field.attributes & kFieldEnterable) ||
      IsRecordLocked(*host, info.definition))
    return false;
  // Some fields can only be filled in while the record is new.
  const bool mayChange = field.attributes & kFieldModifiable ||
                         info.definition != host->Context().GetTable() ||
                         (info.buffer && info.buffer->isNew);
  return mayChange && IsEnterable();
}

bool VFormObject_Control::MayChangeValue() {
  return fActive ? IsEnterable() && !IsDisabled() : IsFieldEnterable();
}

bool VFormObject_Control::IsTextEntryKind() {
  return HasDisplayType({kButtonDisplay, kInvisibleButtonDisplay, kHighlightButtonDisplay,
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

bool VFormObject_Control::AcceptsFocus(FocusReason reason) {
  EntryHost* host = GetEntryHost();
  if (!host || !host->MayModify()) return false;
  return (fActive ? !host->IsQueryByForm() : IsFieldEnterable()) && TakesFocus(reason, false);
}

bool VFormObject_Control::AcceptsFocusInOtherRow(FocusReason reason, int32_t) {
  return TakesFocus(reason, true);
}

bool VFormObject_Control::TakesFocus(FocusReason reason, bool inOtherRow) {
  if (reason == FocusReason::kKeyboard && !fControl.isTabStop) return false;
  if (!fActive) {
    const uint8_t type = FieldTypeOf();
    return type != kSubtableField && type != kBlobField &&
           (type != kBooleanField || fControl.takesFocus);
  }
  const bool always = HasDisplayType({kEntryDisplay, kHierarchicalListDisplay, kComboBoxDisplay});
  const bool ifAsked =
      IsPopupListRecord(*fActive) || HasDisplayType({kButtonDisplay, kDefaultButtonDisplay,
                                                     kRadioButtonDisplay, kCheckBoxDisplay});
  if (fActive->variable.IsEmpty() || !(always || (ifAsked && fControl.takesFocus))) return false;
  if (inOtherRow) return true;
  TypedValue value;
  bool isDisabled = false;
  GetValue(value, &isDisabled);
  return !isDisabled && (fActive->displayType != kComboBoxDisplay || IsChoiceArray(value));
}

// Radio buttons of a group have the same number, or variables that begin with the same letter.
bool VFormObject_Control::IsInSameGroup(VFormObject& other) {
  const ActiveObjectRecord* theirs = AsActiveRecord(&other.GetRecord());
  if (!HasDisplayType({kRadioButtonDisplay, kRadioPictureDisplay, kBevelRadioButtonDisplay}) ||
      !theirs || theirs->displayType != fActive->displayType)
    return false;
  const StructurePrefs* prefs = IsInDialog() ? nullptr : GetStructurePrefs();
  if (prefs && prefs->NumbersRadioGroups())
    return fActive->radioGroup != 0 && fActive->radioGroup == theirs->radioGroup;
  const PView own = fActive->variable, name = theirs->variable;
  return !own.empty() && !name.empty() &&
         UpperChar(static_cast<uint8_t>(own[0])) == UpperChar(static_cast<uint8_t>(name[0]));
}

bool VFormObject_Control::IsInIdleRow() const {
  return IsInRowBand(false) && GetContext().AsFormListContext()->GetEnteredRow() == kNoRow;
}

bool VFormObject_Control::IsInOtherRow() const {
  if (!IsInRowBand(false)) return false;
  ListHost* list = GetContext().AsFormListContext();
  return list->GetDrawingRow() != list->GetEnteredRow();
}

bool VFormObject_Control::IsInDialog() const {
  return GetContext().GetTopContext().GetDialogContext() != nullptr;
}

}  // namespace zv
