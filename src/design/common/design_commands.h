// The commands of the design environment: what its menus, the buttons of the tool bar and other
// processes ask for. See menu_commands.h for their numbers.
//
// The document in front is asked first; what it leaves is done by whoever has registered the
// command. Items whose command nobody has registered are hidden.
#pragma once

#include <cstdint>

#include "resources/design/menus.h"
#include "shell/menu_commands.h"
#include "toolbox/views/frames/frame.h"

namespace zv {

struct DialogContext;

// Without an item of their own.
constexpr int32_t kQuitDesignCommand = MenuCommand(1400, 13);
constexpr int32_t kPreferencesDesignCommand = MenuCommand(1500, 15);

// In the order of EditCommand.
constexpr int32_t kEditDesignCommands[] = {
    kUndoDesignCommand,  kRedoDesignCommand,  kCutDesignCommand,      kCopyDesignCommand,
    kPasteDesignCommand, kClearDesignCommand, kSelectAllDesignCommand};
// What it does to what is selected in a view; 0: nothing.
EditCommand EditCommandOf(int32_t command);

struct DesignCommand {
  int32_t command;
  void (*run)() = nullptr;  // null: only documents do it
  bool (*isPossible)() = [] { return true; };
  uint32_t message = 0;  // by which other processes and the tool bar ask for it; 0: none
};
void RegisterDesignCommand(const DesignCommand& command);
bool IsDesignCommandServed(int32_t command);

// In the design process. Nothing happens when it isn't possible now.
void DesignMenuCommand(int32_t command);
// False: the message stands for no command.
bool DoDesignMessage(uint32_t message);
// Carried out when the event that is under way is over; 0: none.
int32_t& PendingDesignCommand();

void UpdateDesignMenus();

// Null: none is in front.
DialogContext* FrontDialog();

}  // namespace zv
