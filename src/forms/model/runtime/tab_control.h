// The tabs of a running tab control. They show the elements of an array, or the items of a
// hierarchical list; a Boolean array with the name of the variable and "_" tells which react.
#pragma once

#include "platform/draw/draw_types.h"

namespace zv {

class VFormObject_Control;

void DrawTabControl(VFormObject_Control& object);
bool TrackTabControl(VFormObject_Control& object, Point press);  // true: a tab was clicked

}  // namespace zv
