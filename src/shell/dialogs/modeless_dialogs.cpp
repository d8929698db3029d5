/*
 * Brings events to the dialogs that have a callback of their own, and finds the place of a named
 * object on the screen. LinkDialogContext stores the callback, and FindDialogContextOfWindow sees
 * only dialogs that have one, so the whole dispatch hangs on it. DispatchEventToDialogs offers an
 * event to the tool bars and guest windows first, then chooses a window by the kind of event. What
 * no one takes there, the window handler sends on to the form. InstallDialogs makes these
 * connections.
 */
#include <algorithm>

#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/window_table.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_types.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"
#include "shell/clipboard_window.h"
#include "shell/design_windows.h"
#include "shell/dialogs/dialog_parts.h"
#include "shell/guest_windows.h"
#include "toolbox/controls/bars/bar_window.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/views/areas/area_view.h"
#include "toolbox/views/frames/window.h"

namespace zv {
namespace {

// The callback runs from a copy: UnlinkDialogContext sets the dialog's own to null, which would
// destroy the function while it runs.
bool PassToDialogOf(WindowRef window, const EventRecord& event) {
  DialogContext* dialog = FindDialogContextOfWindow(window);
  if (!dialog) return false;
  const ModelessDialogCallback callback = dialog->modeless;  // it may unlink the dialog
  return callback(*dialog, event, window);
}

// Clicks beside the modal window are its own.
WindowRef WindowOfClick(const EventRecord& event, bool menuClicks) {
  WindowRef window = nullptr;
  const int16_t part = FindWindow(event.where, &window);
  const WindowRef modal = GetModalWindow();
  // This comes before the test for the menu bar, so while a modal window is up, clicks in the menu
  // bar go to it too.
  if (modal && window != modal) return modal;
  if (part != kInMenuBar) return window;
  const WindowRef front = GetFrontDocumentWindow();
  // A click in the menu bar reaches the front document window only if the caller asks for that or
  // the window is modal. Otherwise it belongs to no window, and PassToDialogOf answers false.
  return menuClicks || GetWindowEntryKind(front) == kModalKind ? front : nullptr;
}

// The toolbox draws what the platform knows to be invalid.
bool PassToToolBars(const EventRecord& event) {
  const auto window = reinterpret_cast<WindowRef>(event.message);
  // The message is a window only for some kinds of event, so the kind is tested before the window
  // is used.
  if (event.what == kUpdateEvent && IsToolBarWindow(window)) InvalidatePendingUpdate(window);
  return TakeToolBarEvent(event);
}

WindowRef WindowUnderMouse(const EventRecord& event) {
  WindowRef window = nullptr;
  FindWindow(event.where, &window);
  return window;
}

// The handler of the windows of all dialogs.
void DialogWindowKindHandler(WindowRef window, intptr_t, int16_t message, int32_t,
                             const EventRecord* event) {
  DialogContext* dialog = FindDialogOfWindow(window);
  if (!dialog) return;
  // Idling goes straight to the form. Other events are offered to the callbacks first, and the
  // form gets what they leave.
  if (message == kWindowIdles) {
    SendDialogMessage(*dialog, kFormIdle);
  } else if (event && !DispatchEventToDialogs(*event)) {
    ForwardEventToForm(*dialog, *event);
  }
}

// Of a window that a tool serves by itself.
bool FindPartOfWindow(WindowRef window, std::string_view name, std::string_view row, Rect* global) {
  const VWindow* around = VWindow::GetOwnerWindow(window);
  if (!around) return false;
  for (VFrame* frame : around->GetChildren()) {
    auto* area = dynamic_cast<VPlugIn*>(frame);
    if (!area || !area->FindPart(name, row, *global)) continue;
    // The part comes in the window's coordinates: a left edge of 10 in a window whose content
    // starts at 200 becomes 210.
    const Rect content = GetWindowGlobalBounds(window);
    OffsetRect(global, content.left, content.top);
    return true;
  }
  return false;
}

}  // namespace

void LinkDialogContext(DialogContext& dialog, ModelessDialogCallback callback) {
  dialog.modeless = std::move(callback);
}

// The dialog itself stays; it merely isn't found by FindDialogContextOfWindow any more.
void UnlinkDialogContext(DialogContext& dialog) { dialog.modeless = nullptr; }

DialogContext* FindDialogContextOfWindow(WindowRef window) {
  DialogContext* dialog = FindDialogOfWindow(window);
  return dialog && dialog->modeless ? dialog : nullptr;
}

void DispatchEventToVisibleDialogs() {
  gGuestWindows.Idle();
  TakeToolBarEvent({});
  const EventRecord idle{.what = kFormIdle};
  const std::vector<DialogContext*> dialogs = DialogList();
  for (DialogContext* dialog : dialogs) {
    // A callback may have disposed of a later dialog in the copied list, so the pointer is checked
    // before it is followed. Dialogs of other processes are left to their own loops.
    if (!IsDialogAlive(dialog) || dialog->process != gProcesses.Current()) continue;
    const WindowRef window = GetDialogWindow(*dialog);
    if (window && IsWindowVisible(window)) PassToDialogOf(window, idle);
  }
}

bool DispatchEventToDialogs(const EventRecord& event, bool menuClicks) {
  if (PassToToolBars(event) || gGuestWindows.TakeEvent(event)) return true;
  switch (event.what) {
    case kNullEvent:
    // False even though the dialogs have idled, so the caller still does its own idle work.
    case kFormIdle: DispatchEventToVisibleDialogs(); return false;
    case kMouseDown: return PassToDialogOf(WindowOfClick(event, menuClicks), event);
    case kKeyDown:
    case kAutoKey:
      // The clipboard window has the first choice of keys, then the dialog of the window that keys
      // go to.
      return TakeClipboardWindowKey(event) || PassToDialogOf(GetEventTargetWindow(event), event);
    case kUpdateEvent:
    case kActivateEvent:
    case kWindowActivation: {
      const auto window = reinterpret_cast<WindowRef>(event.message);
      // For updates and activations the answer tells whether the dialog has a callback, not what
      // the callback has said.
      if (!FindDialogContextOfWindow(window)) return false;
      PassToDialogOf(window, event);
      return true;
    }
    case kMouseWheel: return PassToDialogOf(WindowUnderMouse(event), event);
    default: return false;
  }
}

bool FindObjectOfFrontDialog(std::string_view name, std::string_view row, Rect* global) {
  WindowRef window = GetFrontVisibleWindow();
  if (!FindDialogOfWindow(window)) window = GetFrontDocumentWindow();  // a sheet, behind a palette
  DialogContext* dialog = FindDialogOfWindow(window);
  // Without a dialog, the window may still hold plug-in areas that know the name.
  if (!dialog) return FindPartOfWindow(GetFrontVisibleWindow(), name, row, global);
  const StPort inWindow(GetWindowPort(window));  // lists scroll to the row
  const auto find = [&](ObjectsBy by) {
    return row.empty() ? dialog->form->FindObject(by, name, *global)
                       : dialog->form->FindRow(by, name, row, *global);
  };
  const auto findPart = [&](const FrameRef& view) {
    return view && static_cast<VPlugIn*>(view.get())->FindPart(name, row, *global);
  };
  const auto findHeader = [&] {  // of a column, which is no object
    return row.empty() && dialog->form->FindRow(ObjectsBy::kVariable, name, row, *global);
  };
  // The first hit fills the rectangle and ends the search: object names go before variables, then
  // column headers, then the areas of the dialog. An object thus hides a variable of the same
  // name.
  if (!find(ObjectsBy::kName) && !find(ObjectsBy::kVariable) && !findHeader() &&
      std::ranges::none_of(dialog->areaViews, findPart))
    return false;
  const Rect content = GetWindowGlobalBounds(window);
  OffsetRect(global, content.left, content.top);
  return true;
}

void InstallDialogs() {
  UiSetResolver(FindObjectOfFrontDialog);
  SetWindowKindHandler(kDialogWindowKind, DialogWindowKindHandler);
  // At its end a process gives up its dialogs, so that DialogList doesn't keep those of a process
  // that is gone.
  AtProcessEnd(kCloseDialogsStep, DisposeDialogsOf);
  gDialogHost.Open = OpenFormDialog;
  gDialogHost.IsProgramDialogCurrent = InProgramDialog;
}

}  // namespace zv
