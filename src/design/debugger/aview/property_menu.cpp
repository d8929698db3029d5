#include "design/debugger/aview/property_menu.h"

#include "data/structure/chooser_menus.h"

namespace zv {

OwnedMenu LoadMenuWithCommands(int16_t id, int32_t themes) {
  constexpr int16_t kThemesMenu = 9;  // those of the themes follow it
  OwnedMenu menu = LoadCommandMenu(id);
  for (int16_t item = 1; menu && item <= CountMenuItems(menu.get()); ++item)
    if (GetCommandOfItem(menu.get(), item) == themes)
      SetMenuItemHierarchicalMenu(menu.get(), item, BuildCommandThemeMenu(kThemesMenu).get());
  return menu;
}

}  // namespace zv
