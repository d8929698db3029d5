/*
 * Shows a dialog while a server is busy and lets the user give up. The constructor opens the
 * window, each Wait redraws it and handles its events until the time is up, and the destructor
 * closes it. The dialog is kept per process, not in the object, so a process has one at a time. If
 * it can't be made, Wait still waits, but takes no events.
 */
#include "net/link/busy_server_dialog.h"

#include <memory>
#include <string>

#include "net/link/link_host.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_dialogs.h"
#include "platform/ui/ui_windows.h"
#include "resources/net/link.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr int16_t kDialog = 1012, kGiveUpItem = 1;
// 120 ticks of a sixtieth of a second make the two seconds of Wait.
constexpr int32_t kRetryTicks = 120;
// Its window belongs to the program; the dialog calls serve only windows of the other kind.
constexpr int16_t kProgramWindow = 8, kDialogWindow = 2;

struct DialogCloser {
  void operator()(DialogRef dialog) const { DisposeDialog(dialog); }
};
using OwnedDialog = std::unique_ptr<std::remove_pointer_t<DialogRef>, DialogCloser>;

PerProcess<OwnedDialog> gDialog;  // a process that ends doesn't leave its dialog on the screen

PStr<255> Title(const LinkState& process) {
  if (!process.processName.IsEmpty()) return process.processName;
  PStr<255> title = GetIndexedString(kBusyProcessText);
  AppendPascalString(title, title, std::to_string(process.process));
  return title;
}

bool HitsGiveUp(const EventRecord& event, WindowRef window) {
  // The window is a dialog window only during the calls below. The result is kept in a variable so
  // that the kind is set back on every path, hit or not.
  SetWindowKind(window, kDialogWindow);
  DialogRef dialog = nullptr;
  int16_t item = 0;
  const bool isHit = IsDialogEvent(&event) && DialogSelect(&event, &dialog, &item) &&
                     dialog == gDialog->get() && item == kGiveUpItem;
  SetWindowKind(window, kProgramWindow);
  return isHit;
}

}  // namespace

BusyServerDialog::BusyServerDialog(const LinkState& process) {
  *gDialog = OwnedDialog(GetNewDialog(kDialog, nullptr, kInFrontOfAll));
  if (!*gDialog) return;
  const WindowRef window = GetDialogWindow(gDialog->get());
  SetWindowKind(window, kProgramWindow);
  SetWTitle(window, Title(process));
  SysBeep(8);
}

BusyServerDialog::~BusyServerDialog() { gDialog->reset(); }

bool BusyServerDialog::Wait() {
  const WindowRef window = *gDialog ? GetDialogWindow(gDialog->get()) : nullptr;
  if (window) DrawDialog(gDialog->get());
  bool hasGivenUp = false;
  WaitYielding(
      [&] {
        EventRecord event;
        // Takes at most one event a turn; giving up ends the wait at once.
        if (window && gLinkHost.NextEvent(event)) hasGivenUp = HitsGiveUp(event, window);
        return hasGivenUp;
      },
      kRetryTicks);
  return !hasGivenUp && !gProcesses.MustStop();
}

}  // namespace zv
