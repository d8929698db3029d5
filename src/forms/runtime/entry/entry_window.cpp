/*
 * Ties an entry to the window that shows it and gives the window back afterwards. Take puts the
 * entry's callbacks and object into the window, keeps what was there before, and lists the entry
 * as open; Release undoes this. In between, Detach and Attach let another entry use the window,
 * while this one stays on the list. EntryOfWindow recognizes an entry's window by its event
 * callback, and only then casts the callback's data.
 */
#include "forms/runtime/entry/entry_window.h"

#include <algorithm>
#include <utility>

#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/open_entries.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/values/process_windows.h"
#include "shell/menus/database_menus.h"

namespace zv {
namespace {

auto& gOpenEntries = *new std::vector<saisierec*>;  // outlives all exits

bool IsTopStackedWindow(const TaskUser* user, WindowRef window) {
  return user && !user->windows.empty() && user->windows.back().window == window;
}

}  // namespace

saisierec* EntryOfWindow(WindowRef window) {
  const WindowEntry* served = FindWindowEntry(window);
  if (!served || served->events.function != RecordEntryWindowCallback) return nullptr;
  return static_cast<saisierec*>(served->events.data);
}

const std::vector<saisierec*>& OpenEntries() { return gOpenEntries; }
bool IsOpenEntry(const saisierec* entry) { return std::ranges::count(gOpenEntries, entry) > 0; }
// A detached entry counts too, since only Release takes it off the list.
bool ShowsForm(ProcessNumber process) {
  return std::ranges::any_of(gOpenEntries, [process](saisierec* entry) {
    return GetProcessOfWindow(entry->GetEntryWindow()) == process;
  });
}

// Sets the given callbacks and returns those they replace, so the same call both takes the window
// over and restores it.
EntryWindow::Callbacks EntryWindow::ExchangeCallbacks(const Callbacks& callbacks) {
  const WindowRef window = fEntry.GetEntryWindow();
  return {GetWindowEntryInfo(window, callbacks.events),
          GetWindowEntryCallbacks(window, callbacks.update)};
}

void EntryWindow::Serve() {
  fSavedCallbacks = ExchangeCallbacks(
      {{RecordEntryWindowCallback, &fEntry}, {RecordEntryUpdateCallback, &fEntry}});
  fSavedStackContext = SetWindowEntryObject(fEntry.GetEntryWindow(), &fEntry);
}

// Nothing when the window has closed before it.
void EntryWindow::StopServing() {
  const WindowRef window = fEntry.GetEntryWindow();
  // After Detach the window may serve another entry, whose callbacks must not be overwritten.
  if (EntryOfWindow(window) != &fEntry) return;
  ExchangeCallbacks(fSavedCallbacks);
  SetWindowEntryObject(window, fSavedStackContext);
}

void EntryWindow::Take() {
  Serve();
  fIsOpen = true;
  gOpenEntries.push_back(&fEntry);
  TaskUser* user = CurrentTaskUser();
  fHoldsStackedWindow = IsTopStackedWindow(user, fEntry.GetEntryWindow());
  // The lock is a count on the stacked window, so Release has to lower it exactly once;
  // fHoldsStackedWindow remembers that it is owed.
  if (fHoldsStackedWindow) ++user->windowLocks;
}

// True for the first call, then false until Release clears the flag.
bool EntryWindow::BeginClosing() { return !std::exchange(fIsClosing, true); }

void EntryWindow::Release() {
  std::erase(gOpenEntries, &fEntry);
  StopServing();
  if (!fEntry.GetDialogContext()) InstallUserMenuBar(0);
  fIsOpen = fIsClosing = fIsDetached = false;
  TaskUser* user = CurrentTaskUser();
  // The flag is cleared in any case, but the count is lowered only while the window is still on
  // top; otherwise windows.back() would be another window.
  if (std::exchange(fHoldsStackedWindow, false) &&
      IsTopStackedWindow(user, fEntry.GetEntryWindow()))
    --user->windowLocks;
}

void EntryWindow::Detach() {
  if (fIsDetached) return;
  // Objects and scroller go while the entry still serves the window; the callbacks are given back
  // last.
  DetachObjects(0);
  fEntry.AddScroller({});
  fEntry.idle.ForgetMouse();
  StopServing();
  fIsDetached = true;
}

void EntryWindow::Attach() {
  if (!std::exchange(fIsDetached, false)) return;
  // Saves the window's callbacks anew, so a later StopServing restores those found now, not those
  // found by Take.
  Serve();
  fEntry.menus.ShowMenus();
  MakeScroller();
  AttachObjects(0);
  RecordEntryAfterExecute(fEntry);
  fEntry.UpdateScrollBars(true);
  // The focus comes last, when AttachObjects has given the objects their editors again.
  if (VFormObject* focus = fEntry.GetCurrentObject()) focus->GiveFocus(FocusReason::kRestored);
}

void EntryWindow::AttachObjects(int32_t reason) {
  fEntry.record.NoteRelatedTables();
  for (FormObjectRecord& record : fEntry.CurrentChain()) {
    if (VFormObject* object = ObjectOf(&record)) object->Attach(reason);
  }
}

void EntryWindow::DetachObjects(int32_t reason) {
  for (FormObjectRecord& record : fEntry.CurrentChain()) {
    if (VFormObject* object = ObjectOf(&record)) object->Detach(reason);
  }
}

void EntryWindow::MakeScroller() {
  fEntry.AddScroller(
      MakeCounted<VFormScroller>(fEntry, fEntry.showScrollBars, fEntry.showScrollBars, true));
}

bool EntryWindow::ComeForward() {
  const TaskUser* user = CurrentTaskUser();
  const WindowRef window = fEntry.GetEntryWindow(), front = GetFrontProcessWindow();
  if (fEntry.GetDialogContext() || !user || !front || front == window) return false;
  // While windows are stacked, the one that was current before them counts as the input window.
  const WindowRef input = user->windows.empty() ? user->currentWindow : user->windowBefore;
  // A front window that is neither the input window nor found among the process's windows stays in
  // front.
  if (front != input && FindProcessWindowIndex(front) == 0) return false;
  SelectWindowEntry(window);
  return true;
}

void EntryWindow::UpdateEntryState() {
  const WindowRef window = fEntry.GetEntryWindow(), modal = GetModalWindow();
  const int32_t kind = GetWindowEntryKind(window);
  const bool isPalette = kind == kToolBarKind || kind == kFloatingKind;
  // Other kinds of window, list forms, and palettes while another window is modal keep their
  // state.
  if (!isPalette || fEntry.IsListForm() || (modal && modal != window)) return;
  FindWindowEntryAndSetState(window, fEntry.NextEnterableObject(nullptr, false) != nullptr);
}

void EntryWindow::KeepOpenWindows() {
  const TaskUser* user = CurrentTaskUser();
  fWindowsBefore = user ? static_cast<int32_t>(user->windows.size()) : 0;
}

void EntryWindow::CloseWindowsOfMethods() {
  // The trace window closes even if the entry is no longer open.
  gDebugger.CloseTraceWindow();
  // With 2 windows noted by KeepOpenWindows this passes 3, the first place after them, so those
  // two stay.
  if (fIsOpen && !fEntry.GetDialogContext()) CloseProcessWindowsDownTo(fWindowsBefore + 1);
}

}  // namespace zv
