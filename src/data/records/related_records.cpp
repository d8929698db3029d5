/*
 * Goes from the current record of one table to the records that its relations name, and notes how
 * each was reached. LoadManyToOne follows the fields of a record to single records, LoadOneToMany
 * selects the records that name the current one, and TakeRelatedRecords takes over the outcome
 * when the server has already done this. They share a LoadContext: its visited tables are passed
 * over, and once hasFailed is set no further search is sent. In a table's state, ledFrom holds the
 * table that a relation came from; listing and unloading walk along it later. SelectedForRecords
 * collects the tables whose selections were made on the way.
 */
#include "data/records/related_records.h"

#include <algorithm>
#include <span>
#include <string>
#include <tuple>
#include <vector>

#include "data/records/auto_relations.h"
#include "data/records/data_host.h"
#include "data/records/field_conversion.h"
#include "data/records/named_selections.h"
#include "data/records/query_run.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "net/link/kept_ok.h"
#include "net/link/process_status.h"
#include "net/link/query_lines.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/run_state.h"
#include "toolbox/core/text_keys.h"

namespace zv {
namespace {

// Limits the passes of LoadManyToOne. A relation with a relatedDepth of 7 makes it go up to pass 5
// and is itself not followed.
constexpr int16_t kMaxDepth = 5;
constexpr int32_t kMostAlike = 100;  // texts that differ in case or accents alone

// IsMovedFrom answers false for a table that isn't in here, so whatever selects through a relation
// has to add its table.
PerRequest<TableSet> gSelectedForRecords;

// Those that relations bring may be others' as soon as nobody works on them any more.
int32_t RecordLockedAlone(const TableState& state) {
  // With a ledFrom of 0 no relation has brought the record, so its lock belongs to whoever loaded
  // it. wasLocked carries this on when a relation later leads to the same record.
  const bool isAlone = state.ledFrom == 0 || state.wasLocked;
  return state.isLoaded && !state.withoutLock && isAlone ? state.record : kNoRecord;
}

// One message is enough for all that a record relates to.
void FollowToRecord(TableDefinition definition, RecordBuffer& buffer, int16_t field,
                    int16_t choiceSetting, LoadContext& context) {
  const RelatedField related = definition.Field(field).related;
  TypedValue value;
  GetRecordFieldValue(definition, &buffer, field, value);
  TableState* state = StateOfTable(related.table);
  if (!state) return;
  // Has to be asked before the record is kept or another one loaded, since both change the state
  // it is read from. At the end wasLocked is worked out from it.
  const int32_t lockedAlone = RecordLockedAlone(*state);
  if (context.keepsChanged) KeepChangedRecord(*state);  // who chooses loads others
  RelatedRecordChoice choice;
  // After a failed search no other is tried. The choice then keeps its defaults, and the load
  // below still runs with them.
  if (!context.hasFailed && MayAccessRecords(related.table, RecordAccess::kLoad)) {
    // A search may leave the selection as it is. Comparing the count before and after tells
    // whether the table has got a new one.
    const int32_t selections = state->selectionChanges;
    choice = gDataHost.SelectRecord(related.table, related.field, choiceSetting, value);
    if (state->selectionChanges != selections) SelectedForRecords().Add(related.table);
  }
  if (choice.wasCancelled) ProcessOK() = 0;
  context.hasFailed |= choice.hasFailed;
  LoadRecordWithRelations(choice.record, related.table, context);
  // For a definition without a positive number, as that of a subtable, the number of the owning
  // table is stored: ledFrom links whole tables, and the walks along it compare table numbers.
  if (state->isLoaded) {
    state->ledFrom =
        definition->number > 0 ? definition->number : FindOwningTable(definition)->number;
    // Record 12 locked before and 12 again now gives true; 12 before and 15 now gives false, so
    // that the lock of 15 counts as one that the relation has brought.
    state->wasLocked = state->record == lockedAlone;
  }
  // What follows is for a chosen record alone: the field takes over its key, so that it names the
  // record that is now loaded.
  if (!choice.wasChosen) return;
  if (!state->buffer || IsStandIn(*state)) {  // others have deleted it: the user chooses again
    UnloadCurrentRecord(related.table);
    ProcessOK() = 0;
    return;
  }
  GetRecordFieldValue(GetTable(related.table), state->buffer.get(), related.field, value);
  std::ignore = SetRelatedValue(definition, buffer, field, value);  // else it has found the record
}

// Selects the records whose source field has the value of the owner's field. Either way the table
// is left without a current record; nothing is loaded from the new selection.
void SelectRelated(int16_t from, int16_t field, int16_t table, const RelationSource& source,
                   LoadContext& context) {
  TableState* state = StateOfTable(table);
  if (!state) return;
  const TableDefinition owner = GetTable(from);
  RecordBuffer* buffer = GetCurrentRecordBuffer(owner);
  TypedValue value;
  GetRecordFieldValue(owner, buffer, field, value);
  // No query is sent without an owner record, after a failure, or for a new record whose key is
  // still empty. Such a key would bring all the records that have an empty field and belong to
  // nobody.
  if (!buffer || context.hasFailed || HasNoKeyYet(*StateOfTable(from), field, value)) {
    UnloadCurrentRecord(table);
    // A failure is noted as one, while a missing key counts as a proper selection of no records.
    context.hasFailed ? NoteFailedSelection(*state) : SetSelectionSize(table, 0);
    state->position = 0;
  } else {
    // The optional is tested and not the number in it: 0 records found is a success, and only a
    // search that failed sets hasFailed.
    context.hasFailed = !SelectRecordsByValue(table, source, value);
    UnloadCurrentRecord(table);
  }
  SelectedForRecords().Add(table);
}

// Follows the links that hold at the moment: a table is reached if a field has the same value as
// the key of that table's current record. The table is added before its own fields are followed,
// so relations that run in a circle come to an end.
void AddReached(TableDefinition definition, RecordBuffer* buffer, TableSet& reached) {
  for (int16_t field = 1; buffer && field <= definition.FieldCount(); ++field) {
    if (const Subrecords* subrecords = GetSubrecordOfField(definition, buffer, field))
      AddReached(definition.Subtable(field), subrecords->current, reached);
    const int16_t related = definition.Field(field).related.table;
    const TableState* state = reached.Has(related) ? nullptr : StateOfTable(related);
    if (!state || !LeadsToRecord(definition, *buffer, field, *state)) continue;
    reached.Add(related);
    AddReached(GetTable(related), state->buffer.get(), reached);
  }
}

// One entry of the server's list. ledFrom and wasLocked aren't sent; TakeRelatedRecords works them
// out, and leaves them at 0 and false where the record number is negative.
struct RelatedEntry {
  int16_t table = 0;
  int32_t record = kNoRecord;
  bool withoutLock = false;
  int32_t selectionCount = 0;
  int16_t ledFrom = 0;
  bool wasLocked = false;
};

// Goes by the structure alone: one flagged relation in the table or in a subtable at any depth is
// enough, whatever the values in the records are.
bool LeadsToTable(TableDefinition definition, int16_t table) {
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    const bool leads =
        definition.Field(field).IsSubtable()
            ? LeadsToTable(definition.Subtable(field), table)
            : definition.Field(field).related.table == table && IsFieldFlagged(definition, field);
    if (leads) return true;
  }
  return false;
}

// The server goes on from each record before it takes the next relation of the one before.
int16_t TableBefore(const RelatedEntry& entry, std::span<const RelatedEntry> earlier,
                    int16_t first) {
  // Searched from the end, so that the latest record wins that can lead here. If 3 and then 5 came
  // before and both relate to 8, then 8 is led from 5. Entries without a record can't lead
  // anywhere and are passed over.
  const auto from = std::find_if(earlier.rbegin(), earlier.rend(), [&](const RelatedEntry& one) {
    return one.record >= 0 && LeadsToTable(GetTable(one.table), entry.table);
  });
  return from == earlier.rend() ? first : from->table;
}

// Makes the entry the table's state without reading its fields. The former record must have been
// unloaded by then, which TakeRelatedRecords does in a pass of its own.
void TakeEntry(const RelatedEntry& entry) {
  TableState& state = *StateOfTable(entry.table);
  NoteOtherSelection(state, entry.selectionCount);
  SelectedForRecords().Add(entry.table);
  state.position = 0;
  // A negative number means a selection without a current record: only its count is taken over.
  if (entry.record < 0) return;
  if (!MayAccessRecords(entry.table, RecordAccess::kLoad)) {
    // The server locked the record when it put it on the list. It isn't taken over here, so
    // nothing later would give that lock back.
    if (!entry.withoutLock) ReleaseRecordOnServer(entry.record, entry.table);
    return;
  }
  if (TakeBackChangedRecord(state, entry.record)) {
    // Relations lead to it now, and away from it. Its lock is that of who has had it in hand.
    state.wasLocked = RecordLockedAlone(state) == entry.record;
    state.ledFrom = entry.ledFrom;
    return;
  }
  ++state.changeCount;
  state.isLoaded = true;
  state.isModified = state.isUnread = false;
  state.record = entry.record;
  state.withoutLock = entry.withoutLock;
  // A missing lock is normal in a read-only table. In others it means that somebody else has the
  // record.
  state.lockedByOther = entry.withoutLock && !state.isReadOnly;
  state.buffer = NewRecordStub(entry.record);
  state.ledFrom = entry.ledFrom;
  state.wasLocked = entry.wasLocked;
}

// What the field can't have is compared as it is.
QueryCriterion CriterionOfValue(int16_t table, const RelationSource& source,
                                const TypedValue& value, Wildcards wildcards) {
  QueryCriterion criterion =
      CriterionOfField(MakeFieldReference(source.definition, source.field), table);
  criterion.line.comparison = kIsEqual;
  criterion.line.wildcards = wildcards;
  const uint8_t type = source.definition.Field(source.field).type;
  criterion.SetValue(ValueForField(value, type).value_or(value));
  return criterion;
}

// Where several differ in case or accents alone, that which has just this text.
int32_t RecordMeantBy(const TypedValue& value, int16_t table, int16_t field,
                      const std::vector<int32_t>& found) {
  const TableDefinition definition = GetTable(table);
  const auto isMeant = [&](int32_t record) {
    const std::unique_ptr<RecordBuffer> copy = LoadRecordCopy(record, table);
    TypedValue key;
    GetRecordFieldValue(definition, copy.get(), field, key);
    return key.type == value.type && PView(key.alpha) == PView(value.alpha);
  };
  // A single hit is taken without loading it. Otherwise the records are loaded one by one until
  // the text is the same letter for letter: asked for "Meier", with "MEIER" and "Meier" found, the
  // second is meant. If none is quite the same, the first one found stands.
  const auto meant = found.size() > 1 ? std::ranges::find_if(found, isMeant) : found.end();
  if (meant != found.end()) return *meant;
  return found.empty() ? kNoRecord : found.front();
}

}  // namespace

