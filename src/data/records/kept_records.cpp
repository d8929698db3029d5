/*
 * Copies current records and selections while a method works beside a waiting form, and corrects
 * the copies when records are saved or a transaction ends. The constructor of KeptRecords adds one
 * level to the records set aside and one to gKeptSelections, and its destructor takes the last of
 * each, so such objects must end in reverse order. In between, NoteRecordSaved notes by buffer
 * serial which copies were saved. FollowKeptRecords has to run before the transaction is validated
 * and SettleKeptRecords after it, which asks the selections made there for lasting numbers.
 */
#include "data/records/kept_records.h"

#include <algorithm>
#include <set>
#include <span>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "data/records/current_record.h"
#include "data/records/entered_record.h"
#include "data/records/field_conversion.h"
#include "data/records/form_settings.h"
#include "data/records/lost_locks.h"
#include "data/records/named_selections.h"
#include "data/records/record_buffer.h"
#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/records/record_stream.h"
#include "data/records/related_records.h"
#include "data/records/selection.h"
#include "data/records/tables_aside.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

// A kept copy whose original was saved meanwhile.
struct SavedCopy {
  int16_t table = 0;
  uint32_t serial = 0;     // of its buffer
  bool isForGood = false;  // else a transaction may take it back
};
PerRequest<std::vector<SavedCopy>> gSavedCopies;

// By table and number.
PerRequest<std::set<std::pair<int16_t, int32_t>>> gSavedInTransaction;
PerRequest<TableSet> gWrittenInTransaction;  // by the server, in any of their records

// A selection of the server holds it, and is told its lasting number.
struct FollowedRecord {
  int16_t table = 0;
  int32_t record = 0;
  std::string selection;
};
PerRequest<std::vector<FollowedRecord>> gFollowedRecords;

// A selection while a method may select other records.
struct KeptSelection {
  int16_t table = 0;
  std::string copy;  // has this name; empty: nothing was selected
  int32_t position = 0;
  int32_t selectionChanges = 0;  // until then
  bool hasRecord = false, isNew = false;
  bool isForRecord = false;  // of another table, see SelectedForRecords
};
PerRequest<std::vector<std::vector<KeptSelection>>> gKeptSelections;  // the innermost last

// Compares serials, not record numbers: a new record gets its number only when it is saved, while
// the constructor of KeptRecords has given the copy the serial of its original.
bool IsCopyOf(const SetAsideTable& one, const TableState& state) {
  return one.table == state.table && one.record.buffer && state.buffer &&
         one.record.buffer->serial == state.buffer->serial;
}

// The copy must have a buffer.
bool IsSaved(const SetAsideTable& one) {
  return std::ranges::any_of(*gSavedCopies, [&](const SavedCopy& saved) {
    return saved.table == one.table && saved.serial == one.record.buffer->serial;
  });
}

void ForEachAside(const auto& visit) {
  for (SetAsideRecords& aside : gRecordHost.Current().setAside)
    for (SetAsideTable& one : aside.tables) visit(one);
}

void ForEachWaitingAs(int16_t table, int32_t record, const auto& visit) {
  ForEachWaitingRecord([&](int16_t owner, CurrentRecord& waiting) {
    if (owner == table && waiting.record == record && waiting.buffer) visit(waiting);
  });
}

// The buffer may belong to somebody who works on its subrecords.
void ForgetSubrecordPositions(RecordBuffer& buffer) {
  for (FieldSlot& slot : buffer.slots) {
    if (!slot.subrecords) continue;
    slot.subrecords->current = nullptr;
    slot.subrecords->selection.clear();
    for (const auto& subrecord : slot.subrecords->all) {
      // All subrecords are selected again, in their stored order, and so are those of deeper
      // levels.
      slot.subrecords->selection.push_back(subrecord.get());
      ForgetSubrecordPositions(*subrecord);
    }
  }
}

// As if the record had just been read. Null: there is no memory for it.
std::unique_ptr<RecordBuffer> CopyStoredValues(TableDefinition definition,
                                               const RecordBuffer& stored) {
  std::unique_ptr<RecordBuffer> copy = CopyRecordBuffer(definition, stored);
  if (copy) ForgetSubrecordPositions(*copy);
  return copy;
}

bool AreUnsaved(const Subrecords& subrecords) {
  return std::ranges::any_of(subrecords.all, [](const auto& one) {
    return one->unsaved.any() || std::ranges::any_of(one->slots, [](const FieldSlot& slot) {
             return slot.subrecords && AreUnsaved(*slot.subrecords);
           });
  });
}

