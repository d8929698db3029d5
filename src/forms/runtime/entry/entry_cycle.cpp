#include "forms/runtime/entry/entry_cycle.h"

#include <tuple>

#include "data/records/lists_behind.h"
#include "data/records/record_errors.h"
#include "data/records/selection.h"
#include "data/structure/tables.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/model/runtime/without_updates.h"
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/navigator.h"
#include "forms/runtime/entry/saisierec.h"
#include "forms/runtime/entry/still_picture.h"
#include "forms/runtime/entry/window_positions.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/error_dialogs.h"
#include "net/link/user_host.h"
#include "resources/forms/entry.h"
#include "resources/lang/errors.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/screen/window_help.h"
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
  const FormReference form = ChooseForm(entry);
  entry.formIndex = FormReferenceIndex(form);
  const bool showsRecord = !entry.IsListForm() && !entry.IsQueryByForm();
  if (entry.formIndex == 0) {
    Alert(kTableHasNoFormText);
  } else if (!gUserHost.BelongsToGroup(form.table.Form(entry.formIndex).accessGroup)) {
    ShowNoAccessAlert();
  } else if (showsRecord && !MayAccessRecords(entry.tableNumber, RecordAccess::kLoad)) {
    ReportDatabaseError(kRecordNotRead, kAccessRefusedError, entry.tableNumber, entry.recordNumber);
  } else if (!entry.LoadForm(form, true)) {
    Alert(kFormNotLoadedText);
  } else {
    return true;
  }
  return false;
}

// Dialogs of the methods show in front of the form, which is drawn behind them.
void DispatchEvent(saisierec& entry, FormEvent event) {
  if (entry.IsQueryByForm()) return;
  const EntryNesting nesting(entry);
  const WindowRef window = entry.GetEntryWindow();
  const int32_t suspended = SetWindowUpdateSuspension(window, 0);
  entry.record.KeepDuring([&] { entry.DispatchFormEvent(event); });
  SetWindowUpdateSuspension(window, suspended);
}

void RunLoadEvent(saisierec& entry) {
  entry.window.KeepOpenWindows();
  entry.menus.UpdateButtons();  // before the methods, which may know better
  entry.window.Invalidate();
  DispatchEvent(entry, kEventLoad);
  entry.record.NoteChanges();
  entry.window.CloseWindowsOfMethods();
}

void BeginEntry(saisierec& entry) {
  if (entry.entryDone) return;  // a new record has got no number
  RunLoadEvent(entry);
  if (!entry.window.IsOpen()) return;  // a method has closed it
  entry.window.FitWindow();
  entry.pages.BeginInput();
}

void ShowForm(saisierec& entry) {
  entry.record.MarkTable();
  entry.SetCurrentPage(entry.startPage > 0 ? entry.startPage : 1);
  entry.menus.ShowMenus();
  entry.navigator = ANavigator::CreateNavigator(entry);
  if (entry.navigator) entry.SetVisiblePlace(entry.navigator->Width(), 0);
  entry.window.TakeDesignedSize();
  entry.window.MakeScroller();
  entry.PrepareObjectsForRecord();
  entry.window.AttachObjects(0);
  if (EntryList* list = ListOfForm(entry)) {
    if (VUserSet* highlighted = list->GetHighlightSet()) highlighted->Clear();
    UnloadCurrentRecord(entry.tableNumber);
  }
  BeginEntry(entry);
}

void RememberWindowPosition(saisierec& entry) {
  const WindowRef window = entry.GetEntryWindow();
  if (window && !entry.GetDialogContext())
    StoreFormWindowPosition(entry.GetFormId(), GetCurrentUserId(), GetWindowGlobalBounds(window));
}

// Without saving.
void CloseChild(saisierec& entry) {
  if (entry.child) RecordEntrySendMessage(*entry.child, kFormClosed);
  entry.child.End();
}

}  // namespace

void RecordEntryDoOpen(saisierec& entry) {
  gDebugger.CloseTraceWindow();
  entry.window.Take();
  const StillPicture still(entry.GetEntryWindow());
  if (!entry.GetDialogContext()) RefreshAllTableCounts();
  entry.formLoaded = entry.IsFormLoaded() || LoadEntryForm(entry);
  if (entry.formLoaded) {
    ShowForm(entry);
  } else {
    entry.CancelEntry();
  }
}

void RecordEntryEndCycle(saisierec& entry) {
  CloseChild(entry);
  entry.window.Attach();
  std::ignore = entry.focus.ValidateFocus(false);
  DispatchEvent(entry, kEventUnload);
  entry.record.UnmarkTable();
}

void RecordEntryDoNewCycle(saisierec& entry) {
  gDebugger.CloseTraceWindow();
  const StillPicture still(entry.GetEntryWindow());
  entry.record.UnmarkTable();  // in case the last cycle was not ended
  entry.record.MarkTable();
  entry.GoOnWithEntry();
  if (!entry.IsListForm()) entry.pages.ScrollToOrigin();
  entry.PrepareObjectsForRecord();
  BeginEntry(entry);
}

void RecordEntryDoClose(saisierec& entry) {
  if (!entry.window.BeginClosing()) return;
  PublishUserSet(entry);
  CloseChild(entry);
  const WithoutUpdates still(entry.GetEntryWindow());
  if (entry.formLoaded) {
    DispatchEvent(entry, kEventUnload);
    if (entry.IsListForm()) BringBackLists();
    RememberWindowPosition(entry);
    entry.record.UnmarkTable();
    std::ignore = entry.focus.ValidateFocus(false);
    EndPluginAreas(entry);
    entry.AddScroller({});
    if (!entry.window.IsDetached()) entry.window.DetachObjects(0);
    entry.externalControls.Clear();
  }
  entry.idle.SetTimer(0, 0);
  entry.ForgetObjects();
  entry.window.Release();
}

}  // namespace zv
