// The database runs under menus of its own, in place of the user environment.
#pragma once

namespace zv {

// Filled by whoever builds the menus of databases. Default: there are none.
struct CustomMenus {
  bool (*AreUsable)() = [] { return false; };  // the database has some for the user
  void (*RunApplicationMode)() = [] {};        // until the user leaves them, or quits
};
inline constinit CustomMenus gCustomMenus;

// Meanwhile the main window shows the program's picture, or is out of sight.
void EnterApplicationMode();

}  // namespace zv
