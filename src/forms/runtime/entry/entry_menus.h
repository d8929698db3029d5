// Which standard actions an entry can do now, and the menu commands that it gets.
#pragma once

#include "forms/runtime/entry/saisierec.h"
#include "shell/menu_commands.h"

namespace zv {

SlotMap RecordEntryBuildEnableMap(saisierec& entry);  // by StandardAction
// To the buttons of its page. Both answer whether one of them changed.
bool RecordEntryApplyEnableMap(saisierec& entry, const SlotMap& map);
bool RecordEntryUpdateButtons(saisierec& entry);
void RecordEntryUpdateMenus(saisierec& entry);

// Those of the bar that the form brings along, while it shows in its window.
void RecordEntryShowMenus(saisierec& entry);

// What is not the entry's own business is left in lastMenuResult.
void RecordEntryMenuCommand(saisierec& entry, int32_t command);
// Of any Edit menu. False: the item is none that edits.
bool RecordEntryEditMenuCommand(saisierec& entry, int32_t command);

}  // namespace zv
