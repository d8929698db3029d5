// The windows of the program. Each is made here, so that it has the right class, stands below the
// tool bar and is known to its process. Front windows: see front_windows.h of the scheduler.
#pragma once

#include <cstdint>

#include "lang/interp/scheduler/window_table.h"
#include "platform/ui/ui_types.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct AppWindowOptions {
  Rect content{};  // global
  PView title;
  int16_t type = 0;                   // as methods number them
  int32_t kind = kUnknownWindowKind;  // as the type says
  bool closeBox = false;
  bool keepOnScreen = true;  // and below the tool bar
  bool fitToScreen = false;  // smaller than told, where there is no room: forms scroll then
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

void InvalWindowBounds(WindowRef window);  // its process draws all of it again

// The largest content that shows whole, below the tool bar.
Point GetRoomOfWindow(WindowRef window);
// As large as the screen allows, but not above the maxima; 0: no maximum.
void ResizeAppWindow(WindowRef window, int16_t zoomPart, int16_t maxWidth, int16_t maxHeight);
// Follow the grow box of the current window. False: it kept its size.
bool ResizeWindowWithGrow(const EventRecord& event, const Rect& minimum);
bool ResizeWindowWithGrowLimits(const EventRecord& event, Point minimum, Point maximum);

// Puts the scroll bars along the edges of a window with this content; either may be null. Answers
// what is left for the list.
Rect FitListControlToWindow(const Rect& content, ControlRef vertical, ControlRef horizontal);

// Whether the window is the front-most of those that methods of the process have opened.
bool IsFrontStackedDialogWindow(WindowRef window);
// Whether one of those, or the process's own window, comes before the window of its form. Never
// within one of the program's dialogs.
bool IsFormWindowBehindProcessDialog(WindowRef formWindow);

}  // namespace zv
