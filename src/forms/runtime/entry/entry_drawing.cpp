// Updates and activations of the window of an entry.
#include <tuple>
#include <utility>

#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/open_entries.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/ui/ui_controls.h"
#include "shell/app_window.h"
#include "shell/design_windows.h"
#include "shell/dialogs.h"

namespace zv {
namespace {

WindowRef WindowOf(const EventRecord& event) { return reinterpret_cast<WindowRef>(event.message); }

void ActivateControls(WindowRef window, bool active) {
  ControlRef root = nullptr;
  if (GetRootControl(window, &root) != 0 || IsControlActive(root) == active) return;
  active ? ActivateControl(root) : DeactivateControl(root);
}

bool IsMessageInFront() {
  const DialogContext* front = FindDialogOfWindow(GetFrontProcessWindow());
  return front && front->mode == DialogMode::kModal;
}

}  // namespace

// Not `withWindow`: only the keyboard comes or goes, as between a window and a palette.
void EntryWindow::SetActive(bool active, bool withWindow) {
  EntryList* list = fEntry.focus.GetHighlightList();
  if (list && !active && withWindow && !fEntry.IsBusy())
    std::ignore = list->EndRowEntry(true);  // else it stays entered
  if (withWindow || active) ActivateControls(fEntry.GetEntryWindow(), active);
  Invalidate();
  for (FormObjectRecord& record : fEntry.CurrentChain()) {
    if (VFormObject* object = ObjectOf(&record)) object->HandleActivate(active, withWindow);
  }
  fEntry.FocusChanged();
  if (withWindow) TellMethods(active);
}

// Not of a message that one of them shows, nor of any window that they open at these events: those
// that don't look at the event would show it again and again.
void EntryWindow::TellMethods(bool active) {
  const bool isOfDialog = fEntry.GetDialogContext();
  const bool isOwn = active
                         ? fIsBehindOwn
                         : !isOfDialog && (fIsTelling || (fEntry.IsBusy() && IsMessageInFront()));
  fIsBehindOwn = isOwn && !active;
  // The way back from here is worth an event, even if a message stood in this place first.
  if (active && !isOfDialog)
    for (saisierec* other : OpenEntries()) other->window.fIsBehindOwn &= other->window.fIsTelling;
  if (isOwn) return RedrawAfterEvent(fEntry);
  const bool isInside = std::exchange(fIsTelling, true);
  RecordEntryExecuteEvent(fEntry, active ? kEventActivate : kEventDeactivate);
  fIsTelling = isInside;
}

void EntryWindow::DrawNow() {
  if (!fIsOpen || fEntry.IsDrawingDeferred()) return;
  const WholePortClip port(fEntry);
  fEntry.RefreshObjects();
  UpdateEntryState();
}

void EntryWindow::Invalidate() {
  if (const WindowRef window = fEntry.GetEntryWindow()) InvalWindowBounds(window);
}

void EntryWindow::DoUpdate(const EventRecord& event) {
  const WindowRef window = WindowOf(event);
  if (window == fEntry.GetEntryWindow()) {
    DrawFormFrameNow(fEntry);
  } else if (saisierec* other = EntryOfWindow(window)) {
    RecordEntryUpdateCallback(window, other);
  } else {
    ValidateProcessWindow(window);
  }
}

void EntryWindow::DoActivate(const EventRecord& event) {
  const WindowRef window = WindowOf(event);
  if (window != fEntry.GetEntryWindow()) {
    if (EntryOfWindow(window)) SendWindowEvent(window, event);
  } else if (!fIsDetached) {
    SetActive(event.modifiers & kActiveModifier, event.what == kActivateEvent);
  }
}

}  // namespace zv
