// Colour icons and black-and-white icons.
#pragma once

#include "platform/draw/draw_types.h"

namespace zv {

// A copy of the 'cicn' resource, which goes back through DisposeCIcon; null when missing.
CIconHandle GetCIcon(int16_t id);
void DisposeCIcon(CIconHandle icon);
// Scaled into the rectangle, through the icon's mask, in its own colours.
void PlotCIcon(const Rect* box, CIconHandle icon);

// An 'ICON' resource, 32 x 32 bits; null when missing. Its file keeps it.
Handle GetIcon(int16_t id);
void PlotIcon(const Rect* box, Handle icon);

}  // namespace zv
