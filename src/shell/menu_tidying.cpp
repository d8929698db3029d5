/*
 * Hides menu items that nobody serves, then the lines and submenus that are left with nothing to
 * show. Both walks go down into submenus. TidyMenu goes by the items hidden so far, so it has to
 * run after HideUnknownItems.
 */
#include "shell/menu_tidying.h"

#include <utility>

#include "platform/ui/ui_menus.h"
#include "shell/menu_commands.h"

namespace zv {
namespace {

uint32_t AttributesOf(MenuRef menu, int16_t item) {
  uint32_t attributes = 0;
  GetMenuItemAttributes(menu, item, &attributes);
  return attributes;
}

MenuRef SubmenuOf(MenuRef menu, int16_t item) {
  MenuRef submenu = nullptr;
  GetMenuItemHierarchicalMenu(menu, item, &submenu);
  return submenu;
}

}  // namespace

void HideMenuItem(MenuRef menu, int16_t item, bool hide) {
  constexpr uint32_t kHidden = kItemHidden;
  // Only the hidden attribute is set or cleared; the others stay.
  ChangeMenuItemAttributes(menu, item, hide ? kHidden : 0, hide ? 0 : kHidden);
}

void HideUnknownItems(MenuRef menu, const std::function<bool(int32_t command)>& isKnown) {
  for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
    if (const MenuRef submenu = SubmenuOf(menu, item)) {
      HideUnknownItems(submenu, isKnown);
    } else if (!(AttributesOf(menu, item) & kItemSeparator)) {
      HideMenuItem(menu, item, !isKnown(MenuCommand(GetMenuID(menu), item)));
    }
  }
}

bool TidyMenu(MenuRef menu) {
  bool hasItem = false;
  int16_t lineBefore = 0;  // that no item has followed yet
  for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
    if (const MenuRef submenu = SubmenuOf(menu, item)) HideMenuItem(menu, item, !TidyMenu(submenu));
    // Read only now, because the line above may have hidden or shown the item.
    const uint32_t attributes = AttributesOf(menu, item);
    if (attributes & kItemSeparator) {
      // Lines are hidden first and come back only when a visible item follows. With item, line,
      // line, item, line, only the second line shows again: it replaces the first in `lineBefore`,
      // and nothing follows the last.
      HideMenuItem(menu, item, true);
      if (hasItem) lineBefore = item;
    } else if (!(attributes & kItemHidden)) {
      if (lineBefore) HideMenuItem(menu, std::exchange(lineBefore, int16_t{0}), false);
      hasItem = true;
    }
  }
  return hasItem;
}

}  // namespace zv
