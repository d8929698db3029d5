// What the sources of dialogs share.
#pragma once

#include <vector>

#include "shell/dialogs.h"
#include "shell/menu_bar.h"
#include "toolbox/core/dialog_host.h"

namespace zv {

// Menus that are disabled while a dialog runs modally.
struct DimmedMenus {
  VZvMenuBar::DimmedItems items;
  Counted<VZvMenuBar> replacedBar;  // none: the process kept its own
  Counted<VZvMenuBar> shownBar;     // while the dialog runs
  bool quitWasEnabled = true, preferencesWereEnabled = true;
};
void RestoreDimmedMenus(DialogContext& dialog);

// All that are not disposed of, the newest first. Callbacks may change it: walk a copy.
std::vector<DialogContext*>& DialogList();
bool IsDialogAlive(const DialogContext* dialog);
void DisposeDialogsOf(ProcessNumber process);  // what it leaves open when it ends

// To the form, with the dialog's variables and window current. Answers what the form does, false
// without one. The dialog may be disposed of afterwards, but not the record.
bool SendDialogEvent(DialogContext& dialog, const EventRecord& event);
bool SendDialogMessage(DialogContext& dialog, FormMessage message, intptr_t value = 0);
// The same for an event of the platform or the scheduler, which is put as forms know it. The
// dialog's callback and its last hit stay: a pass of its own may be under way.
void ForwardEventToForm(DialogContext& dialog, EventRecord event);
bool RunsModalDialog();  // the current process
// RunModalDialog, which tells the event that has ended the pass, too.
DialogPass RunModalPass(DialogContext& dialog, const DialogFormCallback& callback,
                        EventRecord& event);

WindowRef GetDialogWindow(const DialogContext& dialog);  // null: it is closed

// For DialogHost. Without such a form its texts are printed, and it counts as cancelled.
std::unique_ptr<Dialog> OpenFormDialog(const char* form, WindowRef parent);

}  // namespace zv
