#include "design/common/design_commands.h"

#include <algorithm>
#include <vector>

#include "design/common/design_document.h"
#include "lang/interp/scheduler/front_windows.h"
#include "platform/ui/ui_menus.h"
#include "shell/common_commands.h"
#include "shell/dialogs.h"
#include "shell/menu_bar.h"
#include "shell/menu_tidying.h"
#include "shell/windows_menu.h"

namespace zv {
namespace {

std::vector<DesignCommand> gCommands;
int32_t gPendingCommand = 0;

DesignCommand* FindCommand(int32_t command) {
  const auto found = std::ranges::find(gCommands, command, &DesignCommand::command);
  return found == gCommands.end() ? nullptr : &*found;
}

// Null: none is in front.
DialogContext* FrontDialog() { return FindDialogContextOfWindow(GetFrontProcessDocumentWindow()); }

}  // namespace

void RegisterDesignCommand(const DesignCommand& command) {
  if (DesignCommand* known = FindCommand(command.command))
    *known = command;
  else
    gCommands.push_back(command);
}

void DesignMenuCommand(int32_t command) {
  ProcHiliteMenu(0);
  if (command == 0 || HandleStandardMenuCommand(command)) return;
  if (DesignDocument* document = FrontDocument(); document && document->DoCommand(command)) return;
  const DesignCommand* known = FindCommand(command);
  if (known && known->run) {
    if (known->isPossible()) known->run();
  } else if (DialogContext* dialog = FrontDialog()) {
    DialogExecuteMenuCommand(*dialog, command);
  }
}

bool DoDesignMessage(uint32_t message) {
  const auto found = std::ranges::find(gCommands, message, &DesignCommand::message);
  if (message == 0 || found == gCommands.end()) return false;
  DesignMenuCommand(found->command);
  return true;
}

int32_t& PendingDesignCommand() { return gPendingCommand; }

void ShowDesignCommands() {
  const VZvMenuBar* bar = GetCurrentMenuBar();
  for (int16_t position = 1; const MenuRef menu = bar ? bar->GetSubmenu(position) : nullptr;
       ++position) {
    const int16_t id = GetMenuID(menu);
    if (id == kAppleMenuId || id == kWindowsMenuId) continue;
    HideUnknownItems(menu, [](int32_t command) { return FindCommand(command) != nullptr; });
    TidyMenu(menu);
  }
}

void UpdateDesignMenus() {
  UpdateMenusState();
  for (const DesignCommand& command : gCommands)
    EnableMenuItemByCommand(command.command, command.run && command.isPossible());
  if (DesignDocument* document = FrontDocument())
    document->UpdateMenus();
  else if (DialogContext* dialog = FrontDialog())
    UpdateDialogMenus(*dialog);
  UpdateWindowsMenu();
}

}  // namespace zv
