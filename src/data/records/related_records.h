// Loading a record together with those that relations lead to.
#pragma once

#include <optional>
#include <vector>

#include "data/records/auto_relations.h"
#include "data/records/current_record.h"
#include "data/records/form_settings.h"
#include "platform/base/bytes.h"
#include "toolbox/core/text_keys.h"

namespace zv {

struct TableState;

struct LoadContext {
  TableSet visited;  // tables that are left alone: read-only ones, and those on the way
  FollowRelations follow;
  bool isTop = true;  // no relation has been followed yet
  // Records are read when somebody looks at them, without locks, and selections stay as they are.
  bool onlyLooks = false;
  bool keepsChanged = false;  // related records that were changed are kept to be saved
  bool hasFailed = false;     // some couldn't be looked for, which has been reported
  TableSet left;              // by relations that find nothing any more
};

void LoadRecordWithRelations(int32_t record, int16_t table, LoadContext& context);
std::vector<TableState*> StatesOf(const TableSet& tables);  // in the running process
// The current records to which relations have led from that of the table, one after the other; none
// that a form is open for.
std::vector<TableState*> ListRecordsLedFrom(int16_t table);
// They are read when something asks for their fields. False: one couldn't be, which has been
// reported, and its fields were empty.
[[nodiscard]] bool AreRelatedRead(int16_t table);
// The table has no record any more: those go that relations have led to from there, and on.
void UnloadRecordsLedFrom(int16_t table, LoadContext& context);

// Leaves the table without a current record if it was changed, and keeps it until it is saved or
// dropped with the form, or loaded again.
void KeepChangedRecord(TableState& state);
// The form has come back to it. False: it is none of those.
bool TakeBackChangedRecord(TableState& state, int32_t record);

// The key of a new record is still to come. Records that belong to nobody aren't its own.
bool HasNoKeyYet(const TableState& state, int16_t field, const TypedValue& key);
// Whether an automatic relation of the field leads to this record, one of the related table.
bool LeadsToRecord(TableDefinition definition, RecordBuffer& buffer, int16_t field,
                   const CurrentRecord& related);
// The table whose current record names this new one, which no relation finds before it is stored:
// the first table, or one to which relations have led from there. 0: none does.
int16_t FindTableNaming(const TableState& added, int16_t first);
// Whether relations lead to the current record of the table from that of the form's table, or of a
// form around it.
bool IsReachedFromForms(int16_t form, int16_t table);

// The tables whose selections came with the record of another table, or were made by its form.
TableSet& SelectedForRecords();

// From the fields of a record, or one of them, and from its current subrecords.
void LoadManyToOne(TableDefinition definition, RecordBuffer* buffer, LoadContext& context,
                   int16_t onlyField = kAllFields);
// To the records that name the table's current one, by any of its fields or one of them.
void LoadOneToMany(int16_t table, LoadContext& context, int16_t onlyField = kAllFields);
// From the current record of the table to those of these tables, whoever has others open there.
void FollowOnlyTo(const TableSet& tables, int16_t from);

// Where a relation leads into a subtable: makes the subrecord current that has the field's value,
// or none. Answers the subtable; none: it has no record.
SubtablePlace SelectRelatedSubrecord(TableDefinition definition, RecordBuffer& buffer,
                                     int16_t field);
// Whether the current record has named that of the other table, whose relations have selected it,
// and was changed to name another one.
bool IsMovedFrom(int16_t table, int16_t fromTable);

// The records of a table whose field, which may lie in a subtable, has the value. How many those
// are; nothing: the search failed, which has been reported, and nothing is selected.
[[nodiscard]] std::optional<int32_t> SelectRecordsByValue(int16_t table,
                                                          const RelationSource& source,
                                                          const TypedValue& value,
                                                          Wildcards wildcards = Wildcards::kNone);
// The first record of the table whose field has the value, best in the same letters; kNoRecord:
// there is none. It needs no index, and what is selected stays. Nothing: the search failed, which
// has been reported.
[[nodiscard]] std::optional<int32_t> FindRecordByValue(int16_t table, int16_t field,
                                                       const TypedValue& value);

// What the server loaded with a record of the table: takes it over as the current records of the
// other tables, which are read when they are needed. False: the list is damaged, and nothing
// changed.
[[nodiscard]] bool TakeRelatedRecords(ByteReader& list, int16_t table, LoadContext& context);

}  // namespace zv
