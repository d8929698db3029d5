// Shapes with soft edges and lines of exact width, for charts and drawings; and turned texts.
//
// Inside an StSmoothShapes, with a copying pen and 32 bits a pixel, sloped lines, polygons, ovals
// and arcs are smooth, and lines are as wide as SetExactPen says. Rectangles and straight lines of
// whole pixels stay as they are, and so does all other drawing of the program. Pictures remember
// it; printed pages draw the same as vectors.
#pragma once

#include <span>
#include <string_view>

#include "platform/draw/draw_types.h"

namespace zv {

class StSmoothShapes {
 public:
  StSmoothShapes();
  ~StSmoothShapes();
  StSmoothShapes(const StSmoothShapes&) = delete;
  StSmoothShapes& operator=(const StSmoothShapes&) = delete;

 private:
  CGrafPtr fPort;
  bool fBefore;
};

// A pen for lines of this width in pixels. Elsewhere, and for those who don't know better, it is as
// many whole pixels wide as come nearest, one at least; they are the answer. Ends with PenNormal.
int SetExactPen(double width);

// A place between pixels; whole numbers are the middles of pixels.
struct ExactPoint {
  double h, v;
};

// With the exact pen; closed if it ends where it begins.
void FrameExactPoly(std::span<const ExactPoint> points);
// Reaches half a pixel further than its corners, so neighbours leave no seam.
void FillExactPoly(std::span<const ExactPoint> points, const Pattern& pattern);

enum class TextTurn : uint8_t {
  kClockwise,         // reads from top to bottom
  kCounterClockwise,  // reads from bottom to top
};

// Draws a line of text around its middle, in font and foreground of the port. Pages and pictures
// keep it as text.
void DrawTurnedText(std::string_view text, TextTurn turn, ExactPoint middle);

}  // namespace zv
