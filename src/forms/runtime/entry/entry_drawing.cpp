// Updates and activations of the window of an entry.
#include "forms/runtime/entry/entry_events.h"
#include "forms/runtime/entry/entry_focus.h"
#include "forms/runtime/entry/entry_list.h"
#include "forms/runtime/entry/entry_window.h"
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

// Not `withWindow`: only the keyboard comes or goes, as between a window and a palette.
void RecordEntrySetActive(saisierec& entry, bool active, bool withWindow) {
  EntryList* list = RecordEntryGetHighlightList(entry);
  if (list && !active && withWindow && !entry.IsBusy()) list->EndRowEntry(true);
  if (withWindow || active) ActivateControls(entry.GetEntryWindow(), active);
  RecordEntryInvalWindow(entry);
  for (FormObjectRecord& record : entry.CurrentChain()) {
    if (VFormObject* object = ObjectOf(&record)) object->HandleActivate(active, withWindow);
  }
  entry.FocusChanged();
  if (withWindow) RecordEntryExecuteEvent(entry, active ? kEventActivate : kEventDeactivate);
}

}  // namespace

void RecordEntryDrawNow(saisierec& entry) {
  if (!entry.isOpen || entry.IsDrawingDeferred()) return;
  const WholePortClip port(entry);
  entry.RefreshObjects();
  RecordEntryUpdateWindowEntryState(entry);
}

void RecordEntryInvalWindow(saisierec& entry) {
  if (const WindowRef window = entry.GetEntryWindow()) InvalWindowBounds(window);
}

void RecordEntryDoUpdate(saisierec& entry, const EventRecord& event) {
  const WindowRef window = WindowOf(event);
  if (window == entry.GetEntryWindow()) {
    DrawFormFrameNow(entry);
  } else if (saisierec* other = EntryOfWindow(window)) {
    RecordEntryUpdateCallback(window, other);
  } else {
    ValidateProcessWindow(window);
  }
}

void RecordEntryDoActivate(saisierec& entry, const EventRecord& event) {
  const WindowRef window = WindowOf(event);
  if (window != entry.GetEntryWindow()) {
    if (EntryOfWindow(window)) SendWindowEvent(window, event);
  } else if (!entry.detached) {
    RecordEntrySetActive(entry, event.modifiers & kActiveModifier, event.what == kActivateEvent);
  }
}

}  // namespace zv
