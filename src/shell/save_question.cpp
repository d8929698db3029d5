/*
 * Asks in a modal dialog whether changes are to be saved, and turns the button into an answer.
 * AskSaveRecord keeps a quit message back meanwhile and posts it again unless the user cancels.
 */
#include "shell/save_question.h"

#include "lang/interp/scheduler/process_events.h"
#include "shell/dialogs.h"

namespace zv {

void WaitingQuit::Take() {
  if (!HasProcessMessage(kQuitMessage)) return;
  WithdrawProcessMessage(kQuitMessage);
  fIsThere = true;
}

void WaitingQuit::GoOn() const {
  if (fIsThere) PostProcessMessage(gProcesses.Current(), kQuitMessage);
}

SaveAnswer AskSaveRecord(WindowRef window, const char* form) {
  const WaitingQuit quit;
  // A dialog that can't open counts as cancel, so nothing is dropped unasked and the quit ends
  // here.
  const SaveAnswer answer = AskWhetherToSave(window, {form}).value_or(SaveAnswer::kCancel);
  if (answer != SaveAnswer::kCancel) quit.GoOn();
  return answer;
}

std::optional<SaveAnswer> AskWhetherToSave(WindowRef window, const SaveQuestion& question) {
  constexpr int16_t kMovableDialog = 5;
  const OwnedDialog dialog = NewDialogContext(DialogVariables::kOwn);
  dialog->parent = window;
  const DialogOptions opening{.mode = DialogMode::kModal, .windowType = kMovableDialog};
  if (!OpenDialogByName(*dialog, question.form, opening)) return std::nullopt;
  if (question.fill) question.fill(*dialog);
  for (;;) {
    const DialogPass pass = RunModalDialog(*dialog);
    // Tested before `ended`: otherwise this button, if it ends the dialog, would count as kSave.
    if (DialogNameEquals(pass.hitName, question.dontSave)) return SaveAnswer::kDontSave;
    if (pass.ended) return pass.cancelled ? SaveAnswer::kCancel : SaveAnswer::kSave;
  }
}

}  // namespace zv
