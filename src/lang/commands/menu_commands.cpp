/*
 * Handlers for the language's menu commands. Most begin by building an argument object that
 * resolves the process, the menu and, if needed, the item; a handler whose object comes out empty
 * changes nothing or answers an empty value. Items are addressed in two ways: ItemArgument
 * translates an item's number and may lead to the application's menu, while ShownItemArgument
 * takes the place in the menu as it stands. Many of the handlers that change a menu then call
 * ProcInvalMenuBar. InstallMenuCommands registers them all.
 */
#include "lang/commands/menu_commands.h"

#include <algorithm>
#include <string>

#include "data/pseudores/pseudo_res_manager.h"
#include "lang/commands/menu_item_text.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/scheduler/process_table.h"
#include "net/link/keep_alive.h"
#include "net/link/menu_bar_load.h"
#include "net/protocol/resource_types.h"
#include "resources/lang/menu_commands.h"
#include "shell/app_window.h"
#include "shell/application_menus.h"
#include "shell/common_commands.h"
#include "shell/environment.h"
#include "shell/menu_bar.h"
#include "shell/menus/database_menus.h"
#include "shell/session.h"
#include "shell/tool_bar.h"

namespace zv {
namespace {

// The one that an argument names, if it lives; else the running one.
ProcessNumber ArgProcess(const CommandParams& params, int n) {
  const ProcessNumber process = HasArg(params, n) ? ArgLongint(params, n) : 0;
  return GetTaskUser(process) && process > 0 ? process : gProcesses.Current();
}

// A menu of a process; the first argument names it. A process that serves the web has none.
struct MenuArgument {
  explicit MenuArgument(const CommandParams& params, int processArgument)
      : process(ArgProcess(params, processArgument)) {
    // The web test concerns the running process, not the one that the argument names.
    const TaskUser* user = CurrentTaskUser();
    const bool hasMenus = user && !user->isWeb;
    if (hasMenus)
      menu = GetProcessMenu(GetUserMenuIndexFromID(ArgLongint(params, 1), process), process);
  }

  ProcessNumber process;
  UserMenu* menu = nullptr;
};

// An item that may stand in the application's menu; the second argument numbers it. Item 0 is the
// menu itself.
struct ItemArgument : MenuArgument {
  ItemArgument(const CommandParams& params, int processArgument)
      : MenuArgument(params, processArgument) {
    const int32_t number = ArgLongint(params, 2);
    isMenu = number == 0;
    // A negative position means that the item stands in the application's menu, 0 that there is no
    // such item. In the second case the menu is cleared, unless the menu itself was meant, so
    // handlers need to test only the menu.
    if (menu) position = menu->GetPositionOfNumber(number);
    if (!menu || (position == 0 && !isMenu)) menu = nullptr;
  }

  bool IsInApplicationMenu() const { return menu && position < 0; }
  // Only meaningful after IsInApplicationMenu: a position other than that of Quit is taken for
  // Preferences.
  uint32_t ApplicationCommand() const {
    return position == UserMenu::kQuitPosition ? kQuitCommand : kPreferencesCommand;
  }

  int16_t position = 0;
  bool isMenu = false;
};

// An item as it stands in the menu now.
struct ShownItemArgument : MenuArgument {
  ShownItemArgument(const CommandParams& params, int processArgument)
      : MenuArgument(params, processArgument) {
    // The number is a place from 1 to the present count. Anything else leaves position 0 and makes
    // the object false; Menu() may be called only when it is true, since the menu can be null.
    const int32_t item = ArgLongint(params, 2);
    if (menu && item >= 1 && item <= CountMenuItems(menu->Menu()))
      position = static_cast<int16_t>(item);
  }
  explicit operator bool() const { return position > 0; }
  MenuRef Menu() const { return menu->Menu(); }

