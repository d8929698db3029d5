/*
 * Turns lists of points and rectangles into QuickDraw pen strokes; the variants that take a colour
 * leave it set in the port, so callers restore it.
 */
#include "forms/look/edges.h"

#include <utility>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"

namespace zv {

void StrokeLines(std::initializer_list<LinePoint> points) {
  bool isFirst = true;
  for (const LinePoint& point : points) {
    if (isFirst) MoveTo(point.h, point.v);
    // A single point still gets a LineTo to itself, which leaves a dot.
    if (!isFirst || points.size() == 1) LineTo(point.h, point.v);
    isFirst = false;
  }
}

void StrokeLines(const RGBColor& colour, std::initializer_list<LinePoint> points) {
  RGBForeColor(&colour);
  StrokeLines(points);
}

void DrawEdges(const Rect& rect, const RGBColor& topLeft, const RGBColor& bottomRight) {
  const int left = rect.left, top = rect.top, right = rect.right, bottom = rect.bottom;
  // The two strokes do not meet: the pixels at the lower left and upper right belong to neither
  // colour and keep the ground.
  StrokeLines(topLeft, {{left, bottom - 2}, {left, top}, {right - 2, top}});
  StrokeLines(bottomRight, {{left + 1, bottom - 1}, {right - 1, bottom - 1}, {right - 1, top + 1}});
}

Rect InsetBy(Rect rect, int by) {
  InsetRect(&rect, by, by);
  return rect;
}

void DrawLineInRect(const Rect& rect, int penWidth, int penHeight, int16_t flags) {
  // The pen hangs to the right of and below its position, so its size is taken off the far end.
  int x1 = rect.left, x2 = rect.right - penWidth;
  if (flags & kLineFromRight) {
    x1 = rect.right;
    x2 = rect.left;
  }
  int top = rect.top, bottom = rect.bottom - penHeight;
  if (flags & kLineFromBottom) {
    top = rect.bottom;
    bottom = rect.top;
  }
  if (flags & kLineRises) std::swap(top, bottom);
  StrokeLines({{x1, top}, {x2, bottom}});
}

}  // namespace zv
