/*
 * Draws brush lines, shapes and fills straight into the rows of an image and works out the
 * rectangles for them. Rectangles and spans run up to their right and bottom ends without
 * including them. Rows are written without a bounds check, so the drawing functions first clip to
 * the area they are given, and that area must lie within the image. SpanOfShape brings a shape
 * down to one span per row for both FillShape and FrameShape, while FloodFill leaves its work to a
 * Flood made for one call.
 */
#include "design/toolkit/iconeditor/drawing_tools.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

namespace zv {
namespace {

void FillRow(Dots& dots, int y, DotSpan span, uint32_t colour) {
  // Clipping can leave a span with its ends crossed, such as 6 to 4, which std::fill must not get.
  if (span.from < span.to) std::fill(dots.Row(y) + span.from, dots.Row(y) + span.to, colour);
}

DotRect Grown(const DotRect& rect, int by) {
  return {rect.left - by, rect.top - by, rect.right + by, rect.bottom + by};
}

DotSpan Within(DotSpan span, const DotRect& area) {
  return {std::max(span.from, area.left), std::min(span.to, area.right)};
}

DotRect BrushAt(DotPoint point, int size) {
  const int left = point.x - (size >> 1), top = point.y - (size >> 1);
  return {left, top, left + size, top + size};
}

void Stamp(Dots& dots, const DotRect& area, DotPoint point, Brush brush) {
  const DotRect square = Overlap(BrushAt(point, brush.size), area);
  for (int y = square.top; y < square.bottom; ++y)
    FillRow(dots, y, {square.left, square.right}, brush.colour);
}

// Fills runs of one row at a time, and remembers where others begin above and below.
class Flood {
 public:
  // The start must lie in the area, as its colour is read here at once; FloodFill sees to that.
  Flood(Dots& dots, const DotRect& area, DotPoint start, const DotFill& fill)
      : fDots(dots),
        fArea(area),
        fFill(fill),
        fColour(dots.At(start.x, start.y)),
        fDone(static_cast<size_t>(area.right - area.left) *
              static_cast<size_t>(area.bottom - area.top)) {
    fWaiting.push_back(start);
  }

  DotRect Run() {
    while (!fWaiting.empty()) {
      const DotPoint point = fWaiting.back();
      fWaiting.pop_back();
      // Another run may have filled this dot since it was added, so it is tested again.
      if (IsOpen(point.x, point.y)) FillRun(point);
    }
    return fChanged;
  }

 private:
  uint8_t& Done(int x, int y) {
    return fDone[static_cast<size_t>(y - fArea.top) *
                     static_cast<size_t>(fArea.right - fArea.left) +
                 static_cast<size_t>(x - fArea.left)];
  }
  // The colour alone would not do: the fill may paint the very colour that is searched for, and
  // those dots would be taken again without end.
  bool IsOpen(int x, int y) { return !Done(x, y) && fDots.At(x, y) == fColour; }

  void FillRun(DotPoint point) {
    int from = point.x, to = point.x + 1;
    while (from > fArea.left && IsOpen(from - 1, point.y)) --from;
    while (to < fArea.right && IsOpen(to, point.y)) ++to;
    std::fill_n(&Done(from, point.y), to - from, uint8_t{1});
    uint32_t* const row = fDots.Row(point.y);
    for (int x = from; x < to; ++x) row[x] = fFill.At(x, point.y);
    fChanged = Around(fChanged, {from, point.y, to, point.y + 1});
    if (point.y > fArea.top) AddRuns(from, to, point.y - 1);
    if (point.y + 1 < fArea.bottom) AddRuns(from, to, point.y + 1);
  }

  // Adds only the first dot of each open stretch, since FillRun finds the rest to both sides. With
  // 2, 3, 6 and 7 open, 2 and 6 are added.
  void AddRuns(int from, int to, int y) {
    bool wasOpen = false;
    for (int x = from; x < to; ++x) {
      const bool isOpen = IsOpen(x, y);
      if (isOpen && !wasOpen) fWaiting.push_back({x, y});
      wasOpen = isOpen;
    }
  }

  Dots& fDots;
  const DotRect fArea;
  const DotFill fFill;
  const uint32_t fColour;
  std::vector<uint8_t> fDone;
  std::vector<DotPoint> fWaiting;
  DotRect fChanged;
};

}  // namespace

// Rectangles that do not meet give one with crossed sides, such as left 6 and right 4, which
// IsEmpty reports and the row loops pass over.
DotRect Overlap(const DotRect& a, const DotRect& b) {
  return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right),
          std::min(a.bottom, b.bottom)};
}

DotRect Around(const DotRect& a, const DotRect& b) {
  if (a.IsEmpty()) return b;
  if (b.IsEmpty()) return a;
  return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
          std::max(a.bottom, b.bottom)};
}

Rect ToRect(const DotRect& rect) {
  const auto word = [](int place) {
    return static_cast<int16_t>(std::clamp<int>(place, INT16_MIN, INT16_MAX));
  };
  return {word(rect.top), word(rect.left), word(rect.bottom), word(rect.right)};
}

DotRect ToDots(const Rect& rect) { return {rect.left, rect.top, rect.right, rect.bottom}; }

