/*
 * Asks in a modal dialog whether to save; a dialog that can't be opened counts as cancel, so that
 * nothing is dropped unasked.
 */
#include "forms/runtime/entry/save_question.h"

#include "shell/dialogs.h"

namespace zv {

SaveAnswer AskSaveRecord(WindowRef window) {
  constexpr int16_t kMovableDialog = 5;
  const OwnedDialog dialog = NewDialogContext(DialogVariables::kOwn);
  dialog->parent = window;
  if (!OpenDialogByName(*dialog, "SaveRecord",
                        {.mode = DialogMode::kModal, .windowType = kMovableDialog}))
    return SaveAnswer::kCancel;
  for (;;) {
    const DialogPass pass = RunModalDialog(*dialog);
    // Tested before the end of the dialog, which couldn't tell this button from saving.
    if (DialogNameEquals(pass.hitName, "bDontSave")) return SaveAnswer::kDontSave;
    if (pass.ended) return pass.cancelled ? SaveAnswer::kCancel : SaveAnswer::kSave;
  }
}

}  // namespace zv
