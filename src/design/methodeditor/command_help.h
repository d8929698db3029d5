// What the program says of the commands of the language, as a page in the user's browser.
#pragma once

#include <cstdint>

namespace zv {

bool OpenCommandHelp(int16_t command);  // false: nothing can show it

}  // namespace zv
