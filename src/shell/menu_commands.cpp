/*
 * Ties together three ways of naming a menu item: a slot, which is the number of a standard
 * command; a command, which joins menu id and item; and the item records of the database's menus.
 * A slot is looked up first among the program's own commands, which depend on the kind of process,
 * and where that gives 0 the database menus of the running process are searched. Commands lead
 * through GetMenuItemOfCommand to a menu and an item that exists. Quit and Preferences differ: the
 * current menu bar keeps their enabled state, so enabling them or asking about it goes there.
 */
#include "shell/menu_commands.h"

#include <algorithm>

#include "platform/ui/ui_menus.h"
#include "resources/toolbox/system.h"
#include "shell/application_menus.h"
#include "shell/environment.h"
#include "shell/menu_bar.h"
#include "shell/menus/database_menus.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

// Where a slot stands in the Edit menu of the design process and in those of the others. The two
// numbers differ for kShowClipboardSlot only: item 13 in the one, item 10 in the others.
struct EditCommandItem {
  CommandSlot slot;
  int16_t designItem, userItem;
};
constexpr EditCommandItem kEditItems[] = {
    {kUndoSlot, 1, 1},  {kRedoSlot, 2, 2},  {kCutSlot, 4, 4},       {kCopySlot, 5, 5},
    {kPasteSlot, 6, 6}, {kClearSlot, 7, 7}, {kSelectAllSlot, 8, 8}, {kShowClipboardSlot, 13, 10},
};

constexpr int32_t kDesignQuit = MenuCommand(1400, 13), kUserQuit = MenuCommand(1700, 11);
constexpr int32_t kDesignPreferences = MenuCommand(1500, 15),
                  kUserPreferences = MenuCommand(1701, 12);

// The user command holds only while an application process has the user environment on. Elsewhere
// the answer is 0, which sends GetSlotCommandOfProcess on to the database's menus.
int32_t FixedCommand(int32_t design, int32_t user) {
  if (IsDesignProcess()) return design;
  return IsApplicationProcess() && gUserEnvironmentIsOn ? user : 0;
}

// The order of the list decides: kPlainEditMenuId is tried only when there is no handle for
// kUserEditMenuId. With neither, the Edit slots have no command.
int16_t UserEditMenu() {
  for (const int16_t menu : {kUserEditMenuId, kPlainEditMenuId}) {
    if (ProcGetMenuHandle(menu)) return menu;
  }
  return 0;
}

int32_t EditCommandOfSlot(const EditCommandItem& item) {
  if (IsDesignProcess()) return MenuCommand(kDesignEditMenuId, item.designItem);
  const int16_t menu = UserEditMenu();
  return menu ? MenuCommand(menu, item.userItem) : 0;
}

// Quit and Preferences stand in the application's menu, whatever command they have.
bool IsFor(int32_t command, CommandSlot slot) {
  // Preferences may have no command, so without the test for 0 an empty command would pass for
  // Preferences.
  return command != 0 && command == GetCommandOfSlot(slot);
}

// Without a current menu bar there is nothing to change, and the two questions below answer false.
void EnableQuit(bool enable) {
  if (VZvMenuBar* bar = GetCurrentMenuBar()) bar->EnableQuit(enable);
}
void EnablePreferences(bool enable) {
  if (VZvMenuBar* bar = GetCurrentMenuBar()) bar->EnablePreferences(enable);
}
bool IsQuitEnabled() {
  const VZvMenuBar* bar = GetCurrentMenuBar();
  return bar && bar->IsQuitEnabled();
}
bool ArePreferencesEnabled() {
  const VZvMenuBar* bar = GetCurrentMenuBar();
  return bar && bar->IsPreferencesEnabled();
}

// --- Items of the database's menus ---

CommandSlot SlotOfItem(const MenuItemRecord& item) {  // 0: it has none
  // Anything outside 1 to kLastCommandSlot becomes 0. EnableMenuItemsFromMap relies on this, as it
  // uses the result unchecked as an index into a SlotMap, whose entries run from 0 to 33.
  return item.action > 0 && item.action <= kLastCommandSlot
             ? static_cast<CommandSlot>(int16_t{item.action})
             : CommandSlot{};
}

void EnableUserMenuItem(const UserMenu& menu, int16_t index, bool enable) {
  // The index counts stored items and the position those in the menu. Position 0 means that the
  // item isn't there; it must not reach EnableMenuItem, for which item 0 is the whole menu.
  const int16_t position = menu.GetMenuItemPositionFromIndex(index);
  if (position >= 1) (enable ? EnableMenuItem : DisableMenuItem)(menu.Menu(), position);
}

bool IsUserMenuItemEnabled(const UserMenu& menu, int16_t index) {
  const int16_t position = menu.GetMenuItemPositionFromIndex(index);
  return position >= 1 && IsMenuItemEnabled(menu.Menu(), position);
}

