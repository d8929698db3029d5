// Texts in rectangles, such as those of cells, lists and labels: measured and drawn exactly as an
// editor of the same text shows them.
//
// Font, size, colour and style are the painter's; without one those of the current port. Font
// kPasswordFont shows bullets.
#pragma once

#include <cstdint>

#include "toolbox/core/string.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {

constexpr int16_t kPasswordFont = 102;

struct TextInRect {
  int32_t horizontal = -1;  // a BoxAlignment; others: at the left
  int32_t vertical = kAlignStart;
  bool truncates = false;  // shortened with "..." to the rectangle's width
  // One line, centred vertically; of several the first, where the rectangle has no room for others.
  // Otherwise the text wraps where it has room for that.
  bool singleLine = false;
};

void DrawTextValueInRect(VPainter* painter, const VString& text, const VRect& rect,
                         const TextInRect& how = {});
void MeasureStyledTextInRect(VPainter* painter, const VString& text, const VRect& rect,
                             const TextInRect& how, int32_t& width, int32_t& height);
// In the style of the painter, with "..." at the end; at least one character stays.
void TruncateTextToWidth(VPainter* painter, VString& text, int32_t width);

}  // namespace zv
