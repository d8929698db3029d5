// Pictures and bitmaps, and whatever has to be turned as an image.
#pragma once

#include "chart/document/objects/object_drawing.h"

namespace zv {

void DrawImage(const ChartObject& object, const ObjectDrawing& drawing);  // upright

// Texts, pictures and bitmaps, turned around their middle.
void DrawTurnedObject(const ChartObject& object, const ObjectDrawing& drawing);

}  // namespace zv
