// The commands in the menus of the user environment, see command_menu.h. A table says of each when
// it is possible and what is finished before it; the item of one that nobody does is hidden.
#pragma once

#include <cstdint>

#include "platform/ui/ui_types.h"
#include "resources/shell/menus.h"
#include "shell/menu_commands.h"

namespace zv {

// Without an item of their own.
constexpr int32_t kNewDatabaseCommand = MenuCommand(171, 1);
constexpr int32_t kQuitUserCommand = MenuCommand(1700, 11);
constexpr int32_t kPreferencesUserCommand = MenuCommand(1701, 12);

// For the rooms above, which print, import, chart and so on. `table` is the current one.
using UserCommandRoutine = void (*)(int16_t table);
void RegisterUserCommand(int32_t command, UserCommandRoutine routine);
bool IsUserCommandServed(int32_t command);

// From any process: shows the form at once, by its position in the table's list. One for entry with
// a new record, any other with those that the list shows.
void TryUserForm(int16_t table, int16_t form, bool isForEntry);

void ShowAvailableCommands();  // in the menu bar of the running process

// Nothing happens when it is not possible now, or what is being entered can't be finished.
void UserEnvironmentMenuCommand(int32_t command);
void UserEnvironmentMessage(const EventRecord& message);  // most stand for a command
void UserEnvironmentUpdateMenus();
void UpdateToolsMenu();  // what plug-ins have there; the above does it, too

// What commands ask of the loop, which does it when they are over. Of the running process.
struct UserRequests {
  bool quit = false, applicationMode = false;
  bool opensFirstRecord = false;  // of what the list shows then
};
UserRequests& PendingUserRequests();

}  // namespace zv
