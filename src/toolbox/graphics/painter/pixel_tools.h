// Work on the pixels that a painter has drawn, and text that isn't level.
#pragma once

#include <cstdint>
#include <string_view>

#include "toolbox/graphics/painter/painter.h"

namespace zv {

// Packed; kNoColor: the painter has no port.
int32_t GetPixelColor(VPainter& painter, int32_t h, int32_t v);

// The area around the point that has exactly its colour gets another one; with a pattern, its black
// pixels do, and the others the painter's back colour.
void SeedFill(VPainter& painter, int32_t h, int32_t v, int32_t color,
              const Pattern* pattern = nullptr);

// What was drawn, into a view of the window, which cuts it. Modes: see VPainter::CopyBitsFrom.
void CopyBitsToView(VPainter& from, const VRect& area, CGrafPtr window, const FrameGeometry& view,
                    const VRect& inView, int16_t mode);

// From the text pen on, turned around it counter-clockwise. White lets through what is there.
void DrawTurnedText(VPainter& painter, std::string_view text, double degrees);

}  // namespace zv
