// A menu from inside, for the platform's own files.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/ui/ui_event_targets.h"
#include "platform/ui/ui_menus.h"

namespace zv {

struct HostInput;

struct MenuItem {
  std::u16string text;
  std::string bytes;  // as the program gave it; empty when it gave UTF-16
  uint32_t encoding = 0;
  uint32_t attributes = kItemNotPreviousAlternate;
  uint32_t commandID = 0;
  UniChar mark = 0;
  int16_t key = 0;  // a character, or a key code
  bool virtualKey = false;
  uint8_t modifiers = 0;
  uint8_t style = 0;
  int16_t icon = 0;
  MenuObject* submenu = nullptr;  // retained
  intptr_t refCon = 0;

  void SetText(std::string_view given);  // in the item's encoding
  bool IsSeparator() const { return attributes & kItemSeparator; }
  bool IsHidden() const { return attributes & kItemHidden; }
};

struct MenuObject {
  MenuObject(int16_t menuID, uint32_t menuAttributes);
  ~MenuObject();

  int16_t id;
  uint32_t attributes;
  int32_t count = 1;
  std::u16string title;
  bool enabled = true;
  std::vector<MenuItem> items;
  std::vector<MenuObject*> hierarchical;  // of a root menu: menus that aren't in the bar, retained
  MenuDefinition definition = nullptr;
  int16_t width = 0, height = 0;
  int16_t font = 0;
  uint16_t fontSize = 0;  // 0: the look's font
  EventTargetObject target;

  MenuItem* Item(int item) {
    return item >= 1 && item <= static_cast<int>(items.size())
               ? &items[static_cast<size_t>(item - 1)]
               : nullptr;
  }
};

inline MenuObject* Retained(MenuObject* menu) {
  RetainMenu(menu);
  return menu;
}

MenuObject* UiRootMenu();
// Preferences and Quit, which every bar has.
MenuObject* UiApplicationMenu();
MenuObject* UiHelpMenu();

// Attached to the item, or named by its mark.
MenuObject* UiSubmenuOf(const MenuItem& item);
bool UiCanChoose(const MenuObject& menu, const MenuItem& item);

// Tells the handlers of a chosen item's command: those of its menu, of the menus that lead to it
// from `top` (null: the menu bar) and of the application. True when the choice is done with.
bool UiSendMenuCommand(MenuObject* top, MenuObject& menu, int item);
constexpr int32_t UiMenuChoice(const MenuObject& menu, int item) {
  return static_cast<int32_t>(static_cast<uint32_t>(menu.id) << 16 | static_cast<uint32_t>(item));
}

// A data change that the screen must follow.
void UiMenuBarChanged();
// Where the title of a menu stands in the bar, global; empty when it doesn't.
Rect UiTitleOfMenu(const MenuObject* menu);
// The menus of the bar as they are shown, the first one the application's own.
std::vector<MenuObject*> UiShownMenus();

// What a key opens: F10 the first menu, Alt with a letter the one whose title begins with it. Null:
// nothing. The program sees a press on the title.
MenuObject* UiMenuOfKey(const HostInput& input);
// Whether the press that the program takes next came from such a key, or an item was chosen by its
// own.
void UiNoteMenuKey(bool isKey);

// A script's answer to the menu that is being tracked; `popup` null: the menu bar. The item 0:
// none.
bool UiTakeMenuAnswer(MenuObject* popup, MenuObject** menu, int* item);

}  // namespace zv