// Holds for kNewRecord alone. A stored record with an empty key is followed like any other.
bool HasNoKeyYet(const TableState& state, int16_t field, const TypedValue& key) {
  TypedValue none;
  MakeEmptyFieldValue(GetTable(state.table).Field(field).type, none);
  return state.record == kNewRecord && HaveSameValue(key, none);
}

// The key's field comes from the relation but the record from the caller, so the latter must be
// the current one of the relation's own table.
bool LeadsToRecord(TableDefinition definition, RecordBuffer& buffer, int16_t field,
                   const CurrentRecord& related) {
  const FieldRecord& relation = definition.Field(field);
  if (!related.buffer || !relation.RelatesToRecord() || !IsFieldFlagged(definition, field))
    return false;
  const TableDefinition target = GetTable(relation.related.table);
  TypedValue value, key;
  GetRecordFieldValue(definition, &buffer, field, value);
  GetRecordFieldValue(target, related.buffer.get(), relation.related.field, key);
  return HaveSameValue(value, key);
}

int16_t FindTableNaming(const TableState& added, int16_t first) {
  std::vector<TableState*> records = ListRecordsLedFrom(first);
  // Added behind the others, so a table that relations have led to is preferred if it names the
  // new record as well.
  records.push_back(StateOfTable(first));
  for (const TableState* state : records) {
    const TableDefinition definition = GetTable(state->table);
    for (int16_t field = 1; state->buffer && field <= definition.FieldCount(); ++field) {
      const RelatedField related = definition.Field(field).related;
      if (related.table != added.table || !LeadsToRecord(definition, *state->buffer, field, added))
        continue;
      TypedValue key;
      GetRecordFieldValue(definition, state->buffer.get(), field, key);
      // Two empty values are equal too, so LeadsToRecord also says yes while the new record has no
      // key. That doesn't count as naming it.
      if (!HasNoKeyYet(added, related.field, key)) return state->table;
    }
  }
  return 0;
}

