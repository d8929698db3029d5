#include "forms/runtime/entry/linked_record.h"

#include <tuple>
#include <vector>

#include "data/records/auto_relations.h"
#include "data/records/current_record.h"
#include "data/records/data_host.h"
#include "data/records/entered_record.h"
#include "data/records/field_conversion.h"
#include "data/records/record_buffer.h"
#include "data/records/record_host.h"
#include "data/records/related_records.h"
#include "data/records/tables_aside.h"
#include "data/structure/tables.h"
#include "forms/runtime/entry/entry_loop.h"
#include "forms/runtime/entry/entry_validation.h"
#include "resources/forms/entry.h"
#include "shell/dialogs.h"

namespace zv {
namespace {

// Nothing was entered: that names no record.
bool IsEmpty(const TypedValue& value) {
  switch (value.type) {
    case kZvAlpha:
    case kZvString: return ValueText(value).empty();
    case kZvDate: return value.date.day == 0;
    case kZvReal: return value.real == 0;
    case kZvInteger64: return value.integer64 == 0;
    default: return ValueToLongint(value) == 0;
  }
}

bool UserWantsRecord(PView table) {
  constexpr int16_t kMovableDialog = 5;
  const OwnedDialog dialog = NewDialogContext(DialogVariables::kOwn);
  SetDialogTextVariable(*dialog, "mess0", table);
  if (!OpenDialogByName(*dialog, "CreateLinkedRecord",
                        {.mode = DialogMode::kModal, .windowType = kMovableDialog}))
    return false;
  DialogPass pass;
  do pass = RunModalDialog(*dialog);
  while (!pass.ended);
  return !pass.cancelled;
}

// The record that the relation has found, or that the user chooses now.
RelatedRecordChoice FindRecord(const FieldRecord& field, bool isAutomatic,
                               const TypedValue& value) {
  const RelatedField related = field.related;
  if (isAutomatic) return {StateOfTable(related.table)->record};
  return gDataHost.SelectRecord(related.table, related.field, field.relationChoice, value);
}

bool EnterRecord(const RelatedField& related, const TypedValue& value) {
  const TableDefinition definition = GetTable(related.table);
  LoadRecord(kNewRecord, related.table);
  TableState& state = *StateOfTable(related.table);
  if (!state.buffer) return false;
  if (SetRelatedValue(definition, *state.buffer, related.field, value))
    state.buffer->changed.reset(related.field);  // default values are for fields that are marked
  const bool isStored = RunRecordEntry(definition) && state.record >= 0;
  SelectedForRecords().Add(related.table);
  if (!isStored) {
    UnloadCurrentRecord(related.table);
    return false;
  }
  // The form has shown what belongs to the record before.
  std::ignore =
      LoadRelatedRecords(related.table, {.manyToOne = true}, definition, state.buffer.get());
  return true;
}

// Of the records that the form shows, those to which the new one leads follow it. What was changed
// in one that the form's record doesn't lead to any more waits for the form.
TableSet TablesThatStay(TableDefinition form, int16_t related) {
  TableSet stay, follow;
  follow.Add(related);
  MarkRelatedTables(follow, GetTable(related));
  MarkRelatedTables(stay, form);
  for (TableState* state : StatesOf(follow)) {
    stay.Remove(state->table);
    if (IsReachedFromForms(form ? form->number : int16_t{0}, state->table)) continue;
    KeepChangedRecord(*state);
    UnloadCurrentRecord(state->table);
  }
  return stay;
}

// As behind a method of the form, whose record it works for.
bool EnterRecordFor(TableDefinition form, const RelatedField& related, const TypedValue& value) {
  const TableSet stay = TablesThatStay(form, related.table);
  const EnteredRecords formsOwn(stay, form ? form->number : int16_t{0});
  std::vector<int16_t> withoutRecord;
  for (const TableState* state : StatesOf(stay))
    state->isLoaded ? KeepEnteredRecord(*state) : withoutRecord.push_back(state->table);
  const bool isEntered = EnterRecord(related, value);
  for (const int16_t table : withoutRecord) UnloadCurrentRecord(table);
  return isEntered;
}

// The user may have given it another key, or a method another record.
void TakeKey(VFormObject& object, const RelatedField& related) {
  const VFormObject::FieldInfo info = object.GetFieldInfo();
  const TableDefinition target = GetTable(related.table);
  TypedValue before, key;
  GetRecordFieldValue(info.definition, info.buffer, info.field, before);
  GetRecordFieldValue(target, GetCurrentRecordBuffer(target), related.field, key);
  if (info.buffer && !HaveSameValue(before, key))
    std::ignore = SetRelatedValue(info.definition, *info.buffer, info.field, key);
}

}  // namespace

bool CreateLinkedRecord(VFormObject& object) {
  constexpr uint16_t kOffersRecord = 0x4000;
  const VFormObject::FieldInfo info = object.GetFieldInfo();
  if (!info.buffer || !info.definition.HasField(info.field)) return true;
  const FieldRecord& field = info.definition.Field(info.field);
  if (!IsIndexableType(field.type) || !field.RelatesToRecord() || !(field.display & kOffersRecord))
    return true;
  const RelatedField related = field.related;
  // Records that are being entered already keep their place.
  if (gRecordHost.Current().tablesLeftAlone.Has(related.table)) return true;
  // Who may not see them would make a second one.
  if (!MayAccessRecords(related.table, RecordAccess::kLoad)) return true;
  const bool isAutomatic = IsFieldFlagged(info.definition, info.field);
  TypedValue read;
  GetRecordFieldValue(info.definition, info.buffer, info.field, read);
  const OwnedValue value = OwnedValue::CopyOf(read);
  const bool isNeeded = (isAutomatic && !IsEmpty(value)) || field.attributes & kFieldMandatory;
  if (!isNeeded) return true;
  const RelatedRecordChoice found = FindRecord(field, isAutomatic, value);
  if (found.hasFailed) return false;
  if (found.record >= 0) return true;

  // An emptied field may be left, but OK asks for its value.
  if (!MayAccessRecords(related.table, RecordAccess::kCreate))
    return IsEmpty(value) || RefuseEntry(kNoSuchRecordText);
  if (!UserWantsRecord(GetTableName(related.table)) ||
      !EnterRecordFor(object.GetContext().GetTable(), related, value))
    return false;
  TakeKey(object, related);
  return true;
}

}  // namespace zv