// Steps along the longer axis and lets the error tell when to go aside as well. From (0, 0) to (5,
// 2) the error starts at 2, and the dots are (0, 0), (1, 0), (2, 1), (3, 1), (4, 2) and (5, 2).
DotRect DrawBrushLine(Dots& dots, const DotRect& area, DotPoint from, DotPoint to, Brush brush) {
  const int dx = std::abs(to.x - from.x), dy = std::abs(to.y - from.y);
  const int stepX = to.x < from.x ? -1 : 1, stepY = to.y < from.y ? -1 : 1;
  const bool isSteep = dy >= dx;
  const int longer = std::max(dx, dy), shorter = std::min(dx, dy);
  DotPoint point = from;
  for (int left = longer, error = longer / 2;; --left) {
    Stamp(dots, area, point, brush);
    // Tested after the stamp, so both ends are drawn and a line without length still leaves one
    // stamp.
    if (left == 0) break;
    error += shorter;
    const bool goesAside = error >= longer;
    if (goesAside) error -= longer;
    if (isSteep || goesAside) point.y += stepY;
    if (!isSteep || goesAside) point.x += stepX;
  }
  return Overlap(Around(BrushAt(from, brush.size), BrushAt(to, brush.size)), area);
}

DotSpan SpanOfShape(DotShape shape, const DotRect& box, int y) {
  if (y < box.top || y >= box.bottom) return {};
  if (shape == DotShape::kRectangle) return {box.left, box.right};
  const double halfWidth = (box.right - box.left) / 2.0, halfHeight = (box.bottom - box.top) / 2.0;
  // Taken at the middle of the row of dots. In an oval of 4 by 4, row 0 gives -0.75, a reach of
  // 1.32 and an inset of 1, so dots 1 and 2 belong to it.
  const double fromMiddle = (y + 0.5 - box.top - halfHeight) / halfHeight;
  const double reach = halfWidth * std::sqrt(std::max(0.0, 1 - fromMiddle * fromMiddle));
  const auto inset = static_cast<int>(std::lround(halfWidth - reach));
  // A row inside the box keeps at least one dot. An oval 2 wide and 100 high would otherwise have
  // none in its first row.
  return {box.left + inset, std::max(box.right - inset, box.left + inset + 1)};
}

DotRect FillShape(Dots& dots, const DotRect& area, DotShape shape, const DotRect& box,
                  const DotFill& fill) {
  const DotRect changed = Overlap(box, area);
  for (int y = changed.top; y < changed.bottom; ++y) {
    const DotSpan span = Within(SpanOfShape(shape, box, y), area);
    uint32_t* const row = dots.Row(y);
    for (int x = span.from; x < span.to; ++x) row[x] = fill.At(x, y);
  }
  return changed;
}

DotRect FrameShape(Dots& dots, const DotRect& area, DotShape shape, const DotRect& box,
                   Brush brush) {
  const DotRect changed = Overlap(box, area), inner = Grown(box, -brush.size);
  for (int y = changed.top; y < changed.bottom; ++y) {
    const DotSpan outside = SpanOfShape(shape, box, y);
    // SpanOfShape gives an oval without width one dot per row all the same, which would leave a
    // hole in a narrow frame.
    const DotSpan inside = inner.IsEmpty() ? DotSpan() : SpanOfShape(shape, inner, y);
    if (inside.from >= inside.to) {
      FillRow(dots, y, Within(outside, area), brush.colour);
    } else {
      FillRow(dots, y, Within({outside.from, inside.from}, area), brush.colour);
      FillRow(dots, y, Within({inside.to, outside.to}, area), brush.colour);
    }
  }
  return changed;
}

DotRect FloodFill(Dots& dots, const DotRect& area, DotPoint start, const DotFill& fill) {
  const bool isInside =
      start.x >= area.left && start.x < area.right && start.y >= area.top && start.y < area.bottom;
  return isInside ? Flood(dots, area, start, fill).Run() : DotRect();
}

// The nearer direction wins: from (0, 0), (10, 4) becomes (10, 0), while (10, 6) becomes (6, 6),
// as the diagonal takes the shorter side.
DotPoint Aligned(DotPoint from, DotPoint to) {
  const int dx = to.x - from.x, dy = to.y - from.y;
  const int width = std::abs(dx), height = std::abs(dy);
  if (width >= 2 * height) return {to.x, from.y};
  if (height >= 2 * width) return {from.x, to.y};
  const int side = std::min(width, height);
  return {from.x + (dx < 0 ? -side : side), from.y + (dy < 0 ? -side : side)};
}

// Both dots belong to the box, hence the added 1. From (5, 5) to (2, 9) it is 4 by 5 with its left
// at 2, as a square 4 by 4, and centred 7 by 9 around the first dot.
DotRect BoxBetween(DotPoint from, DotPoint to, bool isSquare, bool isCentred) {
  int width = std::abs(to.x - from.x) + 1, height = std::abs(to.y - from.y) + 1;
  if (isSquare) width = height = std::min(width, height);
  if (isCentred) return {from.x - width + 1, from.y - height + 1, from.x + width, from.y + height};
  const int left = to.x < from.x ? from.x - width + 1 : from.x,
            top = to.y < from.y ? from.y - height + 1 : from.y;
  return {left, top, left + width, top + height};
}

}  // namespace zv
