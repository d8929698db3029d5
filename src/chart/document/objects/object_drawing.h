// Draws the objects of a page in the current port, at 100 %: on the screen, on paper, or into a
// picture.
#pragma once

#include "chart/document/chart_object.h"

namespace zv {

struct ObjectDrawing {
  PagePlace place;
  bool showsValues = true;  // of linked pictures; else their names
  bool hasNotes = false;    // of what the objects are, for readers of the picture that is made
};

// From the back to the front, as far as they touch the area.
void DrawObjects(const ChartObjectList& objects, const ObjectDrawing& drawing, const DocRect& area);
void DrawObject(const ChartObject& object, const ObjectDrawing& drawing);

// Of the top left corner of what it draws.
Point ChartCorner(const ChartObject& object, const PagePlace& place);

}  // namespace zv
