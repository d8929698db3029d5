/*
 * Reads and writes the value behind a form object, which is a variable for active objects and a
 * record's field for field objects. Reading tries the row cache while drawing is deferred, then
 * the variable, then the field; writing first forgets the cached value of the drawing row. Change
 * stamps let the object notice that its value was changed elsewhere, and a writer may adopt the
 * new stamp so as not to react to its own change. The text and number getters all go through
 * GetValue.
 */
#include <algorithm>

#include "data/records/field_conversion.h"
#include "data/records/past_open_records.h"
#include "data/records/row_records.h"
#include "data/structure/tables.h"
#include "forms/model/records/standard_action.h"
#include "forms/model/runtime/entry_observer.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_object.h"
#include "forms/model/runtime/value_text.h"
#include "lang/interp/values/field_value.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

TypedValue LongintValue(int32_t number) {
  TypedValue value{};
  value.type = kZvLongint;
  value.longint = number;
  return value;
}

// What is searched for in a field.
TypedValue CriterionValue(const EntryHost::Criterion& criterion, bool isBoolean) {
  if (isBoolean) return LongintValue(criterion.choice);
  TypedValue value{};
  value.type = kZvText;
  if (criterion.text) {
    const int32_t length = GetHandleSize(criterion.text.get());
    // The value refers to the criterion's own handle instead of copying the characters, and its
    // length is cut to kMaxTextLength. A criterion without text gives an empty text value.
    value.text = {static_cast<int16_t>(std::min(length, kMaxTextLength)), criterion.text.get()};
  }
  return value;
}

uint8_t ScopeOf(const ActiveObjectRecord& active) {
  return active.isInterprocess ? kInterprocessScope : kProcessScope;
}

// What shows a value of the record is as fixed as its texts are. What only leads somewhere isn't.
bool ShowsFixedValue(VFormObject& object) {
  constexpr DisplayType kHoldValues[] = {kRadioButtonDisplay,   kCheckBoxDisplay,
                                         kPopupDisplay5,        kRadioPictureDisplay,
                                         kThermometerDisplay,   kRulerDisplay,
                                         kDialDisplay,          kPictureMenuDisplay,
                                         kBevelCheckBoxDisplay, kBevelRadioButtonDisplay,
                                         kPopupListDisplay,     kHierarchicalPopupDisplay,
                                         kComboBoxDisplay,      kDropDownListDisplay};
  const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
  const bool holdsValue = active && active->standardAction == kNoAction &&
                          std::ranges::count(kHoldValues, active->displayType) > 0;
  EntryHost* host = holdsValue ? object.GetEntryHost() : nullptr;
  return host && !host->MayModify();
}

}  // namespace

VFormObject::FieldInfo VFormObject::GetFieldInfo() {
  const FieldObjectRecord* field = AsFieldRecord(&fRecord);
  if (!field) return {};
  if (field->table != 0) {
    const TableDefinition table = GetTable(field->table);
    // Rows in a form show its record as it is, and paper shows what methods have chosen.
    EntryHost* host = GetEntryHost();
    // Such a record isn't fetched: the caller gets the table's definition with a null buffer.
    // SetValue then writes nothing.
    const bool isOfOthers = host && &host->Context() == &fContext &&
                            IsOpenRecordOfOthers(fContext.GetTableNumber(), field->table);
    return {table, table && !isOfOthers ? GetRecordOfForm(&fContext, table) : nullptr,
            field->field};
  }
  // Table 0 stands for the table of the form's own context.
  VDBTableContext* records = fContext.GetTableContext();
  return {fContext.GetTable(), records ? records->GetRecordBuffer() : nullptr, field->field};
}

VariableEntry* VFormObject::FindVariable() {
  const ActiveObjectRecord* active = AsActiveRecord(&fRecord);
  VZvVariables* variables = active ? fContext.GetVariableTable(ScopeOf(*active)) : nullptr;
  return variables ? variables->FindVariableEntry(active->variable) : nullptr;
}

int32_t VFormObject::DrawingRow() const {
  ListHost* list = fContext.AsFormListContext();
  // Callers rely on this: a row other than kNoRow proves that there is a list context.
  return list ? list->GetDrawingRow() : kNoRow;
}

