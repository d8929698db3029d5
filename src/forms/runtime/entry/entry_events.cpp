#include "forms/runtime/entry/entry_events.h"

#include "forms/runtime/entry/entry_cycle.h"
#include "forms/runtime/entry/entry_focus.h"
#include "forms/runtime/entry/entry_input.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/entry_menus.h"
#include "forms/runtime/entry/entry_values.h"
#include "forms/runtime/entry/entry_window.h"
#include "forms/runtime/entry/object_drag.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/scheduler/process_events.h"
#include "net/link/keep_alive.h"
#include "net/link/process_status.h"
#include "shell/common_commands.h"
#include "shell/dialogs.h"
#include "shell/environment.h"
#include "shell/session.h"

namespace zv {
namespace {

bool IsCycleMessage(uint16_t what) {
  return what == kFormOpened || what == kFormClosed || what == kFormStartsCycle ||
         what == kFormEndsCycle;
}

void DoProcessMessage(saisierec& entry, const EventRecord& event) {
  const auto message = static_cast<uint32_t>(event.message);
  if (message != kQuitMessage && message != kPreferencesMessage) {
    HandleCommonHICommand(event);
  } else if (IsDesignProcess()) {
    return;  // whose own loop takes both
  } else if (message == kQuitMessage && event.modifiers == kQuitIsDecided) {
    QuitSession();
  } else {
    RecordEntryMenuCommand(
        entry, GetCommandOfSlot(message == kQuitMessage ? kQuitSlot : kPreferencesSlot));
  }
}

bool MayBeLeft(saisierec& entry) {
  return RecordEntryValidateFocus(entry, true) &&
         (entry.entryCancelled || !RecordEntryCheckMandatory(entry));
}

bool CommitEntry(saisierec& entry) {
  const bool isValid = entry.entryCancelled || RecordEntryCanLeaveFocus(entry);
  RecordEntryExecuteEvent(entry, kEventCommit);
  return isValid;
}

bool Dispatch(saisierec& entry, const EventRecord& event) {
  switch (event.what) {
    case kMouseDown: RecordEntryDoMouseDown(entry, event); break;
    case kMouseWheel: RecordEntryDoWheel(entry, event); break;
    case kKeyDown:
    case kAutoKey:
    case kTextInputEvent: RecordEntryDoKeyDown(entry, event); break;
    case kKeyUp: RecordEntryDoKeyUp(event); break;
    case kUpdateEvent: RecordEntryDoUpdate(entry, event); break;
    case kActivateEvent:
    case kWindowActivation: RecordEntryDoActivate(entry, event); break;
    case kProcessMessage: DoProcessMessage(entry, event); break;

    case kFormOpened: RecordEntryDoOpen(entry); break;
    case kFormEndsCycle: RecordEntryEndCycle(entry); break;
    case kFormStartsCycle: RecordEntryDoNewCycle(entry); break;
    case kFormClosed: RecordEntryDoClose(entry); break;

    case kFormIdle: RecordEntryIdle(entry); break;
    case kFormResetMarks: RecordEntryResetModifiedFlags(entry); break;
    case kFormRedraw: RecordEntryDrawNow(entry); break;
    case kFormFitWindow: RecordEntryFitWindow(entry); break;
    case kFormMenu: RecordEntryMenuCommand(entry, static_cast<int32_t>(event.message)); break;

    case kFormMayBeLeft: return MayBeLeft(entry);
    case kFormCommitEntry: return CommitEntry(entry);
    case kFormGetText: return RecordEntryCanLeaveFocus(entry);
    default: break;
  }
  return true;
}

// --- What methods have asked for ---

void ShowRequestedPage(saisierec& entry) {
  const int32_t page = std::exchange(entry.requestedPage, 0);
  const bool isOther =
      page > 0 && page <= entry.GetForm()->PageCount() && page != entry.GetCurrentPage();
  if (isOther && RecordEntryValidateFocus(entry, true)) RecordEntryGoToPage(entry, page);
}

void SelectRequestedText(saisierec& entry) {
  const auto range = std::exchange(entry.requestedSelection, std::nullopt);
  if (range && range->selEnd >= range->selStart && RecordEntryGetFormView(entry))
    entry.currentObject->SetSelection(range->selStart, range->selEnd);
}

// For errors that no method was running to meet, such as a record that could not be saved.
void CallErrorMethod() {
  constexpr int16_t kAreNoFailures[] = {0, 2000, 2001, 10001};
  TaskUser* user = CurrentTaskUser();
  const int16_t error = PendingRuntimeError();
  if (!user || !user->hasErrorMethod || user->abortRequested || CurrentStatement() ||
      std::ranges::count(kAreNoFailures, error) > 0)
    return;
  user->errorCode = std::exchange(PendingRuntimeError(), int16_t{0});
  CallErrorHandlerMethod();
}

// Any of these may run methods, and those may close the entry or open a child.
void DoDeferredWork(saisierec& entry, uint16_t what) {
  const auto isFree = [&] { return entry.isOpen && !entry.detached && !entry.IsBusy(); };
  const bool isUpdate = what == kUpdateEvent;
  if (isFree() && (what == kFormOpened || !IsCycleMessage(what))) ShowRequestedPage(entry);
  if (isFree() && !IsCycleMessage(what)) {
    if (std::exchange(entry.fullRedrawPending, false)) RecordEntryInvalWindow(entry);
    if (!isUpdate) RecordEntryGoToTargetObject(entry);
    ApplyPendingSplitterMoves(entry);
    if (!isUpdate) SelectRequestedText(entry);
    if (!isUpdate && entry.objectDrops) entry.objectDrops->TakeDrop();
    if (!isUpdate) CallErrorMethod();
    if (isFree() && entry.focusChanged) {
      if (RecordEntryUpdateButtons(entry)) RecordEntryDrawNow(entry);
      entry.focusChanged = false;
    }
  }
  if (isFree() && entry.pendingActivateEvent) RecordEntryRunEvent29(entry);
}

bool HandleOwnEvent(saisierec& entry, const EventRecord& event) {
  const WholePortClip port(entry);
  if (entry.needsRedraw && event.what != kUpdateEvent && event.what != kFormOpened)
    RecordEntryUpdateMenus(entry);
  const bool answer = Dispatch(entry, event);
  if (entry.formLoaded) DoDeferredWork(entry, event.what);
  return answer;
}

// Callbacks come while the process waits, also inside the code of some dialog.
template <class Work>
void WithVariablesOf(saisierec& entry, const Work& work) {
  if (DialogContext* dialog = entry.GetDialogContext()) {
    const StDialogContext variables(*dialog);
    work();
  } else {
    const StProcessVariables variables;
    work();
  }
}

}  // namespace

bool RecordEntryHandleEvent(saisierec& entry, const EventRecord& event) {
  const bool opens = event.what == kFormOpened;
  if (opens == entry.isOpen || !entry.GetEntryWindow()) return true;
  if (!entry.GetDialogContext()) {
    if (!StateOfTable(entry.tableNumber)) return true;  // the database has closed
    PollServer();
  }
  if (!entry.IsBusy()) entry.lastMenuResult = 0;

  bool answer = true;
  if (entry.IsCoveredByChild() && !entry.opening && !IsCycleMessage(event.what)) {
    EntryList* list = RecordEntryGetHighlightList(entry);
    answer = !list || list->ForwardToRecord(entry, event);
  } else if (entry.formLoaded || opens || event.what == kFormClosed) {
    answer = HandleOwnEvent(entry, event);
  }
  if (MustEntriesEnd() && !entry.keepOpenOnQuit) entry.entryDone = entry.entryCancelled = true;
  return answer;
}

bool MustEntriesEnd() { return gSession.quitRequested || gProcesses.MustStop(); }

void RecordEntryWindowCallback(WindowRef, const EventRecord* event, void* data) {
  saisierec& entry = *static_cast<saisierec*>(data);
  WithVariablesOf(entry, [&] {
    if (event) {
      RecordEntryHandleEvent(entry, *event);
    } else {
      RecordEntryFitWindow(entry);
      DrawFormFrameNow(entry);
    }
  });
}

void RecordEntryUpdateCallback(WindowRef window, void* entry) {
  const EventRecord update{.what = kUpdateEvent, .message = reinterpret_cast<intptr_t>(window)};
  RecordEntryWindowCallback(window, &update, entry);
}

}  // namespace zv
