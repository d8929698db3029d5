/*
 * Loads, makes, copies and releases the current record that each table has, and keeps the locks on
 * the server in step. A load first unloads the old record, then takes back a changed one that was
 * left, asks the server, or makes a new one; relations are followed by the server or from here.
 * One LoadContext runs through the whole recursion and carries the tables visited. In the state,
 * withoutLock and isReleased tell whether a lock is held or was given up on purpose, and each
 * release depends on them. Pushed, changed and set-aside records keep their locks outside the
 * current one, so they have release paths of their own.
 */
#include "data/records/current_record.h"

#include <algorithm>
#include <tuple>

#include "data/records/entered_record.h"
#include "data/records/form_settings.h"
#include "data/records/kept_records.h"
#include "data/records/lost_locks.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/record_request.h"
#include "data/records/record_stream.h"
#include "data/records/records_ahead.h"
#include "data/records/related_records.h"
#include "data/records/row_records.h"
#include "data/records/selection.h"
#include "data/records/selection_moves.h"
#include "data/records/tables_aside.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "net/link/keep_alive.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

PerProcess<bool> gRecordAbort;

// Sent as the bytes it has in memory, so the order and size of its members are part of the
// protocol.
struct LoadWithRelationsRequest {
  RecordAddress address;
  uint8_t manyToOne, oneToMany;
  TableSet without;
};
static_assert(sizeof(LoadWithRelationsRequest) == 40);

// Whatever came: the table has a record afterwards, an empty one when it could not be read.
void TakeFetched(TableState& state, FetchedRecord fetched) {
  const TableDefinition definition = GetTable(state.table);
  // Without a buffer no lock is assumed either, so that unloading won't release one that was never
  // obtained.
  state.withoutLock = fetched.withoutLock || !fetched.buffer;
  const bool isMissing = fetched.error == kRecordLockedError;  // others delete records: no error
  // A table that is read only expects no lock, so its absence there doesn't mean that someone else
  // has the record.
  state.lockedByOther = isMissing || (fetched.buffer && fetched.withoutLock && !state.isReadOnly);
  state.isUnread = !fetched.buffer && !isMissing;
  if (state.isUnread) FailRecord(kRecordNotRead, fetched.error, state.table, state.record);
  state.buffer = fetched.buffer ? std::move(fetched.buffer) : NewRecordBuffer(definition);
  ResetSubtableCaches(definition);
}

void ReadRecordFromServer(TableState& state, bool forRelation) {
  const RequestCode request = forRelation ? req_accesfiche_select : req_accesfiche;
  FetchedRecord fetched = FetchRecord(request, state.record, state.table, GetTable(state.table));
  // TakeFetched puts in an empty buffer even now; this flag is how ReadRecord learns that it must
  // unload it.
  if (!fetched.buffer) RecordAbortFlag() = true;
  TakeFetched(state, std::move(fetched));
}

// The server follows the relations.
void ReadRecordWithRelations(TableState& state, LoadContext& context) {
  const LoadWithRelationsRequest body{AddressToLoad(state.record, state.table),
                                      context.follow.manyToOne, context.follow.oneToMany,
                                      context.visited};
  const ServerReply reply = sendxrequest(req_loadrec, BytesOf(body));
  // An error of 2 bytes and the size of the list, 4 bytes, precede the record: it starts at byte
  // 6.
  constexpr size_t kStream = sizeof(int16_t) + sizeof(int32_t);
  TakeFetched(state, ReadFetchedRecord(reply, kStream, GetTable(state.table)));
  if (!reply.HasBody() || RecordAbortFlag()) return;

  ByteReader reader = reply.Reader(ServerByteOrder());
  reader.Skip(sizeof(int16_t));
  const int32_t listSize = reader.S32();
  // The related records are the last listSize bytes. With 100 bytes left and a list of 30, the 70
  // of the main record are skipped. The subtraction is made only once the size has passed Expect,
  // as it is unsigned and would wrap around.
  if (reader.Expect(listSize)) reader.Skip(reader.Left() - static_cast<size_t>(listSize));
  if (!reader.Ok() || !TakeRelatedRecords(reader, state.table, context)) {
    FailRecord(kRecordNotRead, kDamagedRecordError, state.table, state.record);
  }
}

