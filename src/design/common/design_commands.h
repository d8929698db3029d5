// The commands of the design environment: what its menus, the buttons of the tool bar and other
// processes ask for. See menu_commands.h for their numbers.
//
// The document in front is asked first; what it leaves is done by whoever has registered the
// command. Items whose command nobody has registered are hidden.
#pragma once

#include <cstdint>

#include "shell/menu_commands.h"

namespace zv {

enum DesignCommandNumber : int32_t {
  kNewFormCommand = MenuCommand(141, 5),
  kNewMethodCommand = MenuCommand(141, 6),
  kCloseCommand = MenuCommand(1400, 4),
  kCloseAllCommand = MenuCommand(1400, 5),
  kSaveCommand = MenuCommand(1400, 6),
  kSaveAllCommand = MenuCommand(1400, 7),
  kRevertCommand = MenuCommand(1400, 8),
  kPrintDesignCommand = MenuCommand(1400, 11),
  kQuitDesignCommand = MenuCommand(1400, 13),

  kUndoDesignCommand = MenuCommand(1500, 1),
  kRedoDesignCommand = MenuCommand(1500, 2),
  kCutDesignCommand = MenuCommand(1500, 4),
  kCopyDesignCommand = MenuCommand(1500, 5),
  kPasteDesignCommand = MenuCommand(1500, 6),
  kClearDesignCommand = MenuCommand(1500, 7),
  kSelectAllDesignCommand = MenuCommand(1500, 8),
  kSearchEverywhereCommand = MenuCommand(1500, 10),
  kClipboardDesignCommand = MenuCommand(1500, 13),
  kPreferencesDesignCommand = MenuCommand(1500, 15),

  kStayInDesignCommand = MenuCommand(1501, 1),
  kLeaveForUserCommand = MenuCommand(1501, 2),
  kLeaveForMenusCommand = MenuCommand(1501, 3),

  kExplorerCommand = MenuCommand(1600, 1),  // the one that was shown last
  kFirstExplorerPageCommand = MenuCommand(161, 1),
};

struct DesignCommand {
  int32_t command;
  void (*run)() = nullptr;  // null: only documents do it
  bool (*isPossible)() = [] { return true; };
  uint32_t message = 0;  // by which other processes and the tool bar ask for it; 0: none
};
void RegisterDesignCommand(const DesignCommand& command);

// In the design process. Nothing happens when it isn't possible now.
void DesignMenuCommand(int32_t command);
// False: the message stands for no command.
bool DoDesignMessage(uint32_t message);
// Carried out when the event that is under way is over; 0: none.
int32_t& PendingDesignCommand();

void ShowDesignCommands();  // hides the others in the menu bar of the process
void UpdateDesignMenus();

}  // namespace zv