// Unless some have changes that aren't saved.
void TakeSubrecords(TableDefinition definition, RecordBuffer& buffer, int16_t field,
                    const RecordBuffer& stored) {
  const Subrecords* own = GetSubrecordOfField(definition, &buffer, field);
  if (!own || AreUnsaved(*own)) return;
  const std::unique_ptr<RecordBuffer> copy = CopyStoredValues(definition, stored);
  if (!copy) return;
  // Has to come before the move, which replaces the buffer's own subrecords and with them the
  // positions in them.
  RestoreSubrecordPositions(definition, buffer, *copy);
  SlotOfField(definition, buffer, field).subrecords =
      std::move(SlotOfField(definition, *copy, field).subrecords);
  ResetSubtableCaches(definition);
}

void ReadAnew(TableState& state, int32_t record) {
  std::unique_ptr<RecordBuffer> stored;
  const auto follow = [&](CurrentRecord& one) {
    // Read only when somebody holds the record, and then once for all of them. Where it can't be
    // read, they keep the values they have.
    if (!stored) stored = LoadRecordCopy(record, state.table);
    if (stored) FollowStoredValues(state, one, *stored);
  };
  if (state.record == record && state.buffer) follow(state);
  ForEachWaitingAs(state.table, record, follow);
}

KeptSelection KeepSelection(const TableState& state) {
  // A selection that has failed isn't empty, even with a count of 0: it gets a name for its copy,
  // so that it doesn't come back as a selection of nothing.
  const bool isEmpty = state.selectionCount == 0 && !state.hasFailed;
  KeptSelection kept{.table = state.table,
                     .copy = isEmpty ? std::string() : NewSelectionName(),
                     .position = state.position,
                     .selectionChanges = state.selectionChanges,
                     .hasRecord = state.isLoaded,
                     .isNew = state.record == kNewRecord,
                     .isForRecord = SelectedForRecords().Has(state.table)};
  if (!isEmpty) std::ignore = CopyNamedSelection(kept.copy, state.table);
  return kept;
}

// A new record that the method has saved is the selection, as after every save.
void SelectAsBefore(const KeptSelection& kept, TableState& state) {
  // It was new when it was kept and has a number by now, so the method has saved it.
  if (kept.isNew && state.record >= 0) {
    SelectOneRecord(kept.table, state.record);
    state.position = 0;
  } else if (kept.copy.empty()) {
    SetSelectionSize(kept.table, 0);
  } else if (SelectNamedRecords(kept.copy) != kept.table) {
    // The copy can't be selected. The failure is noted, so that what the method has selected
    // doesn't pass for the form's selection.
    NoteFailedSelection(state);
  }
  if (kept.isForRecord) SelectedForRecords().Add(kept.table);
}

void BringBackSelection(const KeptSelection& kept) {
  TableState& state = *StateOfTable(kept.table);
  // Compared before the steps below, which may select something themselves.
  const bool isOther = state.selectionChanges != kept.selectionChanges;
  if (!kept.hasRecord) UnloadCurrentRecord(kept.table);
  // Set before SelectAsBefore, which puts it to 0 for a new record that was saved. The other way
  // round the old position would replace that.
  state.position = kept.position;
  if (isOther) SelectAsBefore(kept, state);
  // Also when the selection was still the same; the copy would stay on the server otherwise.
  if (!kept.copy.empty()) std::ignore = ClearNamedSelection(kept.copy);
}

// The method may have saved the same record. If it has deleted that, saving it will say so. A form
// may be open for a subrecord, which stays then unless the record is another one by now.
void ReadAgain(TableState& state) {
  // Reading a modified record again would lose its changes, and one with a negative number isn't
  // stored.
  if (state.isModified || state.record < 0) return;
  CurrentRecord before = std::exchange(static_cast<CurrentRecord&>(state), {});
  // The exchange has emptied this, too, and the count has to go on from where it was.
  state.changeCount = before.changeCount;
  LoadRecord(before.record, state.table);
  state.ledFrom = before.ledFrom;
  // Where nothing was loaded, the record from before stays. Where a subrecord is current and the
  // values are the same, only the old buffer comes back, as that subrecord belongs to it. In all
  // other cases the newly read one stays.
  if (!state.isLoaded)
    static_cast<CurrentRecord&>(state) = std::move(before);
  else if (HasCurrentSubrecord(*before.buffer) &&
           HaveSameValues(GetTable(state.table), *before.buffer, *state.buffer))
    state.buffer = std::move(before.buffer);
}

