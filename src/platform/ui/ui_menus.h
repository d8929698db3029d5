// Menus: their items, the menu bar, and the tracking of a choice.
//
// A menu bar is a menu whose items' submenus are the menus of the bar: the root menu. Items count
// from 1; item 0 is the menu itself. Menus are counted references.
#pragma once

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

struct CFString;

enum MenuItemAttribute : uint32_t {
  kItemDisabled = 1,
  kItemIconDisabled = 2,
  kItemDynamic = 8,
  kItemNotPreviousAlternate = 16,
  kItemHidden = 32,
  kItemSeparator = 64,
  kItemIgnoreMeta = 0x100,  // the text is taken literally
};

constexpr int16_t kHierarchicalMenu = -1;  // "before" of menus that are not in the bar
constexpr int16_t kSubmenuKey = 27;        // command key of an item whose mark is a menu id
constexpr uint8_t kCheckMark = 18;
constexpr uint32_t kQuitCommand = "quit"_4;
constexpr uint32_t kPreferencesCommand = "pref"_4;

// The caller owns what New, Create, Get and Duplicate answer, and releases it.
MenuRef NewMenu(int16_t id, ConstStr255Param title);
OSStatus CreateNewMenu(int16_t id, uint32_t attributes, MenuRef* out);
MenuRef GetMenu(int16_t resourceID);
OSStatus DuplicateMenu(MenuRef menu, MenuRef* out);  // the copy has the same submenus
OSStatus RetainMenu(MenuRef menu);
OSStatus ReleaseMenu(MenuRef menu);
void DisposeMenu(MenuRef menu);  // one release
Boolean IsValidMenu(MenuRef menu);

// A menu that draws itself. `rect` is global; `point` too. What `data` is depends on the message.
enum MenuDefinitionMessage : int16_t {
  kMenuDraw = 0,
  kMenuSize = 2,        // sets width and height of the menu
  kMenuPopUp = 3,       // places `rect` for the point
  kMenuThemeQuery = 7,  // uint16_t: 0x7473 when drawn by the theme
  kMenuInit = 8,
  kMenuDispose = 9,
  kMenuFindItem = 10,    // MenuTrackingData; repeated while the mouse is down
  kMenuHiliteItem = 11,  // MenuHiliteData
};
struct MenuTrackingData {
  MenuRef menu;
  uint16_t itemSelected;
  Rect itemRect;  // global
};
struct MenuHiliteData {
  uint16_t previousItem, newItem;
};
using MenuDefinition = void (*)(int16_t message, MenuRef menu, Rect* rect, Point point, void* data);
OSStatus CreateCustomMenu(MenuDefinition definition, int16_t id, uint32_t attributes, MenuRef* out);

MenuRef AcquireRootMenu();  // retained for the caller
OSStatus SetRootMenu(MenuRef menu);
void ClearMenuBar();

// In front of the menu with that id; 0: at the end; kHierarchicalMenu: not in the bar. The bar
// retains the menu.
void InsertMenu(MenuRef menu, int16_t beforeID);
void DeleteMenu(int16_t id);
MenuRef GetMenuHandle(int16_t id);  // in the bar, in submenus, among hierarchical menus

void DrawMenuBar();
bool IsMenuBarPressedByKey();  // the last press in it stood for a key, such as F10
void InvalMenuBar();
void HiliteMenu(int16_t id);  // 0: none
void HideMenuBar();
void ShowMenuBar();
int16_t GetMBarHeight();  // 0 while hidden

// The Help menu stands at the end of the bar while it has items; those from `firstItem` on are the
// program's.
constexpr int16_t kHelpMenuID = -16490;
OSStatus HMGetHelpMenu(MenuRef* menu, uint16_t* firstItem);

int16_t GetMenuID(MenuRef menu);
void SetMenuID(MenuRef menu, int16_t id);
StringPtr GetMenuTitle(MenuRef menu, StringPtr title);
OSStatus SetMenuTitle(MenuRef menu, ConstStr255Param title);
OSStatus SetMenuFont(MenuRef menu, int16_t font, uint16_t size);
OSStatus GetMenuFont(MenuRef menu, int16_t* font, uint16_t* size);
void CalcMenuSize(MenuRef menu);
void SetMenuWidth(MenuRef menu, int16_t width);
void SetMenuHeight(MenuRef menu, int16_t height);