void ReadRecord(TableState& state, int32_t record, LoadContext& context, bool forRelation) {
  RecordAbortFlag() = false;
  // Set before the request, because the address and the error messages are built from the state.
  state.isLoaded = true;
  state.record = record;
  if (context.follow.manyToOne || context.follow.oneToMany) {
    ReadRecordWithRelations(state, context);
  } else {
    ReadRecordFromServer(state, forRelation);
    // Only a load without relations ends with no record at all; after the other request the empty
    // one stays.
    if (RecordAbortFlag()) UnloadCurrentRecord(state.table);
  }
}

// For records that the server doesn't have, or not as they are here.
void FollowFromClient(TableState& state, LoadContext& context) {
  // Without a buffer there are no field values to follow, so the records that were loaded through
  // this table go first.
  if (context.follow.manyToOne && !state.buffer) UnloadRecordsLedFrom(state.table, context);
  if (context.follow.manyToOne) LoadManyToOne(GetTable(state.table), state.buffer.get(), context);
  if (context.follow.oneToMany) LoadOneToMany(state.table, context);
}

void LookAtRecord(TableState& state, int32_t record, LoadContext& context) {
  // Nothing is requested for the record itself: a stub takes its place, marked as having no lock,
  // so unloading it releases nothing.
  state.isLoaded = state.withoutLock = true;
  state.record = record;
  state.buffer = NewRecordStub(record);
  FollowFromClient(state, context);
}

void RefuseAccess(int16_t table) {
  // The mark lasts until the table is next unloaded.
  TablesWithheld().Add(table);
  RecordAbortFlag() = true;
  gProcessStatus->requestError = kAccessRefusedError;
}

void MakeNewRecord(TableState& state) {
  static uint32_t made = 0;
  const TableDefinition definition = GetTable(state.table);
  state.isLoaded = true;
  state.record = kNewRecord;
  state.buffer = NewRecordBuffer(definition);
  // A new record counts as changed from the start, with nothing entered yet.
  state.isModified = true;
  state.withoutLock = false;
  // All new records share the number kNewRecord; this count tells them apart. It starts at 1,
  // since 0 means that the record wasn't made here.
  state.made = ++made;
  ResetSubtableCaches(definition);
}

// New records and those that exist only in a transaction are excluded: pushing and popping moves
// no lock for them.
bool IsStoredRecord(int32_t record) { return record >= 0 && record < kFirstTransactionRecord; }

// The lock belongs to the record that was pushed, or comes back from it.
void MoveLock(RequestCode request, const TableState& state) {
  const RecordAddress address = AddressOf(state.record, state.table);
  std::ignore = sendxrequest(request, BytesOf(address));  // saving it says that others have it
}

LoadContext NewContext(FollowRelations follow) {
  LoadContext context;
  // Tables that are to be left alone count as visited from the beginning.
  context.visited = gRecordHost.Current().tablesLeftAlone;
  context.follow = follow;
  return context;
}

// To the tables that one of them doesn't lead to any more.
void FollowOtherFields(int16_t table, LoadContext& context) {
  // Runs the relations once more with the set turned round: of five tables with only 3 in left, 1,
  // 2, 4 and 5 are marked visited, which closes them to this pass. The real set is put back
  // afterwards for the one-to-many step. Emptying left first keeps this pass from starting with
  // old entries.
  const TableSet left = std::exchange(context.left, {});
  if (left == TableSet()) return;
  const TableSet visited = context.visited;
  for (int16_t other = 1; other <= CountTables(); ++other)
    if (!left.Has(other)) context.visited.Add(other);
  const TableDefinition definition = GetTable(table);
  LoadManyToOne(definition, GetCurrentRecordBuffer(definition), context);
  context.visited = visited;
}

}  // namespace

bool& RecordAbortFlag() { return *gRecordAbort; }

void LoadRecord(int32_t record, int16_t table, FollowRelations follow) {
  PollServer();
  LoadContext context = NewContext(follow);
  LoadRecordWithRelations(record, table, context);
}

// Recognised by a contradiction: the number of a stored record, but a buffer that is marked as
// new.
bool IsStandIn(const CurrentRecord& current) {
  return current.record >= 0 && current.buffer && current.buffer->isNew;
}

