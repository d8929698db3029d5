// Selected objects in line with each other, or with equal gaps.
#pragma once

#include <vector>

#include "toolbox/views/canvas/canvas_model.h"

namespace zv {

enum class CanvasLine : uint8_t { kLeft, kCentre, kRight, kTop, kMiddle, kBottom };

// To the outermost edge, or to the middle of all. Objects that aren't movable stay.
CanvasChange AlignObjects(const std::vector<CanvasObject>& objects, CanvasLine line);
// The outermost ones stay.
CanvasChange DistributeObjects(const std::vector<CanvasObject>& objects, bool horizontally);

}  // namespace zv
