/*
 * Stores the current records of tables on the server, with the records that they relate to, and
 * moves what the server sends back into the buffers in use. New records go through
 * SaveCurrentRecord and existing ones through UpdateRecord, which settles the lock first; both
 * hand over to SaveRecordToServer and SendRecord. With relations, MayStoreRelated is asked before
 * the first record is sent, then the own record is stored, then the related ones, then those left
 * changed. The methods work in place on the TableState of a table and on the current host's
 * leftChanged.
 */
#include "data/records/record_save.h"

#include <algorithm>

#include "data/records/auto_relations.h"
#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/kept_records.h"
#include "data/records/lost_locks.h"
#include "data/records/past_open_records.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/record_request.h"
#include "data/records/record_stream.h"
#include "data/records/saved_records.h"
#include "data/records/selection.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "net/link/keep_alive.h"
#include "net/protocol/result_codes.h"

namespace zv {
namespace {

void MarkAsSaved(RecordBuffer& buffer) {
  buffer.isNew = false;
  buffer.unsaved.reset();
  for (FieldSlot& slot : buffer.slots) {
    if (!slot.subrecords) continue;
    slot.subrecords->deleted.clear();
    for (const auto& subrecord : slot.subrecords->all) MarkAsSaved(*subrecord);
  }
}

// MarkAsSaved resets `unsaved` but not `changed`, so fields that were already stored can be marked
// again from it. The bits are added: a field that is unsaved anyway stays so.
void CountChangesAsUnsaved(RecordBuffer& buffer) {
  buffer.unsaved |= buffer.changed;
  for (FieldSlot& slot : buffer.slots) {
    if (!slot.subrecords) continue;
    for (const auto& subrecord : slot.subrecords->all) CountChangesAsUnsaved(*subrecord);
  }
}

// `one` of the old subrecords. Null: nobody can tell which one it is.
RecordBuffer* FindAgain(TableDefinition subtable, const Subrecords& old, RecordBuffer& one,
                        const Subrecords& now) {
  const uint32_t origin = OriginOf(one);
  const auto copy =
      std::ranges::find(now.all, origin, [](const auto& each) { return OriginOf(*each); });
  if (copy != now.all.end()) return copy->get();
  // Those from the server are in the same places, unless some were deleted. New ones are behind.
  const auto place =
      std::ranges::find(old.all, &one, &std::unique_ptr<RecordBuffer>::get) - old.all.begin();
  if (!old.deleted.empty() || place >= std::ssize(now.all)) return nullptr;
  RecordBuffer& there = *now.all[static_cast<size_t>(place)];
  // With three stored and one new before and three now, the lists match and place 1 is taken as it
  // is. With four now, somebody may have added or moved one, so the values must be equal as well.
  const auto isStored = [](const auto& each) { return !each->isNew; };
  const bool areSame = std::ranges::count_if(old.all, isStored) == std::ssize(now.all);
  return areSame || HaveSameValues(subtable, one, there) ? &there : nullptr;
}

// Methods that have chosen some go on with these alone, as far as they are still there. Where all
// were only sorted, new ones follow.
void SelectAgain(TableDefinition subtable, const Subrecords& old, Subrecords& now) {
  const auto isSame = [](const auto& one, const RecordBuffer* selected) {
    return one.get() == selected;
  };
  if (std::ranges::equal(old.all, old.selection, isSame)) return;
  std::vector<RecordBuffer*> selection;
  for (RecordBuffer* selected : old.selection)
    if (RecordBuffer* again = FindAgain(subtable, old, *selected, now)) selection.push_back(again);
  // Equal sizes mean that all were selected, in another order. C, A, B before and A, B, C, D now
  // gives C, A, B, D; had it been C, A, the new D would stay out.
  if (old.selection.size() == old.all.size())
    for (const auto& one : now.all)
      if (std::ranges::count(selection, one.get()) == 0) selection.push_back(one.get());
  now.selection = std::move(selection);
}

void TakeRewrittenRecord(TableDefinition definition, ByteReader& reader, RecordBuffer& buffer) {
  RecordReading reading = ReadRecordStream(definition, reader);
  if (reading.buffer) TakeStoredValues(definition, std::move(*reading.buffer), buffer);
}

// The number and the marks are set here after the record number in the reply has been read, so an
// earlier return leaves them alone. kRecordRewritten comes as an error code but is a success: the
// changed record follows the number.
int16_t SendRecord(TableState& state) {
  ByteWriter body;
  if (const int16_t error = PutRecordToSave(state, body)) return error;
  const TableDefinition definition = GetTable(state.table);
  const ServerReply reply = sendxrequest(req_saverec, body.View());
  const bool isRewritten = reply.Error() == kRecordRewritten;
  if (reply.Error() != 0 && !isRewritten) return reply.Error();
  ByteReader reader = reply.Reader();
  const int32_t record = reader.S32();
  if (!reader.Ok()) return kNoReplyError;
  state.record = record;
  // Before the rewritten record is taken, since its subrecords are matched against these. With two
  // stored and one new, and three coming back, FindAgain would count 2 against 3; once marked, all
  // three count and their places do.
  MarkAsSaved(*state.buffer);
  if (isRewritten) TakeRewrittenRecord(definition, reader, *state.buffer);
  // Last, because taking a rewritten record replaces the whole buffer.
  state.buffer->oldValues = CopyRecordBuffer(definition, *state.buffer, CopyDepth::kValues);
  return 0;
}

void KeepForUser(const TableState& state) {
  constexpr size_t kMost = 200;  // a person doesn't enter more of them in one form
  if (!gRecordHost.Current().inTransaction || !FormsUseTransactions()) return;
  std::vector<SavedRecord>& saved = *gSavedByForms;
  // A record that is saved again is kept once, with its latest values. Taking it out first also
  // makes room: 200 known ones go down to 199, and no other has to go.
  std::erase_if(saved, [&](const SavedRecord& known) {
    return known.table == state.table && known.record == state.record;
  });
  if (saved.size() == kMost) saved.erase(saved.begin());
  saved.push_back({state.table, state.record,
                   CopyRecordBuffer(GetTable(state.table), *state.buffer, CopyDepth::kValues)});
}

bool SaveRecordToServer(TableState& state) {
  RecordAbortFlag() = false;
  const int16_t error = SendRecord(state);
  if (error != 0) {
    FailRecord(kRecordNotSaved, error, state.table, state.record);
    return false;
  }
  state.isModified = false;
  NoteRecordSaved(state);
  NoteRecordChange(state.table);
  KeepForUser(state);
  return true;
}

bool HasRecord(const TableState* state) { return state && state->isLoaded && state->buffer; }

bool IsHeldByOther(const TableState& state) { return state.isModified && state.lockedByOther; }

bool SaveLoadedRecord(TableState& state) {
  return state.record == kNewRecord ? SaveCurrentRecord(state.table) : UpdateRecord(state.table);
}

// The current records of the tables that relations lead to from there, as long as the visitor
// answers true. `passed`: visited ones, but not what lies behind them.
bool VisitRelated(int16_t table, TableSet& visited, TableSet& passed, const auto& visit) {
  // Marked before looking further, which ends cycles: if 1 relates to 2 and 2 back to 1, the
  // second step finds 1 visited and skips it.
  visited.Add(table);
  const TableDefinition definition = GetTable(table);
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    if (!definition.Field(field).RelatesToRecord() || !IsFieldFlagged(definition, field)) continue;
    const int16_t related = definition.Field(field).related.table;
    TableState* state = visited.Has(related) ? nullptr : StateOfTable(related);
    const bool isPassed = passed.Has(related);
    // A table is passed once. If it stayed in the set, a cycle through it would never end, since
    // passing doesn't look at `visited`.
    passed.Remove(related);
    if (!isPassed && !HasRecord(state)) continue;
    // A record comes before those behind it, and the first false ends the whole walk. A passed
    // table isn't visited, so its state may be null here.
    if (!(isPassed || visit(*state)) || !VisitRelated(related, visited, passed, visit))
      return false;
  }
  return true;
}

// Those that a form around has changed are stored by that.
bool ForEachRelatedRecord(int16_t table, const auto& visit) {
  TableSet visited = gRecordHost.Current().tablesLeftAlone, passed = TablesFollowedPast(table);
  return VisitRelated(table, visited, passed, [&](TableState& state) {
    return BelongsToFormAround(table, state.table, state) || visit(state);
  });
}

bool ForEachLeftRecord(int16_t table, const auto& visit) {
  return std::ranges::all_of(gRecordHost.Current().leftChanged, [&](const LeftRecord& one) {
    return BelongsToFormAround(table, one.table, one.record) || visit(one);
  });
}

// The buffer is compared by address and not read, because it may be gone by then. A new record
// that has been stored meanwhile has another number and doesn't count as the same.
bool IsStillCurrent(const TableState& state, const RecordBuffer* buffer, int32_t record) {
  return state.isLoaded && state.buffer.get() == buffer && state.record == record;
}

// In the place of the current ones, which come back.
bool SaveLeftRecords(int16_t table) {
  std::vector<LeftRecord>& left = gRecordHost.Current().leftChanged;
  // From the end, so that erasing one moves none of those still to come.
  for (size_t i = left.size(); i-- > 0;) {
    if (BelongsToFormAround(table, left[i].table, left[i].record)) continue;
    TableState& state = *StateOfTable(left[i].table);
    CurrentRecord& record = state;
    std::swap(record, left[i].record);
    const bool isSaved = UpdateRecord(state.table);
    if (isSaved) ReleaseRecordOnServer(record.record, state.table);
    // Back before the result is looked at: the current record returns in either case, and a left
    // one that failed keeps its changes in the list.
    std::swap(record, left[i].record);
    if (!isSaved) return false;
    left.erase(left.begin() + static_cast<std::ptrdiff_t>(i));
  }
  return true;
}

// Who may only look at a record may still have changed what belongs to it.
bool IsOnlyLookedAt(const TableState& state) {
  // UpdateRecord would refuse such a record for lack of the right, and SaveCurrentRecordAndRelated
  // would stop before the related ones. An untouched one has nothing to store, so it is skipped.
  return state.record != kNewRecord && !state.isModified &&
         !IsRecordBufferModified(*state.buffer) &&
         !MayAccessRecords(state.table, RecordAccess::kModify);
}

}  // namespace