// Where a method has loaded others.
void BringBackRecords(RecordState& records) {
  std::vector<SetAsideTable>& tables = records.setAside.back().tables;
  // Where the original is still there, the copy isn't needed. Only its mark comes back: if the
  // record was modified when it was kept, it still is, unless it was saved meanwhile.
  std::erase_if(tables, [&](const SetAsideTable& one) {
    TableState& state = *StateOfTable(records, one.table);
    if (!IsCopyOf(one, state)) return false;
    state.isModified |= one.record.isModified && !IsSaved(one);
    return true;
  });
  std::vector<int16_t> changed;
  for (SetAsideTable& one : tables) {
    const TableState& state = *StateOfTable(records, one.table);
    // BringBackTables is not to bring an older selection. BringBackSelection decides about that
    // later, by the count of selection changes.
    one.selection = state;  // which the server has now
    if (IsSaved(one)) {
      one.record.isModified = false;
      one.record.buffer->unsaved.reset();
    }
    GiveNewSerial(*one.record.buffer);
    one.subtableChanges = GetSubtableChangeCounts(*state.forms);
    // If the table has counted to 7, the record comes back with 9.
    one.record.changeCount = state.changeCount + 2;  // unloading what is there counts, too
    changed.push_back(one.table);
  }
  BringBackTables(records);
  // Only when all tables are back: until then their states hold what the method has loaded, and
  // ReadAgain would read that.
  for (const int16_t table : changed) {
    ResetSubtableCaches(GetTable(table));
    ReadAgain(*StateOfTable(records, table));
  }
}

int32_t LastingNumber(int16_t table, int32_t record) {
  const auto followed = std::ranges::find_if(*gFollowedRecords, [&](const FollowedRecord& one) {
    return one.table == table && one.record == record;
  });
  // Nobody has followed it, so it has no number that lasts.
  if (followed == gFollowedRecords->end()) return kNewRecord;
  const auto numbers = GetSelectionRecordNumbers(table, followed->selection);
  // Exactly one record must be left in the selection. With none, or when the numbers don't come,
  // the copy counts as new and can still be saved as such.
  return numbers && numbers->size() == 1 ? numbers->front() : kNewRecord;
}

// Changed or not: no two records share the value of a unique field.
bool IsSameRecord(TableDefinition definition, RecordBuffer& before, RecordBuffer& now) {
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    if (!(definition.Field(field).attributes & kFieldUnique)) continue;
    TypedValue old, current;
    GetRecordFieldValue(definition, &before, field, old);
    GetRecordFieldValue(definition, &now, field, current);
    // One equal value is enough, even if others have changed another unique field.
    if (HaveSameValue(old, current)) return true;
  }
  // Without an equal unique value, only the same values in all fields make it the same record.
  return HaveSameValues(definition, before, now);
}

// Where relations from the table's record have found another one, or none. What forms around show
// isn't theirs, nor what methods have selected, loaded alone or changed.
TableSet TablesLedFrom(int16_t table) {
  RecordState& records = gRecordHost.Current();
  // What relations of other open forms lead to. These tables are left out below when they have no
  // record.
  TableSet ofForms, led;
  for (int16_t form = 1; form <= CountTables(); ++form)
    if (form != table && records.tablesLeftAlone.Has(form))
      MarkRelatedTables(ofForms, GetTable(form));
  for (const auto& state : records.tables) {
    // A relation that finds nothing leaves no record loaded and at most one selected: 0 and 1
    // pass, 2 is a selection that somebody works with.
    const bool isNone = !state->isLoaded && state->selectionCount <= 1;
    const bool isOpen = ofForms.Has(state->table) || records.tablesLeftAlone.Has(state->table);
    if (isNone && SelectedForRecords().Has(state->table) && !isOpen) led.Add(state->table);
  }
  // Then those whose record is loaded. A modified one is left out, as following the relation again
  // would replace it with its changes.
  for (const TableState* state : ListRecordsLedFrom(table))
    if (!state->isModified) led.Add(state->table);
  return led;
}

// The record has changed, or is gone.
void FollowRelationsAgain(int16_t table) {
  const TableSet led = TablesLedFrom(table);
  if (led != TableSet()) FollowOnlyTo(led, table);
}

}  // namespace

