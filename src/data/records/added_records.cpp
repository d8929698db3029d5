/*
 * Remembers records by table, number, relating field and the value in that field, and acts on one
 * only while it still holds that value. Note adds entries, FollowKey writes a changed key into the
 * records and their entries, and Delete empties the list and removes the records whose value leads
 * nowhere.
 */
#include "data/records/added_records.h"

#include <algorithm>
#include <memory>
#include <tuple>
#include <utility>

#include "data/records/current_record.h"
#include "data/records/data_host.h"
#include "data/records/field_conversion.h"
#include "data/records/form_settings.h"
#include "data/records/record_buffer.h"
#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/structure/tables.h"

namespace zv {

void AddedRecords::Note(int16_t table, int16_t namedTable) {
  const TableDefinition definition = GetTable(table), named = GetTable(namedTable);
  RecordBuffer *record = GetCurrentRecordBuffer(definition), *other = GetCurrentRecordBuffer(named);
  if (!record || !other) return;
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    const FieldRecord& relation = definition.Field(field);
    if (!relation.RelatesToRecord() || relation.related.table != namedTable) continue;
    TypedValue value, key;
    GetRecordFieldValue(definition, record, field, value);
    GetRecordFieldValue(named, other, relation.related.field, key);
    // The first relation to that table whose value equals the key is noted, and no further one.
    if (!HaveSameValue(value, key)) continue;
    fRecords.push_back({table, StateOfTable(table)->record, field, value});
    return;
  }
}

void AddedRecords::FollowKey(int16_t namedTable) {
  const TableDefinition named = GetTable(namedTable);
  RecordBuffer* other = GetCurrentRecordBuffer(named);
  for (Added& added : fRecords) {
    const TableDefinition definition = GetTable(added.table);
    TypedValue key;
    GetRecordFieldValue(named, other, definition.Field(added.field).related.field, key);
    // A record that was deleted or names another by now is left alone.
    if (!other || HaveSameValue(added.value, key) || !IsNamingStill(added)) continue;
    LoadRecord(added.record, added.table);
    RecordBuffer* record = GetCurrentRecordBuffer(definition);
    const bool isStored = record && !IsStandIn(*StateOfTable(added.table)) &&
                          SetRelatedValue(definition, *record, added.field, key) &&
                          UpdateRecord(added.table);  // a refusal has been told
    // Only after storing: if that was refused, the record still holds the old value, and
    // IsNamingStill must go on comparing with it.
    if (isStored) GetRecordFieldValue(definition, record, added.field, added.value);
    UnloadCurrentRecord(added.table);
  }
}

bool AddedRecords::IsNamingStill(const Added& added) {
  // A copy, so that the table's current record isn't disturbed. One that can't be loaded counts as
  // not naming.
  const std::unique_ptr<RecordBuffer> record = LoadRecordCopy(added.record, added.table);
  if (!record) return false;
  TypedValue value;
  GetRecordFieldValue(GetTable(added.table), record.get(), added.field, value);
  return HaveSameValue(value, added.value);
}

bool AddedRecords::IsEmpty() const { return std::ranges::none_of(fRecords, IsNamingStill); }

bool AddedRecords::IsOrphan(const Added& added) {
  if (!IsNamingStill(added)) return false;
  const RelatedField named = GetTable(added.table).Field(added.field).related;
  const RelatedRecordChoice found = DataHost::FindFirst(named.table, named.field, -1, added.value);
  // A failed search proves nothing, so the record is then kept.
  return !found.hasFailed && found.record < 0;
}

void AddedRecords::Delete() {
  // The list is emptied first, so entries are forgotten even if their records stay.
  for (const Added& added : std::exchange(fRecords, {})) {
    if (MayAccessRecords(added.table, RecordAccess::kDelete) && IsOrphan(added))
      std::ignore = DeleteRecordOnServer(added.table, added.record);  // a refusal has been told
  }
}

}  // namespace zv