bool IsReachedFromForms(int16_t form, int16_t table) {
  TableSet forms = gRecordHost.Current().tablesLeftAlone;
  forms.Add(form);
  // The forms' tables are in the set from the start: they count as reached, and none is entered
  // again from another one, as the loop starts from each of them anyway.
  TableSet reached = forms;
  for (int16_t from = 1; from <= CountTables(); ++from) {
    const TableState* state = forms.Has(from) ? StateOfTable(from) : nullptr;
    if (state) AddReached(GetTable(from), state->buffer.get(), reached);
  }
  return reached.Has(table);
}

TableSet& SelectedForRecords() { return *gSelectedForRecords; }

SubtablePlace SelectRelatedSubrecord(TableDefinition definition, RecordBuffer& buffer,
                                     int16_t field) {
  const FieldRecord& relation = definition.Field(field);
  ZvFieldReference reference{
      relation.related.field, relation.related.table, relation.relatedDepth, {}};
  std::copy(std::begin(relation.relatedPath), std::end(relation.relatedPath), reference.path);
  const FieldPlace target = ResolveFieldToken(reference);
  const SubtablePlace place = target ? FindFieldInSubtables(target.definition) : SubtablePlace();
  const Subrecords* subrecords = GetSubrecordsAt(place);
  if (!subrecords) return {};

  TypedValue wanted, value;
  GetRecordFieldValue(definition, &buffer, field, wanted);
  // Of several subrecords with the value, the first one is taken.
  const auto found =
      std::find_if(subrecords->all.begin(), subrecords->all.end(), [&](const auto& subrecord) {
        GetRecordFieldValue(target.definition, subrecord.get(), target.field, value);
        return HaveSameValue(value, wanted);
      });
  // Without a match none is current afterwards; otherwise the former subrecord would stay although
  // the field names another.
  SetCurrentSubrecord(place, found == subrecords->all.end() ? nullptr : found->get());
  return place;
}