bool LoadRelatedRecords(int16_t table, FollowRelations follow, TableDefinition definition,
                        RecordBuffer* buffer, int16_t field) {
  PollServer();
  LoadContext context = NewContext(follow);
  // The table itself counts as visited, so that a relation leading back doesn't replace the record
  // the caller is working with. As this isn't a top load, a refused table is passed over silently,
  // and changed records are kept aside instead of being lost.
  context.visited.Add(table);
  context.isTop = false;
  context.keepsChanged = true;
  if (follow.manyToOne) LoadManyToOne(definition, buffer, context, field);
  FollowOtherFields(table, context);
  if (follow.oneToMany && field != kAllFields) LoadOneToMany(table, context, field);
  return !context.hasFailed;
}

void KeepChangedRecord(TableState& state) {
  // Only a stored record that is changed and locked is worth keeping. It leaves the state together
  // with its lock, so the unload that follows doesn't release it; TakeBackChangedRecord or
  // DropChangedRecords deals with it later.
  if (!state.isLoaded || !state.isModified || state.withoutLock || state.record < 0) return;
  gRecordHost.Current().leftChanged.push_back({state.table, state.ReplaceRecord()});
}

bool TakeBackChangedRecord(TableState& state, int32_t record) {
  if (TakeBackEnteredRecord(state, record)) return true;
  std::vector<LeftRecord>& left = gRecordHost.Current().leftChanged;
  const auto found = std::ranges::find_if(left, [&](const LeftRecord& one) {
    return one.table == state.table && one.record.record == record;
  });
  if (found == left.end()) return false;
  // Moved out before the entry is erased, which would destroy it.
  state.ReplaceRecord(std::move(found->record));
  left.erase(found);
  LockAgain(state);
  ResetSubtableCaches(GetTable(state.table));
  return true;
}

void LoadRecordWithRelations(int32_t record, int16_t table, LoadContext& context) {
  // Only the outermost call sees true; loads that relations start with the same context see false.
  const bool isTop = std::exchange(context.isTop, false);
  context.visited.Add(table);
  TableState* state = StateOfTable(table);
  if (!state) return;
  // The current record stays as it is and only its relations are followed.
  if (record == kKeepRecord) return FollowFromClient(*state, context);
  // Must precede the unload, which would throw the changes away.
  if (context.keepsChanged) KeepChangedRecord(*state);
  UnloadCurrentRecord(table);
  state->lockedByOther = state->isUnread = false;
  // Asked before the server, which doesn't have these changes yet.
  if (TakeBackChangedRecord(*state, record)) return FollowFromClient(*state, context);
  if (record >= 0 && !MayAccessRecords(table, RecordAccess::kLoad)) {
    if (isTop) RefuseAccess(table);
    return;
  }
  if (record >= 0 && context.onlyLooks) {
    LookAtRecord(*state, record, context);
  } else if (record >= 0) {
    // Loads below the top one use the request meant for relations.
    ReadRecord(*state, record, context, !isTop);
  } else {
    // Other negative numbers, such as kNoRecord, leave the table without a record. Relations are
    // followed even then, which unloads what the old record had led to.
    if (record == kNewRecord) MakeNewRecord(*state);
    FollowFromClient(*state, context);
  }
  ++state->changeCount;
}

void UnloadCurrentRecord(int16_t table, RecordLock lock) {
  TableState* state = StateOfTable(table);
  if (!state) return;
  // A record that is being entered is set aside whole, so nothing below may touch it.
  if (SetEnteredRecordAside(*state)) return ResetSubtableCaches(GetTable(table));
  // Has to run while the buffer still exists.
  LeaveCopyOfRow(*state);
  TablesWithheld().Remove(table);
  state->isModified = false;
  state->ledFrom = 0;
  state->wasLocked = false;
  if (state->isLoaded) {
    const int32_t record = std::exchange(state->record, kNoRecord);
    // New records have negative numbers and hold no lock on the server. The old values are read in
    // the same step that resets them.
    const bool hasLock = !std::exchange(state->withoutLock, false) && record >= 0;
    state->isLoaded = state->isReleased = false;
    state->made = 0;
    ForgetLostLock(*state);
    state->buffer.reset();
    ++state->changeCount;
    const bool isReleased = hasLock && lock == RecordLock::kRelease;
    // If the same record is set aside elsewhere, that copy still needs the lock.
    if (isReleased && !IsSetAside(record, table)) ReleaseRecordOnServer(record, table);
  }
  ResetSubtableCaches(GetTable(table));
}

