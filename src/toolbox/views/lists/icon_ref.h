// Icons and pictures of lists, by numbers that are stored with them.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"

namespace zv {

// A colour icon has its own number; 0: none.
using IconRef = int32_t;
constexpr IconRef kPictureIcon = 0x10000;           // plus the number of a 'PICT' resource
constexpr IconRef kStructurePictureIcon = 0x20000;  // plus that of a picture of the structure

struct IconSize {
  int16_t width = 0, height = 0;
};
IconSize GetIconRefSize(IconRef icon);
// In its own size, from the top left corner.
void DrawIconRef(IconRef icon, Point topLeft, bool isEnabled = true, bool isPressed = false);

}  // namespace zv
