#include "shell/design_windows.h"

#include <algorithm>
#include <vector>

#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_table.h"
#include "net/protocol/resource_types.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

struct WindowKindRow {
  OSType kind;
  bool followsActivation = false;  // gets kWindowsActivated
  DesignWindowHandler handler = nullptr;
};
WindowKindRow gKinds[] = {
    {"PROC"_4, true},    {"ORGA"_4},
    {"MENU"_4},          {"ENUM"_4},
    {"FORM"_4},          {"STRU"_4, true},
    {"EXPL"_4},          {kPicturesType},
    {"SRCH"_4},          {"CmpW"_4},
    {"ObjL"_4},          {"TlKt"_4},
    {"RtEx"_4},          {kToolBarWindowKind, true},
    {kDialogWindowKind}, {"USER"_4},
    {"TABL"_4},          {"CLIP"_4},
};
constexpr OSType kKeepMenuBarState[] = {"FORM"_4, "ORGA"_4, "PROC"_4, "SRCH"_4, "STRU"_4, "TASK"_4};

constexpr int32_t kAlwaysShown = -1;
constexpr uint32_t kPaletteDelay = 15;  // ticks

WindowKindRow* FindKind(OSType kind) {
  const auto found = std::ranges::find(gKinds, kind, &WindowKindRow::kind);
  return found == std::end(gKinds) ? nullptr : found;
}

// Null unless the window has a kind and belongs to the running process.
const WindowKindRow* OwnKindOf(WindowRef window) {
  const WindowEntry* entry = FindWindowEntry(window);
  const bool isOwn = entry && entry->designKind && entry->owner == GetCurrentProcessNumber();
  return isOwn ? FindKind(entry->designKind) : nullptr;
}

// Dialogs may have a kind of their own, which nobody serves but the handler of all dialogs.
DesignWindowHandler HandlerOf(OSType kind) {
  const WindowKindRow* row = FindKind(kind);
  return row && row->handler ? row->handler : FindKind(kDialogWindowKind)->handler;
}

void CallHandler(WindowRef window, int16_t message, int32_t extra, const EventRecord* event) {
  const WindowEntry* entry = FindWindowEntry(window);
  const DesignWindowHandler handler = entry ? HandlerOf(entry->designKind) : nullptr;
  if (handler) handler(window, GetWRefCon(window), message, extra, event);
}

void DrawByKind(WindowRef window, void*) {
  const EventRecord event{
      .what = kUpdateEvent, .message = reinterpret_cast<intptr_t>(window), .when = TickCount()};
  CallHandler(window, kWindowDraws, 0, &event);
}

void ServeByKind(WindowRef window, const EventRecord* event, void*) {
  CallHandler(window, event ? kWindowEvent : kWindowIdles, 0, event);
}

void ShowOrHideDesignWindowByKey(WindowEntry& entry, int32_t key) {
  if (entry.key == 0) return;
  const bool shown = entry.key == key || entry.key == kAlwaysShown;
  if (shown == static_cast<bool>(IsWindowVisible(entry.window))) return;
  entry.isHiddenByProgram = !shown;
  shown ? ShowProcessWindow(entry.window) : HideProcessWindow(entry.window);
}

void ShowPalettes(int32_t key) {
  ForEachDesignWindow([key](WindowEntry& entry) {
    ShowOrHideDesignWindowByKey(entry, key);
    return false;
  });
}

struct {
  bool isRunning = false;
  bool isKnown = false;
  WindowRef front = nullptr;
  uint32_t since = 0;  // ticks
} gPalettes;

}  // namespace

void SetWindowKindHandler(OSType kind, DesignWindowHandler handler) {
  if (WindowKindRow* row = FindKind(kind)) row->handler = handler;
}

void RegisterDesignWindow(WindowRef window, OSType kind, int32_t key) {
  WindowEntry* entry = GetOrRegisterWindow(window);
  if (!entry) return;
  entry->update = {DrawByKind};
  entry->events = {ServeByKind};
  entry->key = key;
  entry->keepsMenuBarState =
      std::ranges::find(kKeepMenuBarState, kind) != std::end(kKeepMenuBarState);
  SetWindowDesignKind(window, kind);
}

void SetWindowDesignKind(WindowRef window, OSType kind) {
  WindowEntry* entry = GetOrRegisterWindow(window);
  if (!entry) return;
  entry->designKind = kind;
}

OSType GetWindowDesignKind(WindowRef window) {
  const WindowEntry* entry = FindWindowEntry(window);
  return entry ? entry->designKind : 0;
}

void SendWindowEvent(WindowRef window, const EventRecord& event) {
  const WindowEntry* entry = FindWindowEntry(window);
  if (!entry || entry->owner != GetCurrentProcessNumber()) return;
  if (entry->designKind) {
    CallHandler(window, kWindowEvent, 0, &event);
  } else if (const WindowEventCallback events = entry->events; events.function) {
    events.function(window, &event, events.data);
  }
}

bool DispatchWindowMenuEvent(int16_t message, int32_t extra, WindowRef window,
                             const EventRecord& event) {
  if (!OwnKindOf(window)) return false;
  CallHandler(window, message, extra, &event);
  return true;
}

void ForEachDesignWindow(const std::function<bool(WindowEntry&)>& visit) {
  std::vector<WindowRef> windows;
  for (WindowRef window = GetWindowList(); window; window = GetNextWindow(window))
    windows.push_back(window);
  for (const WindowRef window : windows) {
    WindowEntry* entry = FindWindowEntry(window);
    if (entry && entry->designKind && visit(*entry)) return;
  }
}

void UpdateDesignWindowVisibility(bool reset) {
  if (gPalettes.isRunning) return;
  if (reset) gPalettes.isKnown = false;
  const WindowRef front = IsApplicationSuspended() ? nullptr : GetFrontDocumentWindow();
  if (!gPalettes.isKnown || front != gPalettes.front) {
    gPalettes.isKnown = true;
    gPalettes.front = front;
    gPalettes.since = TickCount();
  }
  if (TickCount() - gPalettes.since < kPaletteDelay) return;

  gPalettes.isRunning = true;
  const WindowEntry* entry = FindWindowEntry(front);
  if (!entry || (entry->kind < kHelpKind && entry->designKind == 0)) {
    ShowPalettes(kAlwaysShown);
  } else if (entry->key == 0) {
    ShowPalettes(static_cast<int32_t>(entry->designKind));
  }
  gPalettes.isRunning = false;
}

void NotifyDesignWindowsActivation() {
  ForEachDesignWindow([](WindowEntry& entry) {
    const WindowKindRow* kind = OwnKindOf(entry.window);
    if (kind && (kind->followsActivation || entry.keepsMenuBarState))
      CallHandler(entry.window, kWindowsActivated, 0, nullptr);
    return false;
  });
}

void SetWindowEntryKey(int32_t key, int32_t newKey) {
  ForEachWindowEntry([=](WindowEntry& entry) {
    if (entry.key == key) {
      entry.savedKey = key;
      entry.key = newKey;
    }
    return false;
  });
  gPalettes.isKnown = false;
}

void RestoreWindowEntryKey(int32_t key) {
  ForEachWindowEntry([=](WindowEntry& entry) {
    if (entry.savedKey == key) entry.key = std::exchange(entry.savedKey, 0);
    return false;
  });
  gPalettes.isKnown = false;
}

}  // namespace zv