  int16_t position = 0;
};

// --- Menu bars ---

// The bar of a name, or of the number at its end.
int32_t MenuBarOfName(PView name) {
  // Bars are numbered by their place in gMenuBars, from 1. An id that isn't there gives the size
  // plus 1, which SetMenuBarOfProcess refuses as too large.
  if (const int16_t id = GetPseudoResIDByName(kMenuBarType, name); id != 0)
    return static_cast<int32_t>(std::ranges::find(gMenuBars, id) - gMenuBars.begin()) + 1;
  // "Bar 12" has its last other character at 3, so the digits start at 4 and give 12. In a name of
  // digits alone the search fails with npos, and adding 1 wraps to 0, the whole name. A name
  // without digits at its end gives 0, which is no bar.
  const size_t digits = name.find_last_not_of("0123456789") + 1;
  int32_t number = 0;
  // Capped at each step, so a long row of digits can't overflow.
  for (const char digit : name.substr(digits)) number = std::min(number * 10 + digit - '0', 32767);
  return number;
}

bool IsText(const TypedValue& value) {
  return value.type == kZvText || value.type == kZvAlpha || value.type == kZvString;
}

void SetMenuBarOfProcess(CommandParams& params) {
  constexpr int16_t kNoSuchMenuBar = 31, kMenusNotLoaded = 5;
  PollServer();
  const int32_t bar = IsText(ArgValue(params, 1)) ? MenuBarOfName(ArgText(params, 1).substr(0, 31))
                                                  : ArgLongint(params, 1);
  // The star may stand in place of the process, which is then the running one, or after it.
  const bool keepsItems = HasStar(params, 2) || HasStar(params, 3);
  const ProcessNumber process = HasStar(params, 2) ? gProcesses.Current() : ArgProcess(params, 2);
  // With the star, choosing the bar that is already there does nothing. Without it the change is
  // made all the same, and ChangeMenuBar is told not to keep the items.
  if (keepsItems && bar == GetMenuBarNumber(process)) return;
  // A deleted bar keeps its place in gMenuBars, so its number has to be refused apart from the
  // range.
  if (bar < 1 || bar > std::ssize(gMenuBars) ||
      gMenuBars[static_cast<size_t>(bar - 1)] == kDeletedMenuBar)
    return RaiseError(params, kNoSuchMenuBar);
  if (gUserEnvironmentIsOn && process == kApplicationProcessNumber) return;
  ProcHiliteMenu(0);
  if (const OSErr error = ChangeMenuBar(static_cast<int16_t>(bar), !keepsItems, process))
    return ReportError(kMenusNotLoaded, error);
  if (process == kApplicationProcessNumber && gMainWindow)
    InvalWindowBounds(gMainWindow);  // the bar's picture may stand there
}

void TellMenuBar(CommandParams& params) {
  SetResultLongint(params, GetMenuBarNumber(ArgProcess(params, 1)));
}

void TellMenuChoice(CommandParams& params) {
  constexpr int16_t kFirstDatabaseMenu = 256;
  const int32_t choice = GetProcessMenuChoice();
  int32_t menu = MenuOfCommand(choice);
  int32_t item = ItemOfCommand(choice);
  // A choice in one of the database's menus arrives as id and position; methods get the menu's
  // place in the bar and the item's own number instead.
  if (menu >= kFirstDatabaseMenu) {
    const int16_t position = GetUserMenuIndexFromID(menu);
    if (const UserMenu* own = GetProcessMenu(position))
      item = own->GetNumberOfPosition(static_cast<int16_t>(item));
    const int16_t inMain = CountMainMenus();
    // Menus behind the main ones count from kFirstAddedMenu: with 5 main menus, position 3 stays
    // 3, 6 becomes kFirstAddedMenu and 7 the number after it.
    menu = position > inMain && inMain > 0 ? position - inMain - 1 + kFirstAddedMenu : position;
  }
  // The menu fills the upper 16 bits: menu 2, item 3 gives 131075.
  SetResultLongint(params, menu << 16 | item);
}

void SetAboutItem(CommandParams& params) {
  // In the Menu Manager's notation this adds a dividing line after the item. SetMenuItemText takes
  // its text literally and would show the characters, so they are removed.
  constexpr std::string_view kAddedLine = ";(-";
  std::string_view text = ArgText(params, 1).substr(0, 80);
  if (text.ends_with(kAddedLine)) text.remove_suffix(kAddedLine.size());
  if (const MenuRef apple = GetApplicationMenu(kAppleMenuId))
    SetMenuItemText(apple, 1, PStr<80>(text.empty() ? std::string_view("  ") : text));
  SetAboutMethod(PStr<30>(ArgText(params, 2)));
}

// --- Items, also those in the application's menu ---

template <bool kEnable>
void EnableItem(CommandParams& params) {
  const ItemArgument item(params, 3);
  if (!item.menu) return;
  // Quit and Preferences aren't in the menu's own MenuRef, so they are switched through the
  // process's menu bar. For other items the position goes to the toolbox, where 0 stands for the
  // whole menu.
  if (item.IsInApplicationMenu()) {
    auto* bar = static_cast<VZvMenuBar*>(GetProcessMenuBar(item.process));
    if (bar && item.position == UserMenu::kQuitPosition) bar->EnableQuit(kEnable);
    if (bar && item.position == UserMenu::kPreferencesPosition) bar->EnablePreferences(kEnable);
  } else {
    (kEnable ? EnableMenuItem : DisableMenuItem)(item.menu->Menu(), item.position);
  }
  ProcInvalMenuBar();
}

void SetMark(CommandParams& params) {
  const ItemArgument item(params, 4);
  const std::string_view text = ArgText(params, 3);
  // Only the first character counts; an empty text gives 0, which removes the mark.
  const auto mark = text.empty() ? uint8_t{0} : static_cast<uint8_t>(text[0]);
  if (!item.menu || item.isMenu) return;
  if (item.IsInApplicationMenu()) {
    // A null menu makes the toolbox look for the command from the root menu.
    SetMenuCommandMark(nullptr, item.ApplicationCommand(), mark);
  } else {
    // The order matters: CheckMenuItem sets the standard check mark, which SetItemMark then
    // replaces with the character asked for.
    CheckMenuItem(item.menu->Menu(), item.position, mark != 0);
    SetItemMark(item.menu->Menu(), item.position, mark);
  }
  ProcInvalMenuBar();
}

void TellMark(CommandParams& params) {
  const ItemArgument item(params, 3);
  int16_t mark = 0;
  if (item.IsInApplicationMenu()) {
    UniChar character = 0;
    GetMenuCommandMark(nullptr, item.ApplicationCommand(), &character);
    mark = static_cast<int16_t>(character);
  } else if (item.menu && !item.isMenu) {
    GetItemMark(item.menu->Menu(), item.position, &mark);
  }
  const char character = static_cast<char>(mark);
  // Mark 0 means none, and the length of 0 makes that an empty text.
  SetResultText(params, std::string_view(&character, mark ? 1 : 0));
}

void SetText(CommandParams& params) {
  const ItemArgument item(params, 4);
  // The menu itself and the items in the application's menu keep their text.
  if (!item.menu || item.isMenu || item.IsInApplicationMenu()) return;
  SetMenuItemText(item.menu->Menu(), item.position, PStr<80>(ArgText(params, 3)));
  ProcInvalMenuBar();
}

// --- Items, as they stand in the menu ---

void TellTitle(CommandParams& params) {
  const MenuArgument argument(params, 2);
  Str255 title = {0};
  if (argument.menu) GetMenuTitle(argument.menu->Menu(), title);
  SetResultText(params, PView(title));
}

void TellItemCount(CommandParams& params) {
  const MenuArgument argument(params, 2);
  SetResultLongint(params, argument.menu ? CountMenuItems(argument.menu->Menu()) : 0);
}

void TellText(CommandParams& params) {
  const ShownItemArgument item(params, 3);
  Str255 text = {0};
  if (item) GetMenuItemText(item.Menu(), item.position, text);
  SetResultText(params, PView(text));
}

void SetKey(CommandParams& params) {
  const ShownItemArgument item(params, 4);
  // The key is one byte; higher bits of the argument are dropped.
  if (item) SetItemCmd(item.Menu(), item.position, static_cast<uint8_t>(ArgLongint(params, 3)));
}

void TellKey(CommandParams& params) {
  const ShownItemArgument item(params, 3);
  int16_t key = 0;
  if (item) GetItemCmd(item.Menu(), item.position, &key);
  SetResultLongint(params, key);
}

void SetStyle(CommandParams& params) {
  const ShownItemArgument item(params, 4);
  if (item) SetItemStyle(item.Menu(), item.position, static_cast<uint8_t>(ArgLongint(params, 3)));
}

void TellStyle(CommandParams& params) {
  const ShownItemArgument item(params, 3);
  uint8_t style = 0;
  if (item) GetItemStyle(item.Menu(), item.position, &style);
  SetResultLongint(params, style);
}

// Who adds the elements of an array one by one takes the chosen number for one of them, also behind
// an empty one.
std::string ArgItems(const CommandParams& params, int32_t number) {
  // For the array "A", "", "C", leaving out the empty element would make "C" the second item,
  // though its index is 3.
  const std::string items(ArgText(params, number));
  return items.empty() || items == "\1" ? ";" : items;
}

void AppendItems(CommandParams& params) {
  const MenuArgument argument(params, 3);
  if (!argument.menu) return;
  AppendMenuItemsFromText(argument.menu->Menu(), ArgItems(params, 2));
  ProcInvalMenuBar();
}

void InsertItems(CommandParams& params) {
  const ShownItemArgument item(params, 4);
  if (!item) return;
  // The toolbox inserts behind the given position, so the new item follows the one named.
  InsertMenuItem(item.Menu(), PStr<255>(ArgItems(params, 3)), item.position);
  ProcInvalMenuBar();
}

void DeleteItem(CommandParams& params) {
  const ShownItemArgument item(params, 3);
  if (!item) return;
  // Items behind it move up by one, so a method that deletes several by position should start from
  // the last.
  DeleteMenuItem(item.Menu(), item.position);
  ProcInvalMenuBar();
}

// --- The bar itself ---

void HideBar(CommandParams&) { ProcHideMenuBar(); }
void ShowBar(CommandParams&) { ProcShowMenuBar(); }

// A handler receives nothing but its parameters, so the direction is fixed at compile time and
// each command gets its own instance.
template <bool kShow>
void ShowPictures(CommandParams&) {
  ShowMenuPictures(kShow);
}

}  // namespace

void InstallMenuCommands() {
  RegisterCommand(kShowToolBarCommand, ShowPictures<true>);
  RegisterCommand(kHideToolBarCommand, ShowPictures<false>);
  RegisterCommand(kSetMenuBarCommand, SetMenuBarOfProcess);
  RegisterCommand(kMenuBarCommand, TellMenuBar);
  RegisterCommand(kMenuSelectedCommand, TellMenuChoice);
  RegisterCommand(kSetAboutItemCommand, SetAboutItem);
  RegisterCommand(kMenuTitleCommand, TellTitle);
  RegisterCommand(kCountMenuItemsCommand, TellItemCount);
  RegisterCommand(kEnableMenuItemCommand, EnableItem<true>);
  RegisterCommand(kDisableMenuItemCommand, EnableItem<false>);
  RegisterCommand(kSetMenuItemMarkCommand, SetMark);
  RegisterCommand(kMenuItemMarkCommand, TellMark);
  RegisterCommand(kSetMenuItemCommand, SetText);
  RegisterCommand(kMenuItemCommand, TellText);
  RegisterCommand(kSetMenuItemKeyCommand, SetKey);
  RegisterCommand(kMenuItemKeyCommand, TellKey);
  RegisterCommand(kSetMenuItemStyleCommand, SetStyle);
  RegisterCommand(kMenuItemStyleCommand, TellStyle);
  RegisterCommand(kAppendMenuItemsCommand, AppendItems);
  RegisterCommand(kInsertMenuItemsCommand, InsertItems);
  RegisterCommand(kDeleteMenuItemCommand, DeleteItem);
  RegisterCommand(kShowMenuBarCommand, ShowBar);
  RegisterCommand(kHideMenuBarCommand, HideBar);
  // Runs when a process ends, so that a bar it has hidden doesn't stay hidden after it.
  AtProcessEnd(kReleaseListsStep, ShowMenuBarHiddenBy);
}

}  // namespace zv
