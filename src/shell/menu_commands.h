// Menu items by command: the id of the menu and the number of the item, whatever menu bar is
// installed. Commands whose menu or item doesn't exist read as disabled and change nothing.
//
// Standard commands have a number of their own, their slot: a database's menus may assign them to
// any item. See CommandSlot.
#pragma once

#include <array>
#include <cstdint>
#include <functional>

#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Null: there is no such item.
MenuRef GetMenuItemOfCommand(int32_t command, int16_t& item);
void EnableMenuItemByCommand(int32_t command, bool enable);
bool IsCommandEnabled(int32_t command);
void CheckMenuItemByCommand(int32_t command, bool check);
void SetMenuItemTextByCommand(int32_t command, PView text);

// The user's choice of a menu, or of a button that stands for one, as a command. 0: none.
int32_t DoMenuSelect(const EventRecord& event);
EventRecord MenuChoiceEvent(int32_t command);  // which DoMenuSelect answers so
// False: the key chooses nothing. Held, it goes on undoing and pasting, but runs all else once.
bool DoMenuKey(const EventRecord& event, const std::function<void(int32_t command)>& run);

enum CommandSlot : int16_t {
  kUndoSlot = 17,
  kCutSlot = 18,
  kCopySlot = 19,
  kPasteSlot = 20,
  kClearSlot = 21,
  kSelectAllSlot = 22,
  kShowClipboardSlot = 23,
  kQuitSlot = 27,
  kRedoSlot = 31,
  kPreferencesSlot = 32,
  kLastCommandSlot = 33,
};

// In the running process. 0: none.
int32_t GetCommandOfSlot(CommandSlot slot);
// What the command edits, as an item of the program's Edit menus: the database's own menus may have
// the same. 0: nothing.
int16_t GetEditItemOfCommand(int32_t command);
int32_t GetQuitCommand(bool onlyIfEnabled);
int32_t GetPreferencesCommand(bool onlyIfEnabled);

void EnableCommandSlot(CommandSlot slot, bool enable);
// One byte for each slot; the first one is for items without a slot.
enum SlotState : uint8_t { kSlotDisabled = 0, kSlotEnabled = 1, kSlotUnchanged = 255 };
using SlotMap = std::array<uint8_t, kLastCommandSlot + 1>;
void EnableMenuItemsFromMap(const SlotMap& slots);
// In the Edit menu of the running process: "Undo Move"; empty: as usual.
void NameUndoItems(PView undo = {}, PView redo = {});
// Fills what is requested (not 0) and still kSlotUnchanged.
void GetCommandSlotStates(const SlotMap& requested, SlotMap& states);

}  // namespace zv
