// The lines of which objects consist, as corners on the page, turned as the object is. Drawing,
// bounds and clicks all go by them.
#pragma once

#include <array>
#include <vector>

#include "chart/document/chart_object.h"

namespace zv {

struct ObjectOutline {
  std::vector<DocPoint> points;
  bool isClosed = false;  // when it is drawn; filled ones always are
};

// Of rectangles, polygons, arcs and lines; empty for all others. `wedge`: arcs with their middle,
// as they are filled.
ObjectOutline OutlineOf(const ChartObject& object, bool wedge = false);

std::array<DocPoint, 4> CornersOf(const ChartObject& object);  // clockwise from the top left

// At the ends of a line that has arrows there.
struct Arrowhead {
  DocPoint tip, firstBarb, secondBarb;
  DocPoint base;  // where the line ends
};
// Nothing for a line without length.
std::optional<Arrowhead> ArrowheadOf(const ChartObject::Line& line, bool atEnd);

}  // namespace zv