bool VFormObject::GetValue(TypedValue& value, bool* isDisabled, bool useCache) {
  // The value starts out undefined, so a caller that ignores a false result still finds a defined
  // state.
  MakeUndefined(value);
  if (isDisabled) *isDisabled = false;
  const int32_t row = DrawingRow();
  // The cache is read only while drawing is deferred, but further down it is filled on other reads
  // as well.
  if (useCache && fContext.IsDrawingDeferred()) {
    if (const VCVCache::Entry* shown = fCache.Fetch(row)) {
      CopyValue(shown->value, value);
      if (isDisabled) *isDisabled = shown->isDisabled;
      return true;
    }
  }
  bool disabled = false;
  if (const VariableEntry* variable = FindVariable()) {
    CopyValue(variable->value, value);
    // This is the variable's mark alone. IsDisabled also counts objects whose value may not be
    // modified.
    disabled = variable->flag;
  } else if (!ReadField(value)) {
    return false;
  }
  if (isDisabled) *isDisabled = disabled;
  if (useCache && row != kNoRow) fCache.Store(row, value, disabled);
  return true;
}

bool VFormObject::ReadField(TypedValue& value) {
  const FieldInfo info = GetFieldInfo();
  if (!info.definition.HasField(info.field)) return false;
  EntryHost* host = GetEntryHost();
  if (host && host->IsQueryByForm()) {
    // While searching, a field of another table has no value at all. A field of the right table
    // without a criterion falls through to the ordinary reading.
    if (info.definition != host->Context().GetTable()) return false;  // nothing is related to it
    const bool isBoolean = info.definition.Field(info.field).type == kBooleanField;
    if (const auto* criterion = host->GetCriterion(info.definition, info.field)) {
      value = CriterionValue(*criterion, isBoolean);
      return true;
    }
  }
  if (info.definition.Field(info.field).type == kInteger64Field) {
    ClearValue(fScratch);
    // The type is set beforehand because kKeepType makes the read go by it. As a real,
    // 9007199254740993 would come back as 9007199254740992.
    fScratch.type = kZvInteger64;  // a real would lose the last digits
  }
  // A result other than zero means that the field couldn't be read.
  if (GetFieldValueAsValue(info.definition, info.buffer, info.field, fScratch,
                           FieldRead::kKeepType))
    return false;
  CopyValue(fScratch, value);
  return true;
}

void VFormObject::SetValue(const TypedValue& value, bool followOwnChange) {
  fCache.Forget(DrawingRow());
  if (const ActiveObjectRecord* active = AsActiveRecord(&fRecord)) {
    // This must be asked before the assignment. If somebody else's change is still unseen, the
    // stamp isn't adopted below, so that change will still be noticed.
    const bool wasSeen = !HasValueChanged(false);
    VZvVariables* variables = fContext.GetVariableTable(ScopeOf(*active));
    if (!variables) return;
    variables->AssignVariable(active->variable, value, BooleanNumbers::kConverted);
    if (followOwnChange && wasSeen) fValueStamp = CurrentValueStamp();
    return;
  }
  const FieldInfo info = GetFieldInfo();
  if (!info.buffer || !info.definition.HasField(info.field)) return;
  // The observer is told while the buffer still holds the old value.
  if (auto* observer = dynamic_cast<EntryObserver*>(GetEntryHost()))
    observer->FieldWillChange(*info.buffer, info.field);
  // If the field doesn't take the value as it is, the value is converted to the field's own type
  // and stored in a second attempt. When the conversion fails, nothing more is tried.
  if (StoreValueInField(info.definition, info.buffer, info.field, value)) return;
  OwnedValue converted;
  MakeEmptyFieldValue(info.definition.Field(info.field).type, converted);
  if (ConvertValue(value, converted, BooleanNumbers::kConverted))
    StoreValueInField(info.definition, info.buffer, info.field, converted);
}

// The variable is created with the new value instead of being assigned to. The stamp isn't
// adopted, so a new one will show up as a change.
void VFormObject::ReplaceValue(OwnedValue value) {
  const ActiveObjectRecord* active = AsActiveRecord(&fRecord);
  VZvVariables* variables = active ? fContext.GetVariableTable(ScopeOf(*active)) : nullptr;
  fCache.Forget(DrawingRow());
  if (variables) variables->CreateVariable(active->variable, std::move(value));
}

void VFormObject::ChangeVariable(const std::function<void(TypedValue&)>& change,
                                 bool followOwnChange) {
  VariableEntry* variable = FindVariable();
  if (!variable) return;
  fCache.Forget(DrawingRow());
  const bool wasSeen = !HasValueChanged(false);
  change(variable->value);
  // The callback works on the value directly and past AssignVariable, so the stamp has to be
  // raised by hand. Otherwise HasValueChanged would miss the change.
  ++variable->changeStamp;
  if (followOwnChange && wasSeen) fValueStamp = CurrentValueStamp();
}

