// Lines along rectangles, from which frames and bevels are made.
#pragma once

#include <initializer_list>

#include "platform/draw/draw_port.h"
#include "toolbox/screen/colours.h"

namespace zv {

// A normal pen; at the end of the scope pen and colours of the port are as before.
class StPen {
 public:
  StPen() {
    GetPenState(&fBefore);
    PenNormal();
  }
  ~StPen() { SetPenState(&fBefore); }
  StPen(const StPen&) = delete;
  StPen& operator=(const StPen&) = delete;

 private:
  PenState fBefore;
  StPortColors fColours;
};

struct LinePoint {
  int h, v;
};
// From point to point, both ends included.
void StrokeLines(std::initializer_list<LinePoint> points);
void StrokeLines(const RGBColor& colour, std::initializer_list<LinePoint> points);

// The left and top edges in one colour, the right and bottom ones in another. Raised: light first.
void DrawEdges(const Rect& rect, const RGBColor& topLeft, const RGBColor& bottomRight);

Rect InsetBy(Rect rect, int by);  // below 0: larger

enum LineFlag : int16_t { kLineRises = 1, kLineFromRight = 2, kLineFromBottom = 4 };
// Across the rectangle, with a pen that stays inside.
void DrawLineInRect(const Rect& rect, int penWidth, int penHeight, int16_t flags);

}  // namespace zv
