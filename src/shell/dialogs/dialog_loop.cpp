/*
 * Runs dialogs and carries commands to their forms. RunModalPass fetches events until something is
 * hit, the size changes or the dialog ends, and its caller starts another pass to go on. Each
 * event other than a request to quit is offered to DispatchEventToDialogs, then to the form
 * through DialogHandleEvent, and window events that are not the dialog's go on to their own
 * window. The first pass dims the menus and the end of the dialog restores them. Handlers may
 * close the dialog at any event, so isOpen or the form is tested again after one.
 */
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/waiting_method.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_host.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/ui/ui_windows.h"
#include "shell/app_window.h"
#include "shell/application_menus.h"
#include "shell/design_windows.h"
#include "shell/dialogs/dialog_parts.h"
#include "toolbox/controls/bars/bar_window.h"
#include "toolbox/core/dialog_host.h"

namespace zv {
namespace {

// A process without an Edit menu gets one for the time of the dialog.
void ShowEditMenu(DimmedMenus& dimmed) {
  const MenuRef edit = GetApplicationMenu(kUserEditMenuId);
  VZvMenuBar* const own = GetCurrentMenuBar();
  if (!edit || !own) return;
  // The old bar is kept for RestoreDimmedMenus, while the process shows a bar with nothing but
  // this menu.
  dimmed.replacedBar = Counted<VZvMenuBar>::Share(own);
  const auto bar = MakeCounted<VZvMenuBar>();
  bar->InsertMenu(edit, 0);
  SetCurrentProcessMenuBar(bar);
}

void DimMenus(DialogContext& dialog) {
  VZvMenuBar* const bar = GetCurrentMenuBar();
  // Later passes find the menus dimmed and leave them, or else the dimmed state would be
  // remembered as the one to restore.
  if (dialog.dimmedMenus || !bar) return;
  dialog.dimmedMenus = std::make_unique<DimmedMenus>();
  DimmedMenus& dimmed = *dialog.dimmedMenus;
  dimmed.quitWasEnabled = bar->IsQuitEnabled();
  dimmed.preferencesWereEnabled = bar->IsPreferencesEnabled();
  if (ProcGetMenuHandle(kDesignEditMenuId)) {
    dimmed.items = bar->DisableDesignMenusForDialog();
  } else {
    dimmed.items = bar->DisableForDialog(kUserEditMenuId);
    if (!ProcGetMenuHandle(kUserEditMenuId)) ShowEditMenu(dimmed);
  }
  // Asked for again, since ShowEditMenu may have put another bar in place. The states above were
  // read from the bar that comes back at the end.
  dimmed.shownBar = Counted<VZvMenuBar>::Share(GetCurrentMenuBar());
  dimmed.shownBar->EnableQuit(false);
  dimmed.shownBar->EnablePreferences(false);
}

// Sheets too: the process waits for them, so its menus would do nothing.
bool TakesOverMenuBar(const DialogContext& dialog) {
  const WindowEntry* entry = FindWindowEntry(GetDialogWindow(dialog));
  return entry && (entry->kind == kModalKind || entry->sheetParent);
}

Rect PortBounds(const DialogContext& dialog) {
  Rect bounds{};
  if (const WindowRef window = GetDialogWindow(dialog)) GetWindowPortBounds(window, &bounds);
  return bounds;
}

bool IsWindowEvent(const EventRecord& event) {
  return event.what == kUpdateEvent || event.what == kActivateEvent ||
         event.what == kWindowActivation;
}

// The message is a window only in the events that IsWindowEvent accepts, so callers test the kind
// of event first.
WindowRef WindowOf(const EventRecord& event) { return reinterpret_cast<WindowRef>(event.message); }

EventRecord NextEvent(DialogContext& dialog) {
  EventRecord event{};
  // When no event comes within the form's sleep time, the form gets an idle event in its place.
  if (!ProcGetNextEvent(kEveryEvent, event, dialog.form->GetSleepTicks())) event.what = kFormIdle;
  if (event.what == kUpdateEvent && WindowOf(event) != GetDialogWindow(dialog)) {
    // A method may have brought another tool bar along, which nobody has drawn yet.
    const bool isToolBar =
        WindowOf(event) == gProcessHost.ToolBarWindow() || IsToolBarWindow(WindowOf(event));
    // An update that nobody draws must still be validated, or the same event would come again and
    // again. The dialog sees an idle event for it.
    if (!isToolBar || !DispatchEventToDialogs(event)) ValidateProcessWindow(WindowOf(event));
    event.what = kFormIdle;
  }
  return event;
}

// The user wants to quit. That is for whoever opened the dialog, who gets it when the pass is over.
class QuitRequest {
 public:
  QuitRequest() = default;
  ~QuitRequest() {
    // Posted only when the pass is left. Inside the loop, the next NextEvent would fetch it
    // straight back.
    if (fEvent.what == kProcessMessage) PostProcessEvent(fEvent, gProcesses.Current());
  }
  QuitRequest(const QuitRequest&) = delete;
  QuitRequest& operator=(const QuitRequest&) = delete;

