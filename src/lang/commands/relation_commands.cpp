/*
 * Makes the records that relations lead to current or selected in other tables, saves or creates
 * them, and sets which relations follow automatically. From many to one, a command resolves the
 * relating field, reads its value, has gDataHost find the record and moves the related table to
 * it. From one to many, SelectMany goes through the tables for fields that name this one and
 * selects by value. When RelateOne or RelateMany gets no field, FollowFromTable follows the
 * relations of a whole table. The automatic flags and the tables to leave alone are shared through
 * gRecordHost's current state.
 */
#include "lang/commands/relation_commands.h"

#include <algorithm>
#include <tuple>
#include <vector>

#include "data/records/data_host.h"
#include "data/records/field_conversion.h"
#include "data/records/formula_records.h"
#include "data/records/lists_behind.h"
#include "data/records/past_open_records.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/records/related_records.h"
#include "data/records/row_records.h"
#include "data/records/selection.h"
#include "data/records/selection_moves.h"
#include "data/records/tables_aside.h"
#include "data/structure/tables.h"
#include "forms/model/runtime/form_events.h"
#include "lang/commands/table_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/interp/values/field_value.h"
#include "net/link/request_link.h"
#include "resources/lang/relation_commands.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

enum RelationError : int16_t {
  kNothingNamedError = 2,
  kNoRelationError = 16,
  kChoiceFieldTypeError = 26,
  kChoiceFieldTableError = 36,
  kSettingError = 48,
};

PerRequest<TableSet> gRefusedTables;

// A reference with field 0 names a whole table and counts as no field, which sends the command to
// its variant for tables.
bool NamesField(const CommandParams& params) {
  return HasArg(params, 1) && params.args[0].kind == CommandArgument::kField &&
         params.args[0].field.field != 0;
}

// The field of a loaded record that the first argument names, with its relation. None: there is no
// such record, or no relation, which has been reported.
RecordField ArgRelatingField(const CommandParams& params) {
  const RecordField field = ResolveFieldReference(params.args[0].field, StatementTable(params));
  // Resolved a second time from the structure alone, because the table is known even when no
  // record is loaded to give a RecordField.
  const TableDefinition table =
      ResolveFieldToken(params.args[0].field, StatementTable(params)).definition;
  if (!field && table) TellIfWithheld(table->number);
  // A missing record and a subtable field end in silence. Only a plain field without a relation
  // raises an error.
  if (!field || !field.buffer || field.definition.Field(field.field).IsSubtable()) return {};
  if (field.definition.Field(field.field).HasRelation()) return field;
  RaiseError(params, kNoRelationError);
  return {};
}

// Nothing is found in tables that the user may not read, and who counts that hears why. When
// relations lead to no others, he is told at once, but not for each record that a form shows: it
// does without their rows.
void NoteRefused(const CommandParams& params, const std::vector<TableField>& related) {
  const auto isRefused = [](const TableField& one) {
    return !MayAccessRecords(one.table, RecordAccess::kLoad);
  };
  // Refused tables are noted before the form events return below, so IsRelatedTableRefused knows
  // of them even when no error is raised.
  for (const TableField& one : related)
    if (isRefused(one)) gRefusedTables->Add(one.table);
  const int event = params.statementContext ? params.statementContext->formEvent : 0;
  if (event == kEventLoad || event == kEventRow || event == kEventPrintRow) return;
  // The test for an empty list is needed because all_of is true for one. If tables 3 and 5 are
  // related and only 3 is refused, no error is raised.
  if (related.empty() || !std::ranges::all_of(related, isRefused)) return;
  FailRecord(kSelectionNotMade, kAccessRefusedError, related[0].table);
  SetOK(false);
}

using ReadField = void (*)(TableDefinition, RecordBuffer*, int16_t, TypedValue&);

// --- From many to one ---

