// Which standard actions an entry can do now, and the menu commands that it gets.
#pragma once

#include "shell/menu_commands.h"

namespace zv {

struct MenuItemRecord;
class saisierec;

class EntryMenus {
 public:
  explicit EntryMenus(saisierec& entry) : fEntry(entry) {}

  SlotMap BuildEnableMap();  // by StandardAction
  // The map may have changed. Buttons follow when the event is over, menus before the next one.
  void ActionsChanged() { fButtonsAreOld = fMenusAreOld = true; }
  void UpdateOldButtons();
  void UpdateOldMenus();
  bool UpdateButtons();  // of the page, and the navigator. True: one of them changed
  void UpdateMenus();

  // Those of the bar that the form brings along, while it shows in its window.
  void ShowMenus();

  // What is not the entry's own business is left in lastMenuResult.
  void MenuCommand(int32_t command);
  // Of any Edit menu. False: the item is none that edits.
  bool EditMenuCommand(int32_t command);

 private:
  [[nodiscard]] bool StoreTyped();
  void LeaveToOpener(int32_t command);
  void RunMenuItem(int32_t command, const MenuItemRecord& item);

  saisierec& fEntry;
  bool fButtonsAreOld = false, fMenusAreOld = true;
};

}  // namespace zv
