/*
 * Loads a command menu by its id and hangs generated submenus of fields, methods or language
 * commands below chosen items. The reference of each generated item is packed with its kind into
 * one negative command number. After a choice KindOfProperty and TextOfProperty unpack that number
 * again, so nothing about the open menu has to be remembered.
 */
#include "design/debugger/aview/property_menu.h"

#include <limits>

#include "data/structure/chooser_menus.h"
#include "data/structure/method_list.h"
#include "data/structure/tables.h"
#include "lang/tokens/token_text.h"
#include "lang/tokens/vocabulary.h"

namespace zv {
namespace {

// Commands of menus are positive. Below that lie the kind and what the choosers have as reference.
constexpr int32_t kFirst = std::numeric_limits<int32_t>::min();
// Bits for the reference, with the kind above them. A reference has to lie within 0 to 67108863,
// or it would spill into the kind.
constexpr int kValueBits = 26;

int32_t ValueOf(int32_t menuCommand) { return (menuCommand - kFirst) & ((1 << kValueBits) - 1); }

OwnedMenu BuildMenuOf(PropertyKind kind) {
  constexpr int16_t kThemesMenu = 9, kTablesMenu = 249, kMethodsMenu = 994;
  switch (kind) {
    case PropertyKind::kField: return BuildTableMenu(kTablesMenu);
    case PropertyKind::kMethod: return BuildMethodMenu(kMethodsMenu, false);
    case PropertyKind::kLanguageCommand: return BuildCommandThemeMenu(kThemesMenu);
    case PropertyKind::kNone: break;
  }
  return nullptr;
}

MenuRef SubmenuOf(MenuRef menu, int16_t item) {
  MenuRef submenu = nullptr;
  GetMenuItemHierarchicalMenu(menu, item, &submenu);
  return submenu;
}

void MakeReferencesCommands(MenuRef menu, PropertyKind kind) {
  for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
    intptr_t value = 0;
    GetMenuItemRefCon(menu, item, &value);
    // A method (kind 2) with reference 5 becomes kFirst + 134217728 + 5 = -2013265915. Taken
    // apart, 134217733 >> 26 is 2 again and the low bits give 5.
    SetCommandOfItem(
        menu, item,
        kFirst + (static_cast<int32_t>(kind) << kValueBits) + static_cast<int32_t>(value));
    if (const MenuRef submenu = SubmenuOf(menu, item)) MakeReferencesCommands(submenu, kind);
  }
}

void AddSubmenus(MenuRef menu, std::initializer_list<PropertySubmenu> submenus) {
  for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
    // The item's existing submenu is walked before anything is attached here, so generated menus
    // are not searched themselves.
    if (const MenuRef inner = SubmenuOf(menu, item)) AddSubmenus(inner, submenus);
    for (const PropertySubmenu& submenu : submenus) {
      if (GetCommandOfItem(menu, item) != submenu.item) continue;
      const OwnedMenu made = BuildMenuOf(submenu.kind);
      if (!made || CountMenuItems(made.get()) == 0) continue;
      // Done while the new menu is still apart, so that the host menu keeps its own commands.
      MakeReferencesCommands(made.get(), submenu.kind);
      SetMenuItemHierarchicalMenu(menu, item, made.get());
    }
  }
}

}  // namespace

OwnedMenu LoadPropertyMenu(int16_t id, std::initializer_list<PropertySubmenu> submenus) {
  OwnedMenu menu = LoadCommandMenu(id);
  if (menu) AddSubmenus(menu.get(), submenus);
  return menu;
}

PropertyKind KindOfProperty(int32_t menuCommand) {
  return menuCommand < 0 ? static_cast<PropertyKind>((menuCommand - kFirst) >> kValueBits)
                         : PropertyKind::kNone;
}

std::string TextOfProperty(int32_t menuCommand) {
  const int32_t value = ValueOf(menuCommand);
  switch (KindOfProperty(menuCommand)) {
    case PropertyKind::kField:
      return GetFieldNameText(GetTable(TableOfMenuReference(value)), FieldOfMenuReference(value));
    case PropertyKind::kMethod: {
      // Somebody may have deleted methods while the menu was open.
      const auto methods = ProjectMethods();
      // References to methods count from 1. A value of 0 wraps round to a huge size_t, so one
      // comparison catches it as well as places past the end.
      const auto place = static_cast<size_t>(value - 1);
      return place < methods.size() ? std::string(methods[place].name.View()) : std::string();
    }
    case PropertyKind::kLanguageCommand:
      return std::string(CommandName(static_cast<int16_t>(value)));
    case PropertyKind::kNone: break;
  }
  return {};
}

}  // namespace zv
