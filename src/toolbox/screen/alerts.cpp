/*
 * Opens a form by name, fills in its text and steps it until the user is done or the process has
 * to stop. Most questions go through RunMessage and differ in the form and in how the message is
 * made. The dialog is owned by the function that opens it and goes away when that returns.
 */
#include "toolbox/screen/alerts.h"

#include "platform/draw/draw_port.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/window_host.h"

namespace zv {
namespace {

constexpr char kMessage[] = "mess0";
constexpr char kEntry[] = "Ent0";

bool RunToEnd(Dialog& dialog) {
  PStr<31> hit;
  while (!gProcesses.MustStop() && dialog.Step(hit)) {
  }
  // The loop also ends when the process has to stop, so that is asked again: it must not pass for
  // consent. What was hit is not looked at.
  return !gProcesses.MustStop() && !dialog.WasCancelled();
}

bool RunMessage(const char* form, WindowRef parent, PView message) {
  const std::unique_ptr<Dialog> dialog = gDialogHost.Open(form, parent);
  if (!dialog) return false;
  dialog->SetText(kMessage, message);
  return RunToEnd(*dialog);
}

}  // namespace

void Alert(PView message) {
  // Remembered before the form opens and selected after RunMessage has destroyed the dialog.
  const WindowRef front = gWindowHost.FrontWindow();
  RunMessage("attention", nullptr, message);
  if (front) gWindowHost.Select(front);
}

void Alert(TextId message) { Alert(GetIndexedString(message)); }

bool AlertOK(WindowRef parent, PView message) { return RunMessage("daccord", parent, message); }

bool AlertFormat(WindowRef parent, TextId message,
                 std::initializer_list<FormatArgument> arguments) {
  return RunMessage("daccord", parent, FormatIndexedString(message, arguments));
}

bool AlertDanger(WindowRef parent, TextId message,
                 std::initializer_list<FormatArgument> arguments) {
  return RunMessage("danger", parent, FormatIndexedString(message, arguments));
}

bool AlertDelete(WindowRef parent, PView question) {
  return RunMessage("delete", parent, question);
}

bool AlertDelete(WindowRef parent, TextId message,
                 std::initializer_list<FormatArgument> arguments) {
  return AlertDelete(parent, FormatIndexedString(message, arguments));
}

bool AlertDeleteRecord(WindowRef parent, TextId question) {
  return RunMessage("deleterecords", parent, FormatIndexedString(question, {}));
}

bool ConfirmDialog(WindowRef parent) {
  const StPort port;
  const WindowRef front = gWindowHost.FrontWindow();
  const std::unique_ptr<Dialog> dialog = gDialogHost.Open("areyousur", parent);
  // A form that can't be opened counts as a refusal.
  const bool confirmed = dialog && RunToEnd(*dialog);
  if (front) gWindowHost.Select(front);
  return confirmed;
}

bool AskTextDialog(PView prompt, PBuffer text, WindowRef parent) {
  const StPort port;
  const std::unique_ptr<Dialog> dialog = gDialogHost.Open("Ask2", parent);
  if (!dialog) return false;
  // The entry starts with the caller's text, so that the user can edit it.
  dialog->SetText(kEntry, text);
  dialog->SetText(kMessage, prompt);
  const bool accepted = RunToEnd(*dialog);
  // Copied back after a cancel too; callers who want the old text then must keep it themselves. If
  // the form didn't open, the buffer is unchanged.
  text.Assign(dialog->GetText(kEntry));
  return accepted;
}

bool AskText(PView prompt, PBuffer text, WindowRef parent) {
  // Emptied before anything can fail, so no old text is left when the form doesn't open. The
  // prompt is cut to 80 characters.
  text.Assign("");
  return AskTextDialog(prompt.substr(0, 80), text, parent);
}

void StandardAlertMessage(PView message) {
  const StPort port;
  gWindowHost.CloseSplash();
  gDialogHost.Note(message);
}

}  // namespace zv
