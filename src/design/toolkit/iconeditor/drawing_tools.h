// What the tools of the picture editor do to dots. All stay inside an area: the picture, or the
// cell that is edited. Each answers the rectangle that it may have changed.
#pragma once

#include "design/toolkit/iconeditor/dots.h"

namespace zv {

struct DotPoint {
  int x = 0, y = 0;
};
struct DotRect {
  int left = 0, top = 0, right = 0, bottom = 0;

  bool IsEmpty() const { return right <= left || bottom <= top; }
};
DotRect Overlap(const DotRect& a, const DotRect& b);
DotRect Around(const DotRect& a, const DotRect& b);  // an empty one counts for nothing
Rect ToRect(const DotRect& rect);
DotRect ToDots(const Rect& rect);

struct Brush {
  uint32_t colour = kBlackDot;
  int size = 1;  // a square; an even one has its extra dots at the left and above
};
DotRect DrawBrushLine(Dots& dots, const DotRect& area, DotPoint from, DotPoint to, Brush brush);

// Set bits of the pattern take the first colour.
struct DotFill {
  uint32_t colour = kWhiteDot, backColour = kWhiteDot;
  Pattern pattern{{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}};

  uint32_t At(int x, int y) const {
    return pattern.pat[y & 7] >> (7 - (x & 7)) & 1 ? colour : backColour;
  }
};

enum class DotShape : uint8_t { kRectangle, kOval };
DotRect FrameShape(Dots& dots, const DotRect& area, DotShape shape, const DotRect& box,
                   Brush brush);
DotRect FillShape(Dots& dots, const DotRect& area, DotShape shape, const DotRect& box,
                  const DotFill& fill);
// From the left edge of the shape to its right one in a row of the box; empty: nothing.
struct DotSpan {
  int from = 0, to = 0;
};
DotSpan SpanOfShape(DotShape shape, const DotRect& box, int y);

// All that is connected with the dot side by side and has its colour.
DotRect FloodFill(Dots& dots, const DotRect& area, DotPoint start, const DotFill& fill);

// Where a line ends that is held to an axis or a diagonal, and the box of a shape between two dots.
DotPoint Aligned(DotPoint from, DotPoint to);
DotRect BoxBetween(DotPoint from, DotPoint to, bool isSquare, bool isCentred);

}  // namespace zv