std::optional<CurrentRecord> CopyCurrentRecord(int16_t table, const CurrentRecord& current) {
  if (!current.isLoaded || !current.buffer) return {};
  // Its values may still be unread.
  const TableDefinition definition = GetTable(table);
  // This fills the original itself. Without it the copy would have no values.
  if (!LoadStubRecordBuffer(definition, *current.buffer)) return {};
  std::unique_ptr<RecordBuffer> copy = CopyRecordBuffer(definition, *current.buffer);
  if (!copy) return {};
  return CurrentRecord{.record = current.record,
                       .buffer = std::move(copy),
                       .isLoaded = true,
                       .isModified = current.isModified,
                       .withoutLock = current.withoutLock,
                       .lockedByOther = current.lockedByOther,
                       .isReleased = current.isReleased,
                       .wasLocked = current.wasLocked,
                       .ledFrom = current.ledFrom,
                       .made = current.made};
}

// The current records are not among them: who needs these as well goes through the tables. A
// visited record may have no buffer, and the visitor may change it, its number included.
void ForEachWaitingRecord(const std::function<void(int16_t table, CurrentRecord& record)>& visit) {
  RecordState& records = gRecordHost.Current();
  const auto visitAll = [&](std::vector<LeftRecord>& left) {
    for (LeftRecord& one : left) visit(one.table, one.record);
  };
  ForEachAside([&](SetAsideTable& one) { visit(one.table, one.record); });
  for (SetAsideRecords& aside : records.setAside) visitAll(aside.leftChanged);
  visitAll(records.leftChanged);
  for (const auto& state : records.tables)
    for (CurrentRecord& pushed : state->pushed) visit(state->table, pushed);
  VisitEnteredRecordsAside(visit);
}

void TakeCurrentLockBack(int16_t table) {
  TableState* state = StateOfTable(table);
  if (!state || !state->isLoaded || !state->withoutLock || state->isReadOnly || state->record < 0)
    return;
  // Taken out first, as loading replaces the buffer and the old values are needed for the
  // comparison.
  const std::unique_ptr<RecordBuffer> before = std::move(state->buffer);
  const int16_t ledFrom = state->ledFrom;
  LoadRecord(state->record, table);
  // Loading by number doesn't know which table's relation has led here.
  state->ledFrom = ledFrom;
  const TableDefinition definition = GetTable(table);
  // Values that were never read can't be compared. The record then counts as changed, and its
  // relations are followed again.
  const bool wasRead = before && before->content == RecordBuffer::kLoaded;
  if (wasRead && state->buffer && HaveSameValues(definition, *before, *state->buffer)) return;
  // The next transaction gives its numbers again. One that a relation has brought would be missing
  // until that is followed again.
  const bool mayGo = state->record >= kFirstTransactionRecord && ledFrom == 0;
  if (mayGo && before && state->buffer && !IsSameRecord(definition, *before, *state->buffer))
    UnloadCurrentRecord(table);
  FollowRelationsAgain(table);
}

// There must be a current record with a buffer. It is put aside while the stored one is loaded to
// get the lock; then either the new one stays or the shown one returns with its changes.
LentRecord TakeShownLockBack(int16_t table) {
  TableState& state = *StateOfTable(table);
  CurrentRecord shown = std::exchange(static_cast<CurrentRecord&>(state), {});
  state.changeCount = shown.changeCount;
  LoadRecord(shown.record, table);
  const bool isTaken = state.isLoaded && !state.withoutLock && !IsStandIn(state);
  const TableDefinition definition = GetTable(table);
  const bool wasRead = shown.buffer->content == RecordBuffer::kLoaded;
  // Unlike in TakeCurrentLockBack, values that were never read count as unchanged here.
  if (isTaken && wasRead && !HaveSameValues(definition, *shown.buffer, *state.buffer)) {
    // Loaded a second time so that the related records come with it. The changes in the shown one
    // are dropped.
    LoadRecord(shown.record, table, kAllRelations);
    return LentRecord::kChanged;
  }
  // The shown record comes back in its own buffer and only takes over whether it has the lock.
  shown.withoutLock = !isTaken;
  shown.isReleased = false;
  static_cast<CurrentRecord&>(state) = std::move(shown);
  ResetSubtableCaches(definition);
  return isTaken ? LentRecord::kAsItWas : LentRecord::kInUse;
}

