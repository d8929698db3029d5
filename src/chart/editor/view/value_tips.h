// What a chart's value is, told where the mouse rests on it.
#pragma once

#include <cstdint>

#include "toolbox/graphics/geometry/shapes.h"

namespace zv {

class ChartArea;

class ValueTips {
 public:
  explicit ValueTips(ChartArea& area) : fArea(area) {}

  // When nothing else happens. It may run the chart's method, and the area be gone then.
  void Idle();

 private:
  void TellValue();

  ChartArea& fArea;
  VPoint fMouse;  // in the canvas
  uint32_t fMouseCame = 0;
  bool fIsDone = false;           // for this place of the mouse
  bool fHasCalledMethod = false;  // the same
};

}  // namespace zv
