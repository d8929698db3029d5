// The corners of a polygon, after a double click on it: each has a handle and can be dragged.
#pragma once

#include "chart/document/chart_document.h"

namespace zv {

class ChartArea;
class VClic;

class CornerEditing {
 public:
  static bool IsFor(const ChartObject& object);  // turned polygons have none

  CornerEditing(ChartArea& area, const ChartObject& polygon);
  ~CornerEditing();
  CornerEditing(const CornerEditing&) = delete;
  CornerEditing& operator=(const CornerEditing&) = delete;

  // False: beside all corners.
  bool IsOnPage() const;  // and nobody else has changed it
  bool Press(VClic& click, DocPoint point);
  void Draw(const PagePlace& place) const;  // the handles

 private:
  const std::vector<DocPoint>& Corners() const;

  ChartArea& fArea;
  ChartObjectRef fPolygon;
};

}  // namespace zv