uint8_t VFormObject::GetValueType() {
  TypedValue value;
  GetValue(value);
  return value.type;
}

int32_t VFormObject::GetLongValue() {
  TypedValue value;
  GetValue(value);
  // A Boolean is turned into 1 or 0 here and doesn't go through the general conversion.
  // GetBoolValue relies on this.
  return value.type == kZvBoolean ? value.boolean != 0 : ValueToLongint(value);
}

double VFormObject::GetRealValue() {
  TypedValue value;
  GetValue(value);
  return value.type == kZvBoolean ? value.boolean != 0 : ValueToReal(value);
}

bool VFormObject::GetBoolValue() { return GetLongValue() != 0; }

// The stamp is adopted, so a control that sets its own number doesn't take it for a change from
// outside.
void VFormObject::SetLongValue(int32_t number) { SetValue(LongintValue(number), true); }

uint64_t VFormObject::CurrentValueStamp() {
  if (const VariableEntry* variable = FindVariable()) return variable->changeStamp;
  const FieldInfo info = GetFieldInfo();
  // An object with neither variable nor field has the stamp 0, so its value never seems to change
  // from one call to the next.
  return info ? GetFieldChangeStamp(info.buffer, info.field) : 0;
}

// With 4 remembered and a current stamp of 5 the answer is true. If remember is set, 5 is kept and
// the next call answers false.
bool VFormObject::HasValueChanged(bool remember) {
  const uint64_t stamp = CurrentValueStamp();
  const bool hasChanged = stamp != fValueStamp;
  const int32_t row = DrawingRow();
  // Rows drawn from the cache may show an older value, so they must not mark the newest one as
  // seen. The entered row is exempt from this.
  const bool readsCache = row != kNoRow && row != fContext.AsFormListContext()->GetEnteredRow() &&
                          fContext.IsDrawingDeferred();
  if (remember && !readsCache) fValueStamp = stamp;
  return hasChanged;
}

bool VFormObject::GetValueText(VString& text) {
  TypedValue value;
  GetValue(value);
  const ControlRecord* control = AsControlRecord(&fRecord);
  // An object that isn't a control, or has no entry part, uses an empty filter.
  const PView filter = control && control->entry ? PView(control->entry->filter) : PView();
  return WriteValueAsEntryText(value, filter, control ? PView(control->format) : PView(),
                               *fConverter, text);
}

bool VFormObject::FormatValueText(VString& text, int16_t* justification, bool useCache) {
  TypedValue value;
  GetValue(value, nullptr, useCache);
  int16_t ofValue = kJustOfSystem;
  // What is searched for may begin with a sign, and shows as it was typed.
  EntryHost* host = fRecord.kind == kFieldObject ? GetEntryHost() : nullptr;
  // The empty format applies only to fields during a query by form. Variables keep theirs.
  const PStr<255> format = host && host->IsQueryByForm() ? PStr<255>() : PStr<255>(GetFormatText());
  const bool hasText = WriteFormattedValue(value, format, *fConverter, text, &ofValue);
  if (justification) {
    // The object's own setting wins, and the one suggested by the value counts only when the
    // object leaves it to the system.
    const int16_t own = GetJustification();
    *justification = own != kJustOfSystem ? own : ofValue;
  }
  return hasText;
}

bool VFormObject::IsDisabled() {
  switch (fRecord.kind) {
    case kActiveObject: {
      const VariableEntry* variable = FindVariable();
      return (variable && variable->flag) || ShowsFixedValue(*this);
    }
    case kFieldObject:
    case kSubformObject:
    case kListBoxObject: return false;
    // Kinds that hold no value and can't be entered, such as lines and pictures, always count as
    // disabled.
    default: return true;
  }
}

void VFormObject::SetDisabled(bool disabled) {
  const ActiveObjectRecord* active = AsActiveRecord(&fRecord);
  VZvVariables* variables = active ? fContext.GetVariableTable(ScopeOf(*active)) : nullptr;
  if (!variables) return;
  VariableEntry* variable = variables->FindVariableEntry(active->variable);
  // The mark is kept on the variable, so one is created if it doesn't exist yet. Other objects
  // that show the same variable share the mark.
  if (!variable) variable = variables->CreateVariable(active->variable);
  if (variable) variables->SetVariableEntryMarks(*variable, {.flag = disabled});
}

}  // namespace zv
