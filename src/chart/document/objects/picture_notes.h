// Pictures tell more than dots: printers and other drawing programs learn from comments which
// texts, ovals, polygons, arrows and groups there are, and how they are turned.
#pragma once

#include "chart/document/objects/object_drawing.h"

namespace zv {

// The object with its comments, for the picture that is being recorded.
void DrawWithNotes(const ChartObject& object, const ObjectDrawing& drawing);

// Printed pages and other programs turn what is drawn meanwhile around the middle of the box.
class StTurnNote {
 public:
  StTurnNote(const Rect& box, int32_t degrees);  // counter-clockwise
  ~StTurnNote();
  StTurnNote(const StTurnNote&) = delete;
  StTurnNote& operator=(const StTurnNote&) = delete;
};

}  // namespace zv
