// Magnetic guides: while objects are dragged, their edges, middles and baselines stick to those of
// others, and to a usual distance beside them.
#pragma once

#include <cstdint>
#include <vector>

#include "toolbox/views/canvas/canvas_model.h"

namespace zv {

// Places of a rectangle that stick, as bits.
enum SnapAnchor : uint8_t {
  kTopAnchor = 0x01,
  kMiddleAnchor = 0x02,
  kBottomAnchor = 0x04,
  kBaselineAnchor = 0x08,
  kLeftAnchor = 0x10,
  kRightAnchor = 0x40,
  kAllAnchors = 0x5F,
};

// A line across all that it aligns.
struct SnapGuide {
  bool isVertical = false;
  int32_t place = 0, from = 0, to = 0;

  bool operator==(const SnapGuide&) const = default;
};

struct Snap {
  int32_t dh = 0, dv = 0;  // how far the dragged ones have to go still
  std::vector<SnapGuide> guides;
};

// `moving` as the mouse has it. Objects that are selected, or don't attract, are left out.
Snap FindSnap(const CanvasObject& moving, const std::vector<CanvasObject>& others,
              uint8_t anchors = kAllAnchors);

}  // namespace zv