bool MayStoreRelated(int16_t table) {
  if (const TableState* held = FindHeldRelatedRecord(table)) {
    FailRecord(kRecordNotSaved, ServerResult::kRecordInUse, held->table, held->record);
    return false;
  }
  const auto mayStore = [](int16_t related, int32_t record) {
    const bool isNew = record == kNewRecord;
    if (MayAccessRecords(related, isNew ? RecordAccess::kCreate : RecordAccess::kModify))
      return true;
    FailRecord(isNew ? kRecordNotCreated : kRecordNotModified, kAccessRefusedError, related);
    return false;
  };
  return ForEachRelatedRecord(table,
                              [&](const TableState& state) {
                                return !state.isModified || mayStore(state.table, state.record);
                              }) &&
         ForEachLeftRecord(
             table, [&](const LeftRecord& one) { return mayStore(one.table, one.record.record); });
}

// Slot i belongs to field i + 1, and the shorter buffer sets the end. The same is done again below
// the current subrecord; the others keep the inner selections they came with.
void RestoreSubrecordPositions(TableDefinition definition, const RecordBuffer& before,
                               RecordBuffer& buffer) {
  for (size_t i = 0; i < std::min(before.slots.size(), buffer.slots.size()); ++i) {
    const TableDefinition subtable = definition.Subtable(static_cast<int16_t>(i + 1));
    const Subrecords* old = before.slots[i].subrecords.get();
    Subrecords* now = buffer.slots[i].subrecords.get();
    if (!old || !now) continue;
    SelectAgain(subtable, *old, *now);
    RecordBuffer* again = old->current ? FindAgain(subtable, *old, *old->current, *now) : nullptr;
    if (!again) continue;
    now->current = again;
    // A later search then finds it by its origin, even when the places no longer agree.
    again->origin = OriginOf(*old->current);
    RestoreSubrecordPositions(subtable, *old->current, *again);
  }
}

