// Menus of the commands that a frame, or the area around it, has: what opens under the mouse, or
// below a button. Made for one choice.
//
//   VTextMenu menu(*this);
//   menu.Load(file, 600);                             // 'XMNU', or item by item:
//   menu.AddItem({.command = kBold, .isSwitch = true});
//   menu.PopUp(place);
//
// An item shows its command: its name, its state and its key. A choice changes the value of a
// switch and sends the command's number to the frame.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/draw/draw_types.h"
#include "platform/ui/menu_place.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/core/pstring.h"
#include "toolbox/views/frames/frame.h"

namespace zv {

class ResourceSource;
class VCustomMenu;

class VTextMenu final : private CommandTarget {
 public:
  struct Item {
    int32_t command = 0;
    PStr<255> title = {};   // empty: the command's name
    bool isSwitch = false;  // the command's value is 1 or 0, and a mark
    int16_t icon = 0;       // 'cicn' 256 and above; 0: none
    int32_t parameter = 0;  // goes with the message
  };

  explicit VTextMenu(VFrame& owner);
  ~VTextMenu();
  VTextMenu(const VTextMenu&) = delete;
  VTextMenu& operator=(const VTextMenu&) = delete;

  void Load(ResourceSource& file, int16_t id);
  void AddItem(const Item& item) { AddItemTo(fMenu.get(), item); }
  void AddLine();
  void AddSubmenu(PView title, std::span<const Item> items);
  // A submenu whose choice becomes the value of the command: a colour, the number of a pattern, the
  // name of a font.
  enum class Values : uint8_t { kColours, kPatterns, kFonts };
  void AddValues(Values kind, const Item& item) { AddValuesTo(fMenu.get(), kind, item); }

  // At a place on the screen. Answers the command that was chosen; 0: none. A menu of nothing but
  // one kind of values is that submenu itself.
  int32_t PopUp(Point place);
  int32_t PopUpAt(const Rect& control, MenuSide side);

 private:
  OwnedMenu LoadMenu(ResourceSource& file, int16_t id, std::vector<int16_t>& above);
  struct ValueMenu {
    Item item;
    std::unique_ptr<VCustomMenu> grid;  // null: of fonts
    OwnedMenu menu;
  };
  void AddItemTo(MenuRef menu, const Item& item);
  void AddValuesTo(MenuRef menu, Values kind, const Item& item);
  static void AddSubmenuTo(MenuRef menu, PView title, MenuRef submenu);
  PStr<255> TitleOf(const Item& item) const;
  VCommand* CommandOf(const Item& item) const;  // null: the owner has no such command, or is gone
  const ValueMenu* OnlyValues() const;          // null: there is more, or none
  bool IsPossible(const ValueMenu& values) const;
  void Choose(const ValueMenu& values, int16_t item);
  void Send(int32_t message, const Item& item);

  // What the platform's items stand for are places in fItems, from 1.
  std::optional<CommandState> GetCommandState(int32_t place) override;
  bool DoCommand(int32_t place) override;

  FrameRef fOwner;
  OwnedMenu fMenu;
  std::vector<Item> fItems;
  std::vector<ValueMenu> fValues;
  int16_t fSubmenus = 0;  // that AddSubmenu made
  int32_t fChosen = 0;
};

void InstallTextMenus();

}  // namespace zv