// For tables to which nothing relates. The record that the user enters in a form stays.
bool MayBeLeft(int16_t table) { return !gRecordHost.Current().tablesLeftAlone.Has(table); }
void LeaveWithoutRecord(int16_t table) {
  if (!MayBeLeft(table)) return;
  // The selection changes along with the record only where no list is using it.
  GotoRecordNumber(kNoRecord, table, !IsListInUse(table));
  SelectedForRecords().Add(table);
}

// Where relations have found nothing, no record is left, whoever has worked with the table before:
// the next line would change or delete one that has nothing to do with this one. The selection
// stays, as when they find one. The method may be on its way through it.
void LeaveUnrelated(int16_t table) {
  TableSet unrelated = gRecordHost.Current().tablesLeftAlone;
  unrelated.Add(table);
  // Keeps the starting set, so that the loop touches only tables that MarkRelatedTables has added.
  // If table 2 leads to 4 and 7 and a record was found in 4, the set is 2, 4 and 7, then 2 and 7.
  // As 2 was there from the start, only 7 loses its record.
  const TableSet leftAlone = unrelated;
  MarkRelatedTables(unrelated, GetTable(table));
  for (const TableState* found : ListRecordsLedFrom(table)) unrelated.Remove(found->table);
  for (int16_t other = 1; other <= CountTables(); ++other)
    if (unrelated.Has(other) && !leftAlone.Has(other)) {
      GotoRecordNumber(kNoRecord, other, false);
      NoteNoRecordInTurn(*StateOfTable(other));
    }
}

// Loads all that the relations of the table's record lead to. Without a record, that is nothing.
void FollowFromTable(const CommandParams& params, FollowRelations follow) {
  const TableState* state = ArgTableState(params);
  if (!state) return;
  TellIfWithheld(state->table);
  LoadRecord(kKeepRecord, state->table, follow);
  if (follow.manyToOne) {
    FollowPastOpenRecords(state->table);
    // Has to come after the loading: it takes the record from each related table that
    // ListRecordsLedFrom doesn't give.
    LeaveUnrelated(state->table);
    FollowRecordsOfFormAround();
  }
  FormulaNeeds related;
  if (follow.oneToMany) FormulaRecords::AddRelated(state->table, {.oneToMany = true}, related);
  const TableDefinition table = GetTable(state->table);
  // Only relations that are automatic now count, as the others weren't followed. Field 0 will do
  // in the entry, since the uses below look at the table alone.
  for (int16_t field = 1; follow.manyToOne && field <= table.FieldCount(); ++field)
    if (table.Field(field).RelatesToRecord() && IsFieldFlagged(table, field))
      related.fields.push_back({table.Field(field).related.table, 0});
  if (state->isLoaded) return NoteRefused(params, related.fields);
  // For one to many, the tables that would have been filled lose their record instead. The table
  // itself is passed over, as it may relate to itself. For many to one, LeaveUnrelated has done
  // this already.
  for (const TableField& one : related.fields)
    if (follow.oneToMany && one.table != state->table) LeaveWithoutRecord(one.table);
}

// True: the user may not read the table. No record of it is current then.
bool RefusesRelated(const CommandParams& params, const RelatedField& related) {
  if (MayAccessRecords(related.table, RecordAccess::kLoad)) return false;
  GotoRecordNumber(kNoRecord, related.table, true);
  // With a single table in the list, all of it is refused, so NoteRefused raises the error unless
  // one of its form events is running.
  NoteRefused(params, {{related.table, related.field}});
  return true;
}

// -1: the second argument is no field to choose by, which has been reported.
int16_t ArgChoiceField(const CommandParams& params, int16_t table) {
  const ZvFieldReference& reference = params.args[1].field;
  const FieldPlace place = ResolveFieldToken(reference, StatementTable(params));
  // The field has to belong to the related table, since it tells apart the records found there,
  // not those of the table that relates.
  if (!place || place.definition != GetTable(table)) {
    RaiseError(params, kChoiceFieldTableError);
    return -1;
  }
  if (IsIndexableType(place.definition.Field(place.field).type)) return place.field;
  RaiseError(params, kChoiceFieldTypeError);
  return -1;
}