void ReleaseCurrentLock(int16_t table) {
  TableState* state = StateOfTable(table);
  // A changed record keeps its lock until it is saved or unloaded.
  if (!state || !state->isLoaded || state->isModified || state->record < 0) return;
  // If there was no lock, isReleased stays as it was: it may only say that this process gave one
  // up itself, since BeginRecordChange uses it to ask for the lock again.
  if (std::exchange(state->withoutLock, true)) return;
  state->isReleased = true;
  if (!IsSetAside(state->record, table)) ReleaseRecordOnServer(state->record, table);
}

void ReleaseRelatedLocks(int16_t table) {
  for (const TableState* state : ListRecordsLedFrom(table))
    if (!state->wasLocked) ReleaseCurrentLock(state->table);
}

void BeginRecordChange(TableState& state) {
  // The lock is taken back before the record counts as changed.
  if (state.isReleased && state.withoutLock) TakeReleasedLock(state);
  state.isModified = true;
}

void BeginRecordChange(TableDefinition definition) {
  // A change in a subtable counts as a change of the record that owns it.
  const bool isTable = definition && definition->number > 0;
  const TableDefinition table = isTable ? definition : FindOwningTable(definition);
  if (TableState* state = table ? StateOfTable(table->number) : nullptr) BeginRecordChange(*state);
}

bool IsOurs(const CurrentRecord& current) {
  // A lock given up here doesn't make the record foreign, as BeginRecordChange can get it back.
  // That holds only while nothing is changed and nobody else has the record.
  const bool isFree = current.isReleased && !current.isModified && !current.lockedByOther;
  return current.isLoaded && (!current.withoutLock || isFree);
}

// Leaves the table's state alone: the buffer belongs to the caller, and a failure shows as null
// with LastError set.
std::unique_ptr<RecordBuffer> LoadRecordCopy(int32_t record, int16_t table) {
  if (!MayAccessRecords(table, RecordAccess::kLoad)) {
    LastError = kAccessRefusedError;
    return nullptr;
  }
  const RecordAddress address = AddressOf(record, static_cast<int16_t>(-table));
  const ServerReply reply = sendxrequest(req_accesfiche, BytesOf(address));
  FetchedRecord fetched = ReadFetchedRecord(reply, sizeof(int16_t), GetTable(table));
  if (!fetched.buffer) LastError = fetched.error;
  return std::move(fetched.buffer);
}

void GotoRecordNumber(int32_t record, int16_t table, bool reduce) {
  LoadRecord(record, table);
  TableState* state = StateOfTable(table);
  // The selection shrinks to this record, or to nothing if it couldn't be loaded.
  if (!reduce || !state) return;
  state->position = 0;
  if (state->isLoaded) {
    SelectOneRecord(table, record);
  } else {
    SetSelectionSize(table, 0);
  }
}

bool DeleteRecordOnServer(int16_t table, int32_t record, bool isCurrent) {
  // Starts as refused, so that a missing right is reported in the same way as an error from the
  // server.
  int16_t error = kAccessRefusedError;
  if (MayAccessRecords(table, RecordAccess::kDelete)) {
    const RecordAddress address =
        AddressOf(record, static_cast<int16_t>(isCurrent ? -table : table));
    error = sendxrequest(req_supfich, BytesOf(address)).Error();
  }
  if (error != 0) FailRecord(kRecordNotDeleted, error, table);
  NoteRecordChange(table);
  const TableState* state = StateOfTable(table);
  // Before the unload, which could otherwise set the deleted record aside as one still being
  // entered. After a failure it is left to that step.
  if (error == 0 && state && state->record == record) ForgetEnteredRecord(*state);
  UnloadCurrentRecord(table);
  RefreshCountsOfSameSelection(table);
  return error == 0;
}

void SelectAllRecords(int16_t table) {
  TableState* state = StateOfTable(table);
  if (!state) return;
  if (SelectWholeTable(*state) && state->selectionCount > 0) MoveToPosition(*state, 0);
}

