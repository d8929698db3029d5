/*
 * Opens a list's records in an entry form of their own, the child, and brings the user back to the
 * list. OpenRecordFromList() finishes the record that is open, loads the next, and reloads the
 * child or opens one. Meanwhile ForwardToRecord() passes events to the child; when its entry ends,
 * FollowEndedRecord() goes to another record, begins a new one or closes it.
 * RecordEntryFinishChildRecord() stores or drops a record before it is replaced or closed. Methods
 * run at many points and may cancel, move or close things, so the child is read from the entry
 * again afterwards.
 */
#include "forms/runtime/list/list_records.h"

#include <optional>
#include <tuple>

#include "data/records/current_record.h"
#include "data/records/lists_behind.h"
#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/record_save.h"
#include "data/records/selection.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_input.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/entry/standard_actions.h"
#include "forms/runtime/entry/still_picture.h"
#include "forms/runtime/list/subform_context.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/scheduler/record_locks.h"
#include "net/link/process_status.h"

namespace zv {
namespace {

bool IsInTransaction() { return gRecordHost.Current().inTransaction; }

void ForgetStops() { FormEventStopped() = RecordAbortFlag() = false; }

// Whose record it is.
VFormListContext& ListOfChild(saisierec& entry) {
  return static_cast<VFormListContext&>(*entry.focus.GetHighlightList());
}

void FinishSubrecord(saisierec& entry, saisierec& child) {
  auto* subform = static_cast<sousrec*>(ListOfSubform(entry.child.GetSubform()));
  if (!subform) return;
  if (child.entryCancelled) {
    // No saved copy means that there was no subrecord before this entry, so cancelling must remove
    // it: the end reason makes FollowCancel() delete it. The copy has to be asked for before it is
    // restored.
    if (!subform->HasSavedSubrecord()) child.endReason = kDeleteRecordAction;
    subform->RestoreSavedSubrecord();
    return;
  }
  subform->DropSavedSubrecord();
  if (RecordBuffer* subrecord = child.GetRecordBuffer()) ClearNewRecordMarks(*subrecord);
}

bool NeedsSaving(saisierec& entry, saisierec& child) {
  const RecordBuffer* buffer = child.GetRecordBuffer();
  if (!buffer || !child.MayModify() || !entry.MayModify()) return false;
  const TableState& state = *StateOfTable(child.tableNumber);
  // Who may only look at the record leaves it by OK, too, also from a list in its form, which may
  // have begun a transaction.
  const bool mayChange = MayAccessRecords(state.table, RecordAccess::kModify);
  // For one who may change records, a focus in a subform is enough; for one who may not, only a
  // row with changes counts.
  const bool isInList =
      mayChange ? child.focus.GetFocusedSubform() != nullptr : child.focus.IsEnteredRowChanged();
  return state.record == kNewRecord || state.isModified || IsRecordBufferModified(*buffer) ||
         AreRelatedRecordsModified(state.table) || isInList || child.record.HasStoredRows() ||
         (mayChange && FormsUseTransactions() && IsInTransaction());
}

// The transaction of a record that was opened from a subform goes on: the form around it is still
// being entered.
OwnTransaction TransactionOf(const saisierec& entry) {
  return entry.IsListForm() ? OwnTransaction::kEnds : OwnTransaction::kGoesOn;
}

void CancelTransactionOfChild(const saisierec& entry) {
  if (TransactionOf(entry) == OwnTransaction::kEnds) entry.child->record.CancelOwnTransaction();
}

bool SaveChildRecord(saisierec& entry, saisierec& child) {
  // A record opened from within another form is not stored without a transaction; if none can be
  // started, it stays open.
  if (FormsUseTransactions() && !entry.IsListForm() && !StartTransaction()) return false;
  // The related records of a row that is still entered stand in the place of the form's own.
  EntryList* subform = child.focus.GetFocusedSubform();
  if (subform && !subform->EndRowEntry(true)) return false;
  TableState& state = *StateOfTable(child.tableNumber);
  // This and isMoved must be read before Store(): a new record has its number afterwards and no
  // longer looks new.
  const bool isNew = state.record == kNewRecord;
  VFormListContext& list = ListOfChild(entry);
  const bool isMoved = list.IsRecordMoved();
  if (!child.record.Store(TransactionOf(entry))) return false;
  list.KeepChangesOfRow();
  list.NoteStoredRow();
  if (isMoved) list.DropMovedRecord(state.record);
  if (isNew && state.record >= 0) {
    static_cast<VDBTableContext_Table*>(child.GetTableContext())->AddRecordNumber(state.record);
    // The new record stands last: a selection that now counts 11 puts it at position 10.
    state.position = state.selectionCount - 1;
    list.NoteAddedRecord();
  }
  // From now on the child counts as stored, and DropChildRecord() no longer treats its record as
  // one whose number goes back.
  child.recordNumber = state.record;
  return true;
}

void DropChildRecord(saisierec& entry, saisierec& child) {
  // The entered row and the added records go while the transaction is still open, the related
  // changes after it is cancelled, and the related locks are held until those are dropped.
  child.focus.GiveUpRow();
  child.record.DeleteAdded();
  // One that is to be deleted keeps its lock until then.
  if (child.endReason != kDeleteRecordAction) UnloadCurrentRecord(child.tableNumber);
  CancelTransactionOfChild(entry);
  child.record.DropRelatedChanges();
  ReleaseRelatedLocks(child.tableNumber);
  if (child.recordNumber == kNewRecord) GiveNumberBack(child.tableNumber);
}

void DeleteChild(saisierec& entry) {
  const StillPicture still(entry.GetEntryWindow());
  saisierec& child = *entry.child;
  RecordEntrySendMessage(child, kFormClosed);
  CancelTransactionOfChild(entry);
  entry.child.End();
}

void ShowAgain(saisierec& entry) {
  {
    const StillPicture still(entry.GetEntryWindow());
    entry.window.CloseWindowsOfMethods();
    entry.window.Attach();
    entry.window.RunDueResizeEvent();
  }
  RecordEntryExecuteEvent(entry, kEventRecordClosed);
  if (entry.menus.UpdateButtons()) entry.window.DrawNow();
}

// The row that an accept leads to; kNoRow: there is none. Methods may have given the record another
// place, or none: steps then go on from where it stood.
int32_t RowAfter(StandardAction reason, VDBTableContext& records, const RecordIdentity& record) {
  const int32_t found = records.FindPosition(record);
  const int32_t row = found < 0 ? records.GetPosition() : found;
  const int32_t last = records.GetRecordsInSelection() - 1;
  if (row < 0) return kNoRow;
  switch (reason) {
    // Among 5 records, row 2 leads on to 3 and row 4 to none. Going back from row 0 gives -1,
    // which OpenRecord() refuses in any case.
    case kNextRecordAction: return row < last ? row + 1 : kNoRow;
    case kPreviousRecordAction: return row - 1;
    case kFirstRecordAction: return row > 0 ? 0 : kNoRow;
    case kLastRecordAction: return row < last ? last : kNoRow;
    default: return kNoRow;
  }
}

void FollowAccept(saisierec& entry, VFormListContext& list) {
  saisierec& child = *entry.child;
  const int32_t page = child.GetCurrentPage();
  if (child.endReason != kAcceptAction) {
    const int32_t row =
        RowAfter(child.endReason, *list.GetTableContext(), child.record.GetIdentity());
    // Without a row to go to, the record just stays open and GoOnWithEntry() below lets the user
    // work on, for example after asking for the next record on the last one.
    if (row != kNoRow) list.OpenRecord(row, child.modifyAllowed, page);
  } else if (child.isNewRecordEntry) {
    // An accepted new record is followed by another empty one, so records are added in series
    // until the entry ends in another way.
    list.OpenNewRecord(page);
  } else {
    RecordEntryCloseChildEntry(entry);
  }
  // The child is fetched from the entry again, because the calls above may have closed it, and the
  // reference would then dangle.
  if (entry.child && !entry.child->entryCancelled) entry.child->GoOnWithEntry();
}

void FollowCancel(saisierec& entry, VFormListContext& list) {
  // Asked now, because closing destroys the child.
  const bool mayModify = entry.child->MayModify();
  const bool deletes = RecordEntryCloseChildEntry(entry) == kDeleteRecordAction && mayModify;
  if (deletes && entry.endedRecord.IsKnown()) std::ignore = list.DeleteRecord(entry.endedRecord);
  entry.window.FitWindow(ResizeEvent::kAfterEvent);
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
  modify = modify && entry->MayModify();
  if (isNew && !modify) return false;  // nothing could be typed there, nor is it stored
  if (!StartOwnTransaction()) return false;
  VDBTableContext& records = *GetTableContext();
  // The steps below may store records and run methods, so the row number alone might not find the
  // record again.
  const RecordIdentity record = records.IdentityAt(row);
  saisierec* child = entry->child.Get();
  if (!(child ? *child : *entry).focus.ValidateFocus(true)) return false;
  const bool isCancelled = child && child->entryCancelled;  // its changes alone: it shows again
  if (!EndRowEntry(true) || !RecordEntryFinishChildRecord(*entry)) return false;
  BringBackFormsOwn();
  if (child && child->entryCancelled && !isCancelled) {  // by the method that validates it
    DeleteChild(*entry);
    ShowAgain(*entry);
    return false;
  }

  // Saving runs methods, after which it may stand in another row.
  const bool isLoaded =
      isNew ? LoadNewRecord() : LoadRowRecord(records.FindPosition(record), modify);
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
  const bool isOpen = isLoaded && RecordEntryOpenChildEntry(*entry, *GetTableContext(),
                                                            {subform, isNew, modify, framed, page});
  if (isOpen) return true;
  BringBackFormsOwn();
  // Whoever was refused goes on with the keys in the rows.
  if (subform && !entry->GetCurrentObject())
    entry->focus.ActivateObject(subform, FocusReason::kPassedOn);
  return false;
}

// VFormContext is a virtual base, so this class alone constructs it; the arguments that the two
// other bases would pass are ignored.
saisierec_list::saisierec_list(TableDefinition table)
    : VFormContext(table, true), saisierec(table), VFormListContext(table) {}

bool saisierec_list::IsDrawingDeferred(bool otherwise) {
  return saisierec::IsDrawingDeferred(otherwise) || VFormListContext::IsDrawingDeferred(otherwise);
}

bool saisierec_list::LoadRowRecord(int32_t row, bool modify) {
  const std::optional<int32_t> record = GetSelectedRecordNumber(row, tableNumber);
  if (!record) FailRecord(kRecordNotRead, GetLastRequestError(), tableNumber);
  if (!record || *record < 0) return false;
  StateOfTable(tableNumber)->position = row;
  return LoadForChild(*record, modify);
}

bool saisierec_list::LoadNewRecord() { return LoadForChild(kNewRecord, true); }

// The methods of the list hear of it, but can't put another record in its place.
bool saisierec_list::LoadForChild(int32_t record, bool modify) {
  // A new record has a negative number and skips the check, since nothing is read for it.
  if (record >= 0 && !MayAccessRecords(tableNumber, RecordAccess::kLoad)) {
    ReportDatabaseError(kRecordNotRead, kAccessRefusedError, tableNumber, record);
    return false;
  }
  TableState& state = *StateOfTable(tableNumber);
  const auto load = [&] {
    const LoadsWithoutLock shown(state, !modify);
    LoadFromVisitors(state, [&] { LoadRecord(record, tableNumber, kAllRelations); });
    return state.isLoaded && !DropRecordThatIsGone(tableNumber);
  };
  if (!load()) return false;
  RecordEntryExecuteEvent(*this, kEventRecordOpens, {.redraw = false});
  BringBackLists();
  // If the event's methods made another record current, the wanted one is loaded again, this time
  // without the event.
  return state.record == record || load();
}

// --- The child ---

bool RecordEntryOpenChildEntry(saisierec& entry, VDBTableContext& records,
                               const ChildEntrySettings& settings) {
  if (entry.child || !entry.focus.ValidateFocus(true)) return false;
  ForgetStops();
  entry.window.Detach();
  entry.child.Begin(std::make_unique<saisierec>(records.Definition()), settings.subform);
  // Marked as changing until record and window are in place, since the child exists from here on
  // but isn't complete yet.
  entry.child.SetChanging(true);
  saisierec& child = *entry.child;
  child.modifyAllowed = settings.modify;
  child.isSubrecordEntry = records.AreSubrecords();
  child.isNewRecordEntry = settings.isNew;
  child.showScrollBars = settings.framed;
  child.startPage = settings.page;
  child.startedInTransaction = IsInTransaction();
  {
    const EntryNesting alertIsUp(entry);
    child.record.TakeCurrentRecord(settings.isNew);
  }
  child.SetWindow(std::make_unique<VFormWindow>(entry.GetEntryWindow()));
  entry.child.SetChanging(false);

  RecordEntrySendMessage(child, kFormOpened);
  // The form may fail to load, or its opening methods may cancel; the child is then closed again
  // at once.
  if (child.formLoaded && !child.entryCancelled) return true;
  FollowCancel(entry, ListOfChild(entry));
  return false;
}

bool RecordEntryReloadChildEntry(saisierec& entry, bool isNew) {
  saisierec* child = entry.child.Get();
  if (!child || !child->focus.ValidateFocus(true)) return false;
  ForgetStops();
  entry.child.SetChanging(true);
  // The two messages must enclose the change of record, so that the form ends one cycle before it
  // starts on the next.
  RecordEntrySendMessage(*child, kFormEndsCycle);
  {
    const EntryNesting alertIsUp(entry);
    child->record.TakeCurrentRecord(isNew);
  }
  RecordEntrySendMessage(*child, kFormStartsCycle);
  entry.child.SetChanging(false);
  if (isNew) EndClickSeries();  // a double click on "OK" would store it empty
  if (!child->entryCancelled) return true;
  FollowCancel(entry, ListOfChild(entry));
  return false;
}

bool RecordEntryFinishChildRecord(saisierec& entry) {
  if (!entry.child) return true;
  saisierec& child = *entry.child;
  ForgetStops();
  // Sent before the choice below, as its methods may still cancel the entry or change what is to
  // be saved.
  RecordEntrySendMessage(child, kFormEntryEnds);
  if (child.isSubrecordEntry) {
    FinishSubrecord(entry, child);
  } else if (child.entryCancelled) {
    DropChildRecord(entry, child);
  } else if (NeedsSaving(entry, child) && !SaveChildRecord(entry, child)) {
    if (child.entryCancelled) {  // by the method that validates it
      DropChildRecord(entry, child);
      return true;
    }
    // A failed save keeps the record open: its entry goes on, and the user is put in the first
    // object again.
    child.GoOnWithEntry();
    ReleaseButtons(child);
    child.focus.ActivateFirstObject();
    return false;
  } else {
    // A refusal has been told, and this record has nothing to lose.
    if (TransactionOf(entry) == OwnTransaction::kEnds)
      std::ignore = child.record.KeepStoredBefore();
    if (child.MayModify() && child.GetRecordBuffer()) ListOfChild(entry).KeepChangesOfRow();
    UnloadCurrentRecord(child.tableNumber);
    ReleaseRelatedLocks(child.tableNumber);
  }
  return true;
}

// Gives the reason for which the entry ended, kNoAction if nothing was open, or no value if the
// record could not be finished and stays open. An empty optional compares unequal to any reason,
// so FollowCancel() then deletes nothing.
std::optional<StandardAction> RecordEntryCloseChildEntry(saisierec& entry) {
  if (!entry.child) return kNoAction;
  if (!RecordEntryFinishChildRecord(entry)) return std::nullopt;
  // Identity and reason are saved first, as DeleteChild() destroys the object that holds them.
  entry.endedRecord = entry.child->record.GetIdentity();
  const StandardAction reason = entry.child->endReason;
  DeleteChild(entry);
  ShowAgain(entry);
  return reason;
}

bool VFormListContext::ForwardToRecord(saisierec& entry, const EventRecord& event) {
  if (!entry.child) return true;
  saisierec& child = *entry.child;
  const bool answer = RecordEntryHandleEvent(child, event);
  // The event may have closed the child or put another in its place. Comparing the addresses keeps
  // the lines below from touching one that is gone.
  if (entry.child.Get() != &child) return answer;
  if (child.lastMenuResult != 0) {
    entry.lastMenuResult = 0;
    return answer;
  }
  if (child.entryDone && !child.IsBusy()) FollowEndedRecord(entry);
  return answer;
}

void VFormListContext::FollowEndedRecord(saisierec& entry) {
  VFormListContext& list = ListOfChild(entry);  // this one, unless it was closed and opened anew
  const bool wasNew = entry.child->isNewRecordEntry;
  entry.child->entryCancelled ? FollowCancel(entry, list) : FollowAccept(entry, list);
  if (entry.child) return;
  list.Refresh();
  list.UpdateScrollBars(true);
  if (!entry.GetCurrentObject()) list.TakeFocusBack(entry, wasNew);
}

// Of a subform: with the record that was open, or the one that was added last.
void VFormListContext::TakeFocusBack(saisierec& entry, bool hasAdded) {
  VFormObject* subform = GetSubformObject();
  if (!subform || !entry.focus.ActivateObject(subform, FocusReason::kPassedOn)) return;
  const int32_t found = GetTableContext()->FindPosition(entry.endedRecord);
  // An added record that is not found by its identity is taken to stand at the end, where new ones
  // go: of 11 rows that is row 10.
  const int32_t row = found < 0 && hasAdded ? CountRecords() - 1 : found;
  if (row >= 0 && highlightMode != HighlightMode::kNone) HighlightRow(row, RowClick::kPlain, true);
}

}  // namespace zv
