// The Help menu: the pages of the program, of the open database and of plug-ins.
#pragma once

#include <cstdint>

namespace zv {

void RebuildHelpMenu();
void HelpMenuCommand(int32_t command);  // see menu_commands.h
// Of the database, or else of the program. False: there is none.
bool ContextHelp(int32_t topic = 0);

}  // namespace zv