// The original waits: whoever works on one of its subrecords finds that again.
bool PushCurrentRecord(int16_t table) {
  TableState* state = StateOfTable(table);
  std::optional<CurrentRecord> copy;
  if (state) copy = CopyCurrentRecord(table, *state);
  if (!copy) return false;
  copy->buffer->reservedNumber = 0;  // that is the waiting one's
  // The copy becomes current and the original goes on the stack, buffer and all.
  state->pushed.push_back(state->ReplaceRecord(*std::move(copy)));
  if (IsStoredRecord(state->record) && !state->withoutLock) {
    MoveLock(req_changesurpousse, *state);
    state->withoutLock = true;
    // Otherwise BeginRecordChange would try to take the lock for the copy, although the waiting
    // original has it.
    state->isReleased = false;
  }
  ResetSubtableCaches(GetTable(table));
  return true;
}

void PopCurrentRecord(int16_t table) {
  TableState* state = StateOfTable(table);
  if (!state || state->pushed.empty()) return;
  // The copy goes first. After a push it has no lock, so this doesn't release the one the original
  // is waiting with.
  UnloadCurrentRecord(table);
  state->ReplaceRecord(std::move(state->pushed.back()));
  state->pushed.pop_back();
  ResetSubtableCaches(GetTable(table));
  if (IsStoredRecord(state->record) && !state->withoutLock) MoveLock(req_changesurpull, *state);
  LockAgain(*state);
}

void DropPushedRecord(TableState& state) {
  if (state.pushed.empty()) return;
  const CurrentRecord next = std::move(state.pushed.back());
  state.pushed.pop_back();
  const bool hasLock = !next.withoutLock && next.record >= 0;
  // Locks of pushed records have addresses of their own, below zero: record 0 becomes -1 and 7
  // becomes -8. The added one keeps record 0 distinct.
  if (hasLock) ReleaseRecordOnServer(-(next.record + 1), state.table);
}

void DropChangedRecords() {
  // The list is emptied before the loop, so each record is dealt with once: a form around takes it
  // over, a set-aside copy keeps the lock, or the lock is released.
  for (LeftRecord& left : std::exchange(gRecordHost.Current().leftChanged, {})) {
    const int32_t record = left.record.record;
    if (!GiveToFormAround(left) && record >= 0 && !IsSetAside(record, left.table))
      ReleaseRecordOnServer(record, left.table);
  }
}

void DisposeAllRecordBuffers() {
  for (const auto& state : gRecordHost.Current().tables) {
    for (const CurrentRecord& pushed : std::exchange(state->pushed, {})) {
      if (pushed.withoutLock || pushed.record < 0) continue;
      ReleaseRecordOnServer(-(pushed.record + 1), state->table);
    }
  }
}

// Unless it may be that of a record that waits.
void GiveNumberBack(int16_t table) {
  // The sign carries the answer: for table 5 the server gets 5 if a record still waits with a
  // number, otherwise -5.
  const bool isKept = HasWaitingNumber(table);
  const be16 givenBack(isKept ? table : static_cast<int16_t>(-table));
  std::ignore = sendxrequest(req_cleardejanum, BytesOf(givenBack));  // it may stay unused
}

// The order matters. Tables that were set aside come back first, so that the steps below reach
// their numbers and locks too. Waiting and changed records are released before the current ones,
// and the states are cleared last, because unloading still looks them up.
void ReleaseTableStates() {
  RecordState& records = gRecordHost.Current();
  while (!records.setAside.empty()) BringBackTables(records);  // it ends while a list draws
  for (const auto& state : records.tables)
    if (state->recordNumbersSent) GiveNumberBack(state->table);
  CancelTransaction();
  DisposeAllRecordBuffers();
  DropChangedRecords();
  ForgetRecordsAhead();
  for (const auto& state : records.tables) UnloadCurrentRecord(state->table);
  records.tables.clear();
}

void ReleaseRecordOnServer(int32_t record, int16_t table) {
  const RecordAddress address = AddressOf(record, table);
  TellServer(req_liberefiche, BytesOf(address));
}

void SendPeutLoadRec() {
  const RecordState& records = gRecordHost.Current();
  if (records.tablesLeftAlone == records.sentTablesLeftAlone) return;
  const TableSet tables = records.tablesLeftAlone;
  // Noted as sent only on success, so that a failed request is repeated at the next call. What
  // gets noted is the copy that went out.
  if (sendxrequest(req_sendpeutloadrec, BytesOf(tables)).Error() != 0) return;
  gRecordHost.Current().sentTablesLeftAlone = tables;
}

}  // namespace zv
