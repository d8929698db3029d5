// Menus that draw themselves (see MenuDefinition) get this message, too.
#pragma once

#include "platform/draw/draw_types.h"

namespace zv {

// An arrow key was pressed: what lies beside the marked item? A menu that doesn't answer stays as
// it is.
constexpr int16_t kMenuStep = 64;
struct MenuStep {
  int16_t right = 0, down = 0;  // one of them 1 or -1
  uint16_t item = 0;            // the marked one, 0: none; and the answer
  Rect itemRect{};              // of the answer, global
};

// A step in a grid whose cells are counted row by row, from 1. It ends at the edges.
constexpr int StepInGrid(const MenuStep& step, int item, int columns, int count) {
  if (item == 0) return count > 0 ? 1 : 0;
  const int column = (item - 1) % columns + step.right;
  const int next = item + step.right + step.down * columns;
  return column < 0 || column >= columns || next < 1 || next > count ? item : next;
}

}  // namespace zv
