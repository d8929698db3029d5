// The menus that the program itself brings along. A database's own are made from its structure.
#pragma once

#include <cstdint>
#include <span>

#include "shell/menu_bar.h"
#include "toolbox/controls/menus/command_menu.h"

namespace zv {

enum ApplicationBar : int16_t {
  kStandardBar = 1,  // of the user environment
  kDesignBar = 2,    // of the design environment, unless an editor has its own
};

// Once, at start-up. The bar on the screen is empty afterwards.
void BuildApplicationMenus();

MenuRef GetApplicationMenu(int16_t id);  // also a submenu; null: there is none
// Shows what the menus of the running process can do now, but for the Window menu and those that
// the database or plug-ins have brought.
void UpdateApplicationMenus(CommandTarget& target);
Counted<VZvMenuBar> GetApplicationMenuBar(int16_t number);
// That of the design environment with further menus in front of the last one.
Counted<VZvMenuBar> MakeDesignBar(std::span<const int16_t> menus);

// A database may have renamed it.
void RestoreAboutItem();

// Whether the open database has a menu bar of its own to begin with.
bool HasUsableMenuBar();

// Gives the bar to the running process.
void SwitchMenuBar(int16_t number);

}  // namespace zv
