// Updates and activations of the window of an entry.
#include <tuple>

#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/interp/scheduler/window_updates.h"
#include "platform/ui/ui_controls.h"
#include "shell/app_window.h"
#include "shell/design_windows.h"

namespace zv {
namespace {

WindowRef WindowOf(const EventRecord& event) { return reinterpret_cast<WindowRef>(event.message); }

void ActivateControls(WindowRef window, bool active) {
  ControlRef root = nullptr;
  if (GetRootControl(window, &root) != 0 || IsControlActive(root) == active) return;
  active ? ActivateControl(root) : DeactivateControl(root);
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
  if (withWindow) RecordEntryExecuteEvent(fEntry, active ? kEventActivate : kEventDeactivate);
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