// The same where its related record will be current. Without a record that relates, none is.
RecordField ArgFollowedField(const CommandParams& params) {
  if (const RecordField field = ArgRelatingField(params)) return field;
  const ZvFieldReference& reference = params.args[0].field;
  const FieldPlace place = ResolveFieldToken(reference, StatementTable(params));
  // The definition of the field is enough to find the related table, so its old record is dropped
  // even when there is no value to search by.
  if (place && place.definition.Field(place.field).RelatesToRecord())
    LeaveWithoutRecord(place.definition.Field(place.field).related.table);
  return {};
}

void GoToRelated(const RelatedRecordChoice& found, int16_t table, bool selects) {
  GotoRecordNumber(found.record, table, selects);
  // A failed search also empties the selection, but not where the caller keeps the selection as it
  // is.
  if (found.hasFailed && selects) SelectNothing(table);
}

// Takes the table that the field relates to, to the record with the field's value. With a second
// argument, a record can be chosen by that field of the related table, and its value is then
// written back into the relating field. Without a field as first argument, the automatic relations
// of the table are followed.
template <ReadField kRead>
void RelateOne(CommandParams& params) {
  const RelationsOfMethod relations;
  if (!NamesField(params)) return FollowFromTable(params, {.manyToOne = true});
  const RecordField field = ArgFollowedField(params);
  if (!field) return;
  const FieldRecord relation = field.definition.Field(field.field);
  // The relation leads into a subtable, so no table is searched and a second argument is not
  // looked at.
  if (relation.relatedDepth > 0) {
    SelectRelatedSubrecord(field.definition, *field.buffer, field.field);
    return;
  }
  const bool choosesByField = HasArg(params, 2);
  const int16_t choice =
      choosesByField ? ArgChoiceField(params, relation.related.table) : int16_t{-1};
  // ArgChoiceField has raised the error, and no record has been moved yet.
  if (choosesByField && choice < 0) return;
  if (RefusesRelated(params, relation.related)) return;

  TypedValue value;
  kRead(field.definition, field.buffer, field.field, value);
  const RelatedRecordChoice found =
      gDataHost.SelectRecord(relation.related.table, relation.related.field, choice, value);
  GoToRelated(found, relation.related.table, !IsListInUse(relation.related.table));
  FollowRecordsOfFormAround();
  // Only a choice that was really made is written back. Without a second argument the field
  // already has the value that was searched for.
  if (!choosesByField || found.record < 0 || found.wasCancelled) return;

  const TableDefinition target = GetTable(relation.related.table);
  // The field is resolved again because the record may have been left or replaced during the
  // choice, and the earlier buffer with it.
  const RecordField now = ResolveFieldReference(params.args[0].field, StatementTable(params));
  RecordBuffer* const chosen = GetCurrentRecordBuffer(target);
  if (!now || !now.buffer || !chosen) return;  // the user took his time
  // value is used again, now for what the chosen record has. If the relating field held 12 and the
  // record chosen has 15, the field becomes 15.
  GetRecordFieldValue(target, chosen, relation.related.field, value);
  std::ignore = SetRelatedValue(now.definition, *now.buffer, now.field, value);
}

// Saves whichever record is current in the related table; the value of the relating field is not
// read. With no record loaded there, OK stays as it was.
void SaveRelatedOne(CommandParams& params) {
  const RecordField field = ArgRelatingField(params);
  if (!field) return;
  const FieldRecord relation = field.definition.Field(field.field);
  if (relation.relatedDepth > 0) return RaiseError(params, kNoRelationError);
  const TableState* state = StateOfTable(relation.related.table);
  if (!state || !state->isLoaded) return;
  // Asked before the save, which might change the answer, but tested after it: the save is called
  // either way, and OK becomes true only if both hold.
  const bool isOurs = IsOurs(*state);  // what others hold isn't stored
  SetOK(SaveRecordAndSelect(state->table) && isOurs);
}