void TakeStoredValues(TableDefinition definition, RecordBuffer stored, RecordBuffer& buffer) {
  stored.serial = buffer.serial;
  for (size_t i = 0; i < std::min(buffer.slots.size(), stored.slots.size()); ++i) {
    stored.slots[i].changeCount = buffer.slots[i].changeCount;
  }
  // Needs the old subrecords, which the move below destroys.
  RestoreSubrecordPositions(definition, buffer, stored);
  buffer = std::move(stored);
  ResetSubtableCaches(definition);
}

void TakeStoredValues(int16_t table, RecordBuffer stored, CurrentRecord& changed) {
  TakeStoredValues(GetTable(table), std::move(stored), *changed.buffer);
  // The counts were carried over from the old buffer, so a slot at 4 is now at 5, and views can
  // tell that its value may be another.
  for (FieldSlot& slot : changed.buffer->slots) ++slot.changeCount;
  changed.isModified = false;
  ++changed.changeCount;
}

bool ReadStoredValues(int16_t table, CurrentRecord& changed) {
  std::unique_ptr<RecordBuffer> stored = LoadRecordCopy(changed.record, table);
  if (stored) TakeStoredValues(table, std::move(*stored), changed);
  // Moving from *stored leaves the pointer itself set, so it still tells whether the record was
  // read.
  return stored != nullptr;
}

void CountAsUnsaved(CurrentRecord& saved) {
  saved.isModified = true;
  if (saved.buffer) CountChangesAsUnsaved(*saved.buffer);
}