LentRecord TakeRelatedLocksBack(int16_t table) {
  bool isChanged = false, isInUse = false;
  for (TableState* one : ListRecordsLedFrom(table)) {
    if (!one->isReleased || one->record < 0) continue;
    const int16_t ledFrom = one->ledFrom;
    const LentRecord found = TakeShownLockBack(one->table);
    // TakeShownLockBack may have left a newly loaded record, which no relation has led to.
    one->ledFrom = ledFrom;
    // Others may have it, also since it was read anew. It may be free next time.
    one->lockedByOther = one->isReleased = one->withoutLock;
    isChanged |= found == LentRecord::kChanged;
    isInUse |= found == LentRecord::kInUse;
  }
  // A change counts for more: with one record changed and another in use, the caller hears of the
  // change, as it has to show new values.
  if (isChanged) return LentRecord::kRelatedChanged;
  return isInUse ? LentRecord::kRelatedInUse : LentRecord::kAsItWas;
}

KeptRecords::KeptRecords()
    : fRecords(gRecordHost.Current()), fWasInTransaction(fRecords.inTransaction) {
  // The new level takes over the changed records that were left so far, and the method starts with
  // none.
  SetAsideRecords aside{.tables = {}, .leftChanged = std::exchange(fRecords.leftChanged, {})};
  std::vector<KeptSelection> selections;
  for (const auto& state : fRecords.tables) {
    // Kept for tables without a current record, too, as the method may select or load something
    // there.
    selections.push_back(KeepSelection(*state));
    std::optional<CurrentRecord> copy = CopyCurrentRecord(state->table, *state);
    if (!copy) continue;
    // CopyCurrentRecord gives no such serial, and IsCopyOf finds the original by it.
    copy->buffer->serial = state->buffer->serial;  // as long as they are the same record
    aside.tables.push_back({.table = state->table, .record = std::move(*copy)});
  }
  fRecords.setAside.push_back(std::move(aside));
  gKeptSelections->push_back(std::move(selections));
}

KeptRecords::~KeptRecords() {
  if (fRecords.setAside.empty()) return;  // the process is ending
  // First of all, while the copies are still set aside: what is taken back must no longer count as
  // saved when BringBackRecords asks.
  if (fRecords.inTransaction && !fWasInTransaction) CancelTransaction();
  BringBackRecords(fRecords);
  // After the records, since these come back with the selection that the server has now, and this
  // may replace it.
  for (const KeptSelection& one : gKeptSelections->back()) BringBackSelection(one);
  gKeptSelections->pop_back();
  // Only at the outermost level. Copies further out may have the same serials and still ask for
  // them.
  if (gKeptSelections->empty()) gSavedCopies->clear();
}

void NoteRecordSaved(const TableState& state) {
  const bool isForGood = !gRecordHost.Current().inTransaction;
  if (!isForGood) gSavedInTransaction->emplace(state.table, state.record);
  ForEachAside([&](SetAsideTable& one) {
    if (!IsCopyOf(one, state)) return;
    // A new record has got its number by now, and its copy must not be saved as another new one.
    one.record.record = state.record;
    // Nested levels may hold copies with the same serial; one entry serves them all.
    if (!IsSaved(one)) gSavedCopies->push_back({one.table, state.buffer->serial, isForGood});
  });
  RecordBuffer& stored = *state.buffer;
  ForEachWaitingAs(state.table, state.record, [&](CurrentRecord& waiting) {
    // Those with this serial have just been dealt with. Others have loaded the same record for
    // themselves and need the new values.
    if (waiting.buffer->serial != stored.serial)
      FollowStoredValues(*StateOfTable(state.table), waiting, stored);
  });
}

