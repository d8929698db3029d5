/*
 * Draws a series as a filled polygon between its line of values and the base of the plot, and with
 * a depth adds the faces that join its front to the plane behind. CategoryChart::Build asks
 * StackingOf first, then Slices for the room that the depth takes, and calls AddMarks when the
 * scale is fitted. AddMarks works out the rows of the series once, adds the slabs from back to
 * front, and then goes over the same rows again for the values. Both passes must shift a series by
 * the same depth, or its values leave its area.
 */
#include "chart/drawing/kinds/area_chart.h"

#include <algorithm>

#include "chart/drawing/plot/value_row.h"

namespace zv {
namespace {

constexpr KindOption kOptions[] = {
    {"vHoriz", 0, 1, 0, 0, 1},
    {"vStack", 1, 1, 0, 0, 2},
};

// One area: its front face, and with a depth the roof, an end and the floor, as far as they show.
class Slab {
 public:
  // `dh`, `dv`: where its front stands.
  Slab(const CategoryPlot& plot, size_t series, double dh, double dv)
      : fPlot(plot), fPart{kSeriesPart, static_cast<int16_t>(series + 1)}, fDh(dh), fDv(dv) {}

  void Add(const std::vector<AlongAxes>& row, bool hasRoof) const {
    const std::vector<ExactPoint> line =
        PlacesOf(fPlot, AlongEdges(row, fPlot.values.length), fDh, fDv);
    // A single point encloses no area.
    if (line.size() < 2) return;
    // Both ends drop to the base and keep their place along the categories, so the outline closes
    // straight down from the line. The base is shifted like the front, by fDh or fDv.
    ExactPoint first = line.front(), last = line.back();
    (fPlot.IsHorizontal() ? first.h : first.v) = fPlot.base + (fPlot.IsHorizontal() ? fDh : fDv);
    (fPlot.IsHorizontal() ? last.h : last.v) = fPlot.base + (fPlot.IsHorizontal() ? fDh : fDv);
    if (fPlot.depthH != 0 || fPlot.depthV != 0) {
      if (hasRoof)
        for (size_t i = 1; i < line.size(); ++i) AddFace(line[i - 1], line[i], 1);
      AddEnd(first, line.front(), last, line.back());
    }
    std::vector<ExactPoint> face = line;
    // The last foot comes before the first one: the outline runs forward along the line and back
    // along the base without crossing itself.
    face.push_back(last);
    face.push_back(first);
    // The front is added after the roof and the end, so that it covers what lies behind it.
    fPlot.layout.plan.Add(MarkShape::kPolygon, fPart, face);
  }

 private:
  // From an edge of the front back to the plane behind.
  void AddFace(ExactPoint a, ExactPoint b, int8_t shade) const {
    // The faces go back by the depth of one series. Apart, the third series with a depth of 5
    // stands at 15, and its faces end at 10, where the front of the second one stands.
    const double dh = fPlot.depthH, dv = fPlot.depthV;
    ChartMark& mark = fPlot.layout.plan.Add(MarkShape::kPolygon, fPart,
                                            {a, b, {b.h - dh, b.v - dv}, {a.h - dh, a.v - dv}});
    mark.isSide = true;
    mark.shade = shade;
  }

  // The end that looks to the viewer.
  void AddEnd(ExactPoint first, ExactPoint firstValue, ExactPoint last,
              ExactPoint lastValue) const {
    const bool isHorizontal = fPlot.IsHorizontal();
    const int depth = isHorizontal ? fPlot.depthV : fPlot.depthH;
    // Without a shift along the categories the end would shrink to a line.
    if (depth == 0) return;
    // A front moved to the right shows its left end, one moved to the left its right end. The
    // places are compared because a reversed axis swaps first and last.
    const bool firstIsLess = isHorizontal ? first.v < last.v : first.h < last.h;
    (depth > 0) == firstIsLess ? AddFace(first, firstValue, -1) : AddFace(last, lastValue, -1);
  }

  const CategoryPlot& fPlot;
  const ChartPart fPart;
  const double fDh, fDv;
};

}  // namespace

std::span<const KindOption> AreaChart::Options() const { return kOptions; }

ChartError AreaChart::Check(const ChartData& data, uint8_t) const {
  return data.CategoryCount() < 2 ? kTooFewCategories : kChartOk;
}

Stacking AreaChart::StackingOf(const ChartLayout& layout) const {
  // A lone series with stacking 1 counts as not stacked; the other settings go through the common
  // rule.
  return layout.data.SeriesCount() < 2 && layout.Option(1) == 1 ? Stacking::kNone
                                                                : CategoryChart::StackingOf(layout);
}

int AreaChart::Slices(const ChartLayout& layout, Stacking stacking) const {
  // Build multiplies this by the depth of one series: three series apart with a depth of 5 take
  // 15, stacked ones 5.
  return stacking == Stacking::kNone ? static_cast<int>(layout.data.SeriesCount()) : 1;
}

void AreaChart::AddMarks(const CategoryPlot& plot) const {
  const std::vector<std::vector<AlongAxes>> rows = RowsOf(plot);
  const size_t count = rows.size();
  const bool isStacked = plot.stacking != Stacking::kNone;
  // The highest stack first: each lower one covers its share of it.
  for (size_t i = 0; i < count; ++i) {
    // Apart, the first series stands farthest back and is added first. Stacked ones share one
    // front, so there the order alone decides what is seen.
    const size_t series = isStacked ? count - 1 - i : i;
    const double slices = isStacked ? 1 : static_cast<double>(series + 1);
    const double dh = slices * plot.depthH, dv = slices * plot.depthV;
    // Within a stack the roof of a lower series would lie under the next one, so just the last
    // series has one.
    Slab(plot, series, dh, dv).Add(rows[series], !isStacked || series + 1 == count);
  }
  for (size_t series = 0; series < count; ++series) {
    const double slices = isStacked ? 1 : static_cast<double>(series + 1);
    AddValues(plot, rows[series], series, false, slices * plot.depthH, slices * plot.depthV);
  }
}

}  // namespace zv
