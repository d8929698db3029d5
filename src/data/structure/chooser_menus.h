// Pop-up menus from which designers pick what a formula or a property refers to.
#pragma once

#include <cstdint>
#include <span>

#include "data/structure/table_definition.h"
#include "data/structure/visible_lists.h"
#include "toolbox/controls/menus/command_menu.h"

namespace zv {

// Items carry what they stand for as their reference: a table and a field of it, or 0 for the
// table.
constexpr int32_t FieldMenuReference(int16_t table, int16_t field) { return table * 1024 + field; }
constexpr int16_t TableOfMenuReference(int32_t reference) {
  return static_cast<int16_t>(reference / 1024);
}
constexpr int16_t FieldOfMenuReference(int32_t reference) {
  return static_cast<int16_t>(reference % 1024);
}

struct FieldMenuOptions {
  ListOrder order = ListOrder::kStructure;
  bool showsInvisible = false;
  std::span<const uint8_t> disabledTypes;  // of fields that are shown but can't be picked
};
// The fields of one table, and all tables with their fields as submenus.
OwnedMenu BuildFieldMenu(int16_t menuId, TableDefinition definition,
                         const FieldMenuOptions& options = {});
OwnedMenu BuildTableMenu(int16_t menuId, const FieldMenuOptions& options = {});

// Project methods by name; the reference of an item is the number of its method. More than a menu
// can show well stand in submenus, from one name to another.
OwnedMenu BuildMethodMenu(int16_t menuId, bool showsHidden);
// Themes with their commands as submenus; the reference of an item is the number of its command.
OwnedMenu BuildCommandThemeMenu(int16_t menuId);

}  // namespace zv