// The new record has the value that relates it, or it would never be found again.
void CreateRelated(const TypedValue& value, const RelatedField& related) {
  LoadRecord(kNewRecord, related.table);
  TableState* state = StateOfTable(related.table);
  if (!state || !state->buffer) return;
  // If the value can't be set, the new record is given up unsaved.
  if (!SetRelatedValue(GetTable(related.table), *state->buffer, related.field, value))
    return GotoRecordNumber(kNoRecord, related.table, true);
  std::ignore = SaveRecordAndSelect(related.table);
  // A record that still has the number kNewRecord was not stored, so the selection must not count
  // it.
  if (state->record == kNewRecord) SetSelectionSize(related.table, 0);
}

// Like RelateOne without a choice, but a value that no record has leads to a new record, or to a
// new subrecord if the relation goes into a subtable.
void RelateOrCreate(CommandParams& params) {
  const RelationsOfMethod relations;
  const RecordField field = ArgFollowedField(params);
  if (!field) return;
  const FieldRecord relation = field.definition.Field(field.field);
  TypedValue value;
  GetRecordFieldValue(field.definition, field.buffer, field.field, value);
  if (relation.relatedDepth == 0) {
    if (RefusesRelated(params, relation.related)) return;
    const RelatedRecordChoice found =
        gDataHost.SelectRecord(relation.related.table, relation.related.field, -1, value);
    // Only a search that ran to its end proves that the record is missing. Creating one after a
    // cancelled or failed search could make a second record with the same value.
    if (found.record < 0 && !found.wasCancelled && !found.hasFailed)
      return CreateRelated(value, relation.related);
    return GoToRelated(found, relation.related.table, true);
  }
  const SubtablePlace place = SelectRelatedSubrecord(field.definition, *field.buffer, field.field);
  const Subrecords* subrecords = GetSubrecordsAt(place);
  // A current subrecord means that one was found, and nothing is added.
  if (!subrecords || subrecords->current) return;
  const TableDefinition owner = place.owner->definition;
  AppendSubrecord(owner, *GetCurrentRecordBuffer(owner), place.field,
                  NewRecordBuffer(owner.Subtable(place.field)));
}

// --- From one to many ---

// The first field of the definition, or of its subtables, that names records of the table by the
// field.
RelationSource FindNamingField(TableDefinition definition, int16_t table, int16_t field) {
  // This level is searched in full before any subtable. If field 2 is a subtable with a match and
  // field 6 matches directly, the answer is field 6. For a match further down, the definition
  // answered is the subtable's, and the number counts within it.
  for (int16_t i = 1; i <= definition.FieldCount(); ++i) {
    const FieldRecord& naming = definition.Field(i);
    if (naming.RelatesToRecord() && naming.related.table == table && naming.related.field == field)
      return {definition, i};
  }
  for (int16_t i = 1; i <= definition.FieldCount(); ++i) {
    if (!definition.Field(i).IsSubtable()) continue;
    if (const RelationSource source = FindNamingField(definition.Subtable(i), table, field))
      return source;
  }
  return {};
}

// Answers the fields by which it has looked for records. Null: there is no value to look for, and
// so no record has it.
std::vector<TableField> SelectMany(int16_t table, int16_t field, const TypedValue* value) {
  // Asked before the loop, because the table may relate to itself and have its own selection
  // changed there.
  const bool isOfNone = HasFailedSelection(table) && !StateOfTable(table)->isLoaded;
  std::vector<TableField> related;
  for (int16_t other = 1; other <= CountTables(); ++other) {
    const RelationSource source = FindNamingField(GetTable(other), table, field);
    TableState* state = StateOfTable(other);
    // A table whose list is in use keeps its rows. Without a value, the tables to leave alone are
    // passed over too, so the record being entered in a form isn't lost.
    if (!source || !state || !(value || MayBeLeft(other)) || IsListInUse(other)) continue;
    if (value) {
      std::ignore = SelectRecordsByValue(other, source, *value);  // OK tells
    } else {
      // Where the selection of the table itself has failed, the related ones are marked as failed
      // too, which is not the same as being empty.
      isOfNone ? NoteFailedSelection(*state) : SetSelectionSize(other, 0);
      SelectedForRecords().Add(other);
    }
    GoToFirstRecord(*state);
    related.push_back({other, source.field});
  }
  return related;
}

