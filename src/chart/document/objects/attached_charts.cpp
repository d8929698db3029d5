/*
 * Gives the charts with a certain attachment the size of an area less a margin, working on copies
 * of the page's objects that it hands over together.
 */
#include "chart/document/objects/attached_charts.h"

#include <memory>
#include <utility>
#include <vector>

#include "chart/document/objects/object_geometry.h"

namespace zv {

DocRect PlaceOfAttachedChart(DocRect area) {
  constexpr int32_t kMargin = 10 * kUnitsPerPixel;
  // Growing by less than nothing shrinks. In an area under 20 pixels the edges cross, and the size
  // turns negative.
  area.Grow(-kMargin);
  return area.Width() > 0 && area.Height() > 0 ? area : DocRect{};
}

void FitAttachedCharts(ChartDocument& document, ChartAttachment filling, DocRect area) {
  area = PlaceOfAttachedChart(area);
  if (area.Width() == 0) return;
  const auto fits = [&](const ChartObject& object) {
    const ChartRecord* chart = object.GetChart();
    return !chart || chart->source.attachment != filling || object.bounds == area;
  };
  std::vector<ChartObjectRef> changed;
  for (const ChartObjectRef& object : document.GetObjects()) {
    // The walk ends at the first chart to be resized, so objects without one are never copied.
    if (ForEachObject(*object, fits)) continue;
    auto copy = std::make_shared<ChartObject>(*object);
    ChangeObject(*copy, [&](ChartObject& part) {
      if (fits(part)) return false;
      SetObjectBounds(part, area);
      part.EditChart()->source.attachment = filling;  // who gives it a size sets it free
      return true;
    });
    changed.push_back(std::move(copy));
  }
  document.Refresh(changed);
}

}  // namespace zv
