// The menu bars of the database and their menus, as designers change them. A menu can stand in
// several bars, and shows the same in all of them.
//
// Each change is a step that can be taken back; the user is told why one fails. Whoever loads menus
// waits until the change is whole. What others have changed since somebody has read a menu or bar
// stays.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "design/common/design_change.h"
#include "shell/menus/menu_records.h"

namespace zv {

struct DesignedBar {
  int16_t number;  // by which methods show it
  int16_t id;      // of its 'BAZv'
  PStr<80> name;
};
std::vector<DesignedBar> ListDesignedBars();
struct DesignedMenu {
  int16_t id;  // of its 'MENZ'
  PStr<15> title;
  PStr<80> bar;  // the first one that has it
};
std::vector<DesignedMenu> ListDesignedMenus();                // of all bars, each once
std::string OtherBarsWithMenu(int16_t number, int16_t menu);  // their names; empty: none

// The new bar has copies of the menus of `like` or, when that is 0, File, Edit and Mode: those that
// other bars have already.
[[nodiscard]] bool CreateMenuBar(PView name, int16_t like, int16_t& number);
[[nodiscard]] bool RenameMenuBar(int16_t number, PView name);
// With the menus that no other bar has.
[[nodiscard]] bool DeleteMenuBar(int16_t number);

// What a bar shows, in its order. Menus that leave the last bar that has them go.
[[nodiscard]] bool StoreMenusOfBar(int16_t number, const StoredMenuBar& before, StoredMenuBar now);
struct EditedMenu {
  int16_t id;
  StoredMenu before, now;  // as it was read, and as it shall be
};
// Several at once, when an item has moved between them.
[[nodiscard]] bool StoreDesignedMenus(const std::vector<EditedMenu>& menus);
// A new menu at a place of the bar, from 0.
[[nodiscard]] bool AddMenuToBar(int16_t number, size_t place, const StoredMenu& stored);

MenuItemRecord NewMenuItem(PView text);
bool AreItemsSame(const MenuItemRecord& one, const MenuItemRecord& other);

// The picture behind the bar; empty: none.
[[nodiscard]] bool StorePictureOfBar(int16_t number, std::string_view picture);

}  // namespace zv
