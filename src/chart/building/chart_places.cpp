#include "chart/building/chart_places.h"

namespace zv {

Rect FrameOfNewChart(const ChartDocument& page) {
  constexpr int16_t kWidth = 560, kHeight = 360;
  const int16_t part = page.GetObjects().empty() ? 1 : 2;
  return {0, 0, static_cast<int16_t>(kHeight / part), static_cast<int16_t>(kWidth / part)};
}

DocPoint PlaceBeside(const ChartDocument& page, const DocRect& chart) {
  constexpr int32_t kMargin = 20;  // pixels
  const DocRect& extent = page.GetSize().extent;
  const int32_t gap = UnitsOfPixels(kMargin);
  const DocPoint first{AddUnits(extent.top, -gap), AddUnits(extent.left, gap)};
  if (page.GetObjects().empty()) return first;
  DocRect taken = page.GetObjects()[0]->bounds;
  for (const ChartObjectRef& object : page.GetObjects()) taken.Include(object->bounds);
  const bool fits = taken.right + gap + chart.Width() <= extent.left + page.GetSize().width;
  return fits ? DocPoint{taken.top, AddUnits(taken.right, gap)}
              : DocPoint{AddUnits(taken.bottom, -gap), first.h};
}

}  // namespace zv
