/*
 * Builds the program's two menu bars, one standard and one for design, and keeps their menus up to
 * date. Menus are loaded once into a shared list and found there by ID, so both bars show the same
 * menu objects. BuildApplicationMenus has to run first, because every bar begins with the Apple
 * menu from that list.
 */
#include "shell/application_menus.h"

#include <vector>

#include "lang/interp/scheduler/process_table.h"
#include "net/link/menu_bar_load.h"
#include "resources/shell/menus.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

constexpr uint8_t kAppleTitle[] = {1, 0x14};

constexpr int16_t kStandardMenus[] = {1700, 1701, 1702, 1703, 1800, 1801, kWindowsMenuId};
constexpr int16_t kDesignMenus[] = {1400, kDesignEditMenuId, 1501, 1502, 1600, 300, 288, 289, 341,
                                    342};

// The references are never released here, so the menus last as long as the program.
struct {
  std::vector<MenuRef> menus;  // references of ours
  Counted<VZvMenuBar> standard, design;
} gApplicationMenus;

MenuRef MakeAppleMenu() {
  const MenuRef menu = NewMenu(kAppleMenuId, kAppleTitle);
  AppendMenuItemText(menu, GetIndexedString(kAboutProgramText));
  return menu;
}

MenuRef LoadMenu(int16_t id) {
  // Without this look a menu wanted by both bars, such as the windows menu, would be loaded twice,
  // and changes to one copy would be missing in the other.
  if (const MenuRef known = GetApplicationMenu(id)) return known;
  const MenuRef menu = LoadCommandMenu(id).release();
  if (menu) gApplicationMenus.menus.push_back(menu);
  return menu;
}

Counted<VZvMenuBar> MakeBar(std::span<const int16_t> menus) {
  auto bar = MakeCounted<VZvMenuBar>();
  bar->InsertMenu(GetApplicationMenu(kAppleMenuId), 0);
  // A menu that can't be loaded is left out, and the bar goes on with the next.
  for (const int16_t id : menus)
    if (const MenuRef menu = LoadMenu(id)) bar->InsertMenu(menu, 0);
  return bar;
}

}  // namespace

void BuildApplicationMenus() {
  ClearMenuBar();
  // Must come before the bars, which look this menu up.
  gApplicationMenus.menus.push_back(MakeAppleMenu());
  gApplicationMenus.standard = MakeBar(kStandardMenus);
  gApplicationMenus.design = MakeDesignBar({});
  // In neither list of menus, but loaded so that GetApplicationMenu finds it.
  LoadMenu(kPlainEditMenuId);
  // The next session has the same bar.
  AtProcessEnd(kCloseDialogsStep, [](ProcessNumber process) {
    // The ends of other processes leave the shared bar alone.
    if (process == kApplicationProcessNumber) gApplicationMenus.standard->RestoreAll();
  });
}

// The given menus stand between the fixed ones and the windows menu, which stays last. Each call
// makes a new bar from shared menus.
Counted<VZvMenuBar> MakeDesignBar(std::span<const int16_t> menus) {
  std::vector<int16_t> all(std::begin(kDesignMenus), std::end(kDesignMenus));
  all.insert(all.end(), menus.begin(), menus.end());
  all.push_back(kWindowsMenuId);
  return MakeBar(all);
}

MenuRef GetApplicationMenu(int16_t id) {
  for (const MenuRef menu : gApplicationMenus.menus)
    if (const MenuRef found = FindSubmenu(menu, id)) return found;
  return nullptr;
}

void UpdateApplicationMenus(CommandTarget& target) {
  VZvMenuBar* bar = GetCurrentMenuBar();
  // Positions count from 1; the first one without a menu ends the loop, as does a missing bar at
  // once.
  for (int16_t position = 1; const MenuRef menu = bar ? bar->GetSubmenu(position) : nullptr;
       ++position) {
    const int16_t id = GetMenuID(menu);
    // The references are compared because another bar may hold a different menu with the same ID,
    // which isn't ours to update.
    if (id != kAppleMenuId && id != kWindowsMenuId && GetApplicationMenu(id) == menu)
      bar->ShowMenu(position, UpdateCommandMenu(menu, target));
  }
}

Counted<VZvMenuBar> GetApplicationMenuBar(int16_t number) {
  return number == kStandardBar ? gApplicationMenus.standard
         : number == kDesignBar ? gApplicationMenus.design
                                : Counted<VZvMenuBar>();
}

void RestoreAboutItem() {
  if (const MenuRef apple = GetApplicationMenu(kAppleMenuId))
    SetMenuItemText(apple, 1, GetIndexedString(kAboutProgramText));
}

bool HasUsableMenuBar() { return !gMenuBars.empty() && gMenuBars.front() != kDeletedMenuBar; }

void SwitchMenuBar(int16_t number) {
  // An unknown number gives no bar, and the current one stays.
  if (const Counted<VZvMenuBar> bar = GetApplicationMenuBar(number)) SetCurrentProcessMenuBar(bar);
}

}  // namespace zv
