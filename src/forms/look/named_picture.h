// Pictures that formats of buttons name: ":n" and "?n" of the database, with a mask of the same
// number, or else a variable.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Belongs to the database or the variable: good until the next yield.
struct NamedPicture {
  PicHandle picture = nullptr;  // null: there is none
  PicHandle mask = nullptr;     // black where the picture shows; null: all of it does
  int32_t width = 0, height = 0;

  explicit operator bool() const { return picture != nullptr; }
};
NamedPicture FindNamedPicture(PView reference);

// A part of it, in pixels from its top left corner, scaled into the area.
void DrawPicturePart(const NamedPicture& picture, const Rect& part, const Rect& area,
                     bool isTransparent);

}  // namespace zv
