/*
 * Ties an entry to the current record of its table: takes it over, lends its locks while nothing
 * is modified, and tells what has changed. TakeCurrentRecord sets the state on which the rest
 * depends, since fIsTaken and fMayBeChanged decide what Lend gives up, and fIsLent whether
 * TakeBack has anything to do. Changes are measured against what NoteChanges and
 * NoteEarlierChanges have kept, so these must run before the user's input. MarkTable and
 * UnmarkTable form a pair that shares fTableWasMarked.
 */
#include "forms/runtime/entry/entry_record.h"

#include <span>
#include <utility>

#include "data/records/current_record.h"
#include "data/records/lists_behind.h"
#include "data/records/named_selections.h"
#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/records/related_records.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/run/method_runner.h"
#include "lang/interp/scheduler/record_locks.h"

namespace zv {

// --- Which one ---

void EntryRecord::TakeCurrentRecord(bool isNew) {
  fLockedBy = {};
  fIsLent = false;
  fIsTaken = !fEntry.isSubrecordEntry;
  fMayBeChanged = true;
  fAdded = {};
  if (fIsTaken) NoteEarlierChanges();
  const TableState& state = *StateOfTable(fEntry.tableNumber);
  NoteShown(state);
  if (fIsTaken && !fEntry.modifyAllowed) ReleaseRelatedLocks(fEntry.tableNumber);
  // A subrecord has no number of its own and gets 0 unless it is new. Both cases return with
  // fMayBeChanged still true.
  if (isNew || fEntry.isSubrecordEntry) {
    fEntry.recordNumber = isNew ? kNewRecord : 0;
    return;
  }
  fEntry.recordNumber = state.record;
  if (!state.isLoaded || !state.withoutLock) return;
  fMayBeChanged = false;
  const bool isShownByMethod = CurrentStatement() != nullptr;  // which has set it
  // The record stays unchangeable here, but without an alert: the entry would not modify it
  // anyway, or it is read-only and a method has shown it.
  if (!fEntry.modifyAllowed || (state.isReadOnly && isShownByMethod)) return;
  // For a read-only table fLockedBy stays empty although the record may not be changed, so an
  // empty name alone doesn't mean that it may.
  if (!state.isReadOnly)
    fLockedBy = NameOfLocker(WhoLockedRecord(fEntry.tableNumber, state.record));
  ShowRecordLockedAlert(fEntry.tableNumber);
}

RecordIdentity EntryRecord::GetIdentity() const {
  if (fEntry.isSubrecordEntry) return {.subrecord = fEntry.GetRecordBuffer()};
  return {.record = fEntry.recordNumber};
}

void EntryRecord::Lend() {
  // Modified data and open transactions need their locks, so nothing is lent then.
  if (!fIsTaken || IsModified() || gRecordHost.Current().inTransaction) return;
  ReleaseRelatedLocks(fEntry.tableNumber);
  if (!fMayBeChanged) return;
  ReleaseCurrentLock(fEntry.tableNumber);
  // Lent only if the lock is really gone. Otherwise TakeBack answers kAsItWas at once.
  fIsLent = StateOfTable(fEntry.tableNumber)->withoutLock;
}

LentRecord EntryRecord::TakeBack() {
  if (!std::exchange(fIsLent, false)) return LentRecord::kAsItWas;
  const LentRecord found = TakeShownLockBack(fEntry.tableNumber);
  fIsLent = found == LentRecord::kInUse;  // it may be free the next time
  // The related locks are taken back only if the record itself is unchanged; any other outcome is
  // the answer as it is.
  return found == LentRecord::kAsItWas ? TakeRelatedLocksBack(fEntry.tableNumber) : found;
}

void EntryRecord::MarkTable() {
  // For dialogs fTableWasMarked keeps its initial true, so that UnmarkTable removes nothing for
  // them.
  if (fEntry.GetDialogContext()) return;
  TableSet& tables = gRecordHost.Current().tablesLeftAlone;
  // When an outer entry has marked the same table, the inner one remembers that and leaves the
  // mark in place at its end.
  fTableWasMarked = tables.Has(fEntry.tableNumber);
  tables.Add(fEntry.tableNumber);
  const bool isForRecord = fEntry.purpose == EntryPurpose::kRecord;
  const OpenTable what = isForRecord ? OpenTable::kRecord : OpenTable::kDialog;
  NoteOpenTable(this, fEntry.tableNumber, fEntry.IsListForm() ? OpenTable::kList : what);
  SendPeutLoadRec();
}

void EntryRecord::UnmarkTable() {
  ForgetOpenTable(this);
  // Setting it to true makes a second call harmless: it can't remove a mark that somebody else has
  // set since.
  if (std::exchange(fTableWasMarked, true)) return;
  gRecordHost.Current().tablesLeftAlone.Remove(fEntry.tableNumber);
  SendPeutLoadRec();
}

bool DropRecordThatIsGone(int16_t table) {
  const TableState& state = *StateOfTable(table);
  if (!IsStandIn(state)) return false;
  const bool isGone = state.lockedByOther;  // else it couldn't be read, which has been told
  if (isGone) ShowRecordLockedAlert(table);
  // Copied before the unload, because state refers to the table's live state.
  const int32_t record = state.record;
  UnloadCurrentRecord(table);
  // Its row would stay, and be empty.
  if (isGone) RemoveFromSelection(table, std::span(&record, 1));
  return true;
}

// --- Its values ---

void EntryRecord::NoteRelatedTables() {
  fRelatedTables = {};
  for (FormObjectRecord& record : fEntry.CurrentChain()) {
    const FieldObjectRecord* field = AsFieldRecord(&record);
    if (field && field->table != 0) fRelatedTables.Add(field->table);
  }
}

void EntryRecord::ResetModifiedFlags(RecordBuffer* other) {
  if (fEntry.GetDialogContext()) return;
  const auto reset = [](RecordBuffer* buffer) {
    if (buffer) ClearFormChangeBits(*buffer);
  };
  reset(other);
  reset(fEntry.GetRecordBuffer());
  for (const TableState* state : StatesOf(fRelatedTables)) reset(state->buffer.get());
}

void EntryRecord::NoteChanges() {
  fOriginals.Begin(fEntry.GetRecordBuffer());
  fEntry.undo.Clear();
  // If the counter is 5 here and a list stores a row, it becomes 6, and HasUserChanged says yes
  // although no field differs.
  fTransactionChangesBefore = CountTransactionChanges();
  fHasStoredRows = false;
}

void EntryRecord::NoteEarlierChanges() { fEarlier.Note(); }
void EntryRecord::DropChanges() { fEarlier.BringBack(fEntry.tableNumber); }
void EntryRecord::DropRelatedChanges() { fEarlier.BringBackRelated(fEntry.tableNumber); }

void EntryRecord::FieldWillChange(RecordBuffer& buffer, int16_t field) {
  // Only the entry's own buffer has originals. For related records HasUserChangedRecord asks
  // whether they are modified.
  if (&buffer == fEntry.GetRecordBuffer()) fOriginals.Keep(fEntry.GetTable(), buffer, field);
}

bool EntryRecord::HasUserChanged() const {
  return HasUserChangedRecord() ||
         (HasOwnTransaction() && CountTransactionChanges() != fTransactionChangesBefore);
}

// What is typed into a variable of a dialog belongs to none, whatever record that stands on.
bool EntryRecord::BelongsTextToRecord() const {
  if (fEntry.IsListForm()) return true;
  const VFormObject* focused = fEntry.focus.GetObject();
  return fEntry.GetRecordBuffer() && (fEntry.purpose != EntryPurpose::kDialog ||
                                      (focused && AsFieldRecord(&focused->GetRecord())));
}

bool EntryRecord::HasUserChangedRecord() const {
  RecordBuffer* buffer = fEntry.GetRecordBuffer();
  return (fEntry.focus.HasTypedText() && BelongsTextToRecord()) ||
         fEntry.focus.IsEnteredRowChanged() || IsNewWithAdded() ||
         (buffer && fOriginals.HasChanged(fEntry.GetTable(), *buffer)) ||
         (!fEntry.isSubrecordEntry && AreRelatedRecordsModified(fEntry.tableNumber));
}

// Wider than HasUserChanged: changes made by methods count too, and where forms use transactions
// an open one is enough.
bool EntryRecord::IsModified() const {
  const TableState* state = StateOfTable(fEntry.tableNumber);
  if (!state) return false;
  const RecordBuffer* buffer = fEntry.GetRecordBuffer();
  return state->isModified || (buffer && IsRecordBufferModified(*buffer)) ||
         AreRelatedRecordsModified(fEntry.tableNumber) || fEntry.focus.HasTypedText() ||
         fEntry.focus.IsEnteredRowChanged() || IsNewWithAdded() || fHasStoredRows ||
         (FormsUseTransactions() && gRecordHost.Current().inTransaction);
}

}  // namespace zv
