/*
 * Takes what happens to an entry, be it an event of the platform or a form message, to the part of
 * the entry that deals with it. RecordEntryHandleEvent decides whether the event concerns the
 * entry at all and whether an open child gets it instead. What remains goes through
 * HandleOwnEvent, which dispatches it, sees to what was typed ahead and then does what methods
 * have asked for. The window callbacks come in by the same function, once the variables of the
 * dialog or of the process are in place.
 */
#include "forms/runtime/entry/entry_events.h"

#include "forms/model/runtime/button_tracking.h"
#include "forms/model/runtime/plugin_object.h"
#include "forms/runtime/entry/entry_cycle.h"
#include "forms/runtime/entry/entry_input.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/object_drag.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/waiting_method.h"
#include "lang/interp/scheduler/process_events.h"
#include "net/link/keep_alive.h"
#include "net/link/process_status.h"
#include "platform/ui/ui_windows.h"
#include "plugins/notifiers.h"
#include "shell/common_commands.h"
#include "shell/dialogs.h"
#include "shell/environment.h"
#include "shell/progress.h"
#include "shell/session.h"

namespace zv {
namespace {

// These belong to the life of the entry itself, so an open child doesn't get them. Of the deferred
// work they allow no more than a due resize event and, on opening, the requested page.
bool IsCycleMessage(uint16_t what) {
  return what == kFormOpened || what == kFormClosed || what == kFormStartsCycle ||
         what == kFormEndsCycle;
}

// The test is on a range of numbers: an event code placed between these two counts as the user's
// as well, and GoOnTyping then compares the focus before and after it.
bool IsOfUser(uint16_t what) { return what >= kMouseDown && what <= kAutoKey; }

void DoProcessMessage(saisierec& entry, const EventRecord& event) {
  const auto message = static_cast<uint32_t>(event.message);
  if (message != kQuitMessage && message != kPreferencesMessage) {
    HandleCommonHICommand(event);
  } else if (IsDesignProcess()) {
    return;  // whose own loop takes both
  } else {
    entry.menus.MenuCommand(
        GetCommandOfSlot(message == kQuitMessage ? kQuitSlot : kPreferencesSlot));
  }
}

// The focus is left first, because that can run methods: the second line then sees whether one of
// them has failed or cancelled the entry. A cancelled entry needs no mandatory fields, but a focus
// that is refused still holds it.
bool MayBeLeft(saisierec& entry) {
  return entry.focus.ValidateFocus(true) &&
         (entry.entryCancelled || (!entry.methodsFailed && !entry.record.CheckMandatory()));
}

// The answer is settled before the commit event runs, so its methods can't change it. After a
// cancel CanLeaveFocus isn't asked, and nothing typed gets stored that way.
bool CommitEntry(saisierec& entry) {
  const bool isValid = entry.entryCancelled || entry.focus.CanLeaveFocus();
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
    case kUpdateEvent: entry.window.DoUpdate(event); break;
    // DoActivate tells the two apart by `what`: with kActivateEvent the window itself comes or
    // goes, with the other one just the keyboard.
    case kActivateEvent:
    case kWindowActivation: entry.window.DoActivate(event); break;
    case kProcessMessage: DoProcessMessage(entry, event); break;

    case kFormOpened: RecordEntryDoOpen(entry); break;
    case kFormEndsCycle: RecordEntryEndCycle(entry); break;
    case kFormStartsCycle: RecordEntryDoNewCycle(entry); break;
    case kFormClosed: RecordEntryDoClose(entry); break;

    case kFormIdle: entry.idle.Run(); break;
    case kFormEntryEnds: TellPluginAreasOfEnd(entry, entry.entryCancelled); break;
    case kFormResetMarks: entry.record.ResetModifiedFlags(); break;
    case kFormRedraw: entry.window.DrawNow(); break;
    case kFormFitWindow: entry.window.FitWindow(); break;
    case kFormMenu: entry.menus.MenuCommand(static_cast<int32_t>(event.message)); break;

    case kFormMayBeLeft: return MayBeLeft(entry);
    case kFormCommitEntry: return CommitEntry(entry);
    case kFormGetText: return entry.focus.CanLeaveFocus();
    default: break;
  }
  return true;
}

// --- What methods have asked for ---

// Any of these may run methods, and those may close the entry or open a child.
void DoDeferredWork(saisierec& entry, uint16_t what) {
  // Asked anew each time instead of kept as a value: if showing the page runs a method that closes
  // the window, the block after it is skipped.
  const auto isFree = [&] { return entry.window.IsShown() && !entry.IsBusy(); };
  const bool isUpdate = what == kUpdateEvent;
  if (isFree() && (what == kFormOpened || !IsCycleMessage(what))) entry.pages.ShowRequestedPage();
  if (isFree() && !IsCycleMessage(what)) {
    // An update moves no focus and selects no text, so such requests wait for the next event of
    // another kind. The target goes before the selection, which applies to the text that has the
    // focus by then.
    if (!isUpdate) entry.focus.GoToTargetObject();
    entry.window.ApplySplitterMoves();
    if (!isUpdate) entry.focus.SelectRequestedText();
    if (!isUpdate && entry.objectDrops) entry.objectDrops->TakeDrop();
    if (!isUpdate) MeetLeftError();
    if (!isUpdate) CallPluginNotifiers();
    if (isFree()) entry.menus.UpdateOldButtons();
  }
  if (isFree()) entry.window.RunDueResizeEvent();
}

// Whoever clicks into a text types there, and not where he was. Elsewhere the method may have put
// other rows and buttons.
bool IsPressOnText(saisierec& entry, const EventRecord& press) {
  WindowRef window = nullptr;
  FindWindow(press.where, &window);
  if (window != entry.GetEntryWindow() || entry.IsListForm() || entry.pages.GetRequestedPage())
    return false;
  Point place = press.where;
  GlobalToLocal(&place);
  VFormObject* const object = entry.FindObjectAt(place, true);
  return object && object->GetEditFrame();
}

// Who has left a field types on in the next one, however long its methods work. Who has pressed a
// button waits, and presses it again when nothing happens.
void GoOnTyping(saisierec& entry, const VFormObject* left) {
  // `left` is null when the event wasn't the user's or nothing had the focus. It is just compared
  // and not looked into, since a method may have removed the object meanwhile.
  VFormObject* const focus = entry.focus.GetObject();
  if (entry.entryDone)
    TakeReturnedEvents();
  else if (left && focus != left && !(focus && IsMomentaryControl(*focus)))
    ReturnTypedEvents([&entry](const EventRecord& press) { return IsPressOnText(entry, press); });
}

bool HandleOwnEvent(saisierec& entry, const EventRecord& event) {
  const WholePortClip port(entry);
  // Must be read before Dispatch, which may move the focus.
  const VFormObject* const left = IsOfUser(event.what) ? entry.focus.GetObject() : nullptr;
  // Cleared before the dispatch and not after it, so that kFormMayBeLeft judges by the methods
  // that it runs itself. An event that arrives while the entry is busy leaves the mark of the
  // outer one alone.
  if (event.what != kUpdateEvent && !entry.IsBusy()) entry.methodsFailed = false;
  if (event.what != kUpdateEvent && event.what != kFormOpened) entry.menus.UpdateOldMenus();
  const bool answer = Dispatch(entry, event);
  GoOnTyping(entry, left);
  if (entry.formLoaded) DoDeferredWork(entry, event.what);
  return answer;
}

// Callbacks come while the process waits, also inside the code of some dialog.
template <class Work>
void WithVariablesOf(saisierec& entry, const Work& work) {
  // The guards differ in type, so `work` is called inside each branch, while its guard still
  // lives.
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
  // Opening needs a window that isn't open yet, and other events need an open one: a second
  // kFormOpened is dropped, and so is a key after closing. Both are answered with yes, so nobody
  // is held up.
  if (opens == entry.window.IsOpen() || !entry.GetEntryWindow()) return true;
  if (!entry.GetDialogContext()) {
    if (!StateOfTable(entry.tableNumber)) return true;  // the database has closed
    PollServer();
  }
  if (!entry.IsBusy()) entry.lastMenuResult = 0;

  bool answer = true;
  // The child gets its events through the list that shows it. Without such a list the event is
  // dropped and the answer stays yes.
  if (entry.child.TakesEvents() && !IsCycleMessage(event.what)) {
    EntryList* list = entry.focus.GetHighlightList();
    // Closing gets through even when the form isn't loaded.
    answer = !list || list->ForwardToRecord(entry, event);
  } else if (entry.formLoaded || opens || event.what == kFormClosed) {
    answer = HandleOwnEvent(entry, event);
  }
  // Looked at after the event, so that a quit which the event itself has brought about cancels the
  // entry at once.
  if (MustEntriesEnd() && !entry.keepOpenOnQuit) {
    entry.CancelEntry();
    // A method that waits for an answer has got none.
    const DialogContext* const dialog = entry.GetDialogContext();
    if (dialog && dialog->mode == DialogMode::kModal) EndRunningMethod();
  }
  return answer;
}

bool MustEntriesEnd() { return gSession.quitRequested || gProcesses.MustStop(); }

void RecordEntryWindowCallback(WindowRef, const EventRecord* event, void* data) {
  saisierec& entry = *static_cast<saisierec*>(data);
  WithVariablesOf(entry, [&] {
    if (event) {
      // The answer is dropped, as a window has no use for it.
      RecordEntryHandleEvent(entry, *event);
    } else {
      // Without an event, the window is fitted and drawn directly; RecordEntryHandleEvent isn't
      // involved, so no deferred work follows.
      entry.window.FitWindow();
      DrawFormFrameNow(entry);
    }
  });
}

void RecordEntryUpdateCallback(WindowRef window, void* entry) {
  // DoUpdate reads the window from the message. It also calls this function for the window of
  // another entry, whose variables are then put in place for the drawing.
  const EventRecord update{.what = kUpdateEvent, .message = reinterpret_cast<intptr_t>(window)};
  RecordEntryWindowCallback(window, &update, entry);
}

}  // namespace zv
