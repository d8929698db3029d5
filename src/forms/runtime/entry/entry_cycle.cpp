#include "forms/runtime/entry/entry_cycle.h"

#include "data/records/record_errors.h"
#include "data/records/record_host.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_focus.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/entry_menus.h"
#include "forms/runtime/entry/entry_nesting.h"
#include "forms/runtime/entry/entry_window.h"
#include "forms/runtime/entry/navigator.h"
#include "forms/runtime/entry/window_positions.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/error_dialogs.h"
#include "net/link/process_status.h"
#include "net/link/user_host.h"
#include "toolbox/core/alerts.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/window_help.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

// --- The form ---

FormReference ChooseForm(saisierec& entry) {
  FormReference form;
  if (entry.formIndex != 0) {
    InitFormReference(form, entry.GetTable());
    SetFormReferenceFromList(form, entry.formIndex);
  } else if (const TableFormSettings* tableInfo = GetTableStructureRecord(entry.GetTable())) {
    form = entry.IsListForm() ? tableInfo->outputForm : tableInfo->inputForm;
  }
  return form;
}

// False: the user has been told why not.
bool LoadEntryForm(saisierec& entry) {
  constexpr int16_t kEntryTexts = 160, kNoForm = 1, kErrorTexts = 91, kFormNotLoaded = 14;
  const FormReference form = ChooseForm(entry);
  entry.formIndex = FormReferenceIndex(form);
  const bool showsRecord = !entry.IsListForm() && !entry.eventsSuppressed;
  if (entry.formIndex == 0) {
    Alert(GetIndexedString(kEntryTexts, kNoForm));
  } else if (!gUserHost.BelongsToGroup(form.table.Form(entry.formIndex).accessGroup)) {
    ShowNoAccessAlert();
  } else if (showsRecord && !MayAccessRecords(entry.tableNumber, RecordAccess::kLoad)) {
    ReportDatabaseError(kRecordNotRead, kAccessRefusedError, entry.tableNumber, entry.recordNumber);
  } else if (!entry.LoadForm(form, true)) {
    Alert(GetIndexedString(kErrorTexts, kFormNotLoaded));
  } else {
    return true;
  }
  return false;
}

// --- The record ---

// No relation may put another record in the place of the one that is being entered.
void MarkTable(saisierec& entry) {
  if (entry.GetDialogContext()) return;
  TableSet& tables = gRecordHost.Current().readOnlyTables;
  entry.tableWasMarked = tables.Has(entry.tableNumber);
  tables.Add(entry.tableNumber);
  SendPeutLoadRec();
}

void UnmarkTable(saisierec& entry) {
  if (std::exchange(entry.tableWasMarked, true)) return;
  gRecordHost.Current().readOnlyTables.Remove(entry.tableNumber);
  SendPeutLoadRec();
}

void DispatchEvent(saisierec& entry, FormEvent event) {
  if (entry.eventsSuppressed) return;
  if (!CurrentStatement()) PendingRuntimeError() = 0;
  const EntryNesting nesting(entry.eventNesting);
  entry.DispatchFormEvent(event);
}

void RunLoadEvent(saisierec& entry) {
  const TaskUser* user = CurrentTaskUser();
  entry.windowLevel = user ? static_cast<int32_t>(user->windows.size()) : 0;
  RecordEntryUpdateButtons(entry);  // before the methods, which may know better
  DispatchEvent(entry, kEventLoad);
  const RecordBuffer* buffer = entry.GetRecordBuffer();
  entry.changesBefore = buffer ? CountFieldChanges(*buffer) : 0;
  CloseWindowsOfMethods(entry);
}

// --- The page ---

void ScrollToOrigin(saisierec& entry) {
  entry.ScrollToH(0, true, VFormContext::ScrollDrawing::kLater);
  entry.ScrollToV(0, true, VFormContext::ScrollDrawing::kLater);
}

void BeginInput(saisierec& entry) {
  // Objects follow the data before one of them is edited: later that would undo what was typed.
  entry.RefreshObjects();
  if (entry.requestedPage == 0) RecordEntryActivateFirstObject(entry);
  RecordEntryUpdateButtons(entry);
  RecordEntryUpdateWindowEntryState(entry);
  RecordEntryInvalWindow(entry);
  entry.FocusChanged();
}

