/*
 * Works out how large a new chart is and where it goes on a page. Sizes are in pixels, places in
 * document units whose vertical axis points up, so going down the page means subtracting.
 */
#include "chart/building/chart_places.h"

#include <algorithm>

namespace zv {

constexpr int16_t kMargin = 20;  // pixels

// On one sheet, also when it is printed.
Rect FrameOfNewChart(const ChartDocument& page) {
  const PageFormat& format = page.GetSize();
  const int part = page.GetObjects().empty() ? 1 : 2;
  const auto side = [part](int64_t sheet, int64_t extent, int usual) {
    constexpr int kLeast = 100;
    const int room = PixelsOfUnits(std::min(sheet, extent)) - 2 * kMargin;
    // Halved after the clamp: a height of 360 becomes 180 beside other charts, and the least side
    // is then 50, not 100.
    return static_cast<int16_t>(std::clamp(room, kLeast, usual) / part);
  };
  return {0, 0, side(format.height, format.extent.Height(), 360),
          side(format.width, format.extent.Width(), 560)};
}

DocPoint PlaceBeside(const ChartDocument& page, const DocRect& chart) {
  const DocRect& extent = page.GetSize().extent;
  const int32_t gap = UnitsOfPixels(kMargin);
  const DocPoint first{AddUnits(extent.top, -gap), AddUnits(extent.left, gap)};
  if (page.GetObjects().empty()) return first;
  DocRect taken = page.GetObjects()[0]->bounds;
  for (const ChartObjectRef& object : page.GetObjects()) taken.Include(object->bounds);
  const PageFormat& format = page.GetSize();
  if (taken.right + gap + chart.Width() <= extent.left + format.width)
    return {taken.top, AddUnits(taken.right, gap)};
  // Below, or on the next sheet, where the page has one.
  const int64_t sheet = std::max(format.height, 1),
                below = int64_t{extent.top} - taken.bottom + gap;
  // With sheets of 800, `below` 700 and a gap of 20, the next sheet's place is 820. A chart 150
  // high would cross the edge at 800 and goes there, if the page reaches that far.
  const int64_t next = (below / sheet + 1) * sheet + gap;
  const bool isCut = below % sheet + chart.Height() > sheet;
  const bool hasNext = next + chart.Height() <= extent.Height();
  return {AddUnits(extent.top, -(isCut && hasNext ? next : below)), first.h};
}

}  // namespace zv
