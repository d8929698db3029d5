// Fields that must not be empty when a record is accepted: by the structure, or by the form.
#include "forms/runtime/entry/mandatory_fields.h"

#include "data/records/record_buffer.h"
#include "data/structure/tables.h"
#include "forms/model/runtime/form_object_ref.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/values/value_ops.h"
#include "resources/forms/entry.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/screen/alerts.h"

namespace zv {
namespace {

// Answers true, for those who look for what is missing.
bool ReportMissing(PView field, TextId kind, PView table) {
  // A table's name is put in brackets and a subtable's field name goes in bare: "Orders" reads
  // "[Orders]" as a table, "Orders" as a subtable.
  const std::string name =
      kind == kTheTableText ? "[" + std::string(table) + "]" : std::string(table);
  Alert(PStr<255>(TextOf(kTheFieldText).append(field) + TextOf(kOfTableText) + TextOf(kind) + name +
                  TextOf(kMustNotBeEmptyText)));
  return true;
}

// What the user types next goes there.
void GoToField(saisierec& entry, TableDefinition definition, int16_t field) {
  entry.ForEachObject([&](VFormObject& object) {
    const VFormObject::FieldInfo shown = object.GetFieldInfo();
    // The definition is compared as well as the number, since field 2 of a subtable isn't field 2
    // of the table. If no enterable object on the current page matches, the focus target stays as
    // it was.
    const bool isIt = shown.definition == definition && shown.field == field &&
                      object.IsEnterable() && object.IsOnCurrentPage();
    if (isIt) entry.focus.SetTarget(VFormObjectRef::OfObject(object));
    return isIt;
  });
}

// Walks the fields in the structure's order and goes down into subtables, each subrecord with its
// own buffer. The first gap ends the walk on each level: if field 2 is a subtable whose second
// subrecord lacks a value, the alert names that subtable, and field 3 isn't looked at.
bool CheckMandatoryFields(saisierec& entry, TableDefinition definition, RecordBuffer* buffer,
                          TextId kind, PView table) {
  for (int16_t n = 1; n <= definition->fieldCount; ++n) {
    const FieldRecord& field = definition.Field(n);
    if (field.IsSubtable()) {
      const Subrecords* subrecords = GetSubrecordOfField(definition, buffer, n);
      // A subtable without subrecords passes, whatever its own attributes say.
      if (!subrecords) continue;
      for (const auto& subrecord : subrecords->all) {
        if (CheckMandatoryFields(entry, definition.Subtable(n), subrecord.get(), kTheSubtableText,
                                 field.name))
          return true;
      }
    } else if (field.attributes & kFieldMandatory && RecordFieldIsEmpty(definition, buffer, n)) {
      ReportMissing(field.name, kind, table);
      GoToField(entry, definition, n);
      return true;
    }
  }
  return false;
}

// By the form's settings, or by the structure's, if the user has changed the record: it may be one
// that the form's own is related to.
bool CheckMandatoryObject(VFormObject& object) {
  const FieldObjectRecord* record = AsFieldRecord(&object.GetRecord());
  if (!record || !object.IsEnterable()) return false;
  const auto [definition, buffer, field] = object.GetFieldInfo();
  if (!definition.HasField(field) || !buffer) return false;
  const int16_t table = FindOwningTable(definition)->number;
  // A change noted for the table or in the buffer itself is enough.
  const bool isChanged = StateOfTable(table)->isModified || IsRecordBufferModified(*buffer);
  // The form's setting counts even for an untouched record. The structure's counts only after a
  // change, so a related record that is merely shown with an empty mandatory field doesn't hold up
  // the user.
  const bool isMandatory = (record->entry && record->entry->isMandatory) ||
                           (isChanged && definition.Field(field).attributes & kFieldMandatory);
  // The alert comes last in the chain, so that it shows only when the field is both mandatory and
  // empty.
  return isMandatory && RecordFieldIsEmpty(definition, buffer, field) &&
         ReportMissing(definition.Field(field).name, kTheTableText, GetTableName(table));
}

bool CheckMandatoryFormObjects(saisierec& entry) {
  return entry.ForEachObject([&](VFormObject& object) {
    // Taken before the check, which may show an alert: afterwards only these copies are used, not
    // the object.
    const auto [definition, buffer, field] = object.GetFieldInfo();
    const bool isMissing = CheckMandatoryObject(object);
    if (isMissing) GoToField(entry, definition, field);
    return isMissing;
  });
}

}  // namespace

// Emptiness goes by the field's type, and zero counts as empty: a longint of 0 or a time of
// 00:00:00 is missing if the field is mandatory. Types not listed are taken as filled.
bool RecordFieldIsEmpty(TableDefinition definition, RecordBuffer* buffer, int16_t field) {
  TypedValue value;
  GetRecordFieldValue(definition, buffer, field, value);
  switch (definition.Field(field).type) {
    case kAlphaField:
    case kTextField: return ValueText(value).empty();
    case kPictureField: return value.bytes.size == 0;
    case kDateField: return value.date == DateRecord{};
    case kInteger64Field: return value.integer64 == 0;
    case kRealField:
    case kIntegerField:
    case kLongintField:
    case kTimeField: return ValueToReal(value) == 0;
    default: return false;
  }
}

bool EntryRecord::CheckMandatory() {
  RecordBuffer* buffer = fEntry.GetRecordBuffer();
  if (!buffer || fEntry.purpose != EntryPurpose::kRecord) return false;
  const EntryNesting alertIsUp(fEntry);
  // The form's objects are checked only when the structure finds nothing missing, so one gap
  // doesn't bring two alerts.
  return CheckMandatoryFields(fEntry, fEntry.GetTable(), buffer, kTheTableText,
                              GetTableName(fEntry.tableNumber)) ||
         CheckMandatoryFormObjects(fEntry);
}

bool CheckMandatoryInRow(VFormContext& list) {
  ObjectGuard missing;
  const bool isMissing = list.ForEachObject([&](VFormObject& object) {
    if (!object.IsOnCurrentPage() || !object.IsInRowBand(false)) return false;
    // Set anew for each candidate, so that after the loop it holds the one that was reported.
    missing = ObjectGuard(&object);  // others run while the alert shows
    return CheckMandatoryObject(object);
  });
  // If the object has gone during the alert, nothing is activated, but the row still counts as
  // incomplete.
  EntryHost* host = isMissing && missing ? missing->GetEntryHost() : nullptr;
  if (host) host->ActivateObject(missing.get(), FocusReason::kPassedOn);
  return isMissing;
}

}  // namespace zv
