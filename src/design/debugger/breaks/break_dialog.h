// What a break point depends on.
#pragma once

#include <cstdint>
#include <functional>

#include "toolbox/views/frames/click.h"

namespace zv {

// `onlyStored`: it can't become one that passes with the running method, as in the method editor,
// which doesn't show those.

// False: the user gave it up, or there is no such break point.
bool RunBreakpointDialog(int32_t id, bool onlyStored);

// Under the mouse, in a margin. Id 0: the line has none, and `add` makes one.
void PopUpBreakMenu(int32_t id, bool onlyStored, const std::function<int32_t()>& add);
// A click there sets a break point or takes it away; with Option its settings open, the other
// button opens the menu.
void ClickBreakMark(const VClic& click, int32_t id, bool onlyStored,
                    const std::function<int32_t()>& add);

}  // namespace zv