void RelateManyToTable(const CommandParams& params) {
  RecordState& records = gRecordHost.Current();
  const bool before = records.allOneToManyAutomatic;
  // With a table named, the flag is raised for this one call, so that relations not set to
  // automatic are followed too. Without an argument it stays as it is. FollowFromTable may return
  // early, but the old value is put back below in that case as well.
  records.allOneToManyAutomatic |= HasArg(params, 1);
  FollowFromTable(params, {.oneToMany = true});
  records.allOneToManyAutomatic = before;
}

// Selects, in the tables that relate to the field, the records with its value. Fields of a type
// that can't be indexed are passed over in silence, since records are not related by them.
template <ReadField kRead>
void RelateMany(CommandParams& params) {
  const RelationsOfMethod relations;
  if (!NamesField(params)) return RelateManyToTable(params);
  const FieldPlace place = ResolveFieldToken(params.args[0].field, StatementTable(params));
  if (!place || !IsIndexableType(place.definition.Field(place.field).type)) return;
  const int16_t table = place.definition->number;
  if (table == 0) return;  // nothing relates to fields of subtables this way
  TellIfWithheld(table);
  RecordBuffer* const buffer = GetCurrentRecordBuffer(place.definition);
  TypedValue value;
  if (buffer) kRead(place.definition, buffer, place.field, value);
  // A field that has no key yet is treated like a missing record: SelectMany gets null and empties
  // the related selections instead of searching for the blank value.
  const bool hasKey = buffer && !HasNoKeyYet(*StateOfTable(table), place.field, value);
  const std::vector<TableField> related = SelectMany(table, place.field, hasKey ? &value : nullptr);
  if (buffer) NoteRefused(params, related);
}

// --- Relations that follow by themselves ---

void FollowAll(RecordState& records, bool manyToOne, bool oneToMany) {
  records.allManyToOneAutomatic = manyToOne;
  records.allOneToManyAutomatic = oneToMany;
  // One byte for each direction, many to one first: true and false are sent as 1, 0.
  const uint8_t body[] = {manyToOne, oneToMany};
  const std::string_view bytes(reinterpret_cast<const char*>(body), sizeof body);
  ReportRefusal(sendxrequest(req_autolien, bytes).Error());
}

void SetAutomaticRelations(CommandParams& params) {
  RecordState& records = gRecordHost.Current();
  // Both flags are copied before the change, and the lambda holds the copies. They are put back
  // through FollowAll, so the request is sent again with the old values.
  const bool manyToOne = records.allManyToOneAutomatic, oneToMany = records.allOneToManyAutomatic;
  PutBackAfterRun(&records.allManyToOneAutomatic,
                  [=, &records] { FollowAll(records, manyToOne, oneToMany); });
  // Without a second argument, one to many keeps its present setting.
  FollowAll(records, ArgBoolean(params, 1), HasArg(params, 2) ? ArgBoolean(params, 2) : oneToMany);
}

void GetAutomaticRelations(CommandParams& params) {
  const RecordState& records = gRecordHost.Current();
  SetArgumentBoolean(params, 1, records.allManyToOneAutomatic);
  SetArgumentBoolean(params, 2, records.allOneToManyAutomatic);
}

