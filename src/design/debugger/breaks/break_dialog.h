// What a break point depends on.
#pragma once

#include <cstdint>
#include <functional>

namespace zv {

// False: the user gave it up, or there is no such break point. `onlyStored`: it can't become one
// that passes with the running method.
bool RunBreakpointDialog(int32_t id, bool onlyStored);

// Under the mouse, in a margin. Id 0: the line has none, and `add` makes one.
void PopUpBreakMenu(int32_t id, const std::function<int32_t()>& add);

}  // namespace zv
