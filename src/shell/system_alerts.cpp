/*
 * Gives DialogHost two alerts built on the platform's own dialogs: a note with one text, and a
 * warning about low memory that processes with isWeb set or with an error method don't get.
 */
#include "shell/system_alerts.h"

#include "lang/interp/process/task_user.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_dialogs.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/screen/centered_dialog.h"

namespace zv {
namespace {

void ShowNote(PView message) {
  const StPort port;
  const AlertStdAlertParamRec options{.movable = true};
  int16_t button;
  StandardAlert(kNoteAlert, PStr<255>(message), nullptr, &options, &button);
}

// Where nobody is to be asked, or a method hears of errors, the error is enough.
void TellMemoryIsLow(int16_t id) {
  constexpr int16_t kOk = 1;
  const TaskUser* user = CurrentTaskUser();
  if (user && (user->isWeb || user->hasErrorMethod)) return;
  const StPort port;
  const DialogRef dialog = GetNewDialogCentered(id, nullptr, kInFrontOfAll);
  if (!dialog) return;
  constexpr int16_t kNotInFront = 0;
  int16_t hit = 0;
  // Besides OK, a hit of 0 or a process that must stop ends the loop, so the dialog can't hold up
  // a process that is to go.
  do ModalDialog(nullptr, &hit);
  while (hit != kOk && hit != kNotInFront && !gProcesses.MustStop());
  DisposeDialog(dialog);
}

}  // namespace

void InstallSystemAlerts() {
  gDialogHost.Note = ShowNote;
  gDialogHost.MemoryIsLow = TellMemoryIsLow;
}

}  // namespace zv