void FollowStoredValues(TableState& state, CurrentRecord& one, RecordBuffer& stored) {
  const TableDefinition definition = GetTable(state.table);
  if (!one.isModified) {
    // Without changes there is nothing to keep, so the whole record is replaced. If there is no
    // memory for the copy, it stays as it is.
    const std::unique_ptr<RecordBuffer> copy = CopyStoredValues(definition, stored);
    if (copy) TakeStoredValues(state.table, std::move(*copy), one);
    return;
  }
  CurrentRecord& inHand = state;
  // The record takes the table's place while its fields are set, and the swap at the end gives it
  // back. Leaving the function in between would leave the wrong record current.
  if (&inHand != &one) std::swap(inHand, one);
  for (int16_t field = 1; field <= definition.FieldCount(); ++field) {
    const auto bit = static_cast<size_t>(field);
    // If field 2 has an unsaved change and field 3 has none, 2 keeps its value and 3 gets the
    // stored one.
    if (inHand.buffer->unsaved.test(bit)) continue;
    if (definition.Field(field).IsSubtable()) {
      TakeSubrecords(definition, *inHand.buffer, field, stored);
      continue;
    }
    const bool wasChanged = inHand.buffer->changed.test(bit);
    TypedValue value;
    GetRecordFieldValue(definition, &stored, field, value);
    SetRecordFieldValue(definition, *inHand.buffer, field, value);
    // The old values follow, too, or the field would seem to be changed against them.
    if (inHand.buffer->oldValues)
      SetRecordFieldValue(definition, *inHand.buffer->oldValues, field, value);
    // Setting the value isn't a change by the user, so both marks are put right afterwards.
    inHand.buffer->changed.set(bit, wasChanged);
    inHand.buffer->unsaved.reset(bit);
  }
  if (&inHand != &one) std::swap(inHand, one);
}

void NoteWrittenValues(int16_t table) {
  // Outside a transaction nothing can be taken back, so nothing needs to be noted.
  if (gRecordHost.Current().inTransaction) gWrittenInTransaction->Add(table);
}

void FollowKeptRecords() {
  ForEachWaitingRecord([](int16_t table, const CurrentRecord& one) {
    // Records with lower numbers have lasting ones already, and new ones that were never saved
    // have nothing to follow.
    if (one.record < kFirstTransactionRecord) return;
    gFollowedRecords->push_back({table, one.record, NewSelectionName()});
    std::ignore = RecordNumbersToSelectionOrSet(table, gFollowedRecords->back().selection,
                                                RecordNumberTarget::kNamedSelection,
                                                std::span(&one.record, 1));
  });
}

// The order matters. Numbers come first, since kNewRecord then tells what isn't stored; next the
// marks for unsaved values, then reading anew. The followed selections are cleared only after
// LastingNumber has used them.
void SettleKeptRecords(TransactionEnd end) {
  const bool isStored = end == TransactionEnd::kStored;
  ForEachWaitingRecord([&](int16_t table, CurrentRecord& one) {
    if (one.record < kFirstTransactionRecord) return;
    one.record = isStored ? LastingNumber(table, one.record) : kNewRecord;
    if (isStored) NoteLostLock(table, one);  // locks aren't renumbered
  });
  // Emptied at once, so that the next transaction starts without these.
  auto saved = std::exchange(*gSavedInTransaction, {});
  const auto markUnsaved = [&](int16_t table, CurrentRecord& one) {
    if (one.record == kNewRecord || saved.contains({table, one.record})) CountAsUnsaved(one);
  };
  if (end == TransactionEnd::kFailed) {
    ForEachWaitingRecord(markUnsaved);
    // Current records aren't visited above, but what was entered in them has to be saved again as
    // well.
    for (const auto& state : gRecordHost.Current().tables)
      if (IsEnteredRecord(*state)) markUnsaved(state->table, *state);
  }
  // These join the saved ones only after markUnsaved has run: nobody has entered their values, so
  // they don't count as unsaved, but a cancelled transaction has changed them all the same.
  const TableSet written = std::exchange(*gWrittenInTransaction, {});
  const auto addWritten = [&](int16_t table, const CurrentRecord& one) {
    if (written.Has(table) && one.record >= 0) saved.emplace(table, one.record);
  };
  ForEachWaitingRecord(addWritten);
  for (const auto& state : gRecordHost.Current().tables) addWritten(state->table, *state);
  // After a failure the values stay for another try.
  if (end == TransactionEnd::kCancelled)
    for (const auto& [table, record] : saved)
      if (TableState* state = StateOfTable(table)) ReadAnew(*state, record);
  for (const FollowedRecord& one : std::exchange(*gFollowedRecords, {}))
    std::ignore = ClearNamedSelection(one.selection);
  for (const auto& state : gRecordHost.Current().tables)
    if (state->isReleased) ReleaseCurrentLock(state->table);
  // What this transaction has saved no longer counts, while saves from before it do. Those that
  // are left can't be taken back by a later one.
  if (!isStored) std::erase_if(*gSavedCopies, [](const SavedCopy& one) { return !one.isForGood; });
  for (SavedCopy& one : *gSavedCopies) one.isForGood = true;
}

}  // namespace zv
