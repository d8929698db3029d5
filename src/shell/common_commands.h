// The commands that every window has, whatever it shows.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/ui/ui_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// False: it is none of them. See menu_commands.h.
bool HandleStandardMenuCommand(int32_t command);
bool HandleCommonHICommand(const EventRecord& event);  // as a message to the process

// What the Help menu does. Default: there is no help, and the menu has no items.
using HelpCommand = void (*)(int32_t command);
inline constinit HelpCommand gHelpCommand = [](int32_t) {};

// Runs the database's own method for it, or shows the program's picture until the user clicks. With
// Option, a connection file for the server is left beside the program. False: not now.
bool AboutCommand();
std::string NameOfConnectionFile(std::string_view database);
void SetAboutMethod(PView name);  // until the database closes; empty: none

void InstallAbout();

}  // namespace zv