bool IsMovedFrom(int16_t table, int16_t fromTable) {
  const TableDefinition many = GetTable(table), one = GetTable(fromTable);
  RecordBuffer *record = GetCurrentRecordBuffer(many), *related = GetCurrentRecordBuffer(one);
  if (!record || !related || !SelectedForRecords().Has(table)) return false;
  bool isMoved = false;
  for (int16_t field = 1; field <= one.FieldCount(); ++field) {
    if (one.Field(field).IsSubtable() || !IsOneToManyTarget(fromTable, field)) continue;
    const RelationSource source = FindAutoOneToManyIn(fromTable, field, many);
    // A relation that starts from a subtable of the table is passed over: only the record's own
    // fields are compared.
    if (!source || source.definition != many) continue;
    TypedValue key, before, now;
    GetRecordFieldValue(one, related, field, key);
    GetOldFieldValue(many, record, source.field, before);
    GetRecordFieldValue(many, record, source.field, now);
    // One relation that still names the related record settles it, whatever the others say. With
    // key 7, a field that was 7 and is 9 now has moved; one that is still 7 ends the search with
    // false.
    if (HaveSameValue(now, key)) return false;
    isMoved |= HaveSameValue(before, key);
  }
  return isMoved;
}

std::optional<int32_t> SelectRecordsByValue(int16_t table, const RelationSource& source,
                                            const TypedValue& value, Wildcards wildcards) {
  // The query lines that the table had are gone afterwards, so nobody may call this while building
  // a query of his own for the same table.
  ClearQueryLines(table);
  AddQueryLine(table, CriterionOfValue(table, source, value, wildcards));
  const std::optional<int32_t> found = SendQuery(table, false);
  if (!found) FailSelection(GetLastRequestError(), table);
  return found;
}

