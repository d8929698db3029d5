// Texts that describe menu items, as methods write them.
#pragma once

#include <string_view>

#include "platform/ui/ui_menus.h"

namespace zv {

// Appends what stands between ";" or returns. In the items, "!" stands before a mark, "(" disables,
// "(-" makes a line, "/" stands before a command key, "<" before the letter of a style and "^"
// before the number of an icon. When the text begins with the byte 1, that alone separates the
// items, and they are taken as they stand. Empty ones count, too.
void AppendMenuItemsFromText(MenuRef menu, std::string_view items);

}  // namespace zv
