// How the record of an entry is stored.
#include "data/records/current_record.h"
#include "data/records/field_conversion.h"
#include "data/records/record_buffer.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/records/row_records.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/scheduler/record_locks.h"
#include "net/link/process_status.h"

namespace zv {
namespace {

std::vector<TableState*> ModifiedTables(int16_t table) {
  std::vector<TableState*> modified{StateOfTable(table)};
  for (const auto& state : gRecordHost.Current().tables)
    if (state->isModified && state->table != table) modified.push_back(state.get());
  return modified;
}

// A total that was worked out again, and is the same, needn't be stored.
bool HasOtherValues(TableDefinition table, RecordBuffer& record) {
  for (int16_t field = 1; field <= std::ssize(record.slots); ++field) {
    if (!record.changed.test(static_cast<size_t>(field))) continue;
    TypedValue now, stored;
    GetRecordFieldValue(table, &record, field, now);
    GetOldFieldValue(table, &record, field, stored);
    if (!HaveSameValue(now, stored)) return true;
  }
  return false;
}

}  // namespace

bool EntryRecord::HasOwnTransaction() const {
  return FormsUseTransactions() && gRecordHost.Current().inTransaction &&
         !fEntry.startedInTransaction;
}

// All that it has stored is gone with a transaction that fails. What is still in hand counts as
// changed again, so that the next save stores it.
bool EntryRecord::ValidateOwnTransaction(const std::vector<TableState*>& saved) {
  if (!HasOwnTransaction()) return true;
  const bool isStored = ValidateTransaction();
  gRecordHost.Current().transactionFails = false;
  if (isStored) return true;
  const TableState& own = *StateOfTable(fEntry.tableNumber);
  FailRecord(kRecordNotSaved, DatabaseErrorValue(), own.table, own.record);
  for (TableState* state : saved) CountAsUnsaved(*state);
  // Rows that were added are gone, and the form adds up those that it lists.
  LoadRecord(kKeepRecord, own.table, {.oneToMany = true});
  return false;
}

bool EntryRecord::HoldsEarlierRecords() const {
  return HasOwnTransaction() && HadTransactionChanges(fChangesOfEarlierRecords);
}

SaveAnswer EntryRecord::AskWhetherToSave() const {
  const EntryNesting dialogIsUp(fEntry);
  return AskSaveRecord(fEntry.GetEntryWindow(),
                       HoldsEarlierRecords() ? "SaveRecords" : "SaveRecord");
}

void EntryRecord::CancelOwnTransaction() {
  if (!HasOwnTransaction()) return;
  if (fEntry.endReason == kDeleteRecordAction && HoldsEarlierRecords()) {
    std::ignore = ValidateOwnTransaction({});  // a refusal has been told
    fEntry.recordNumber = StateOfTable(fEntry.tableNumber)->record;
    return;
  }
  CancelTransaction();
  gRecordHost.Current().transactionFails = false;
}

void EntryRecord::NoteAdded(int16_t table) { fAdded.Note(table, fEntry.tableNumber); }

void EntryRecord::LetAddedFollow() {
  if (fEntry.recordNumber == kNewRecord && !fEntry.isSubrecordEntry)
    fAdded.FollowKey(fEntry.tableNumber);
}

bool EntryRecord::IsNewWithAdded() const {
  return fEntry.recordNumber == kNewRecord && !fEntry.isSubrecordEntry && !fAdded.IsEmpty();
}

// A transaction of its own takes them back by itself.
void EntryRecord::DeleteAdded() {
  if (IsNewWithAdded() && !HasOwnTransaction()) fAdded.Delete();
}

bool EntryRecord::Store(OwnTransaction transaction) {
  EarlierChanges typed;
  uint32_t changesBefore = 0;
  bool isValid = false, isStopped = false;
  const auto validate = [&] {
    const EntryNesting nesting(fEntry);
    fEntry.entryRejected = fEntry.methodsFailed = false;
    typed.NoteBeforeSave(fEntry.tableNumber);
    changesBefore = CountRecordChanges();
    KeepDuring([&] {
      fEntry.DispatchFormEvent(kEventValidate);
      isStopped = PendingRuntimeError() == kAborted;  // by the user, who goes on in the form
    });
    isValid = !fEntry.entryCancelled && fEntry.MayBeAccepted();
    // Others work on it since a visitor's page was sent: what the methods have worked out from his
    // rows couldn't be stored.
    const TableState& own = *StateOfTable(fEntry.tableNumber);
    const bool isHeld = fIsLent && own.buffer && HasOtherValues(fEntry.GetTable(), *own.buffer);
    if (isValid && isHeld) ShowRecordLockedAlert(fEntry.tableNumber);
    return isValid && !isHeld;
  };
  // Half of what was changed would be stored, and nobody would hear of the rest.
  if (const TableState* held = FindHeldRelatedRecord(fEntry.tableNumber)) {
    ShowRecordLockedAlert(held->table);
    return false;
  }
  const std::vector<TableState*> modified = ModifiedTables(fEntry.tableNumber);
  if (!SaveCurrentRecordAndRelated(fEntry.tableNumber, validate, true)) {
    // The methods run again before the next try, and would add to a balance twice.
    if ((isValid || fEntry.methodsFailed || isStopped) && CountRecordChanges() == changesBefore)
      typed.BringBackRefused(fEntry.tableNumber);
    return false;
  }
  LetAddedFollow();  // methods may have given it its number only now
  if (transaction == OwnTransaction::kGoesOn || ValidateOwnTransaction(modified)) return true;
  if (isValid) typed.BringBackUnstored(fEntry.tableNumber);
  return false;
}

}  // namespace zv