void ShowForm(saisierec& entry) {
  MarkTable(entry);
  entry.SetCurrentPage(entry.startPage > 0 ? entry.startPage : 1);
  RecordEntryShowMenus(entry);
  entry.navigator = ANavigator::CreateNavigator(entry);
  if (entry.navigator) entry.SetVisiblePlace(entry.navigator->Width(), 0);
  TakeDesignedSize(entry);
  RecordEntryMakeScroller(entry);
  entry.PrepareObjectsForRecord();
  RecordEntryReloadObjects(entry, 0);
  if (EntryList* list = ListOfForm(entry)) {
    if (VUserSet* highlighted = list->GetHighlightSet()) highlighted->Clear();
    UnloadCurrentRecord(entry.tableNumber);
  }
  RunLoadEvent(entry);
  if (!entry.isOpen) return;  // a method has closed it
  RecordEntryFitWindow(entry);
  BeginInput(entry);
}

void RememberWindowPosition(saisierec& entry) {
  const WindowRef window = entry.GetEntryWindow();
  if (window && !entry.GetDialogContext())
    StoreFormWindowPosition(entry.GetFormId(), GetCurrentUserId(), GetWindowGlobalBounds(window));
}

// Without saving.
void CloseChild(saisierec& entry) {
  if (entry.childEntry) RecordEntrySendMessage(*entry.childEntry, kFormClosed);
  entry.childEntry.reset();
  if (EntryList* list = ListOfSubform(entry.parentSubformObject)) list->BringBackFormsOwn();
  entry.childForList = false;
  entry.parentSubformObject = nullptr;
}

}  // namespace

void RecordEntryDoOpen(saisierec& entry) {
  gDebugger.CloseTraceWindow();
  RecordEntryTakeWindow(entry);
  const FormDrawingScope noUpdates(entry);
  if (!entry.GetDialogContext()) RefreshAllTableCounts();
  entry.formLoaded = entry.IsFormLoaded() || LoadEntryForm(entry);
  if (entry.formLoaded) {
    ShowForm(entry);
  } else {
    entry.entryDone = entry.entryCancelled = true;
  }
}

void RecordEntryEndCycle(saisierec& entry) {
  CloseChild(entry);
  RecordEntryAttachWindow(entry);
  RecordEntryValidateFocus(entry, false);
  DispatchEvent(entry, kEventUnload);
  UnmarkTable(entry);
}

void RecordEntryDoNewCycle(saisierec& entry) {
  gDebugger.CloseTraceWindow();
  const FormDrawingScope noUpdates(entry);
  UnmarkTable(entry);  // in case the last cycle was not ended
  MarkTable(entry);
  entry.entryDone = entry.entryCancelled = false;
  entry.ForgetSavedFocus();
  if (!entry.IsListForm()) ScrollToOrigin(entry);
  entry.PrepareObjectsForRecord();
  RunLoadEvent(entry);
  if (!entry.isOpen) return;
  RecordEntryFitWindow(entry);
  BeginInput(entry);
}

void RecordEntryDoClose(saisierec& entry) {
  if (std::exchange(entry.isClosing, true)) return;  // by a method of its last event
  PublishUserSet(entry);
  CloseChild(entry);
  const FormDrawingScope noUpdates(entry);
  if (entry.formLoaded) {
    DispatchEvent(entry, kEventUnload);
    RememberWindowPosition(entry);
    UnmarkTable(entry);
    RecordEntryValidateFocus(entry, false);
    EndPluginAreas(entry);
    entry.AddScroller({});
    if (!entry.detached) RecordEntryDetachObjects(entry, 0);
    entry.externalControls.Clear();
  }
  entry.timerTicks = 0;
  entry.ForgetObjects();
  RecordEntryReleaseWindow(entry);
}

void RecordEntryGoToPage(saisierec& entry, int32_t page) {
  RecordEntryValidateFocus(entry, true);
  const FormDrawingScope noUpdates(entry);
  const int32_t before = entry.GetCurrentPage();
  RecordEntryDetachObjects(entry, page);
  entry.currentObject = entry.hoverObject = {};
  entry.SetCurrentPage(page);
  ScrollToOrigin(entry);
  entry.UpdateScrollBars(true);
  RecordEntryReloadObjects(entry, before);
  BeginInput(entry);
}

}  // namespace zv