// Texts with metacharacters: ";" or return between items, "!" mark, "(" disabled, "(-" separator,
// "/" command key, "<" style, "^" icon. A text that begins with "-" is a separator.
void AppendMenu(MenuRef menu, ConstStr255Param items);
void InsertMenuItem(MenuRef menu, ConstStr255Param items, int16_t after);
OSStatus AppendMenuItemText(MenuRef menu, ConstStr255Param text);  // literally
OSStatus AppendMenuItemTextWithCFString(MenuRef menu, const CFString* text, uint32_t attributes,
                                        uint32_t commandID, uint16_t* item);
void DeleteMenuItem(MenuRef menu, int16_t item);
OSStatus DeleteMenuItems(MenuRef menu, uint16_t first, int32_t count);
uint16_t CountMenuItems(MenuRef menu);
void AppendResMenu(MenuRef menu, ResType type);  // names of resources; 'FONT': font families

void GetMenuItemText(MenuRef menu, int16_t item, StringPtr text);
void SetMenuItemText(MenuRef menu, int16_t item, ConstStr255Param text);
OSStatus SetMenuItemTextEncoding(MenuRef menu, int16_t item, uint32_t encoding);

void GetItemMark(MenuRef menu, int16_t item, int16_t* mark);
void SetItemMark(MenuRef menu, int16_t item, int16_t mark);  // 0: none
void CheckMenuItem(MenuRef menu, int16_t item, Boolean check);
void GetItemStyle(MenuRef menu, int16_t item, uint8_t* style);
void SetItemStyle(MenuRef menu, int16_t item, int16_t style);
void SetItemIcon(MenuRef menu, int16_t item, int16_t icon);
void GetItemCmd(MenuRef menu, int16_t item, int16_t* key);
void SetItemCmd(MenuRef menu, int16_t item, int16_t key);
OSStatus SetMenuItemCommandKey(MenuRef menu, int16_t item, Boolean virtualKey, uint16_t key);
// 1 Shift, 2 Option, 4 Control, 8 without Command.
OSStatus SetMenuItemModifiers(MenuRef menu, int16_t item, uint8_t modifiers);

void EnableMenuItem(MenuRef menu, int16_t item);
void DisableMenuItem(MenuRef menu, int16_t item);
Boolean IsMenuItemEnabled(MenuRef menu, int16_t item);
OSStatus ChangeMenuItemAttributes(MenuRef menu, int16_t item, uint32_t set, uint32_t clear);
OSStatus GetMenuItemAttributes(MenuRef menu, int16_t item, uint32_t* attributes);

OSStatus SetMenuItemHierarchicalMenu(MenuRef menu, int16_t item, MenuRef submenu);  // null: none
OSStatus GetMenuItemHierarchicalMenu(MenuRef menu, int16_t item, MenuRef* submenu);
OSStatus SetMenuItemRefCon(MenuRef menu, int16_t item, intptr_t refCon);
OSStatus GetMenuItemRefCon(MenuRef menu, int16_t item, intptr_t* refCon);

// Items by command. `menu` null: the root menu. Quit and Preferences stand in the application menu.
OSStatus SetMenuItemCommandID(MenuRef menu, int16_t item, uint32_t commandID);
void EnableMenuCommand(MenuRef menu, uint32_t commandID);
void DisableMenuCommand(MenuRef menu, uint32_t commandID);
Boolean IsMenuCommandEnabled(MenuRef menu, uint32_t commandID);
OSStatus GetIndMenuItemWithCommandID(MenuRef menu, uint32_t commandID, uint32_t index,
                                     MenuRef* outMenu, uint16_t* outItem);
OSStatus GetMenuCommandMark(MenuRef menu, uint32_t commandID, UniChar* mark);
OSStatus SetMenuCommandMark(MenuRef menu, uint32_t commandID, UniChar mark);

// A choice: menu id << 16 | item; 0: none. The title of a choice stays highlighted.
int32_t MenuSelect(Point global);
// The item whose command key was pressed; 0 when its command was handled. May be asked again about
// the same event: that sends no command a second time.
int32_t MenuEvent(const EventRecord* event);
// Opens with `item` at the given place, as far as the screen allows.
int32_t PopUpMenuSelect(MenuRef menu, int16_t top, int16_t left, int16_t item);

}  // namespace zv
