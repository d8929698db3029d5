// A menu bar of the database as its users see it, and on paper.
#pragma once

#include <cstdint>

#include "toolbox/core/pstring.h"

namespace zv {

// Shows the bar in place of the design environment's own, above its picture. Its items do nothing;
// a click beside them, or a key, ends it.
void TryMenuBar(int16_t bar);

// All menus, with the methods of their items.
void PrintMenuBar(int16_t bar, PView name);

}  // namespace zv
