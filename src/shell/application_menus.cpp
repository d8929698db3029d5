#include "shell/application_menus.h"

#include <algorithm>
#include <vector>

#include "net/link/menu_bar_load.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr int16_t kAppleTexts = 13, kAboutText = 1;
constexpr uint8_t kAppleTitle[] = {1, 0x14};

constexpr int16_t kStandardMenus[] = {1700, 1701, 1702, 1703, 1800, 1801, kWindowsMenuId};
constexpr int16_t kDesignMenus[] = {1400, kDesignEditMenuId, 1501, 1502, 1600};
constexpr struct {
  int16_t menu, item, submenu;
} kSubmenus[] = {
    {1700, 1, 172}, {1700, 3, 173}, {1700, 4, 174},  {1700, 11, 256}, {1800, 7, 181},
    {1400, 1, 141}, {1400, 2, 142}, {1500, 11, 151}, {1600, 1, 161},  {1600, 2, 162},
};

constexpr int16_t kCascadeItem = 5;

struct {
  std::vector<MenuRef> menus;  // references of ours
  Counted<VZvMenuBar> standard, design;
} gApplicationMenus;

MenuRef MakeAppleMenu() {
  const MenuRef menu = NewMenu(kAppleMenuId, kAppleTitle);
  AppendMenuItemText(menu, GetIndexedString(kAppleTexts, kAboutText));
  return menu;
}

MenuRef LoadMenu(int16_t id) {
  if (const MenuRef known = GetApplicationMenu(id)) return known;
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

Counted<VZvMenuBar> MakeBar(std::span<const int16_t> menus) {
  auto bar = MakeCounted<VZvMenuBar>();
  bar->InsertMenu(GetApplicationMenu(kAppleMenuId), 0);
  for (const int16_t id : menus)
    if (const MenuRef menu = LoadMenu(id)) bar->InsertMenu(menu, 0);
  return bar;
}

}  // namespace

void BuildApplicationMenus() {
  ClearMenuBar();
  gApplicationMenus.menus.push_back(MakeAppleMenu());
  gApplicationMenus.standard = MakeBar(kStandardMenus);
  gApplicationMenus.design = MakeDesignBar({});
  AttachSubmenus();
  LoadMenu(kPlainEditMenuId);
  if (const MenuRef windows = GetApplicationMenu(kWindowsMenuId))
    ChangeMenuItemAttributes(windows, kCascadeItem, kItemHidden, 0);
}

Counted<VZvMenuBar> MakeDesignBar(std::span<const int16_t> menus) {
  std::vector<int16_t> all(std::begin(kDesignMenus), std::end(kDesignMenus));
  all.insert(all.end(), menus.begin(), menus.end());
  all.push_back(kWindowsMenuId);
  return MakeBar(all);
}

MenuRef GetApplicationMenu(int16_t id) {
  const auto& menus = gApplicationMenus.menus;
  const auto found = std::ranges::find(menus, id, GetMenuID);
  return found == menus.end() ? nullptr : *found;
}

Counted<VZvMenuBar> GetApplicationMenuBar(int16_t number) {
  return number == kStandardBar ? gApplicationMenus.standard
         : number == kDesignBar ? gApplicationMenus.design
                                : Counted<VZvMenuBar>();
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
