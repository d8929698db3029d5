// Cursors, titles and the order of windows, as the processes share them.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/text_id.h"

namespace zv {

// Shows a cursor, null the arrow, unless the mouse is over a window of somebody else: an active one
// other than `window`, or one whose process looks after the cursor itself.
void UpdateCursor(CursHandle cursor, WindowRef window);
bool UpdateCursorForControlKey();  // true, and the cursor for context menus, while it is down

// Whether the window is the front one of those that count; without one, whether the front window
// belongs to the running process.
bool IsFrontProcessWindow(WindowRef window);
bool WindowCountsAsFront(WindowRef window);

// False: no click in the menu bar. The choice is the menu's id << 16 | item, 0 for none.
bool HandleMenuBarClick(const EventRecord& event, int32_t& choice);

void SetWindowTitleIfChanged(WindowRef window, PView title);
// These two only in the user environment and its own process. The second title is an item of a list
// followed by the table's name.
void SetWindowTitleClient(WindowRef window, PView title);
void UpdateWindowTitle(WindowRef window, int16_t table, TextId beginning);

// All rectangles are global.

Rect GetWindowGlobalBounds(WindowRef window);  // of its content
// The main screen without menu bar and tool bar.
Rect GetMainScreenBounds();
// Whether a user could drag a window with this content by its title.
bool TitleStripOnScreen(const Rect& content);
// Brings such a window back onto the main screen when its title lies off all screens.
void MoveWindowRectOnScreen(Rect& content);

int16_t GetScrollBarWidth();

}  // namespace zv
