// Help for the forms of a database.
#pragma once

namespace zv {

// For the help key and F1 in the forms of a database. False, the default: there is no help.
using HelpHook = bool (*)();
inline constinit HelpHook gShowHelp = [] { return false; };

}  // namespace zv
