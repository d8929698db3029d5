// Controls and small marks in the program's own windows.
#pragma once

#include "platform/draw/draw_types.h"
#include "platform/ui/ui_types.h"

namespace zv {

// In the port of its window; the current one stays as it is. Null is no control.
void DrawControlIfVisible(ControlRef control);
// Dims the control or brings it back. In a window that isn't active it does so without a flash.
void HiliteControlKeepVisible(ControlRef control, bool dim);
// Whether it bears the title by which forms mark their own controls.
bool HasMarkerTitle(ControlRef control);

// These two in the current port.

// Shows the area inverted while the button is down within it. Answers whether it was released
// there.
bool TrackInvertedRect(Point start, const Rect& area);
void DrawIconInFrame(const Rect& frame, bool isSelected);

}  // namespace zv
