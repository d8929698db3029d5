// The menus of the database in memory. Each exists once, whatever bars list it, and lives as long
// as a process shows one of those: so they share the states, marks and texts that methods give its
// items.
#pragma once

#include <cstdint>
#include <vector>

#include "platform/ui/ui_menus.h"
#include "shell/menus/menu_records.h"
#include "toolbox/core/object.h"

namespace zv {

class UserMenu final : public IRefCountable {
 public:
  // Empty: there is no such menu, or no id is left for it.
  static Counted<UserMenu> Load(int16_t resource);
  static const UserMenu* Find(int16_t menuId);  // null: it is none of the database

  MenuRef Menu() const { return fMenu; }
  int16_t MenuId() const { return GetMenuID(fMenu); }
  const std::vector<MenuItemRecord>& Items() const { return fItems; }

  // Between the items of the record, from 1, and those that the menu shows, also after methods have
  // inserted or deleted some. Quit and Preferences stand in the application's menu. 0: there is
  // none.
  static constexpr int16_t kQuitPosition = -1, kPreferencesPosition = -2;
  int16_t GetMenuItemPositionFromIndex(int16_t index) const;
  // Positions from 1000 on are indexes.
  static constexpr int16_t kIndexBase = 1000;
  int16_t GetMenuItemIndexFromPosition(int16_t position) const;
  // As methods number items: as they stand now, but those that the menu hides keep their places.
  int16_t GetPositionOfNumber(int32_t number) const;
  int16_t GetNumberOfPosition(int16_t position) const;

  // What the item does now: a designer may have renamed its method since. May yield.
  MenuItemRecord ReadItem(int16_t index) const;

  void RebuildMenuItems();  // as they are stored

 private:
  UserMenu(int16_t resource, int16_t menuId, StoredMenu stored);
  ~UserMenu() override;
  void HideApplicationMenuItems();

  const int16_t fResource;
  std::vector<MenuItemRecord> fItems;
  MenuRef fMenu;
};

class UserMenuBar final : public IRefCountable {
 public:
  // By its number, from 1. Empty: there is no such bar, the process has been asked to stop, or,
  // with an error, some of it can't be read.
  static Counted<UserMenuBar> Load(int16_t number, OSErr& error);

  int16_t Number() const { return fNumber; }
  bool HasEditMenu() const { return fHasEditMenu; }  // of its own
  const std::vector<Counted<UserMenu>>& Menus() const { return fMenus; }
  bool Has(const UserMenu& menu) const;

 private:
  UserMenuBar(int16_t number, bool hasEditMenu, std::vector<Counted<UserMenu>> menus);
  ~UserMenuBar() override;

  const int16_t fNumber;
  const bool fHasEditMenu;
  const std::vector<Counted<UserMenu>> fMenus;
};

}  // namespace zv