// The last one that stands for the slot.
int32_t FindSlotCommandInMenus(CommandSlot slot, bool onlyIfEnabled) {
  int32_t command = 0;
  ForEachUserMenuItem([&](UserMenu& menu, int16_t index) {
    if (SlotOfItem(menu.Items()[static_cast<size_t>(index - 1)]) != slot) return false;
    // Quit and Preferences are hidden in the database's own menus, so their state comes from the
    // menu bar and not from an item.
    const bool isEnabled = slot == kQuitSlot          ? IsQuitEnabled()
                           : slot == kPreferencesSlot ? ArePreferencesEnabled()
                                                      : IsUserMenuItemEnabled(menu, index);
    // Each match overwrites the one before, so with `onlyIfEnabled` a disabled last match gives 0
    // even after an enabled one. The command carries kIndexBase + index in place of a position:
    // that also names hidden items, and GetMenuItemIndexFromPosition takes the base off again.
    command = onlyIfEnabled && !isEnabled
                  ? 0
                  : MenuCommand(menu.MenuId(), static_cast<int16_t>(UserMenu::kIndexBase + index));
    return false;
  });
  return command;
}

int32_t GetSlotCommandOfProcess(CommandSlot slot, bool onlyIfEnabled) {
  // GetCommandOfSlot gives Quit a command in every process. FixedCommand is asked instead because
  // its 0 outside the design and user environments lets the search find the database's own Quit
  // item.
  const int32_t command =
      slot == kQuitSlot ? FixedCommand(kDesignQuit, kUserQuit) : GetCommandOfSlot(slot);
  if (command == 0) return FindSlotCommandInMenus(slot, onlyIfEnabled);
  return !onlyIfEnabled || IsCommandEnabled(command) ? command : 0;
}

bool IsSlotEnabled(CommandSlot slot) {
  if (slot == kQuitSlot) return IsQuitEnabled();
  if (slot == kPreferencesSlot) return ArePreferencesEnabled();
  const int32_t command = GetCommandOfSlot(slot);
  // For a slot without a program command, one enabled item in the database's menus is looked for,
  // and the last match decides.
  return command ? IsCommandEnabled(command) : FindSlotCommandInMenus(slot, true) != 0;
}

void EnableProgramCommand(CommandSlot slot, bool enable) {
  if (slot == kQuitSlot) return EnableQuit(enable);
  if (slot == kPreferencesSlot) return EnablePreferences(enable);
  // Command 0, for a slot the program has no item for, finds no menu and changes nothing.
  EnableMenuItemByCommand(GetCommandOfSlot(slot), enable);
}

}  // namespace

// Many slots have no command. Before each key all menus would be searched for them.
MenuRef GetMenuItemOfCommand(int32_t command, int16_t& item) {
  const MenuRef menu = command == 0 ? nullptr : GetApplicationMenu(MenuOfCommand(command));
  item = menu ? ItemOfCommand(command) : int16_t{0};
  // `item` is filled in even when the answer is null, for instance with a number past the end of
  // the menu, so callers must go by the menu. Item 0 is refused because it would stand for the
  // whole menu.
  return menu && item >= 1 && item <= CountMenuItems(menu) ? menu : nullptr;
}

void EnableMenuItemByCommand(int32_t command, bool enable) {
  // This comes before the search for a menu, since the menu bar holds this state even if no menu
  // has the item.
  if (IsFor(command, kQuitSlot)) return EnableQuit(enable);
  if (IsFor(command, kPreferencesSlot)) return EnablePreferences(enable);
  int16_t item;
  if (const MenuRef menu = GetMenuItemOfCommand(command, item))
    (enable ? EnableMenuItem : DisableMenuItem)(menu, item);
}

bool IsCommandEnabled(int32_t command) {
  if (IsFor(command, kQuitSlot)) return IsQuitEnabled();
  if (IsFor(command, kPreferencesSlot)) return ArePreferencesEnabled();
  int16_t item;
  const MenuRef menu = GetMenuItemOfCommand(command, item);
  return menu && IsMenuItemEnabled(menu, item);
}

void CheckMenuItemByCommand(int32_t command, bool check) {
  int16_t item;
  if (const MenuRef menu = GetMenuItemOfCommand(command, item)) CheckMenuItem(menu, item, check);
}

void SetMenuItemTextByCommand(int32_t command, PView text) {
  int16_t item;
  if (const MenuRef menu = GetMenuItemOfCommand(command, item))
    SetMenuItemText(menu, item, PStr<255>(text));
}

constexpr int32_t kToolBarChoice = "Tool"_4;

