// Where the windows of the user environment stand, and what the main one shows without a list.
// Rectangles are those of the content, global.
#pragma once

#include "platform/base/types.h"

namespace zv {

// Each user has his own places; guests share those of the structure.
enum class UserWindow : bool { kMain, kTableList };
Rect ReadUserWindowPlace(UserWindow window);  // empty: none has been kept
void WriteUserWindowPlace(UserWindow window, const Rect& place);

// Whether the top of such a window lies on some screen.
bool IsWindowTopOnScreen(const Rect& content);

// At the right edge of the screen, where the table list usually stands.
constexpr int16_t kTableListColumn = 150;

// --- The main window ---

Rect GetUserWindowRect();      // where the user left it, brought within his reach
Rect DefaultUserWindowRect();  // beside the table list, if there is room
void SaveUserWindowRect();

// Makes the user's place the standard one, to which the window comes back from custom menus.
void FitUserWindowToScreen();
void ZoomUserWindowToScreen();  // brings it to the user's place

// The settings let it show behind custom menus and the methods that run at the start.
bool IsMainWindowKeptInView();
// Takes it out of sight, and brings it back to the standard place.
void ParkUserWindow();
void UnparkUserWindow();

// From now on it shows the program's picture.
void ShowMainWindowBackground();

}  // namespace zv
