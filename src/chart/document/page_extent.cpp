/*
 * Grows the wanted size to take in the ink of the objects, limits it, and moves the right and
 * bottom edges of the page's extent accordingly.
 */
#include "chart/document/page_extent.h"

#include <algorithm>

#include "chart/document/objects/object_geometry.h"

namespace zv {

void SetExtent(PageFormat& format, int64_t width, int64_t height, const ChartObjectList& objects) {
  DocRect& extent = format.extent;
  if (!objects.empty()) {
    DocRect taken = InkBounds(*objects.front());
    for (const ChartObjectRef& object : objects) taken.Include(InkBounds(*object));
    width = std::max(width, int64_t{taken.right} - extent.left);
    height = std::max(height, int64_t{extent.top} - taken.bottom);
  }
  // One that was larger already stays so.
  const auto limited = [](int64_t length, int64_t now) {
    // An extent of 4000 pixels can take a wanted 3800 although kMostExtent is 3500, but 4200 is
    // cut to 4000.
    return std::clamp<int64_t>(length, kLeastExtent, std::max<int64_t>(kMostExtent, now));
  };
  const int64_t across = limited(width, extent.Width()), down = limited(height, extent.Height());
  extent.right = AddUnits(extent.left, across);
  extent.bottom = AddUnits(extent.top, -down);
}

}  // namespace zv
