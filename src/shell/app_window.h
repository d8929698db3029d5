// The windows of the program. Each is made here, so that it has the right class, stands below the
// tool bar and is known to its process.
//
// Windows of the design environment, and modeless dialogs, have a kind: a code with a handler that
// gets their events. Front windows: see front_windows.h of the scheduler.
#pragma once

#include <cstdint>
#include <functional>

#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/window_table.h"
#include "platform/ui_types.h"
#include "platform/ui_windows.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct AppWindowOptions {
  Rect content{};  // global
  PView title;
  int16_t type = 0;                   // as methods number them
  int32_t kind = kUnknownWindowKind;  // as the type says
  bool closeBox = false;
  bool keepOnScreen = true;  // and below the tool bar
  bool show = false;         // nothing while the process is hidden
  WindowRef behind = kInFrontOfAll;
  WindowRef sheetParent = nullptr;
  intptr_t refCon = 0;
};
WindowRef CreateAppWindow(const AppWindowOptions& options);  // null: it could not be made
// Of the next window; one of the program's 'icns' 200 to 215, else none.
void SetNextWindowProxyIcon(int16_t icon);
int16_t GetNextWindowProxyIcon();

void SetWindowTitleText(WindowRef window, PView title);

// --- Kinds ---

enum DesignWindowMessage : int16_t {
  kWindowEvent = 1,
  kWindowActivates = 3,
  kWindowDraws = 4,
  kWindowDeactivates = 6,
  kWindowsActivated = 10,  // the program has come to the front, or the front window has changed
  kWindowIdles = 18,
};
using DesignWindowHandler = void (*)(WindowRef window, intptr_t refCon, int16_t message,
                                     int32_t extra, const EventRecord* event);
// Kinds that nobody has entered have no handler. Kinds: "PROC"_4, "FORM"_4, "DLZv"_4 and so on.
void SetWindowKindHandler(OSType kind, DesignWindowHandler handler);

constexpr OSType kDialogWindowKind = "DLZv"_4;
void RegisterDialogWindow(WindowRef window, OSType kind);
// A palette shows only while a window of the kind that is its key is in front; -1: always.
void RegisterDesignWindow(WindowRef window, OSType kind, int32_t key);
void SetWindowDesignKind(WindowRef window, OSType kind);
OSType GetWindowDesignKind(WindowRef window);  // 0: none

// To the handler of its kind, or to the form in it. Only windows of the running process.
void SendWindowEvent(WindowRef window, const EventRecord& event);
// False: the window has no kind, or is another process's.
bool DispatchWindowMenuEvent(int16_t message, int32_t extra, WindowRef window,
                             const EventRecord& event);

// Front to back, until the function answers true.
void ForEachDesignWindow(const std::function<bool(WindowEntry&)>& visit);
void HideDesignPalettes();  // the program goes to the background
void UpdateDesignWindowVisibility(bool reset = false);
void NotifyDesignWindowsActivation();
// Every palette with the key gets the new one; RestoreWindowEntryKey takes that back.
void SetWindowEntryKey(int32_t key, int32_t newKey);
void RestoreWindowEntryKey(int32_t key);

// --- Sizes ---

// As large as the screen allows, but not above the maxima; 0: no maximum.
void ResizeAppWindow(WindowRef window, int16_t zoomPart, int16_t maxWidth, int16_t maxHeight);
// Follow the grow box of the current window. False: it kept its size.
bool ResizeWindowWithGrow(const EventRecord& event, const Rect& minimum);
bool ResizeWindowWithGrowLimits(const EventRecord& event, Point minimum, Point maximum);

// --- Whose window ---

// Where the running process shows the table of a field; null: nowhere.
WindowRef GetFieldWindow(int16_t table);
bool IsFrontStackedDialogWindow(WindowRef window);
// Whether a dialog or another window of the process stands in front of its current form.
bool IsFormWindowBehindProcessDialog();

}  // namespace zv
