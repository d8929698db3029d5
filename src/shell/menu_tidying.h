// Menus show only what the program can do: items that nobody serves are hidden, and lines stay only
// between items that show.
#pragma once

#include <cstdint>
#include <functional>

#include "platform/ui/ui_types.h"

namespace zv {

void HideMenuItem(MenuRef menu, int16_t item, bool hide);
// Items by command, see menu_commands.h; also those of the submenus.
void HideUnknownItems(MenuRef menu, const std::function<bool(int32_t command)>& isKnown);
// The lines, and the items whose submenu has nothing to show. False: the menu itself has nothing.
bool TidyMenu(MenuRef menu);

}  // namespace zv
