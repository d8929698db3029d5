// Fonts, texts and the clip of the current port.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/draw/draw_types.h"

namespace zv {

// 0 and 1 become the families that they stand for.
void SetTextFont(int16_t font);

// From the pen; what doesn't fit is cut, and "..." shows it. Nothing when not even that fits.
void DrawTextFitting(std::string_view text, int32_t width);
inline void DrawStringClipped(std::string_view text, int32_t width) {
  DrawTextFitting(text, width);
}

// The port draws where the rectangle and the region overlap.
void ClipToRect(RgnHandle region, const Rect& box);

// One of the program's, in its own size. Answers where it is; an empty rectangle when it is
// missing.
Rect DrawPictureCentred(int16_t picture, const Rect& area);

// In trial versions: says so at the bottom left of the port.
void DrawVersionLine();

}  // namespace zv
