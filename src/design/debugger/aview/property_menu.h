// Menus under the mouse that also offer the commands of the language, by their themes.
#pragma once

#include "toolbox/controls/menus/command_menu.h"

namespace zv {

// The commands stand below the item with this menu command.
OwnedMenu LoadMenuWithCommands(int16_t id, int32_t themes);

// The one that was chosen there, for the menu's target; 0: it is another item.
constexpr int16_t LanguageCommandOf(int32_t menuCommand) {
  return MenuOfCommand(menuCommand) == 0 ? ItemOfCommand(menuCommand) : int16_t{0};
}

}  // namespace zv
