// Tools that draw shapes: lines, rectangles and ovals in one drag, polygons corner by corner.
#pragma once

#include <vector>

#include "chart/document/chart_document.h"

namespace zv {

class ChartArea;
class VClic;
class VKeySwitch;

// With the looks that the page has for new objects.
ChartObject NewShape(ChartTool tool, DocPoint from, DocPoint to, const PageSettings& settings);
// One of the usual size; of polygons a triangle.
ChartObject NewShapeAround(ChartTool tool, DocPoint middle, const PageSettings& settings);

// The free point, level, upright or diagonal from the anchor.
DocPoint Constrain45(DocPoint anchor, DocPoint point);

void DragNewShape(ChartArea& area, VClic& click, DocPoint from);

// A polygon that is being drawn. Each press adds a corner.
class PolygonDrawing {
 public:
  PolygonDrawing(ChartArea& area, DocPoint first) : fArea(area), fCorners{first} {}

  // The side that would come next follows the mouse.
  void FollowMouse(DocPoint point);
  // False: the polygon is done. It is closed near its first corner, and ends where one presses
  // twice.
  bool Press(DocPoint point);
  // Backspace takes the last corner away; Enter ends it, with Option closed.
  enum class Key : uint8_t { kNotUsed, kUsed, kDone };
  Key HandleKey(const VKeySwitch& key);
  void Finish(bool isClosed);  // with three corners at least it becomes an object

 private:
  DocPoint Next(DocPoint point) const;
  void Show(DocPoint next);

  ChartArea& fArea;
  std::vector<DocPoint> fCorners;
};

}  // namespace zv