// The query goes into a named selection with a fresh name, and the record numbers are read from
// there. That is how the current selection stays as it is.
std::optional<int32_t> FindRecordByValue(int16_t table, int16_t field, const TypedValue& value) {
  const QueryCriterion criterion =
      CriterionOfValue(table, {GetTable(table), field}, value, Wildcards::kNone);
  const QueryDestination before = gRecordHost.Current().queryDestination;
  KeptOK ok;
  const std::string name = NewSelectionName();
  // Texts count as equal if they differ in case or accents alone, so several are fetched for
  // RecordMeantBy to choose from. For other types one is enough.
  const int32_t limit = value.type == kZvAlpha ? kMostAlike : 1;
  if (!SetQueryDestination(
          {.kind = QueryDestination::kNamedSelection, .name = PView(name), .limit = limit}))
    return {};
  const bool isDone = RunQueryLines(table, {&criterion, 1}, QueryRange::kWholeTable).has_value();
  // The old destination is put back first, so that this happens after a failed query too. The
  // other way round, the || would skip it, and the caller's next query would go into this
  // selection.
  if (!SetQueryDestination(before) || !isDone) return {};
  const std::optional<std::vector<int32_t>> found = GetSelectionRecordNumbers(table, name);
  // Kept before the selection is cleared, since that call may leave another error behind.
  const int16_t error = GetLastRequestError();
  std::ignore = ClearNamedSelection(name);  // nobody else knows it
  if (found) {
    const int32_t meant = RecordMeantBy(value, table, field, *found);
    ok.BringBack();
    return meant;
  }
  FailRecord(kSelectionNotMade, error, table);
  return {};
}

std::vector<TableState*> StatesOf(const TableSet& tables) {
  std::vector<TableState*> states;
  for (int16_t table = 1; table <= CountTables(); ++table)
    if (TableState* state = tables.Has(table) ? StateOfTable(table) : nullptr)
      states.push_back(state);
  return states;
}

std::vector<TableState*> ListRecordsLedFrom(int16_t table) {
  std::vector<TableState*> led;
  // Starts with the tables of open forms, which are neither listed nor passed through.
  TableSet known = gRecordHost.Current().tablesLeftAlone;
  const auto add = [&](int16_t from) {
    known.Add(from);
    for (const auto& state : gRecordHost.Current().tables)
      if (state->ledFrom == from && !known.Has(state->table)) led.push_back(state.get());
  };
  add(table);
  // add appends to the list while it is walked, hence the index: push_back would invalidate
  // iterators. If 1 has led to 2 and 3, and 2 to 4, the list becomes 2, 3, 4. Circles end because
  // each table is known before those led from it are looked for.
  for (size_t i = 0; i < led.size(); ++i) add(led[i]->table);
  return led;
}

// What others have deleted in between is empty as well, which is no error.
bool AreRelatedRead(int16_t table) {
  return std::ranges::none_of(ListRecordsLedFrom(table), [](const TableState* related) {
    return IsStandIn(*related) &&
           (LoadRecordCopy(related->record, related->table) || LastError != kRecordLockedError);
  });
}

void UnloadRecordsLedFrom(int16_t table, LoadContext& context) {
  for (const auto& state : gRecordHost.Current().tables) {
    if (state->ledFrom != table || context.visited.Has(state->table)) continue;
    // Comes before the unloading, which would drop the changes.
    if (context.keepsChanged) KeepChangedRecord(*state);
    UnloadCurrentRecord(state->table);
    context.left.Add(state->table);
    // With this record gone, those it has led to go as well. Visited tables keep theirs, and the
    // walk doesn't go on through them.
    UnloadRecordsLedFrom(state->table, context);
  }
}

