// The greys and coloured shades of the grey look.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"

namespace zv {

// 0 black, then from white (1) to nearly black (15).
constexpr RGBColor PlatinumGrey(int index) {
  const auto part = static_cast<uint16_t>(index == 0 ? 0 : 0x1111 * (16 - index));
  return {part, part, part};
}

// The object's colour, as light as the grey. Colour numbers -1 to -4 stand for the accent colour,
// which has shades of its own, from 0 to 13.
RGBColor ShadeOf(int32_t objectColour, int grey, int accent);

}  // namespace zv
