// The commands of menus. Each is one line in a source `menus.rtx` below resources/, with its name,
// key, icon and constant:
//
//   'MENU' 1800 menu "Records" {
//     "Show All" key G as ShowAll;
//     "Search" submenu 181;
//   }
//
// The build makes a header beside it ("resources/shell/menus.h"), where kShowAllCommand stands for
// the line. Menu bars, menus under the mouse and tips are all made of these lines. A window says as
// a CommandTarget what it does with them:
//
//   const OwnedMenu menu = LoadCommandMenu(1800);
//   UpdateCommandMenu(menu.get(), window);        // whenever its state has changed
//   window.DoCommand(MenuSelect(event.where));    // what was chosen in the bar
//   PopUpCommandMenu(menu.get(), mouse, window);  // or under the mouse
//
// An item under the mouse names the command that it stands for, as the menu bar has it:
//
//   'MENU' 601 menu "Picture" { "Cut" for CutDesign; }
//
// A command that is new in a menu goes where its number is free: scripts, plug-ins and peers know
// commands by menu and place.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <type_traits>

#include "platform/ui/ui_menus.h"

namespace zv {

class UndoSteps;

struct MenuReleaser {
  void operator()(MenuRef menu) const { ReleaseMenu(menu); }
};
using OwnedMenu = std::unique_ptr<std::remove_pointer_t<MenuRef>, MenuReleaser>;

// As the platform tells a choice.
constexpr int32_t MenuCommand(int16_t menu, int16_t item) { return menu << 16 | item; }
constexpr int16_t MenuOfCommand(int32_t command) { return static_cast<int16_t>(command >> 16); }
constexpr int16_t ItemOfCommand(int32_t command) { return static_cast<int16_t>(command); }

struct CommandState {
  enum Mark : uint8_t { kUnmarked, kMarked, kMixed };
  bool isPossible = true;
  Mark mark = kUnmarked;
  std::string name = {};  // in place of the one in the resource: "Undo Move"; empty: as it is
  bool isOthers = false;  // somebody else looks after its item
};

// "Undo Move" and "Redo Move", possible or not.
CommandState GetUndoState(const UndoSteps& steps);
CommandState GetRedoState(const UndoSteps& steps);

class CommandTarget {
 public:
  // None: nobody does it, and its item doesn't show.
  virtual std::optional<CommandState> GetCommandState(int32_t command) = 0;
  virtual bool DoCommand(int32_t command) = 0;  // false: it is none of this target's

 protected:
  ~CommandTarget() = default;
};

// With its submenus. Null: there is none.
OwnedMenu LoadCommandMenu(int16_t id);
// The menu itself, or one that its items lead to. Null: none.
MenuRef FindSubmenu(MenuRef menu, int16_t id);

// Asks about each item; one with a submenu is as good as the best in there. Answers whether any
// shows.
bool UpdateCommandMenu(MenuRef menu, CommandTarget& target);

void ShowMenuItem(MenuRef menu, int16_t item, bool shows);
// Lines then show only between items that do. Answers whether there is any.
bool TidyMenuLines(MenuRef menu);

// At a place on the screen; what the user chooses there is done. False: nothing was chosen.
bool PopUpCommandMenu(MenuRef menu, Point place, CommandTarget& target);

// An item may stand for a command of its own, as in the menus of areas.
void SetCommandOfItem(MenuRef menu, int16_t item, int32_t command);
int32_t GetCommandOfItem(MenuRef menu, int16_t item);

}  // namespace zv
