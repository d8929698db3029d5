// The dialog in which a method of the project gets its name, the group that may call it, and what
// others may do with it.
#pragma once

#include <cstdint>

namespace zv {

// False: the user has cancelled.
bool OpenMethodProperties(int16_t code);

}  // namespace zv
