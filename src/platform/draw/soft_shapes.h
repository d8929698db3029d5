// For the drawing sources alone: areas with soft edges, straight on pixels. Small shapes take a
// third of the time that cairo needs for them.
#pragma once

#include <vector>

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_smooth.h"

namespace zv {

using SoftOutline = std::vector<ExactPoint>;  // whole numbers lie between pixels

// What a line of this width around the shape covers, with what is inside it or without. Empty: the
// shape is hollow, crossed or too small for that.
std::vector<SoftOutline> AreaAround(const SoftOutline& corners, double width, bool isFilled);
// What a line covers that reaches half its width beyond both ends.
SoftOutline AreaOfLine(ExactPoint from, ExactPoint to, double width);

// Outlines inside others that run the other way round are holes. `box` holds all of them. False: it
// can't be done here.
bool FillSoftly(CGrafPtr port, const Rect& box, const std::vector<SoftOutline>& area,
                uint32_t pixel);

}  // namespace zv
