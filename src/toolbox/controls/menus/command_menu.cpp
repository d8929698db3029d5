/*
 * Loads menus with their submenus from resources, and brings their items into line with what a
 * target says about each command. LoadCommandMenu builds the tree; UpdateCommandMenu walks it and
 * calls itself for submenus, so that an inner menu is settled before the item that leads to it,
 * and TidyMenuLines settles the lines last. PopUpCommandMenu does this update itself, lets the
 * user choose and hands the command to the target. An item's command is kept in its reference
 * constant, where 0 means that the item stands for itself.
 */
#include "toolbox/controls/menus/command_menu.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/base/undo_steps.h"
#include "platform/files/resources.h"
#include "resources/toolbox/system.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/pstring.h"

namespace zv {
namespace {

MenuRef SubmenuOf(MenuRef menu, int16_t item) {
  MenuRef submenu = nullptr;
  GetMenuItemHierarchicalMenu(menu, item, &submenu);
  return submenu;
}

bool HasAttribute(MenuRef menu, int16_t item, MenuItemAttribute attribute) {
  uint32_t attributes = 0;
  GetMenuItemAttributes(menu, item, &attributes);
  return (attributes & attribute) != 0;
}

void Enable(MenuRef menu, int16_t item, bool isPossible) {
  (isPossible ? EnableMenuItem : DisableMenuItem)(menu, item);
}

// Items may stand for those of other menus: the program has pairs of their commands.
void NameCommands(MenuRef menu, int16_t id) {
  const Handle pairs = GetResource("mcmd"_4, 1);
  if (!pairs) return;
  ByteReader commands(*pairs, static_cast<size_t>(GetHandleSize(pairs)));
  while (commands.Left() > 0 && commands.Ok()) {
    const int32_t item = commands.S32(), command = commands.S32();
    if (MenuOfCommand(item) == id) SetCommandOfItem(menu, ItemOfCommand(item), command);
  }
}

// A menu that leads to itself gives no item a submenu.
OwnedMenu LoadMenu(int16_t id, std::vector<int16_t>& above) {
  // The path holds just the menus above this one, so one submenu may hang in two branches; it is
  // refused only where it would contain itself.
  if (std::ranges::find(above, id) != above.end()) return nullptr;
  OwnedMenu menu(GetMenu(id));
  if (menu) NameCommands(menu.get(), id);
  above.push_back(id);
  for (int16_t item = 1; item <= CountMenuItems(menu.get()); ++item) {
    int16_t key = 0, submenu = 0;
    GetItemCmd(menu.get(), item, &key);
    if (key != kSubmenuKey) continue;
    // With this key the mark is the ID of the submenu. Both are cleared once read, so that they
    // don't remain as a shortcut and a mark of the item.
    GetItemMark(menu.get(), item, &submenu);
    SetItemCmd(menu.get(), item, 0);
    SetItemMark(menu.get(), item, 0);
    // The temporary owner lets go of the submenu at the end of this statement, so it lives on only
    // by the reference that the item holds.
    SetMenuItemHierarchicalMenu(menu.get(), item, LoadMenu(submenu, above).get());
  }
  above.pop_back();
  return menu;
}

CommandState StateOfStep(bool isPossible, TextId verb, std::string_view name) {
  std::string text = TextOf(verb);
  if (!name.empty()) text.append(" ").append(name);
  return {.isPossible = isPossible, .name = text};
}

// Answers whether it shows.
bool UpdateItem(MenuRef menu, int16_t item, CommandTarget& target) {
  const MenuRef submenu = SubmenuOf(menu, item);
  const bool isGrid = submenu && CountMenuItems(submenu) == 0;  // all its cells are one command
  if (submenu && !isGrid) {
    // The submenu goes first, as the loop below reads the hidden and enabled states that this call
    // sets.
    const bool shows = UpdateCommandMenu(submenu, target);
    bool hasChoice = false;
    for (int16_t inner = 1; inner <= CountMenuItems(submenu); ++inner)
      hasChoice |= !HasAttribute(submenu, inner, kItemHidden) && IsMenuItemEnabled(submenu, inner);
    Enable(menu, item, hasChoice);
    return shows;
  }
  const int32_t command =
      isGrid ? MenuCommand(GetMenuID(submenu), 1) : GetCommandOfItem(menu, item);
  const std::optional<CommandState> state = target.GetCommandState(command);
  // Without a state the item is to be hidden. One that others look after keeps the visibility it
  // has, and its mark, name and enabling aren't touched.
  if (!state || state->isOthers) return state && !HasAttribute(menu, item, kItemHidden);
  constexpr int16_t kMarks[] = {0, kCheckMark, '-'};
  Enable(menu, item, state->isPossible);
  if (isGrid) return true;
  SetItemMark(menu, item, kMarks[state->mark]);
  if (!state->name.empty()) SetMenuItemText(menu, item, PStr<255>(state->name));
  return true;
}

}  // namespace

CommandState GetUndoState(const UndoSteps& steps) {
  return StateOfStep(steps.CanUndo(), kUndoVerbText, steps.GetUndoName());
}
CommandState GetRedoState(const UndoSteps& steps) {
  return StateOfStep(steps.CanRedo(), kRedoVerbText, steps.GetRedoName());
}

OwnedMenu LoadCommandMenu(int16_t id) {
  std::vector<int16_t> above;
  return LoadMenu(id, above);
}

MenuRef FindSubmenu(MenuRef menu, int16_t id) {
  if (!menu || GetMenuID(menu) == id) return menu;
  for (int16_t item = 1; item <= CountMenuItems(menu); ++item)
    if (const MenuRef found = FindSubmenu(SubmenuOf(menu, item), id)) return found;
  return nullptr;
}

// One that stays as it is doesn't have the menu bar drawn anew.
void ShowMenuItem(MenuRef menu, int16_t item, bool shows) {
  constexpr uint32_t kHidden = kItemHidden;
  // Equal means that something must change: the item is to show and is hidden, or the reverse.
  if (shows == HasAttribute(menu, item, kItemHidden))
    ChangeMenuItemAttributes(menu, item, shows ? 0 : kHidden, shows ? kHidden : 0);
}

bool TidyMenuLines(MenuRef menu) {
  bool hasItem = false;
  int16_t line = 0;  // the last one, while no item has followed it
  // A line waits until an item follows it. With A, line, line, B, line: the second line hides the
  // first, B shows the second, and the last is hidden after the loop. A line before the first item
  // goes too, as hasItem is still false.
  for (int16_t item = 1; item <= CountMenuItems(menu); ++item) {
    if (HasAttribute(menu, item, kItemSeparator)) {
      ShowMenuItem(menu, std::exchange(line, item), false);
    } else if (!HasAttribute(menu, item, kItemHidden)) {
      ShowMenuItem(menu, std::exchange(line, int16_t{0}), hasItem);
      hasItem = true;
    }
  }
  ShowMenuItem(menu, line, false);
  return hasItem;
}

bool UpdateCommandMenu(MenuRef menu, CommandTarget& target) {
  for (int16_t item = 1; item <= CountMenuItems(menu); ++item)
    if (!HasAttribute(menu, item, kItemSeparator))
      ShowMenuItem(menu, item, UpdateItem(menu, item, target));
  return TidyMenuLines(menu);
}

bool PopUpCommandMenu(MenuRef menu, Point place, CommandTarget& target) {
  if (!UpdateCommandMenu(menu, target)) return false;
  const int32_t choice = PopUpMenuSelect(menu, place.v, place.h, 0);
  // The choice may come from a submenu, so the menu that holds the item is looked up by the upper
  // half.
  const MenuRef chosen = choice ? FindSubmenu(menu, MenuOfCommand(choice)) : nullptr;
  if (chosen) target.DoCommand(GetCommandOfItem(chosen, ItemOfCommand(choice)));
  return chosen != nullptr;
}

void SetCommandOfItem(MenuRef menu, int16_t item, int32_t command) {
  SetMenuItemRefCon(menu, item, command);
}

int32_t GetCommandOfItem(MenuRef menu, int16_t item) {
  intptr_t command = 0;
  GetMenuItemRefCon(menu, item, &command);
  // Item 3 of menu 1800 without a command of its own gives 1800 << 16 | 3, which is 117964803.
  return command ? static_cast<int32_t>(command) : MenuCommand(GetMenuID(menu), item);
}

}  // namespace zv
