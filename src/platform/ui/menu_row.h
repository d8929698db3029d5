// Menus that open below titles in a window. As in the bar of the screen, the mouse and the arrow
// keys lead from an open one to the next.
#pragma once

#include <cstddef>
#include <vector>

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

struct MenuRow {
  std::vector<Rect> titles;  // global
  size_t open = 0;           // whose menu opens
};

// Answers as PopUpMenuSelect. Another title is open afterwards: its menu comes next.
int32_t PopUpMenuOfRow(MenuRef menu, MenuRow& row);

}  // namespace zv
