#include "forms/runtime/entry/record_saving.h"

#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "forms/runtime/entry/entry_nesting.h"
#include "lang/interp/scheduler/record_locks.h"
#include "net/link/process_status.h"

namespace zv {
namespace {

bool HasOwnTransaction(const saisierec& entry) {
  return AutoTransactionSetting() && gRecordHost.Current().inTransaction &&
         !entry.startedInTransaction;
}

std::vector<TableState*> ModifiedTables(int16_t table) {
  std::vector<TableState*> modified{StateOfTable(table)};
  for (const auto& state : gRecordHost.Current().tables)
    if (state->isModified && state->table != table) modified.push_back(state.get());
  return modified;
}

// All that it has stored is gone with a transaction that fails. What is still in hand counts as
// changed again, so that the next save stores it.
bool ValidateOwnTransaction(const saisierec& entry, const std::vector<TableState*>& saved) {
  if (!HasOwnTransaction(entry)) return true;
  const bool isStored = ValidateTransaction();
  gRecordHost.Current().transactionFails = false;
  if (isStored) return true;
  const TableState& own = *StateOfTable(entry.tableNumber);
  FailRecord(kRecordNotSaved, DatabaseErrorValue(), own.table, own.record);
  for (TableState* state : saved) state->isModified = true;
  return false;
}

}  // namespace

void TakeCurrentRecord(saisierec& entry, bool isNew) {
  entry.lockedBy = {};
  if (isNew || entry.isSubrecordEntry) {
    entry.recordNumber = isNew ? kNewRecord : 0;
    return;
  }
  const TableState& state = *StateOfTable(entry.tableNumber);
  entry.recordNumber = state.record;
  if (!state.isLoaded || !state.withoutLock || !entry.modifyAllowed) return;
  entry.modifyAllowed = false;
  if (state.isReadOnly) return;
  entry.lockedBy = NameOfLocker(WhoLockedRecord(entry.tableNumber, state.record));
  ShowRecordLockedAlert(entry.tableNumber);
}

RecordIdentity RecordOf(saisierec& entry) {
  if (entry.isSubrecordEntry) return {.subrecord = entry.GetRecordBuffer()};
  return {.record = entry.recordNumber};
}

bool DropRecordThatIsGone(int16_t table) {
  // An empty record stands in for one that can't be read.
  const TableState& state = *StateOfTable(table);
  if (state.record < 0 || !state.buffer || !state.buffer->isNew) return false;
  if (state.lockedByOther) ShowRecordLockedAlert(table);
  UnloadCurrentRecord(table);
  return true;
}

void GoOnWithRecord(saisierec& entry) {
  entry.entryDone = entry.entryCancelled = false;
  entry.endReason = kNoAction;
}

void CancelOwnTransaction(const saisierec& entry) {
  if (!HasOwnTransaction(entry)) return;
  CancelTransaction();
  gRecordHost.Current().transactionFails = false;
}

bool StoreEntryRecord(saisierec& entry, OwnTransaction transaction) {
  const auto validate = [&entry] {
    const EntryNesting nesting(entry.eventNesting);
    entry.DispatchFormEvent(kEventValidate);
  };
  const std::vector<TableState*> modified = ModifiedTables(entry.tableNumber);
  return SaveCurrentRecordAndRelated(entry.tableNumber, validate, true) &&
         (transaction == OwnTransaction::kGoesOn || ValidateOwnTransaction(entry, modified));
}

}  // namespace zv
