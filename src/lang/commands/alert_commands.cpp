/*
 * Shows the language's alert, confirm and request dialogs and waits for the user. The three
 * commands first ask MayAsk whether a dialog may come now, then describe it as a Question, which
 * Ask opens as a modal form and runs to its end. Message and entry travel through the dialog's own
 * text variables, so Ask has to set them before the form opens. Confirm and Request tell the
 * choice by OK, and Request also gives back the entered text.
 */
#include "lang/commands/alert_commands.h"

#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/draw/draw_port.h"
#include "resources/lang/alert_commands.h"
#include "shell/dialogs.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr int16_t kWhileDrawingError = 79;
constexpr char kMessage[] = "mess0", kEntry[] = "Ent0";
constexpr int32_t kLongestAnswer = 80;

// Waiting for the user would leave the window half drawn.
bool MayAsk(const CommandParams& params) {
  if (!IsProcessDrawing(gProcesses.Current())) return true;
  RaiseError(params, kWhileDrawingError);
  return false;
}

// In front of a document it can be moved, so that one sees what it is about.
int16_t TypeOfWindow() {
  constexpr int16_t kModalType = 1, kMovableType = 5;
  const WindowRef front = GetFrontRegisteredWindow();
  // Without a registered front window the dialog is movable too, and the kind is asked only of a
  // window that exists.
  return !front || GetWindowEntryKind(front) == kDocumentKind ? kMovableType : kModalType;
}

struct Question {
  const char* form;
  PStr<255> message;
  PStr<80> accept, cancel;    // titles of the buttons; empty: as in the form
  PBuffer* answer = nullptr;  // what stands in its entry
};

PStr<80> Title(const CommandParams& params, int n) {
  return HasArg(params, n) ? GetValueText80(ArgValue(params, n)) : PStr<80>();
}

// False: cancelled, or there is nobody to answer.
bool Ask(const Question& question) {
  gDebugger.CloseTraceWindow();
  const StPort port;
  OwnedDialog dialog = NewDialogContext(DialogVariables::kOwn);
  SetDialogTextVariable(*dialog, kMessage, question.message);
  if (question.answer) SetDialogTextVariable(*dialog, kEntry, *question.answer);

  DialogPass pass;
  if (OpenDialogByName(*dialog, question.form,
                       {.mode = DialogMode::kModal, .windowType = TypeOfWindow()})) {
    dialog->form->SetButtonTitles(question.accept, question.cancel);
    const TaskUser* user = CurrentTaskUser();
    // The form runs at least one pass. For a web user the loop stops after it, and a pass that
    // hasn't ended counts as not accepted.
    do pass = RunModalDialog(*dialog);
    while (!pass.ended && !(user && user->isWeb));
  }
  const bool isAccepted = pass.ended && !pass.cancelled;
  if (question.answer && isAccepted)
    question.answer->Assign(GetDialogTextVariable(*dialog, kEntry));
  return isAccepted;
}

void ShowAlert(CommandParams& params) {
  if (!MayAsk(params)) return;
  Ask({"runAlert", PStr<255>(ArgText(params, 1)), Title(params, 2), Title(params, 3)});
}

void Confirm(CommandParams& params) {
  if (!MayAsk(params)) return;
  // OK stays false while the dialog stands, and becomes true only by accepting.
  SetOK(false);
  SetOK(Ask({"doconfirm", PStr<255>(ArgText(params, 1)), Title(params, 2), Title(params, 3)}));
}

void Request(CommandParams& params) {
  if (!MayAsk(params)) return;
  PStr<255> answer(GetValueText80(ArgValue(params, 2)));
  // The buffer stands over answer, so what Ask assigns from the entry arrives there.
  PBuffer buffer(answer);
  const PStr<80> message = GetValueText80(ArgValue(params, 1));
  const bool isAccepted = Ask({"Ask2", message, Title(params, 3), Title(params, 4), &buffer});
  // Entries are cut to 80 characters. After cancelling the length 0 also removes the proposed
  // text, so the result is empty.
  TruncatePString(answer, isAccepted ? kLongestAnswer : 0);
  SetResultText(params, answer.View());
  SetOK(isAccepted);
}

}  // namespace

void InstallAlertCommands() {
  RegisterCommand(kAlertCommand, ShowAlert);
  RegisterCommand(kConfirmCommand, Confirm);
  RegisterCommand(kRequestCommand, Request);
}

}  // namespace zv