  // Keeps only the latest request, so several of them during one pass are posted as one.
  bool Take(const EventRecord& event) {
    const bool isIt = IsProcessMessage(event, kQuitMessage);
    if (isIt) fEvent = event;
    return isIt;
  }

 private:
  EventRecord fEvent{};
};

// Else the dialog asks about something that came of it, also in the same tick, and wants its
// answer.
bool CameLater(const EventRecord& event, const DialogContext& dialog) {
  // The signed difference outlasts the wrap of the tick counter: opened at 4294967290 with an
  // event at 4 gives 10, which is later. The same tick gives 0, which is not.
  return static_cast<int32_t>(event.when - dialog.openedAt) > 0;
}

void Leave(const DialogContext& dialog) {
  dialog.form->SetEnded(true, true);
  EndRunningMethod();
}

// Other windows of the process stay behind the dialog, but know whether they are active.
void PassToOtherWindow(const EventRecord& event) {
  if (!IsWindowEvent(event)) return;
  // Means something for kActivateEvent only. Other window events go straight to the window, and an
  // activation goes there if DispatchWindowMenuEvent has not taken it.
  const int16_t message = event.modifiers & kActiveModifier ? kWindowActivates : kWindowDeactivates;
  if (event.what != kActivateEvent || !DispatchWindowMenuEvent(message, 0, WindowOf(event), event))
    SendWindowEvent(WindowOf(event), event);
}

PerProcess<int16_t> gModalLoops;  // inside each other

// Counts by scope, so that each way out of RunModalPass lowers the count again. Dialogs that run
// elsewhere return before it and are not counted.
struct ModalLoop {
  ModalLoop() { ++*gModalLoops; }
  ~ModalLoop() { --*gModalLoops; }
};

}  // namespace

bool RunsModalDialog() { return *gModalLoops > 0; }

void RestoreDimmedMenus(DialogContext& dialog) {
  // Moved out first, so a second call does nothing. That matters because both the end of a pass
  // and the closing of the window come here.
  const std::unique_ptr<DimmedMenus> dimmed = std::move(dialog.dimmedMenus);
  if (!dimmed) return;
  // Another process may have given this one other menus meanwhile.
  const bool isStillShown = GetCurrentMenuBar() == dimmed->shownBar.get();
  // The old bar has to return before its quit and preferences states are set below. The items are
  // restored whichever bar is shown.
  if (isStillShown && dimmed->replacedBar) SetCurrentProcessMenuBar(dimmed->replacedBar);
  VZvMenuBar::RestoreAfterDialog(dimmed->items);
  if (VZvMenuBar* bar = isStillShown ? GetCurrentMenuBar() : nullptr) {
    bar->EnableQuit(dimmed->quitWasEnabled);
    bar->EnablePreferences(dimmed->preferencesWereEnabled);
  }
}

void ForwardEventToForm(DialogContext& dialog, EventRecord event) {
  if (event.what == kNullEvent) event.what = kFormIdle;
  SendDialogEvent(dialog, event);
}

DialogPass RunModalDialog(DialogContext& dialog, const DialogFormCallback& callback) {
  EventRecord event{};
  return RunModalPass(dialog, callback, event);
}

// Answers with the first hit, change of size or end, and leaves the event behind it in the
// caller's variable. A dialog that is closed on the way answers as ended and cancelled.
DialogPass RunModalPass(DialogContext& dialog, const DialogFormCallback& callback,
                        EventRecord& event) {
  // Keeps the context in memory when a handler disposes of the dialog, since isOpen is still read
  // afterwards.
  const Counted<DialogContext> kept = Counted<DialogContext>::Share(&dialog);
  constexpr DialogPass kGone{.ended = true, .cancelled = true};
  if (!dialog.isOpen) return kGone;
  const bool isElsewhere = gDialogForms.ShowElsewhere();
  if (!isElsewhere && TakesOverMenuBar(dialog)) DimMenus(dialog);
  if (dialog.form->HasEnded()) KeepRunningMethod();  // whoever opened it goes on with it
  // A form that ended in an earlier pass may be run again, so its old result is cleared.
  dialog.form->SetEnded(false, false);
  if (isElsewhere) {
    gDialogForms.RunElsewhere(dialog);
    if (!dialog.isOpen) return kGone;
    return {dialog.form->GetHitName(), dialog.form->HasEnded(), dialog.form->WasCancelled()};
  }
  const ModalLoop loop;
  QuitRequest quitRequest;
  for (;;) {
    const Rect boundsBefore = PortBounds(dialog);
    event = NextEvent(dialog);
    DialogEventResult result;
    if (quitRequest.Take(event)) {
      // A request from before the dialog opened, or from the same tick, does not close it. Both
      // kinds are posted again when the pass is over.
      if (CameLater(event, dialog)) Leave(dialog);
    } else if (!DispatchEventToDialogs(event)) {
      result = DialogHandleEvent(dialog, event, callback);
      if (!result.isForDialog) PassToOtherWindow(event);
    }
    if (!dialog.isOpen) return kGone;  // a callback has closed it
    if (MustDialogsEnd()) Leave(dialog);

    // Compared with the bounds from before the event was fetched, so a change made while fetching
    // counts too. The new size takes the place of the name of a hit object.
    const Rect bounds = PortBounds(dialog);
    const bool isResized = !EqualRect(&bounds, &boundsBefore);
    if (isResized) result.pass.hitName = kDialogResized;
    result.pass.ended = dialog.form->HasEnded();
    result.pass.cancelled = dialog.form->WasCancelled();
    // The window may stay open after the end, but the menus come back now. Closing it later finds
    // nothing left to restore.
    if (result.pass.ended) RestoreDimmedMenus(dialog);
    if (result.isHit || isResized || result.pass.ended) return result.pass;
  }
}

// Gives one event to the form and reports what was hit. Window events of other windows are turned
// away with isForDialog false, which tells RunModalPass to pass them on.
DialogEventResult DialogHandleEvent(DialogContext& dialog, const EventRecord& event,
                                    const DialogFormCallback& callback) {
  DialogEventResult result;
  if (!dialog.form) return result;
  if (IsWindowEvent(event) && WindowOf(event) != GetDialogWindow(dialog)) return result;
  result.isForDialog = true;

  const Counted<DialogContext> kept = Counted<DialogContext>::Share(&dialog);
  dialog.form->SetCallback(callback);
  // Cleared before the event, or the hit of the previous one would be reported again.
  dialog.form->ClearHitName();
  ForwardEventToForm(dialog, event);
  // A handler has done away with the form, so there is nothing left to ask, and this must count as
  // a hit for the caller to learn of it.
  if (!dialog.form) {
    result.isHit = true;
    result.pass = {.ended = true, .cancelled = true};
    return result;
  }
  result.pass = {dialog.form->GetHitName(), dialog.form->HasEnded(), dialog.form->WasCancelled()};
  // A cancel counts as a hit even without a name, but not on a window event, which may merely
  // arrive while the form is already cancelled.
  result.isHit = !result.pass.hitName.IsEmpty() || (result.pass.cancelled && !IsWindowEvent(event));
  return result;
}

void DialogExecuteMenuCommand(DialogContext& dialog, int32_t command) {
  SendDialogMessage(dialog, kFormMenu, command);
}

void UpdateDialogMenus(DialogContext& dialog) {
  if (dialog.form) dialog.form->UpdateMenus();
}

void DialogFitToWindow(DialogContext& dialog) {
  if (dialog.isOpen) {
    SendDialogMessage(dialog, kFormFitWindow);
  } else {
    // Before the window exists the wish is only noted; OpenDialogFromForm carries it out at the
    // end.
    dialog.fitsWindowLater = true;
  }
}

bool CommitDialogEntry(DialogContext& dialog) {
  return SendDialogMessage(dialog, kFormCommitEntry);
}

PStr<31> GetDialogEditedText(DialogContext& dialog) {
  // The form gets the text ready on this message and GetEditedText reads it. The form is tested
  // again because the message may have closed the dialog.
  SendDialogMessage(dialog, kFormGetText);
  return dialog.form ? PStr<31>(dialog.form->GetEditedText()) : PStr<31>();
}

void SetDialogTextSelection(DialogContext& dialog, int32_t start, int32_t end) {
  if (dialog.isOpen) dialog.form->SetTextSelection(start, end);
}

void GotoDialogObject(DialogContext& dialog, PView objectName) {
  if (!dialog.isOpen) return;
  // The message carries no name, so the target has to be set before it is sent.
  dialog.form->SetTarget(objectName);
  if (dialog.form->MayMoveFocus()) SendDialogMessage(dialog, kFormGoTo);
}

void GotoDialogPage(DialogContext& dialog, int16_t page) {
  if (!dialog.form) return;
  // Also set on a dialog that is not open yet, where no message follows.
  dialog.form->SetPage(page);
  if (dialog.isOpen && dialog.form->MayMoveFocus()) SendDialogMessage(dialog, kFormGoTo);
}

void BeginDialogUpdate(DialogContext& dialog) { ++dialog.updateNesting; }

// Sends the redraw even when an outer update is still going on. Each call needs a
// BeginDialogUpdate before it.
void EndDialogUpdate(DialogContext& dialog) {
  --dialog.updateNesting;
  if (dialog.isOpen) SendDialogMessage(dialog, kFormRedraw);
}

void EndDialogUpdateOuter(DialogContext& dialog) {
  // Inner ends stay silent here: at 2 the count just drops to 1, and at 1 it drops to 0 with a
  // redraw.
  if (dialog.updateNesting > 1) {
    --dialog.updateNesting;
  } else {
    EndDialogUpdate(dialog);
  }
}

}  // namespace zv
