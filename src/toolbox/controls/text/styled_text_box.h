// Texts with one style, drawn or measured in a rectangle as an editor of the same text shows them,
// but without one.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "platform/draw_types.h"
#include "platform/fonts.h"
#include "platform/types.h"

namespace zv {

enum class TextAlignment : int32_t {
  kDefault = 0,  // by the direction of the language
  kLeft = 1,
  kRight = 2,
  kCenter = 3,
};

struct BoxStyle {
  std::string font;  // family
  int32_t size = 12;
  uint8_t face = 0;   // FontFace bits; an outline is not drawn
  int32_t color = 0;  // 0x00BBGGRR
};

// A text of one style. `wraps`: at the width of the box and at ends of line; else it is one line.
struct StyledTextBox {
  BoxStyle style;
  TextAlignment alignment = TextAlignment::kDefault;
  bool wraps = false;
  bool hidesCharacters = false;  // a password: bullets in place of them
  int32_t background = -1;       // erased first; -1: what is there shows through

  // In the current port, clipped to the box.
  void Draw(std::u16string_view text, const Rect& box) const;
  Rect Measure(std::u16string_view text, const Rect& box) const;  // the bounds of the text
  // For ports that record a document of simple texts, in 8-bit characters and the port's own font.
  void DrawSimply(std::u16string_view text, const Rect& box) const;
};

}  // namespace zv
