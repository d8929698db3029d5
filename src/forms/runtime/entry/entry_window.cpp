#include "forms/runtime/entry/entry_window.h"
#include "forms/runtime/entry/entry_menus.h"
#include "shell/menus/database_menus.h"

#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_focus.h"
#include "lang/interp/values/process_windows.h"

namespace zv {
namespace {

EntryWindowLink::Callbacks ExchangeCallbacks(WindowRef window,
                                             const EntryWindowLink::Callbacks& callbacks) {
  return {GetWindowEntryInfo(window, callbacks.events),
          GetWindowEntryCallbacks(window, callbacks.update)};
}

void ServeWindow(saisierec& entry) {
  const WindowRef window = entry.GetEntryWindow();
  entry.savedWindowCallbacks = ExchangeCallbacks(
      window, {{RecordEntryWindowCallback, &entry}, {RecordEntryUpdateCallback, &entry}});
  entry.savedStackContext = SetWindowEntryObject(window, &entry);
}

// Nothing when the window has closed before it.
void StopServingWindow(saisierec& entry) {
  const WindowRef window = entry.GetEntryWindow();
  if (EntryOfWindow(window) != &entry) return;
  ExchangeCallbacks(window, entry.savedWindowCallbacks);
  SetWindowEntryObject(window, entry.savedStackContext);
}

bool IsTopStackedWindow(const TaskUser* user, WindowRef window) {
  return user && !user->windows.empty() && user->windows.back().window == window;
}

}  // namespace

saisierec* EntryOfWindow(WindowRef window) {
  const WindowEntry* served = FindWindowEntry(window);
  if (!served || served->events.function != RecordEntryWindowCallback) return nullptr;
  return static_cast<saisierec*>(served->events.data);
}

void RecordEntryTakeWindow(saisierec& entry) {
  ServeWindow(entry);
  entry.isOpen = true;
  TaskUser* user = CurrentTaskUser();
  entry.holdsStackedWindow = IsTopStackedWindow(user, entry.GetEntryWindow());
  if (entry.holdsStackedWindow) ++user->windowLocks;
}

void RecordEntryReleaseWindow(saisierec& entry) {
  StopServingWindow(entry);
  if (!entry.GetDialogContext()) InstallUserMenuBar(0);
  entry.isOpen = entry.isClosing = entry.detached = false;
  TaskUser* user = CurrentTaskUser();
  if (std::exchange(entry.holdsStackedWindow, false) &&
      IsTopStackedWindow(user, entry.GetEntryWindow()))
    --user->windowLocks;
}

void RecordEntryDetachWindow(saisierec& entry) {
  if (entry.detached) return;
  RecordEntryDetachObjects(entry, 0);
  entry.AddScroller({});
  entry.hoverObject = {};
  RecordEntryMarkFocusAtEventStart(entry);
  StopServingWindow(entry);
  entry.detached = true;
}

void RecordEntryAttachWindow(saisierec& entry) {
  if (!std::exchange(entry.detached, false)) return;
  ServeWindow(entry);
  RecordEntryShowMenus(entry);
  RecordEntryMakeScroller(entry);
  RecordEntryReloadObjects(entry, 0);
  RecordEntryAfterExecute(entry);
  entry.UpdateScrollBars(true);
  if (entry.currentObject) entry.currentObject->GiveFocus(FocusReason::kRestored);
}

void RecordEntryReloadObjects(saisierec& entry, int32_t reason) {
  entry.tableMask = {};
  for (FormObjectRecord& record : entry.CurrentChain()) {
    const FieldObjectRecord* field = AsFieldRecord(&record);
    if (field && field->table != 0) entry.tableMask.Add(field->table);
    if (VFormObject* object = ObjectOf(&record)) object->Attach(reason);
  }
}

void RecordEntryDetachObjects(saisierec& entry, int32_t reason) {
  for (FormObjectRecord& record : entry.CurrentChain()) {
    if (VFormObject* object = ObjectOf(&record)) object->Detach(reason);
  }
}

void RecordEntryMakeScroller(saisierec& entry) {
  entry.AddScroller(
      MakeCounted<VFormScroller>(entry, entry.showScrollBars, entry.showScrollBars, true));
}

bool RecordEntryComeForward(saisierec& entry) {
  const TaskUser* user = CurrentTaskUser();
  const WindowRef window = entry.GetEntryWindow(), front = GetFrontProcessWindow();
  if (entry.GetDialogContext() || !user || !front || front == window) return false;
  const WindowRef input = user->windows.empty() ? user->currentWindow : user->windowBefore;
  if (front != input && FindProcessWindowIndex(front) == 0) return false;
  SelectWindowEntry(window);
  return true;
}

void RecordEntryUpdateWindowEntryState(saisierec& entry) {
  const WindowRef window = entry.GetEntryWindow(), modal = GetModalWindow();
  const int32_t kind = GetWindowEntryKind(window);
  const bool isPalette = kind == kToolBarKind || kind == kFloatingKind;
  if (!isPalette || entry.IsListForm() || (modal && modal != window)) return;
  FindWindowEntryAndSetState(window, entry.NextEnterableObject(nullptr, false) != nullptr);
}

}  // namespace zv
