// The colours of rows in lists of every kind: those of forms, list boxes, trees and choices.
// Whoever draws rows asks here, so that all selections look the same.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"

namespace zv {

enum class RowState : uint8_t {
  kPlain,
  kSelected,
  kSelectedBehind,  // something else has the focus
};

struct RowColours {
  RGBColor ground{0xFFFF, 0xFFFF, 0xFFFF}, text{0, 0, 0};
};
// From those that the row has without a selection. Coloured rows stay apart from white ones.
RowColours GetRowColours(RowState state, const RowColours& own = {});

// `weight` of 255 parts are the first one.
RGBColor BlendColours(const RGBColor& a, const RGBColor& b, int32_t weight);

// Fills the area of a row in the current port, whose colours are then those of the row. A plain row
// has the port's.
void DrawRowGround(const Rect& area, RowState state);

}  // namespace zv
