// The methods behind the items of a database's menus.
#pragma once

#include <cstdint>

#include "shell/menus/menu_records.h"

namespace zv {

// By the group of the item; else he is told. Anybody may quit, and administrators need no group for
// standard actions.
bool MayChooseMenuItem(const MenuItemRecord& item);
// 0: there is none, or the user may not run it, which he is told.
int16_t FindMethodOfMenuItem(const MenuItemRecord& item);
void StartMethodOfMenuItem(const MenuItemRecord& item);  // in a process of its own

}  // namespace zv