// Since the button was pressed, the menus may have become others: by its first press, or by a
// method.
int32_t DoMenuSelect(const EventRecord& event) {
  if (event.message != kToolBarChoice) return MenuSelect(event.where);
  // MenuChoiceEvent packs the command into `when`, and the cast brings back the same 32 bits. The
  // item is looked up anew, and a menu that has gone or an item now disabled counts as no choice.
  const auto command = static_cast<int32_t>(event.when);
  const MenuRef menu = ProcGetMenuHandle(MenuOfCommand(command));
  return menu && IsMenuItemEnabled(menu, ItemOfCommand(command)) ? command : 0;
}

EventRecord MenuChoiceEvent(int32_t command) {
  return {.what = kMouseDown, .message = kToolBarChoice, .when = static_cast<uint32_t>(command)};
}

bool DoMenuKey(const EventRecord& event, const std::function<void(int32_t command)>& run) {
  // Without the command key the event isn't offered to the menus at all.
  const int32_t command = event.modifiers & kCommandModifier ? MenuEvent(&event) : 0;
  if (command == 0) return false;
  // A repeated key runs only commands that GetEditItemOfCommand knows. For the others the menu
  // title is still highlighted from MenuEvent and is reset here; the answer stays true, so the key
  // isn't taken as typing.
  if (event.what == kAutoKey && GetEditItemOfCommand(command) == 0)
    ProcHiliteMenu(0);
  else
    run(command);
  return true;
}

int32_t GetCommandOfSlot(CommandSlot slot) {
  // Who closes the program's window quits wherever he is, also without such a menu.
  if (slot == kQuitSlot) return IsDesignProcess() ? kDesignQuit : kUserQuit;
  if (slot == kPreferencesSlot) return FixedCommand(kDesignPreferences, kUserPreferences);
  for (const EditCommandItem& item : kEditItems) {
    if (item.slot == slot) return EditCommandOfSlot(item);
  }
  return 0;
}

int16_t GetEditItemOfCommand(int32_t command) {
  // In an Edit menu the item number is the answer as it stands. A database item is translated
  // through its slot instead: one with kCopySlot answers 5, the `userItem` of Copy.
  if (IsEditMenu(MenuOfCommand(command))) return ItemOfCommand(command);
  const std::optional<MenuItemRecord> own = FindUserMenuItem(command);
  // An item with a method of its own counts as no editing, even if it has a standard slot too.
  if (!own || !own->method.IsEmpty()) return 0;
  const auto* item = std::ranges::find(kEditItems, SlotOfItem(*own), &EditCommandItem::slot);
  return item == std::end(kEditItems) ? int16_t{0} : item->userItem;
}

int32_t GetQuitCommand(bool onlyIfEnabled) {
  return GetSlotCommandOfProcess(kQuitSlot, onlyIfEnabled);
}
int32_t GetPreferencesCommand(bool onlyIfEnabled) {
  return GetSlotCommandOfProcess(kPreferencesSlot, onlyIfEnabled);
}

void EnableCommandSlot(CommandSlot slot, bool enable) {
  SlotMap slots;
  // Entry 0 is left unchanged as well, so items without a slot keep their state.
  slots.fill(kSlotUnchanged);
  slots[slot] = enable ? kSlotEnabled : kSlotDisabled;
  EnableMenuItemsFromMap(slots);
}

void EnableMenuItemsFromMap(const SlotMap& slots) {
  // First the program's own commands, then the database's items, as both may stand for the same
  // slot. Entry 0 has no program command and counts only in the second walk, where items without a
  // slot read it.
  for (int16_t slot = 1; slot <= kLastCommandSlot; ++slot) {
    if (slots[slot] != kSlotUnchanged)
      EnableProgramCommand(static_cast<CommandSlot>(slot), slots[slot] == kSlotEnabled);
  }
  ForEachUserMenuItem([&](UserMenu& menu, int16_t index) {
    const uint8_t state = slots[SlotOfItem(menu.Items()[static_cast<size_t>(index - 1)])];
    if (state <= kSlotEnabled) EnableUserMenuItem(menu, index, state == kSlotEnabled);
    return false;
  });
}

void NameUndoItems(PView undo, PView redo) {
  const auto name = [](CommandSlot slot, PView text, TextId usual) {
    // An empty text brings back the usual one, so a call without arguments resets both items.
    const PStr<255> shown = text.empty() ? GetIndexedString(usual) : PStr<255>(text);
    SetMenuItemTextByCommand(GetCommandOfSlot(slot), shown);
  };
  name(kUndoSlot, undo, kUndoVerbText);
  name(kRedoSlot, redo, kRedoVerbText);
}

void GetCommandSlotStates(const SlotMap& requested, SlotMap& states) {
  for (int16_t slot = 1; slot <= kLastCommandSlot; ++slot) {
    // A state that is already set stays, so whoever fills the map earlier has precedence over the
    // menus.
    if (requested[slot] && states[slot] == kSlotUnchanged)
      states[slot] = IsSlotEnabled(static_cast<CommandSlot>(slot)) ? kSlotEnabled : kSlotDisabled;
  }
}

}  // namespace zv