void SetRelationStatus(CommandParams& params) {
  // False from the start, so that each early return below leaves it so. Only a change that went
  // through sets it to true.
  SetOK(false);
  const int32_t manyToOne = ArgLongint(params, 2), oneToMany = ArgLongint(params, 3);
  // Both settings must lie from 0 to 3: for 1 and 4 the larger is out of range, for -1 and 3 the
  // smaller. The check comes before the casts to RelationChange.
  if (std::min(manyToOne, oneToMany) < 0 || std::max(manyToOne, oneToMany) > 3)
    return RaiseError(params, kSettingError);
  if (manyToOne == 0 && oneToMany == 0) return;
  const auto one = static_cast<RelationChange>(manyToOne),
             many = static_cast<RelationChange>(oneToMany);
  if (!NamesField(params)) {
    const TableDefinition table = GetTable(ArgTable(params, 1));
    if (!table) return RaiseError(params, kNothingNamedError);
    SetTableAutoRelations(table, one, many);
    return SetOK(true);
  }
  const FieldPlace place = ResolveFieldToken(params.args[0].field, StatementTable(params));
  if (!place) return RaiseError(params, kNothingNamedError);
  if (!SetFieldAutoRelations(place.definition, place.field, one, many))
    return RaiseError(params, kNoRelationError);
  SetOK(true);
}

// With a star as fourth argument, answers what is in force now, which is 2 or 3. Without it, the
// answer comes from the settings in the table's structure record.
void GetRelationStatus(CommandParams& params) {
  SetOK(false);
  const FieldPlace place = ResolveFieldToken(params.args[0].field, StatementTable(params));
  if (!place) return RaiseError(params, kNothingNamedError);
  if (!place.definition.Field(place.field).HasRelation())
    return RaiseError(params, kNoRelationError);
  constexpr int32_t kManual = 2, kAutomatic = 3;
  int32_t manyToOne = IsFieldFlagged(place.definition, place.field) ? kAutomatic : kManual;
  int32_t oneToMany = IsOneToManyAutomatic(place.definition, place.field) ? kAutomatic : kManual;
  if (!HasStar(params, 4)) {
    TableFormSettings* settings = GetTableStructureRecord(place.definition);
    if (!settings) return;
    // The stored settings count from one lower than the answers: a stored 1 is answered as 2,
    // which is kManual above.
    manyToOne = static_cast<int32_t>(settings->Field(place.field).manyToOne) + 1;
    oneToMany = static_cast<int32_t>(settings->Field(place.field).oneToMany) + 1;
  }
  SetArgumentLongint(params, 2, manyToOne);
  SetArgumentLongint(params, 3, oneToMany);
  SetOK(true);
}

}  // namespace

bool IsRelatedTableRefused(int16_t table) {
  // The right is asked again, so a table noted as refused no longer counts once the user may read
  // it.
  return gRefusedTables->Has(table) && !MayAccessRecords(table, RecordAccess::kLoad);
}

void InstallRelationCommands() {
  RegisterCommand(kRelateOneCommand, RelateOne<GetRecordFieldValue>);
  RegisterCommand(kRelateOneByOldValueCommand, RelateOne<GetOldFieldValue>);
  RegisterCommand(kSaveRelatedOneCommand, SaveRelatedOne);
  // The same handler serves both commands, since the record to save is the current one of the
  // related table, whatever the field's old value was.
  RegisterCommand(kSaveOldRelatedOneCommand, SaveRelatedOne);
  RegisterCommand(kRelateOneOrCreateCommand, RelateOrCreate);
  RegisterCommand(kRelateManyCommand, RelateMany<GetRecordFieldValue>);
  RegisterCommand(kRelateManyByOldValueCommand, RelateMany<GetOldFieldValue>);
  RegisterCommand(kSetAutomaticRelationsCommand, SetAutomaticRelations);
  RegisterCommand(kGetAutomaticRelationsCommand, GetAutomaticRelations);
  RegisterCommand(kSetRelationStatusCommand, SetRelationStatus);
  RegisterCommand(kGetRelationStatusCommand, GetRelationStatus);
}

}  // namespace zv
