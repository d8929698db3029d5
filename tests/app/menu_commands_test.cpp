// Menu items and what is done for them belong together.
#include <algorithm>
#include <iterator>
#include <set>

#include "design/common/design_commands.h"
#include "forms/runtime/userenv/user_commands.h"
#include "shell/application_menus.h"
#include "tests/app/program_fixture.h"

namespace zv {
namespace {

using MenuCommandsTest = ProgramTest;

// "Records/Show All" of all items that don't lead to others.
void ForEachItem(MenuRef menu, const std::function<void(int32_t, const std::string&)>& visit) {
  Str255 title;
  const std::string path = std::string(PView(GetMenuTitle(menu, title))) + "/";
  for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
    MenuRef submenu = nullptr;
    uint32_t attributes = 0;
    GetMenuItemHierarchicalMenu(menu, item, &submenu);
    GetMenuItemAttributes(menu, item, &attributes);
    if (submenu) {
      ForEachItem(submenu, visit);
    } else if (!(attributes & kItemSeparator)) {
      Str255 text;
      GetMenuItemText(menu, item, text);
      PView name(text);
      if (name.ends_with('\xC9')) name.remove_suffix(1);  // the dots of those that open a dialog
      visit(MenuCommand(GetMenuID(menu), item), path + std::string(name));
    }
  }
}

void ForEachItem(ApplicationBar number,
                 const std::function<void(int32_t, const std::string&)>& visit) {
  const Counted<VZvMenuBar> bar = GetApplicationMenuBar(number);
  for (int16_t position = 1; const MenuRef menu = bar->GetSubmenu(position); ++position)
    if (GetMenuID(menu) != kAppleMenuId && GetMenuID(menu) != kWindowsMenuId)
      ForEachItem(menu, visit);
}

// Those that wait for a room of their own. Whoever builds it takes them out here.
const std::set<std::string> kNotServedYet = {
    "User: Import/From a File", "User: Import/From an ODBC Source",
    "User: Export/To a File",   "User: Export/To an ODBC Source",
    "User: Run/Debugger",

    "Design: New/Table",        "Design: File/Page Setup",
    "Design: Run/Debugger",
};

TEST_F(MenuCommandsTest, AreServedWhenTheyStandInAMenu) {
  BuildApplicationMenus();
  std::set<std::string> idle;
  ForEachItem(kStandardBar, [&](int32_t command, const std::string& path) {
    const bool isForText = MenuOfCommand(command) == kUserEditMenuId;
    if (!isForText && !IsUserCommandServed(command)) idle.insert("User: " + path);
  });
  ForEachItem(kDesignBar, [&](int32_t command, const std::string& path) {
    // Editors do what is theirs, and show the menu then.
    constexpr std::string_view kMenusOfEditors[] = {
        "Method/", "Macros/",     "Object/",   "Align/", "Form/",       "Show/", "Font/", "Text/",
        "Fill/",   "Line Width/", "Patterns/", "Line/",  "Go to Page/", "List/", "Item/"};
    const bool isForEditor = std::ranges::any_of(
        kMenusOfEditors, [&](std::string_view menu) { return path.starts_with(menu); });
    if (!isForEditor && !IsDesignCommandServed(command)) idle.insert("Design: " + path);
  });
  std::set<std::string> forgotten;
  std::ranges::set_difference(idle, kNotServedYet, std::inserter(forgotten, forgotten.end()));
  EXPECT_EQ(forgotten, std::set<std::string>());
}

}  // namespace
}  // namespace zv
