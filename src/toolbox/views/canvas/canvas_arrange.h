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

// Of one direction.
struct CanvasOrder {
  enum Edge : uint8_t { kStays, kFirst, kMiddle, kLast, kGaps } edge = kStays;
  bool isSpread = false;  // in equal steps from the first object to the last one, else on one line

  bool operator==(const CanvasOrder&) const = default;
};
// `reference`: on whose line they come; null: on that of all together. Equal steps have none, and
// need three objects.
CanvasChange ArrangeObjects(const std::vector<CanvasObject>& objects, const CanvasOrder& across,
                            const CanvasOrder& down, const VRect* reference = nullptr);

}  // namespace zv
