/*
 * Opens message, confirmation and text entry dialogs, waits for the user and reports whether they
 * were accepted. The named forms are opened through gDialogHost, get their texts where they need
 * any, and go to RunToEnd, whose result is the answer. A form that can't be opened counts as not
 * accepted. GetNewDialogCentered stands apart: it makes a dialog from a resource that suits the
 * screen and leaves running it to the caller.
 */
#include "toolbox/core/alerts.h"

#include "platform/draw_screen.h"
#include "platform/ui_dialogs.h"
#include "platform/ui_windows.h"
#include "toolbox/core/hooks.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/scopes.h"
#include "toolbox/core/string.h"

namespace zv {
namespace {

constexpr char kMessage[] = "mess0";
constexpr char kEntry[] = "Ent0";

bool RunToEnd(Dialog& dialog) {
  PStr<31> hit;
  // MustStop is asked before each step and again after the loop, so a dialog broken off by the end
  // of the program counts as refused even if nobody cancelled it.
  while (!gProcesses.MustStop() && dialog.Step(hit)) {
  }
  return !gProcesses.MustStop() && !dialog.WasCancelled();
}

bool RunMessage(const char* form, WindowRef parent, PView message) {
  const std::unique_ptr<Dialog> dialog = gDialogHost.Open(form, parent);
  if (!dialog) return false;
  dialog->SetText(kMessage, message);
  return RunToEnd(*dialog);
}

// The largest variant that the screen has room for.
int16_t VariantForScreen(int16_t id, int32_t width, int32_t height) {
  const auto exists = [id](int16_t step) {
    return GetResource("DLOG"_4, static_cast<int16_t>(id + step)) != nullptr;
  };
  // For id 200 on a screen of 1024 by 768, 6200 is looked up first, then 5200; if neither resource
  // exists, 200 is used.
  if (width >= 800 && height >= 600 && exists(6000)) return static_cast<int16_t>(id + 6000);
  if (id < 5000 && width >= 640 && height >= 480 && exists(5000)) {
    return static_cast<int16_t>(id + 5000);
  }
  return id;
}

}  // namespace

void Alert(PView message) {
  // Noted before the form opens, since the form may take the front; selected again once the form
  // is gone.
  const WindowRef front = gWindowHost.FrontWindow();
  RunMessage("attention", nullptr, message);
  if (front) gWindowHost.Select(front);
}

bool AlertOK(WindowRef parent, PView message) { return RunMessage("daccord", parent, message); }

bool AlertFormat(WindowRef parent, int16_t list, int16_t item,
                 std::initializer_list<FormatArgument> arguments) {
  VText message(GetIndexedString(list, item));
  message.SubstituteArgs(arguments);
  PStr<255> text;
  message.ToPString(text);
  return AlertOK(parent, text);
}

bool ConfirmDialog(WindowRef parent) {
  const StPort port;
  const WindowRef front = gWindowHost.FrontWindow();
  const std::unique_ptr<Dialog> dialog = gDialogHost.Open("areyousur", parent);
  const bool confirmed = dialog && RunToEnd(*dialog);
  if (front) gWindowHost.Select(front);
  return confirmed;
}

bool AskTextDialog(PView prompt, PBuffer text, WindowRef parent) {
  const StPort port;
  const std::unique_ptr<Dialog> dialog = gDialogHost.Open("Ask2", parent);
  if (!dialog) return false;
  dialog->SetText(kEntry, text);
  dialog->SetText(kMessage, prompt);
  const bool accepted = RunToEnd(*dialog);
  // Copied back after a cancel too, so callers must go by the answer and not by the text.
  text.Assign(dialog->GetText(kEntry));
  return accepted;
}

bool AskText(PView prompt, PBuffer text, WindowRef parent) {
  text.Assign("");
  return AskTextDialog(prompt.substr(0, 80), text, parent);
}

void StandardAlertMessage(PView message) {
  const StPort port;
  gWindowHost.CloseSplash();
  gDialogHost.Note(message);
}

DialogRef GetNewDialogCentered(int16_t id, void* storage, WindowRef behind, bool hidden) {
  // The calls below may change LastError. The old value is put back even when no dialog could be
  // made, so callers must test the result for null.
  const OSErr errorBefore = LastError;
  const StPort port;
  const Rect screen = (*GetMainDevice())->rect;
  const int32_t width = screen.right - screen.left, height = screen.bottom - screen.top;
  const DialogRef dialog = GetNewDialog(VariantForScreen(id, width, height), storage, behind);
  if (dialog) {
    const WindowRef window = GetDialogWindow(dialog);
    Rect bounds;
    GetWindowPortBounds(window, &bounds);
    constexpr int32_t kMenuBar = 20;
    const int32_t left = (width - (bounds.right - bounds.left)) / 2;
    // A third of the free height goes above the window: 300 high on a screen of 768 gives (768 -
    // 300 - 20) / 3 + 20 = 169.
    const int32_t top = (height - (bounds.bottom - bounds.top) - kMenuBar) / 3 + kMenuBar;
    MoveWindow(window, static_cast<int16_t>(left), static_cast<int16_t>(top), false);
    if (!hidden) ShowWindow(window);
    gWindowHost.Select(window);
  }
  LastError = errorBefore;
  return dialog;
}

}  // namespace zv
