// The tabs of a running tab control. They show the elements of an array, or the items of a
// hierarchical list; a Boolean array with the name of the variable and "_" tells which react.
#pragma once

#include <memory>

#include "platform/draw_types.h"

namespace zv {

class VFormObject_Control;
class VI_TabInfoBlock;

std::unique_ptr<VI_TabInfoBlock> MakeTabs(VFormObject_Control& object);
bool TrackTabControl(VFormObject_Control& object, Point press);  // true: a tab was clicked

}  // namespace zv