// Goes through the fields once for each depth: pass 0 loads related records, later ones only
// choose among the subrecords of what is loaded by then.
void LoadManyToOne(TableDefinition definition, RecordBuffer* buffer, LoadContext& context,
                   int16_t onlyField) {
  if (!buffer) return;
  const bool isOneField = onlyField != kAllFields;
  // Subrecords are looked for in records that other relations have loaded.
  for (int16_t depth = 0, deepest = 0; depth <= deepest; ++depth) {
    for (int16_t i = 1; i <= definition.FieldCount(); ++i) {
      const FieldRecord& field = definition.Field(i);
      // The field's own setting counts only where this one field is followed; with all fields, -1
      // is handed on instead.
      const int16_t choice = isOneField ? int16_t{field.relationChoice} : int16_t{-1};
      if ((isOneField && i != onlyField) || !field.HasRelation() ||
          !IsFieldFlagged(definition, i)) {
        continue;
      }
      // Has to stand before the test of the depth: so pass 0 already learns from all the relations
      // how many passes are needed. Depths 0 and 2 give the passes 0, 1 and 2.
      deepest = std::max(deepest, std::min(int16_t{field.relatedDepth}, kMaxDepth));
      if (field.relatedDepth != depth) continue;
      if (depth > 0) {
        SelectRelatedSubrecord(definition, *buffer, i);
      } else if (!context.visited.Has(field.related.table)) {
        FollowToRecord(definition, *buffer, i, choice, context);
      }
    }
  }
  // Not for a single field, since its number belongs to this definition and would mean another
  // field in a subtable. A subtable without a current subrecord ends at the null buffer above.
  for (int16_t i = 1; i <= definition.FieldCount() && !isOneField; ++i) {
    const Subrecords* subrecords = GetSubrecordOfField(definition, buffer, i);
    if (subrecords) LoadManyToOne(definition.Subtable(i), subrecords->current, context);
  }
}

void LoadOneToMany(int16_t table, LoadContext& context, int16_t onlyField) {
  const TableDefinition definition = GetTable(table);
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    if (onlyField != kAllFields && field != onlyField) continue;
    if (definition.Field(field).IsSubtable() || !IsOneToManyTarget(table, field)) continue;
    for (int16_t other = 1; other <= CountTables(); ++other) {
      // Tested for each table in turn, so that one on the way to this record doesn't lose its own
      // record and selection.
      if (context.visited.Has(other)) continue;
      const RelationSource source = FindAutoOneToManyIn(table, field, GetTable(other));
      if (source) SelectRelated(table, field, other, source, context);
    }
  }
}

void FollowOnlyTo(const TableSet& tables, int16_t from) {
  TableSet& leftAlone = gRecordHost.Current().tablesLeftAlone;
  // A copy, as the set itself is rewritten for the load. It must be put back, because other
  // functions here read from it which tables have forms open.
  const TableSet before = leftAlone;
  for (int16_t table = 1; table <= CountTables(); ++table)
    tables.Has(table) ? leftAlone.Remove(table) : leftAlone.Add(table);
  LoadRecord(kKeepRecord, from, {.manyToOne = true});
  leftAlone = before;
}

// The list is read to its end before anything is touched. Then the old records are unloaded, next
// those they had led to, and only then the entries are taken over.
bool TakeRelatedRecords(ByteReader& list, int16_t table, LoadContext& context) {
  std::vector<RelatedEntry> entries;
  while (list.Ok() && list.Left() > 0) {
    RelatedEntry entry;
    entry.table = list.S16();
    entry.record = list.S32();
    entry.withoutLock = list.S16() != 0;
    entry.selectionCount = list.S32();
    const TableState* state = StateOfTable(entry.table);
    // Failing the reader ends the loop, and the test of Ok below keeps a null state from being
    // used.
    if (!state || entry.selectionCount < 0) list.Fail();
    if (list.Ok() && entry.record >= 0) {
      entry.ledFrom = TableBefore(entry, entries, table);
      // Worked out while the old record is still loaded; after the unloading below the state
      // couldn't tell any more.
      entry.wasLocked = RecordLockedAlone(*state) == entry.record;
    }
    entries.push_back(entry);
  }
  if (!list.Ok()) return false;
  for (const RelatedEntry& entry : entries) {
    if (context.keepsChanged) KeepChangedRecord(*StateOfTable(entry.table));
    // The server has just locked the new one, which may be the same.
    const bool isSame = StateOfTable(entry.table)->record == entry.record;
    UnloadCurrentRecord(entry.table, isSame ? RecordLock::kKeep : RecordLock::kRelease);
  }
  // Goes by the ledFrom values of the former records, so it has to run before TakeEntry writes new
  // ones.
  for (const RelatedEntry& entry : entries)
    if (entry.record < 0) UnloadRecordsLedFrom(entry.table, context);
  for (const RelatedEntry& entry : entries) TakeEntry(entry);
  return true;
}

}  // namespace zv