bool SaveCurrentRecord(int16_t table) {
  TableState* state = StateOfTable(table);
  if (!HasRecord(state)) return true;
  PollServer();
  if (!MayAccessRecords(table, RecordAccess::kCreate)) {
    FailRecord(kRecordNotCreated, kAccessRefusedError, table);
  } else if (SaveRecordToServer(*state)) {
    if (gRecordHost.Current().inTransaction) ++state->transactionRecordCount;
    ++state->changeCount;
    return true;
  }
  ++state->changeCount;
  // Whether refused or failed, it counts as new again, so that the next attempt creates it.
  state->record = kNewRecord;
  return false;
}

bool UpdateRecord(int16_t table) {
  TableState* state = StateOfTable(table);
  if (!HasRecord(state)) return true;
  PollServer();
  if (!MayAccessRecords(table, RecordAccess::kModify)) {
    FailRecord(kRecordNotModified, kAccessRefusedError, table);
    return false;
  }
  // Noted before LockAgain, which may change it. Having had the lock and lost it is a failure; not
  // having had it isn't, and ends below without anything being sent.
  const bool wasOurs = !state->withoutLock;
  LockAgain(*state);
  if (IsLockLost(*state) || (wasOurs && state->withoutLock)) {
    FailRecord(kRecordNotSaved, ServerResult::kRecordInUse, table, state->record);
    return false;
  }
  // Without a lock there is nothing to save: nobody could change the record.
  const bool isSaved = state->withoutLock || SaveRecordToServer(*state);
  if (isSaved) state->isModified = false;
  // A transaction that fails has its records saved again, so their locks aren't given back here.
  const bool mayFail = gRecordHost.Current().inTransaction;
  if (isSaved && state->isReleased && !mayFail) ReleaseCurrentLock(table);
  gProcesses.YieldIfSliceElapsed();
  return isSaved;
}

bool SaveCurrentRecordAndRelated(int16_t table, const std::function<bool()>& validate,
                                 bool related) {
  PollServer();
  DatabaseErrorValue() = 0;
  RecordAbortFlag() = false;
  TableState* state = StateOfTable(table);
  if (!HasRecord(state)) return true;
  const RecordBuffer* buffer = state->buffer.get();
  const int32_t record = state->record;
  if (validate && !validate()) return false;
  // The order matters: `validate` may have changed what is current, so that is looked at first,
  // and the related ones are checked before the own record is sent. If one of them fails later,
  // the own record stays stored.
  if (!IsStillCurrent(*state, buffer, record) || (related && !MayStoreRelated(table)) ||
      !(IsOnlyLookedAt(*state) || SaveLoadedRecord(*state)))
    return false;
  return !related || SaveRelatedRecords(table);
}

std::vector<TableState*> ListRelatedRecords(int16_t table) {
  std::vector<TableState*> related;
  ForEachRelatedRecord(table, [&](TableState& state) {
    related.push_back(&state);
    return true;
  });
  return related;
}

// The visitors answer false at the first changed record, hence the negations. A left record counts
// as changed by being in the list.
bool AreRelatedRecordsModified(int16_t table) {
  return !ForEachRelatedRecord(table, [](const TableState& state) { return !state.isModified; }) ||
         !ForEachLeftRecord(table, [](const LeftRecord&) { return false; });
}

const TableState* FindHeldRelatedRecord(int16_t table) {
  LookAgainAtHeldRecords(table);
  const TableState* found = nullptr;
  ForEachRelatedRecord(table, [&](TableState& state) {
    LockAgain(state);
    if (IsHeldByOther(state)) found = &state;
    return !found;
  });
  return found;
}

// Nothing is taken back when one fails. Those stored before it are no longer modified or listed,
// so another call sends the rest.
bool SaveRelatedRecords(int16_t table) {
  return MayStoreRelated(table) &&
         ForEachRelatedRecord(
             table,
             [](TableState& state) { return !state.isModified || SaveLoadedRecord(state); }) &&
         SaveLeftRecords(table);
}

bool SaveRecordAndSelect(int16_t table) {
  TableState* state = StateOfTable(table);
  if (!HasRecord(state)) return true;
  if (state->record != kNewRecord) return UpdateRecord(table);
  if (state->withoutLock) return true;  // a copy of one that a form enters, and will store
  if (!SaveCurrentRecord(table)) {
    NoteFailedSelection(*state);
    return false;
  }
  // Selecting comes after the save because it needs the number that the server gives to a new
  // record.
  state->position = 0;
  SelectOneRecord(table, state->record);
  return true;
}

}  // namespace zv
