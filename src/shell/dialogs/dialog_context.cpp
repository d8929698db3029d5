/*
 * Makes, finds and disposes of dialog contexts, and switches the task user between the variables
 * of the process and those of a dialog. Live contexts stand in one list, newest first, where they
 * are found by number or by window. Events reach the form through SendDialogEvent, which enters
 * the dialog's variables for the time of the call and puts off a disposal that is asked for
 * meanwhile. The two scope classes put back on leaving what they found, so they must end in the
 * reverse order of their beginning.
 */
#include <algorithm>

#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/window_table.h"
#include "platform/draw/draw_port.h"
#include "platform/files/resources.h"
#include "platform/ui/ui_windows.h"
#include "shell/dialogs/dialog_parts.h"
#include "toolbox/views/frames/frame.h"

namespace zv {
namespace {

// The values go by position, so their order must follow DialogState. The resource file is no part
// of the user but has to change together with the variables.
DialogState StateOf(const TaskUser& user) {
  return {user.processVariables,     user.savedProcessVariables,
          user.dialogContextEntered, user.inDialog,
          user.formDialog,           CurResFile()};
}

void RestoreState(TaskUser* user, const DialogState& state) {
  if (!user) return;
  user->processVariables = state.variables;
  user->savedProcessVariables = state.ownVariables;
  user->dialogContextEntered = state.methodsOfProgram;
  user->inDialog = state.isCurrent;
  user->formDialog = state.isSuspended;
  UseResFile(state.resourceFile);
}

// Inside a dialog, processVariables are the dialog's and the set of the process waits in
// savedProcessVariables. A dialog opened from another one thus still shares the set of the
// process.
Counted<VZvVariables> VariablesOfProcess() {
  const TaskUser* user = CurrentTaskUser();
  if (!user) return MakeCounted<VZvVariables>();
  return user->savedProcessVariables ? user->savedProcessVariables : user->processVariables;
}

}  // namespace

std::vector<DialogContext*>& DialogList() {
  static auto* dialogs = new std::vector<DialogContext*>;  // outlives all exits
  return *dialogs;
}

// Compares addresses without following them, so a pointer to a context that is gone may be asked
// about.
bool IsDialogAlive(const DialogContext* dialog) {
  return std::ranges::find(DialogList(), dialog) != DialogList().end();
}

DialogContext::DialogContext()
    : reference([] {
        // Numbers start at 1, so 0 stands for no dialog.
        static int32_t last = 0;
        return ++last;
      }()) {}

DialogContext::~DialogContext() = default;

DialogContext* FindDialogContext(intptr_t reference) {
  const auto found = std::ranges::find(DialogList(), reference, &DialogContext::reference);
  return found == DialogList().end() ? nullptr : *found;
}

DialogContext* FindDialogOfWindow(WindowRef window) {
  const auto& dialogs = DialogList();
  const auto found = std::ranges::find_if(dialogs, [window](const DialogContext* dialog) {
    // Without the test of the window, null would match the first dialog that has no window.
    return window && GetDialogWindow(*dialog) == window;
  });
  return found == dialogs.end() ? nullptr : *found;
}

OwnedDialog NewDialogContext(DialogVariables variables) {
  OwnedDialog dialog(new DialogContext);
  dialog->form = gDialogForms.Make(*dialog);
  dialog->variables =
      variables == DialogVariables::kOwn ? MakeCounted<VZvVariables>() : VariablesOfProcess();
  dialog->resourceFile = CurResFile();
  dialog->process = gProcesses.Current();
  DialogList().insert(DialogList().begin(), dialog.get());
  return dialog;
}

// While the form is handling an event, this only marks the dialog and ends the form;
// SendDialogEvent disposes of it once the outermost event is done. A second call finds the dialog
// off the list and does nothing.
void DisposeDialogContext(DialogContext& dialog) {
  if (!IsDialogAlive(&dialog)) return;
  if (dialog.eventNesting > 0) {
    dialog.isDisposed = true;
    if (dialog.form) dialog.form->SetEnded(true, true);
    return;
  }
  CloseDialogForm(dialog);
  std::erase(DialogList(), &dialog);
  // Moved out first, so that dialog.form is already null while the form is being destroyed.
  const std::unique_ptr<DialogForm> form = std::move(dialog.form);
}

void DisposeDialogsOf(ProcessNumber process) {
  // Works on a copy, as each disposal takes entries out of the list, and asks again whether each
  // one is alive, as one disposal may bring about another.
  const std::vector<DialogContext*> dialogs = DialogList();
  for (DialogContext* dialog : dialogs) {
    if (IsDialogAlive(dialog) && dialog->process == process) {
      // With the count at 0 the disposal happens now and does not wait for a handler to return.
      dialog->eventNesting = 0;
      DisposeDialogContext(*dialog);
    }
  }
}

WindowRef GetDialogWindow(const DialogContext& dialog) {
  return dialog.form ? dialog.form->GetWindow() : nullptr;
}

// Events nest: a redraw sent from within a handler takes the count from 1 to 2 and back, and a
// pending disposal waits until it reaches 0. The counted reference keeps the context in memory
// until then, and the outer event is put back for the outer handler.
bool SendDialogEvent(DialogContext& dialog, const EventRecord& event) {
  if (!dialog.form) return false;
  const Counted<DialogContext> kept = Counted<DialogContext>::Share(&dialog);
  const WindowRef window = GetDialogWindow(dialog);
  const StPort port(window ? GetWindowPort(window) : nullptr);
  const EventRecord* const outerEvent = std::exchange(dialog.event, &event);
  ++dialog.eventNesting;
  bool result;
  {
    const StDialogContext context(dialog);
    result = dialog.form->HandleEvent(event);
  }
  --dialog.eventNesting;
  dialog.event = outerEvent;
  // The mark is cleared first, because the disposal itself sends kFormClosed through here and
  // would otherwise start again.
  if (dialog.eventNesting == 0 && std::exchange(dialog.isDisposed, false))
    DisposeDialogContext(dialog);
  return result;
}

bool SendDialogMessage(DialogContext& dialog, FormMessage message, intptr_t value) {
  return SendDialogEvent(dialog, {.what = message, .message = value});
}

bool InProgramDialog() {
  const TaskUser* user = CurrentTaskUser();
  return user && user->inDialog && !user->formDialog;
}

StDialogContext::StDialogContext(DialogContext& dialog) : fUser(CurrentTaskUser()) {
  TaskUser* user = CurrentTaskUser();
  if (!user) return;
  fBefore = StateOf(*user);
  // Only the outermost dialog saves the set of the process. A nested one must not overwrite it
  // with the variables of the dialog around it.
  if (!user->savedProcessVariables) user->savedProcessVariables = user->processVariables;
  user->processVariables = dialog.variables;
  user->dialogContextEntered = user->inDialog = true;
  user->formDialog = false;
  UseResFile(dialog.resourceFile);
}

// One that a plug-in has left behind outlives its process.
StDialogContext::~StDialogContext() {
  if (CurrentTaskUser() == fUser) RestoreState(CurrentTaskUser(), fBefore);
}

StProcessVariables::StProcessVariables() {
  TaskUser* user = CurrentTaskUser();
  if (!user) return;
  // Taken before the test below, since the destructor restores the state in either case.
  fBefore = StateOf(*user);
  if (!InProgramDialog()) return;
  // The set of the process comes back into use, while the dialog's own waits in fBefore.
  user->processVariables = std::move(user->savedProcessVariables);
  user->dialogContextEntered = user->inDialog = user->formDialog = false;
}

StProcessVariables::~StProcessVariables() { RestoreState(CurrentTaskUser(), fBefore); }

}  // namespace zv
