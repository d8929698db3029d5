// Texts of one style, drawn and measured in a rectangle as an editor of the same text shows them,
// but without one.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "platform/draw/draw_types.h"
#include "platform/draw/fonts.h"

namespace zv {

enum class TextAlignment : int32_t {
  kDefault = 0,  // at the left; in editors by the direction of their lines
  kLeft = 1,
  kRight = 2,
  kCenter = 3,
};

struct StyledTextBox {
  TextStyle style;
  TextAlignment alignment = TextAlignment::kDefault;
  bool wraps = false;             // at the width of the box; else there is one line
  bool hidesText = false;         // bullets in place of the characters
  std::optional<RGBColor> paper;  // erases the box first; none: what is there shows through

  // In the current port, from the top of the box and clipped to it. A single line that is too long
  // shows its start, or its middle when it is centred.
  void Draw(std::u16string_view text, const Rect& box) const;
  // As wide as its longest line, and as high as all lines.
  void Measure(std::u16string_view text, const Rect& box, int32_t& width, int32_t& height) const;
};

}  // namespace zv
