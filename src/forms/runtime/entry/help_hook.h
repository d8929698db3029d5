// Help for the forms of a database.
#pragma once

#include <cstdint>

namespace zv {

// For the help key and F1 in the forms of a database; 0: they have no topic of their own. False,
// the default: there is no help.
using HelpHook = bool (*)(int32_t topic);
inline constinit HelpHook gShowHelp = [](int32_t) { return false; };

}  // namespace zv
