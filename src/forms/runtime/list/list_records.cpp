#include "forms/runtime/list/list_records.h"

#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/records/selection.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_focus.h"
#include "forms/runtime/entry/entry_menus.h"
#include "forms/runtime/entry/entry_nesting.h"
#include "forms/runtime/entry/entry_window.h"
#include "forms/runtime/list/subform_context.h"
#include "lang/interp/scheduler/record_locks.h"

namespace zv {
namespace {

bool IsInTransaction() { return gRecordHost.Current().inTransaction; }

// The one that the child's subforms have started. It ends with a record of a list; that of a
// subform goes on, for the form around it is still being entered.
bool HasAutoTransaction(saisierec& entry) {
  return AutoTransactionSetting() && entry.IsListForm() && IsInTransaction() &&
         !entry.childEntry->startedInTransaction;
}

void EndAutoTransaction(saisierec& entry, void (*end)()) {
  if (!HasAutoTransaction(entry)) return;
  end();
  gRecordHost.Current().transactionFails = false;
}

void ForgetStops() { FormEventStopped() = RecordAbortFlag() = false; }

// A record that somebody else works on is shown only.
void TakeCurrentRecord(saisierec& entry, saisierec& child, bool isNew) {
  if (isNew || child.isSubrecordEntry) {
    child.recordNumber = isNew ? kNewRecord : 0;
    return;
  }
  const TableState& state = *StateOfTable(child.tableNumber);
  child.recordNumber = state.record;
  if (!state.isLoaded || !state.withoutLock || !child.modifyAllowed) return;
  child.modifyAllowed = false;
  if (state.isReadOnly) return;
  const EntryNesting nesting(entry.eventNesting);
  ShowRecordLockedAlert(child.tableNumber);
}

void FinishSubrecord(saisierec& entry, saisierec& child) {
  auto* subform = static_cast<sousrec*>(ListOfSubform(entry.parentSubformObject));
  if (!subform) return;
  if (child.entryCancelled) {
    if (!subform->HasSavedSubrecord()) child.endReason = kDeleteRecordAction;
    subform->RestoreSavedSubrecord();
    return;
  }
  subform->DropSavedSubrecord();
  if (RecordBuffer* subrecord = child.GetRecordBuffer()) ClearNewRecordMarks(*subrecord);
}

bool NeedsSaving(saisierec& entry, saisierec& child) {
  const RecordBuffer* buffer = child.GetRecordBuffer();
  if (!buffer || !child.modifyAllowed || !entry.modifyAllowed) return false;
  const TableState& state = *StateOfTable(child.tableNumber);
  return state.record == kNewRecord || state.isModified || IsRecordBufferModified(*buffer) ||
         RecordEntryGetFocusedSubform(child) || (AutoTransactionSetting() && IsInTransaction());
}

bool SaveChildRecord(saisierec& entry, saisierec& child) {
  if (AutoTransactionSetting() && !entry.IsListForm()) StartTransaction();
  TableState& state = *StateOfTable(child.tableNumber);
  const bool isNew = state.record == kNewRecord;
  const auto validate = [&child] {
    const EntryNesting nesting(child.eventNesting);
    child.DispatchFormEvent(kEventValidate);
  };
  if (!SaveCurrentRecordAndRelated(state.table, validate, true)) return false;
  EndAutoTransaction(entry, ValidateTransaction);
  if (isNew && state.record >= 0) {
    static_cast<VDBTableContext_Table*>(child.GetTableContext())->AddRecordNumber(state.record);
    state.position = state.selectionCount - 1;
  }
  child.recordNumber = state.record;
  return true;
}

void GoOnWithEntry(saisierec& child) {
  child.entryDone = false;
  child.endReason = kNoAction;
}

void DeleteChild(saisierec& entry) {
  saisierec& child = *entry.childEntry;
  RecordEntrySendMessage(child, kFormClosed);
  entry.endReason = child.endReason;
  EndAutoTransaction(entry, CancelTransaction);
  entry.childEntry.reset();
  entry.parentSubformObject = nullptr;
  entry.childForList = false;
}

void ShowAgain(saisierec& entry) {
  const FormDrawingScope drawing(entry);
  CloseWindowsOfMethods(entry);
  RecordEntryAttachWindow(entry);
  RecordEntryInvalWindow(entry);
  if (std::exchange(entry.pendingActivateEvent, false)) RecordEntryRunEvent29(entry);
  RecordEntryExecuteEvent(entry, kEventRecordClosed);
  if (RecordEntryUpdateButtons(entry)) RecordEntryDrawNow(entry);
}

// The row that an accept leads to; kNoRow: there is none.
int32_t RowAfter(StandardAction reason, VDBTableContext& records) {
  switch (reason) {
    case kNextRecordAction: return records.HasNext() ? records.GetPosition() + 1 : kNoRow;
    case kPreviousRecordAction: return records.HasPrevious() ? records.GetPosition() - 1 : kNoRow;
    case kFirstRecordAction: return records.HasPrevious() ? 0 : kNoRow;
    case kLastRecordAction: return records.HasNext() ? records.GetRecordsInSelection() - 1 : kNoRow;
    default: return kNoRow;
  }
}

void FollowAccept(saisierec& entry, VFormListContext& list) {
  saisierec& child = *entry.childEntry;
  const int32_t page = child.GetCurrentPage();
  if (child.endReason != kAcceptAction) {
    const int32_t row = RowAfter(child.endReason, *list.GetTableContext());
    if (row != kNoRow) list.OpenRecord(row, child.modifyAllowed, page);
  } else if (child.isNewRecordEntry) {
    list.OpenNewRecord(page);
  } else {
    RecordEntryCloseChildEntry(entry);
  }
  if (entry.childEntry && !entry.childEntry->entryCancelled) GoOnWithEntry(*entry.childEntry);
}

void FollowCancel(saisierec& entry, VFormListContext& list) {
  const bool mayModify = entry.childEntry->modifyAllowed;
  const bool deletes = RecordEntryCloseChildEntry(entry) == kDeleteRecordAction && mayModify;
  const int32_t row = list.GetTableContext()->GetPosition();
  if (deletes && row != kNoRow) list.DeleteRow(row);
  RecordEntryFitWindow(entry, ResizeEvent::kAfterEvent);
}

}  // namespace

// --- The list ---

bool VFormListContext::OpenRecord(int32_t row, bool modify, int32_t page) {
  return row >= 0 && row < CountRecords() && OpenRecordFromList(false, row, modify, page);
}

bool VFormListContext::OpenNewRecord(int32_t page) {
  return OpenRecordFromList(true, kNoRow, true, page);
}

bool VFormListContext::OpenRecordFromList(bool isNew, int32_t row, bool modify, int32_t page) {
  saisierec* entry = EntryOfForm(*this);
  if (!entry || !GetTableContext()) return false;
  modify = modify && entry->modifyAllowed;
  StartOwnTransaction();
  saisierec* child = entry->childEntry.get();
  if (!RecordEntryValidateFocus(child ? *child : *entry, true)) return false;
  if (!EndRowEntry(true) || !RecordEntryFinishChildRecord(*entry)) return false;

  const bool isLoaded = isNew ? LoadNewRecord() : LoadRowRecord(row, modify);
  if (child && isLoaded) {
    child->modifyAllowed = modify;
    return RecordEntryReloadChildEntry(*entry, isNew);
  }
  if (child) {  // it has nothing to show any more
    DeleteChild(*entry);
    ShowAgain(*entry);
  }
  VFormObject* subform = GetSubformObject();
  const bool framed = subform ? entry->showScrollBars : !entry->childWithoutFrame;
  return isLoaded && RecordEntryOpenChildEntry(*entry, *GetTableContext(),
                                               {subform, isNew, modify, framed, page});
}

saisierec_list::saisierec_list(TableDefinition table)
    : VFormContext(table, true), saisierec(table), VFormListContext(table) {}

bool saisierec_list::IsDrawingDeferred(bool otherwise) {
  return saisierec::IsDrawingDeferred(otherwise) || VFormListContext::IsDrawingDeferred(otherwise);
}

bool saisierec_list::LoadRowRecord(int32_t row, bool modify) {
  const int32_t record = GetSelectedRecordNumber(row, tableNumber);
  if (record < 0) return false;
  StateOfTable(tableNumber)->position = row;
  return LoadForChild(record, modify);
}

bool saisierec_list::LoadNewRecord() { return LoadForChild(kNewRecord, true); }

// The methods of the list hear of it, but can't put another record in its place.
bool saisierec_list::LoadForChild(int32_t record, bool modify) {
  TableState& state = *StateOfTable(tableNumber);
  const auto load = [&] {
    const bool wasReadOnly = std::exchange(state.isReadOnly, state.isReadOnly || !modify);
    LoadRecord(record, tableNumber, kAllRelations);
    state.isReadOnly = wasReadOnly;
    return state.isLoaded && !DropRecordThatIsGone(tableNumber);
  };
  if (!load()) return false;
  RecordEntryExecuteEvent(*this, kEventRecordOpens, {.redraw = false});
  return state.record == record || load();
}

bool DropRecordThatIsGone(int16_t table) {
  // An empty record stands in for one that can't be read.
  const TableState& state = *StateOfTable(table);
  if (state.record < 0 || !state.buffer || !state.buffer->isNew) return false;
  if (state.lockedByOther) ShowRecordLockedAlert(table);
  UnloadCurrentRecord(table);
  return true;
}

// --- The child ---

bool RecordEntryOpenChildEntry(saisierec& entry, VDBTableContext& records,
                               const ChildEntrySettings& settings) {
  if (entry.childEntry || !RecordEntryValidateFocus(entry, true)) return false;
  ForgetStops();
  RecordEntryDetachWindow(entry);
  entry.parentSubformObject = settings.subform;
  entry.childForList = !settings.subform;
  entry.opening = true;

  entry.childEntry = std::make_unique<saisierec>(records.Definition());
  saisierec& child = *entry.childEntry;
  child.modifyAllowed = settings.modify;
  child.isSubrecordEntry = records.GetOwner().owner != nullptr;
  child.isNewRecordEntry = settings.isNew;
  child.showScrollBars = settings.framed;
  child.startPage = settings.page;
  child.startedInTransaction = IsInTransaction();
  TakeCurrentRecord(entry, child, settings.isNew);
  child.SetWindow(std::make_unique<VFormWindow>(entry.GetEntryWindow()));
  entry.opening = false;

  RecordEntrySendMessage(child, kFormOpened);
  if (child.formLoaded) return true;
  FollowCancel(entry, *RecordEntryGetHighlightList(entry));
  return false;
}

bool RecordEntryReloadChildEntry(saisierec& entry, bool isNew) {
  saisierec* child = entry.childEntry.get();
  if (!child || !RecordEntryValidateFocus(*child, true)) return false;
  ForgetStops();
  entry.opening = true;
  RecordEntrySendMessage(*child, kFormEndsCycle);
  TakeCurrentRecord(entry, *child, isNew);
  RecordEntrySendMessage(*child, kFormStartsCycle);
  entry.opening = false;
  return true;
}

bool RecordEntryFinishChildRecord(saisierec& entry) {
  if (!entry.childEntry) return true;
  saisierec& child = *entry.childEntry;
  ForgetStops();
  RecordEntrySendMessage(child, kFormEntryEnds);
  if (child.isSubrecordEntry) {
    FinishSubrecord(entry, child);
  } else if (child.entryCancelled) {
    // One that is to be deleted keeps its lock until then.
    if (child.endReason != kDeleteRecordAction) UnloadCurrentRecord(child.tableNumber);
    EndAutoTransaction(entry, CancelTransaction);
  } else if (NeedsSaving(entry, child) && !SaveChildRecord(entry, child)) {
    GoOnWithEntry(child);
    RecordEntryActivateFirstObject(child);
    return false;
  } else {
    UnloadCurrentRecord(child.tableNumber);
  }
  return true;
}

std::optional<StandardAction> RecordEntryCloseChildEntry(saisierec& entry) {
  if (!entry.childEntry) return kNoAction;
  if (!RecordEntryFinishChildRecord(entry)) return std::nullopt;
  DeleteChild(entry);
  ShowAgain(entry);
  return entry.endReason;
}

bool RecordEntryForwardToChild(saisierec& entry, const EventRecord& event) {
  if (!entry.childEntry) return true;
  saisierec& child = *entry.childEntry;
  const bool answer = RecordEntryHandleEvent(child, event);
  if (entry.childEntry.get() != &child) return answer;
  if (child.lastMenuResult != 0) {
    entry.lastMenuResult = 0;
    return answer;
  }
  if (!child.entryDone || child.IsBusy()) return answer;

  VFormListContext& list = *RecordEntryGetHighlightList(entry);
  child.entryCancelled ? FollowCancel(entry, list) : FollowAccept(entry, list);
  if (entry.childEntry) return answer;
  list.Refresh();
  list.UpdateScrollBars(true);
  return answer;
}

}  // namespace zv
