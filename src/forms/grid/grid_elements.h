// The parts of a list box that the toolbox's look draws.
#pragma once

#include <cstdint>

#include "toolbox/graphics/geometry/shapes.h"

namespace zv {

class VFrame;
class VPainter;

int32_t GetGridHeaderHeight(const VFrame& view);

struct HeaderButton {
  bool isPressed = false;
  bool sortsUp = false, sortsDown = false;  // an arrow shows it
};
void DrawHeaderButton(VPainter& painter, const VRect& place, const HeaderButton& button);

struct CellBox {
  int32_t value = 0;  // 0 to 2: the third state is neither on nor off
  bool isEnabled = true;
};
void DrawCellBox(VPainter& painter, const VRect& place, const CellBox& box);

}  // namespace zv
