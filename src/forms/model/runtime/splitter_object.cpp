/*
 * Adds a splitter's rectangle to the covered region, at least 2 pixels wide and high, since a line
 * without extent would add nothing.
 */
#include "forms/model/runtime/splitter_object.h"

#include <algorithm>

#include "platform/draw/draw_region.h"

namespace zv {

void VFormObject_Splitter::AddToOpaqueRegion(RgnHandle covered, RgnHandle own) {
  const Rect area = GetWindowRect();
  SetRectRgn(own, area.left, area.top, std::max<int>(area.right, area.left + 2),
             std::max<int>(area.bottom, area.top + 2));
  UnionRgn(covered, own, covered);
}

}  // namespace zv
