#include "shell/application_menus.h"

#include <algorithm>
#include <vector>

#include "net/link/menu_bar_load.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr int16_t kAppleTexts = 13, kAboutText = 1;
constexpr uint8_t kAppleTitle[] = {1, 0x14};

constexpr int16_t kStandardMenus[] = {1700, 1701, 1702, 1703, 1800, 1801, 1601};
constexpr struct {
  int16_t menu, item, submenu;
} kSubmenus[] = {{1700, 1, 172}, {1700, 3, 173}, {1700, 4, 174}, {1700, 11, 256}, {1800, 7, 181}};

constexpr int16_t kCascadeItem = 5;

struct {
  std::vector<MenuRef> menus;  // references of ours
  Counted<VZvMenuBar> standard;
} gApplicationMenus;

MenuRef MakeAppleMenu() {
  const MenuRef menu = NewMenu(kAppleMenuId, kAppleTitle);
  AppendMenuItemText(menu, GetIndexedString(kAppleTexts, kAboutText));
  return menu;
}

MenuRef LoadMenu(int16_t id) {
  const MenuRef menu = GetMenu(id);
  if (menu) gApplicationMenus.menus.push_back(menu);
  return menu;
}

void AttachSubmenus() {
  for (const auto& place : kSubmenus) {
    const MenuRef menu = GetApplicationMenu(place.menu), submenu = LoadMenu(place.submenu);
    if (menu && submenu) SetMenuItemHierarchicalMenu(menu, place.item, submenu);
  }
}

}  // namespace

void BuildApplicationMenus() {
  ClearMenuBar();
  const MenuRef apple = MakeAppleMenu();
  gApplicationMenus.menus.push_back(apple);
  InsertMenu(apple, 0);
  for (const int16_t id : kStandardMenus) {
    if (const MenuRef menu = LoadMenu(id)) InsertMenu(menu, 0);
  }
  AttachSubmenus();
  LoadMenu(kPlainEditMenuId);
  if (const MenuRef windows = GetApplicationMenu(kWindowsMenuId))
    ChangeMenuItemAttributes(windows, kCascadeItem, kItemHidden, 0);
  gApplicationMenus.standard = MakeCounted<VZvMenuBar>(VZvMenuBar::kCopy);
  ClearMenuBar();
}

MenuRef GetApplicationMenu(int16_t id) {
  const auto& menus = gApplicationMenus.menus;
  const auto found = std::ranges::find(menus, id, GetMenuID);
  return found == menus.end() ? nullptr : *found;
}

Counted<VZvMenuBar> GetApplicationMenuBar(int16_t number) {
  return number == kStandardBar ? gApplicationMenus.standard : Counted<VZvMenuBar>();
}

void RestoreAboutItem() {
  if (const MenuRef apple = GetApplicationMenu(kAppleMenuId))
    SetMenuItemText(apple, 1, GetIndexedString(kAppleTexts, kAboutText));
}

bool HasUsableMenuBar() { return !gMenuBars.empty() && gMenuBars.front() != kDeletedMenuBar; }

void SwitchMenuBar(int16_t number) {
  if (const Counted<VZvMenuBar> bar = GetApplicationMenuBar(number)) SetCurrentProcessMenuBar(bar);
}

}  // namespace zv
