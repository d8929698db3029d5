// Which pixels a line or a shape covers. Exact: the same shape covers the same pixels wherever it
// lies, and a line the same in both directions.
//
// A pixel lies below and right of its coordinate; rectangles exclude their right and bottom side.
#pragma once

#include <vector>

#include "platform/draw/draw_core.h"

namespace zv {

constexpr Rect kEverywhere{-32768, -32768, 32767, 32767};

// Each gives at least the pixels that lie in `within`.

// The pen rectangle hangs down and right from every point of the way, both ends included.
OwnedRegion LineArea(Point from, Point to, Point penSize, const Rect& within = kEverywhere);
OwnedRegion ShapeArea(const DrawShape& shape, const Rect& within = kEverywhere);
// The shape less the same one inset by the pen; of polygons their lines.
OwnedRegion FrameArea(const DrawShape& shape, Point penSize, const Rect& within = kEverywhere);

// What lies inside an odd number of the closed paths; pixels count by their centres.
OwnedRegion PathsArea(const std::vector<std::vector<Point>>& paths,
                      const Rect& within = kEverywhere);
std::vector<Point> PolygonPoints(PolyHandle polygon);

// What OpenRgn or OpenPoly collects in a port.
struct DrawOutline {
  enum Kind : uint8_t { kRegion, kPolygon } kind;
  std::vector<std::vector<Point>> paths;  // a polygon has one
  OwnedRegion shapes;                     // framed shapes of a region
  PolyHandle polygon = nullptr;           // takes the points in the end

  void AddLine(Point from, Point to);
  void AddShape(const DrawShape& shape);
};

}  // namespace zv
