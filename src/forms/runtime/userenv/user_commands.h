// The commands in the menus of the user environment, see menu_commands.h. A table says of each when
// it is possible and what is finished before it; one that nobody does stays disabled.
#pragma once

#include <cstdint>

#include "platform/ui/ui_types.h"
#include "shell/menu_commands.h"

namespace zv {

enum UserCommandNumber : int32_t {
  kNewDatabaseCommand = MenuCommand(171, 1),
  kNewDataFileCommand = MenuCommand(171, 2),
  kOpenDatabaseCommand = MenuCommand(172, 1),
  kOpenDataFileCommand = MenuCommand(172, 2),
  kImportCommand = MenuCommand(173, 1),
  kImportODBCCommand = MenuCommand(173, 2),
  kExportCommand = MenuCommand(174, 1),
  kExportODBCCommand = MenuCommand(174, 2),
  kQueryCommand = MenuCommand(181, 1),
  kQueryByExampleCommand = MenuCommand(181, 2),
  kQueryAndModifyCommand = MenuCommand(181, 3),
  kQueryByFormulaCommand = MenuCommand(181, 4),
  kExportMapCommand = MenuCommand(256, 1),
  kImportMapCommand = MenuCommand(256, 2),

  kFlushCommand = MenuCommand(1700, 6),
  kPageSetupCommand = MenuCommand(1700, 8),
  kPrintCommand = MenuCommand(1700, 9),
  kQuitUserCommand = MenuCommand(1700, 11),

  kUndoUserCommand = MenuCommand(1701, 1),
  kRedoUserCommand = MenuCommand(1701, 2),
  kShowClipboardCommand = MenuCommand(1701, 10),
  kPreferencesUserCommand = MenuCommand(1701, 12),

  kDesignModeCommand = MenuCommand(1702, 1),
  kUserModeCommand = MenuCommand(1702, 2),
  kCustomMenusCommand = MenuCommand(1702, 3),

  kRunMethodCommand = MenuCommand(1703, 3),
  kRuntimeExplorerCommand = MenuCommand(1703, 4),
  kWebServerCommand = MenuCommand(1703, 6),
  kTestWebServerCommand = MenuCommand(1703, 7),

  kNewRecordInListCommand = MenuCommand(1800, 1),
  kNewRecordCommand = MenuCommand(1800, 2),
  kModifyRecordCommand = MenuCommand(1800, 3),
  kShowAllCommand = MenuCommand(1800, 5),
  kShowSubsetCommand = MenuCommand(1800, 6),
  kOrderByCommand = MenuCommand(1800, 9),
  kTableListCommand = MenuCommand(1800, 11),
  kApplyFormulaCommand = MenuCommand(1800, 13),

  kQuickReportCommand = MenuCommand(1801, 1),
  kLabelsCommand = MenuCommand(1801, 2),
  kChartsCommand = MenuCommand(1801, 3),
};

// For the rooms above, which print, import, chart and so on. `table` is the current one.
using UserCommandRoutine = void (*)(int16_t table);
void RegisterUserCommand(UserCommandNumber command, UserCommandRoutine routine);

// Hides the items of commands that nobody does, in the menu bar of the running process.
void ShowAvailableCommands();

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
