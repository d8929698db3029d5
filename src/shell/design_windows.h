// Windows of the design environment, and modeless dialogs, have a kind: a code with a handler that
// gets their events.
#pragma once

#include <cstdint>
#include <functional>

#include "lang/interp/scheduler/window_table.h"
#include "platform/ui/ui_types.h"

namespace zv {

enum DesignWindowMessage : int16_t {
  kWindowEvent = 1,
  kWindowActivates = 3,
  kWindowDraws = 4,
  kWindowDeactivates = 6,
  kWindowsActivated = 10,  // the program has come to the front, or the front window has changed
  kWindowIdles = 18,       // nothing happened, or the window has a new size
};
// Without an event: null.
using DesignWindowHandler = void (*)(WindowRef window, intptr_t refCon, int16_t message,
                                     int32_t extra, const EventRecord* event);
// Kinds: "PROC"_4, "FORM"_4 and so on. Until then their windows do nothing.
void SetWindowKindHandler(OSType kind, DesignWindowHandler handler);

constexpr OSType kDialogWindowKind = "DLZv"_4, kToolBarWindowKind = "TBZv"_4;

// A palette shows only while a window of the kind that is its key is in front. Key -1: always; 0:
// it is no palette.
void RegisterDesignWindow(WindowRef window, OSType kind, int32_t key);
inline void RegisterDialogWindow(WindowRef window, OSType kind) {
  RegisterDesignWindow(window, kind, 0);
}
void SetWindowDesignKind(WindowRef window, OSType kind);
OSType GetWindowDesignKind(WindowRef window);  // 0: none

// To the handler of its kind, or to the form in it. Only windows of the running process.
void SendWindowEvent(WindowRef window, const EventRecord& event);
// False: the window has no kind, or is another process's.
bool DispatchWindowMenuEvent(int16_t message, int32_t extra, WindowRef window,
                             const EventRecord& event);

// Front to back, until the function answers true.
void ForEachDesignWindow(const std::function<bool(WindowEntry&)>& visit);
// From the main loop: shows and hides palettes once another window has been in front for a moment.
void UpdateDesignWindowVisibility(bool reset = false);
void NotifyDesignWindowsActivation();
// Every palette with the key gets the new one; RestoreWindowEntryKey takes that back.
void SetWindowEntryKey(int32_t key, int32_t newKey);
void RestoreWindowEntryKey(int32_t key);

}  // namespace zv
