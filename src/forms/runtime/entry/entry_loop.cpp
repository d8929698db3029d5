#include "forms/runtime/entry/entry_loop.h"

#include <algorithm>
#include <optional>
#include <tuple>
#include <vector>

#include "data/records/current_record.h"
#include "data/records/record_host.h"
#include "data/records/selection.h"
#include "data/records/transaction.h"
#include "data/structure/tables.h"
#include "forms/model/records/form_lookup.h"
#include "forms/runtime/entry/browser_host.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/open_entries.h"
#include "forms/runtime/entry/record_leaving.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/entry/standard_actions.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/window_table.h"
#include "net/link/link_host.h"
#include "net/link/process_status.h"
#include "platform/draw/shown_pen.h"
#include "platform/ui/ui_windows.h"
#include "shell/app_window.h"
#include "shell/dialogs.h"
#include "shell/environment.h"
#include "shell/menu_commands.h"
#include "shell/menus/database_menus.h"
#include "shell/progress.h"
#include "shell/session.h"

namespace zv {
namespace {

PerProcess<std::vector<std::unique_ptr<saisierec>>> gLoopedEntries;  // the innermost one last

PerProcess<int32_t> gClosingForms;
struct ClosingForm {
  ClosingForm() { ++*gClosingForms; }
  ~ClosingForm() { --*gClosingForms; }
  ClosingForm(const ClosingForm&) = delete;
  ClosingForm& operator=(const ClosingForm&) = delete;
};

// --- Events ---

// Quitting asks as it does everywhere.
void QuitFrom(saisierec& entry) {
  if (LeaveRecordsBelow(entry) && LeaveRecord(entry)) entry.hasUserLeft = true;
}

// What was refused in the form has been told, and may be tried again. The method that waits for the
// form goes on behind it.
void ForgetRefusal() {
  if (!EndsAllMethods(PendingRuntimeError())) PendingRuntimeError() = 0;
}

// --- The record ---

// A new record becomes the selection.
bool SaveEntryRecord(saisierec& entry) {
  if (!RecordEntrySendMessage(entry, kFormMayBeLeft)) return false;
  TableState& state = *StateOfTable(entry.tableNumber);
  // A method has put another record there: nothing of what the user has entered is left.
  if (state.record != entry.recordNumber) return false;
  if (!entry.MayModify()) return entry.record.KeepStoredBefore();
  if (!entry.record.IsModified()) return true;
  const bool isNew = state.record == kNewRecord;
  if (!entry.record.Store(OwnTransaction::kEnds)) return false;
  entry.recordNumber = state.record;
  if (isNew) {
    state.position = 0;
    SelectOneRecord(state.table, state.record);
  }
  return true;
}

// Where the user wants to go; the record's own place when there is nothing further on.
int32_t PositionAfter(const saisierec& entry) {
  const TableState& state = *StateOfTable(entry.tableNumber);
  const int32_t found = FindSelectedRecord(entry.recordNumber, state.table);
  const int32_t position = found < 0 ? state.position : found, last = state.selectionCount - 1;
  switch (entry.endReason) {
    case kNextRecordAction: return std::min(position + 1, last);
    case kPreviousRecordAction: return std::max(position - 1, 0);
    case kFirstRecordAction: return 0;
    default: return last;
  }
}

// False: the record is gone, and the entry with it.
bool ReloadEntryRecord(saisierec& entry, int32_t position) {
  TableState& state = *StateOfTable(entry.tableNumber);
  const std::optional<int32_t> record = GetSelectedRecordNumber(position, state.table);
  if (record == kNoRecord) return false;
  {
    const LoadsWithoutLock shown(state, !entry.modifyAllowed);
    LoadRecord(record, state.table, kAllRelations);
  }
  if (!record || DropRecordThatIsGone(state.table)) return false;
  state.position = position;
  RecordEntrySendMessage(entry, kFormEndsCycle);
  entry.record.TakeCurrentRecord(false);
  RecordEntrySendMessage(entry, kFormStartsCycle);
  return true;
}

// True: the entry is over.
bool FollowCancel(saisierec& entry) {
  const bool deletes = entry.endReason == kDeleteRecordAction;
  if (deletes && !entry.MayModify()) {
    entry.GoOnWithEntry();
    ReleaseButtons(entry);
    return false;
  }
  entry.focus.GiveUpRow();
  entry.record.DeleteAdded();
  entry.record.CancelOwnTransaction();
  deletes ? entry.record.DropRelatedChanges() : entry.record.DropChanges();
  if (entry.recordNumber == kNewRecord && !entry.isSubrecordEntry)
    GiveNumberBack(entry.tableNumber);
  // A refusal is told; the record is gone from the form in any case.
  if (deletes && entry.recordNumber >= 0 &&
      !entry.GetTableContext()->DeleteRecord(entry.record.GetIdentity()))
    gBrowserHost.TellMethodError();
  return true;
}

bool FollowAccept(saisierec& entry) {
  if (!SaveEntryRecord(entry)) {
    if (entry.entryCancelled) return FollowCancel(entry);  // by the method that validates it
    entry.GoOnWithEntry();
    ReleaseButtons(entry);
    if (entry.GetRecordBuffer()) return false;
    entry.CancelEntry();
    return true;
  }
  if (entry.endReason < kNextRecordAction || entry.endReason > kLastRecordAction) return true;
  if (!ReloadEntryRecord(entry, PositionAfter(entry))) return true;
  entry.GoOnWithEntry();
  return false;
}

// Its menus are on the screen, unless the method has put others there.
bool UserEnvironmentWaits() {
  return gUserEnvironmentIsOn && IsApplicationProcess() && GetMenuBarNumber() == 0;
}

// Who enters many records, one behind the other, doesn't wait for the server. In others it would
// replace what is there, or answer a question.
bool TakesWhatWasTyped(const saisierec& entry) {
  return entry.recordNumber == kNewRecord && entry.purpose == EntryPurpose::kRecord;
}

std::unique_ptr<saisierec> NewEntry(TableDefinition table) {
  auto entry = std::make_unique<saisierec>(table);
  entry->startedInTransaction = gRecordHost.Current().inTransaction;
  return entry;
}

}  // namespace

// --- For loops ---

WindowRef GetProcessFormWindow() {
  WindowRef window = GetFrontWindowOfProcess();
  const TaskUser* user = CurrentTaskUser();
  if (user && !user->windows.empty()) {
    window = user->windows.back().window;
  } else if (user && user->currentWindow) {
    window = user->currentWindow;
    gLinkHost.ShowProcessWindow(true);
    SelectWindowEntry(window);  // that waits for the user
  }
  return window ? window : gMainWindow;
}

LoopedEntry::LoopedEntry(std::unique_ptr<saisierec> entry)
    : fMenus(UserEnvironmentWaits()),
      fEntry(*gLoopedEntries->emplace_back(std::move(entry))),
      fLists(fEntry.tableNumber),
      fWindow(GetProcessFormWindow()),
      fBefore(EntryOfWindow(fWindow)) {
  // The user works with the form.
  TakesWhatWasTyped(fEntry) ? PauseProgressForEntry() : PauseProgress();
  if (fBefore) fBefore->window.Detach();
  fEntry.SetWindow(std::make_unique<VFormWindow>(fWindow));
  GetWTitle(fWindow, fTitleBefore.bytes);
  RecordEntrySendMessage(fEntry, kFormOpened);
  if (fWindow != gMainWindow) fEntry.window.GrowToFitForm();
  PStr<255> given;  // by a method of the form
  GetWTitle(fWindow, given.bytes);
  if (const PStr<255> title = fEntry.GetWindowTitle();
      !title.IsEmpty() && given.View() == fTitleBefore.View())
    SetWindowTitleText(fWindow, title);
}

LoopedEntry::~LoopedEntry() {
  const ClosingForm closing;
  const bool hasQuit = HasProcessMessage(kQuitMessage);
  // Also while he was told that there is no form.
  const bool hasUserLeft =
      fEntry.hasUserLeft || (!fEntry.formLoaded && (hasQuit || MustEntriesEnd()));
  RecordEntrySendMessage(fEntry, kFormClosed);
  gLoopedEntries->pop_back();
  SetWindowTitleText(fWindow, fTitleBefore);
  InvalWindowBounds(fWindow);
  fLeftChanged.reset();
  fLists.reset();
  if (IsOpenEntry(fBefore)) fBefore->window.Attach();
  fMethod.reset();
  if (!hasUserLeft) return;
  // What the user has stored in a transaction of the method is kept only if that validates it.
  if (!HasTransactionChanges()) EndRunningMethod();
  // For whoever waits for the loop. Earlier, it would cancel what is asked while the record is
  // saved.
  if (!hasQuit && !MustEntriesEnd()) PostProcessMessage(gProcesses.Current(), kQuitMessage);
}

bool IsClosingForm(ProcessNumber process) {
  const int32_t* const forms = gClosingForms.Of(process);
  return forms && *forms > 0;
}

void RunEntryLoop(saisierec& entry) {
  if (gBrowserHost.ShowsForms()) return gBrowserHost.RunEntryLoop(entry);
  const ShownPen pen(GetWindowPort(entry.GetEntryWindow()));
  while (!entry.entryDone) {
    ForgetRefusal();
    EventRecord event{};
    const bool came = ProcGetNextEvent(kEveryEvent, event, entry.idle.SleepTicks());
    if (!came) {
      DispatchEventToVisibleDialogs();
      event = {.what = kFormIdle};
    }
    if (!came || !DispatchEventToDialogs(event)) RecordEntryHandleEvent(entry, event);
    saisierec* chooser = EntryOfWindow(entry.GetEntryWindow());  // also a record that it has opened
    const int32_t command = chooser ? std::exchange(chooser->lastMenuResult, 0) : 0;
    if (command != 0 && command == GetCommandOfSlot(kQuitSlot)) QuitFrom(entry);
    if (!MustEntriesEnd()) continue;
    // What the exit method opens is cancelled at once, and the method goes on.
    entry.keepOpenOnQuit ? entry.CancelEntry() : entry.LeaveEntry();
  }
}

// --- What methods call ---

bool RunRecordEntry(TableDefinition table, const RecordEntryOptions& options) {
  std::unique_ptr<saisierec> form = NewEntry(table);
  form->modifyAllowed = options.modifyAllowed;
  form->isSubrecordEntry = options.isSubrecord;
  form->showScrollBars = options.showScrollBars;
  form->record.TakeCurrentRecord(false);
  const LoopedEntry entry(std::move(form));
  for (bool isOver = false; !isOver;) {
    RunEntryLoop(*entry);
    if (!entry->formLoaded) return false;
    RecordEntrySendMessage(*entry, kFormEntryEnds);
    isOver = entry->isSubrecordEntry ||
             (entry->entryCancelled ? FollowCancel(*entry) : FollowAccept(*entry));
  }
  entry->record.CancelOwnTransaction();
  if (options.isDeletion) *options.isDeletion = entry->endReason == kDeleteRecordAction;
  return !entry->entryCancelled;
}

bool RunNamedFormEntry(int16_t table, PView formName) {
  const TableDefinition definition = GetTable(table);
  const int16_t form = FindTableFormByName(definition, formName);
  if (form == 0) return false;
  std::unique_ptr<saisierec> dialog = NewEntry(definition);
  dialog->formIndex = form;
  dialog->purpose = EntryPurpose::kDialog;
  dialog->recordNumber = StateOfTable(table)->record;
  dialog->record.NoteEarlierChanges();
  const LoopedEntry entry(std::move(dialog));
  RunEntryLoop(*entry);
  RecordEntrySendMessage(*entry, kFormEntryEnds);
  if (!entry->entryCancelled) return true;
  entry->focus.GiveUpRow();
  entry->record.DropChanges();
  return false;
}

bool RunDialogForm(PView formName) {
  constexpr int16_t kMovableDialog = 5;
  const OwnedDialog dialog =
      OpenDialogByName(formName, {.mode = DialogMode::kModal, .windowType = kMovableDialog});
  if (!dialog) return false;
  DialogPass pass;
  do pass = RunModalDialog(*dialog);
  while (!pass.ended);
  return !pass.cancelled;
}

}  // namespace zv
