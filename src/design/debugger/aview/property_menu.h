// Menus under the mouse that also offer what methods name: commands of the language, fields, and
// other methods.
#pragma once

#include <initializer_list>
#include <string>

#include "toolbox/controls/menus/command_menu.h"

namespace zv {

enum class PropertyKind : uint8_t { kNone, kField, kMethod, kLanguageCommand };

// Shows all of a kind below the item with this menu command. Where there is none, the item stays as
// it is.
struct PropertySubmenu {
  int32_t item;
  PropertyKind kind;
};
OwnedMenu LoadPropertyMenu(int16_t id, std::initializer_list<PropertySubmenu> submenus);

// What was chosen there, for the menu's target.
PropertyKind KindOfProperty(int32_t menuCommand);  // none: it is another item
std::string TextOfProperty(int32_t menuCommand);   // as methods write it

}  // namespace zv
