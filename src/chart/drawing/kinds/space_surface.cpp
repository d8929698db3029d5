/*
 * Stretches a net of four-cornered cells over the values, one cell between two neighbouring series
 * and two neighbouring categories. AddMarks works strip by strip in the plot's order, and puts the
 * end wall of a strip right after its cells. The wall along the first series follows when all
 * strips are there. With the option for tops alone, both kinds of walls are left out.
 */
#include <algorithm>
#include <cmath>

#include "chart/drawing/kinds/space_kinds.h"

namespace zv {
namespace {

// --- Surface ---

class SpaceSurface : public SpaceChart {
 public:
  std::span<const KindOption> Options() const override {
    static constexpr KindOption kOptions[] = {{"vTops", 1, 1, 1, 0, 1}};
    return kOptions;
  }
  size_t StoredSize() const override { return 2; }
  std::span<const int8_t> FaceCodes() const override {
    static constexpr int8_t kCodes[] = {4, 3, 1};
    return kCodes;
  }

 protected:
  bool StandsOnBase() const override { return false; }
  bool IsOnTicks() const override { return true; }
  bool HasSeriesOnTicks() const override { return true; }
  size_t LeastCategories() const override { return 2; }
  // A cell needs two series as well as two categories.
  size_t LeastSeries() const override { return 2; }

  void AddMarks(const SpacePlot& plot) const override {
    const bool topsOnly = plot.layout.Option(0) != 0;
    const bool isThin = plot.IsThin(plot.box.Width() / static_cast<double>(plot.categories));
    const std::vector<size_t> series = plot.Series(), categories = plot.Categories();
    for (size_t s = 1; s < series.size(); ++s) {
      // A strip goes by the lower of its two series, whichever way the list runs; AddCell and
      // AddEnd reach the other one with + 1.
      const size_t strip = std::min(series[s - 1], series[s]);
      for (size_t c = 1; c < categories.size(); ++c)
        AddCell(plot, std::min(categories[c - 1], categories[c]), strip, isThin);
      if (!topsOnly && plot.box.SeenAcross() != 0) AddEnd(plot, strip);
    }
    if (topsOnly) return;
    for (size_t c = 1; c < categories.size(); ++c)
      AddCurtain(plot, std::min(categories[c - 1], categories[c]));
  }

 private:
  static SpacePoint At(const SpacePlot& plot, size_t category, size_t one) {
    return {plot.AcrossOf(category), plot.HeightOf(category, one), plot.DeepOf(one)};
  }
  // Walls go down to height 0 of the box, whatever the values are.
  static SpacePoint Below(SpacePoint point) { return {point.x, 0, point.z}; }

  // What falls to the right lies in the shade.
  static void AddCell(const SpacePlot& plot, size_t category, size_t strip, bool isThin) {
    // The corners go round the cell: a and b on its left, c and d on its right. In another order
    // the face would cross itself.
    const SpacePoint a = At(plot, category, strip), b = At(plot, category, strip + 1);
    const SpacePoint c = At(plot, category + 1, strip + 1), d = At(plot, category + 1, strip);
    // How much the right side is higher than the left on average, as a share of the box. In a box
    // 200 high, a left side at 50 and 60 and a right side at 70 and 80 give 0.1, which counts as
    // rising; a difference below 8 would count as flat.
    const double slope = (c.y + d.y - a.y - b.y) / 2 / plot.box.Height();
    constexpr double kFlat = 0.04;
    plot.AddFace({a, b, c, d}, category, strip, 0,
                 static_cast<int8_t>(slope > kFlat    ? 1
                                     : slope < -kFlat ? -1
                                                      : 0))
        .frames = !isThin;
    // Must follow AddFace directly, as it changes the last mark of the plan.
    plot.layout.plan.marks.back().shadeUnless = 0;
  }
  // The caller has made sure that one end is seen, so the sign alone tells which.
  static void AddEnd(const SpacePlot& plot, size_t strip) {
    const size_t last = plot.box.SeenAcross() > 0 ? plot.categories - 1 : 0;
    const SpacePoint a = At(plot, last, strip), b = At(plot, last, strip + 1);
    plot.AddFace({a, b, Below(b), Below(a)}, last, strip, 1, -1);
  }
  // Hangs from the edge of series 0, one piece for each pair of categories, without frames.
  static void AddCurtain(const SpacePlot& plot, size_t category) {
    const SpacePoint a = At(plot, category, 0), b = At(plot, category + 1, 0);
    plot.AddFace({Below(a), a, b, Below(b)}, category, 0, 2, 0).frames = false;
  }
};

}  // namespace

const ChartKind* SpaceSurfaceOf(uint8_t kind) {
  static const SpaceSurface kSurface;
  return kind == kSurfaceInSpace ? &kSurface : nullptr;
}

}  // namespace zv
