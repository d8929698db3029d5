// The lines of a list, dragged by their labels or their signs in the ruler. Selected objects below
// them go along, and those that they cross grow.
#pragma once

#include "design/formeditor/edit/canvas_model.h"
#include "toolbox/views/canvas/canvas.h"

namespace zv {

// A click of the designer: with Command the line goes, with Option another one begins there.
void PressMarker(FormCanvasModel& model, VCanvas& canvas, CanvasKey marker, VClic& click);

}  // namespace zv
