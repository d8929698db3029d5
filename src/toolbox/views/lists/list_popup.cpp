/*
 * Builds a menu with submenus from a list's items, lets the user choose, and makes the choice the
 * selected item. The menus are made anew for each call and go when it returns. They come from the
 * items, but the check mark's place is counted from the rows, so the rows have to be current
 * first.
 */
#include <memory>
#include <vector>

#include "platform/draw/draw_port.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/core/pstring.h"
#include "toolbox/views/lists/list_services.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

// The rows of a list as a menu with submenus. A choice tells its menu by the number.
class ListMenu {
 public:
  explicit ListMenu(const HList& list) : fList(list) { Add(list.items.first); }

  MenuRef Top() const { return fMenus.front().get(); }
  HListItem* ItemOf(int32_t choice) const {
    // The high 16 bits are the menu number, the low 16 the place in it. With 991 and 2, the second
    // menu made is asked for its second item. A number below 990 wraps to a huge index and fails
    // the size test.
    const auto menu = static_cast<size_t>((choice >> 16) - kFirstMenu);
    intptr_t item = 0;
    if (choice > 0 && menu < fMenus.size()) {
      GetMenuItemRefCon(fMenus[menu].get(), static_cast<int16_t>(choice), &item);
    }
    return reinterpret_cast<HListItem*>(item);
  }

 private:
  static constexpr int16_t kFirstMenu = 990;

  MenuRef Add(HListItem* first) {
    // Taken before the submenus are added, so that number minus kFirstMenu stays this menu's index
    // in fMenus.
    const auto number = static_cast<int16_t>(kFirstMenu + fMenus.size());
    const MenuRef menu = NewMenu(number, ""_p);
    fMenus.emplace_back(menu);
    SetMenuFont(menu, fList.options.font, fList.options.size);
    for (HListItem* item = first; item; item = item->next) {
      constexpr int32_t kLongestText = 80;
      AppendMenuItemText(menu, PStr<kLongestText>(item->text));
      const auto place = static_cast<int16_t>(CountMenuItems(menu));
      SetMenuItemRefCon(menu, place, reinterpret_cast<intptr_t>(item));
      if (HListItem* children = HListGetChildren(*item)) {
        SetMenuItemHierarchicalMenu(menu, place, Add(children));
      }
    }
    return menu;
  }

  const HList& fList;
  std::vector<OwnedMenu> fMenus;
};

}  // namespace

void HListPopUpMenu(HList& list) {
  HListRebuildIfNeeded(list);
  const ListMenu menu(list);
  int16_t selected = 1;
  if (list.selectedRow) {
    selected = 0;
    // A selected row inside a branch checks its top-level ancestor: with levels 0, 1, 1, 0 and row
    // 3 selected, the count is 1.
    for (int32_t row = 1; row <= list.selectedRow; ++row) {
      if (list.rows[row - 1].level == 0) ++selected;
    }
    CheckMenuItem(menu.Top(), selected, true);
  }
  Point corner{list.view.frame.top, list.view.frame.left};
  LocalToGlobal(&corner);
  HListItem* chosen = menu.ItemOf(PopUpMenuSelect(menu.Top(), corner.v, corner.h, selected));
  if (!chosen) return;
  list.changes.byUser = list.changes.selection = true;
  HListSelectItem(list, *chosen);
  gListServices.Invalidate(list.view.window, list.view.frame);
}

}  // namespace zv
