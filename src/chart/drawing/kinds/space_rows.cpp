/*
 * Draws each series as a band along the categories: as a flat ribbon, or as a solid area with a
 * top, one end and a front. Both kinds go through the series, and within one through neighbouring
 * pairs of categories, in the order that the plot gives. Two options settle where in its slot of
 * the depth a series starts and how deep it is. After its faces, each series hands the places of
 * its values to AddValueRow. SpaceRowsOf gives out one shared constant object for each kind, which
 * callers don't own.
 */
#include <algorithm>
#include <cmath>

#include "chart/drawing/kinds/space_kinds.h"

namespace zv {
namespace {

// --- Ribbons ---

constexpr KindOption kRowOptions[] = {{"vSerGap", 1, 1, 1, 0, 1}, {"vSerVal", 2, 2, 75, 0, 100}};

class SpaceLines : public SpaceChart {
 public:
  std::span<const KindOption> Options() const override { return kRowOptions; }
  size_t StoredSize() const override { return 4; }
  std::span<const int8_t> FaceCodes() const override {
    static constexpr int8_t kCodes[] = {4};
    return kCodes;
  }

 protected:
  bool StandsOnBase() const override { return false; }
  // A strip joins two neighbours, so a single category would draw nothing.
  size_t LeastCategories() const override { return 2; }

  void AddMarks(const SpacePlot& plot) const override {
    const SlotPart deep =
        PartOfSlot(plot.Slot(), plot.layout.Option(0) != 0, plot.layout.Option(1));
    const bool isThin = plot.IsThin(plot.Band());
    std::vector<size_t> categories = plot.Categories();
    for (const size_t one : plot.Series()) {
      const double front = static_cast<double>(one) * plot.Slot() + deep.start;
      const double back = front + deep.size;
      for (size_t i = 1; i < categories.size(); ++i) {
        // The list may run either way, so the smaller of two neighbours is the left end: 3, 2, 1
        // gives the strips 2 to 3 and 1 to 2. That `to` is one more holds as long as the list has
        // no gaps.
        const size_t from = std::min(categories[i - 1], categories[i]), to = from + 1;
        // Values stand in the middle of their bands: with bands of 40, category 2 lies at 100 and
        // its strip ends at 140.
        const double x0 = (static_cast<double>(from) + 0.5) * plot.Band(), x1 = x0 + plot.Band();
        const double y0 = plot.HeightOf(from, one), y1 = plot.HeightOf(to, one);
        // The corners go round the strip, left edge and then right edge backwards, or it would
        // cross itself. A level strip counts as rising.
        ChartMark& strip =
            plot.AddFace({{x0, y0, front}, {x0, y0, back}, {x1, y1, back}, {x1, y1, front}}, from,
                         one, 0, y1 >= y0 ? int8_t{0} : int8_t{-1});
        strip.frames = !isThin;
        strip.series = 0;
      }
      AddTips(plot, one, (front + back) / 2);
    }
  }

 private:
  // A place for each value, on the ribbon.
  static void AddTips(const SpacePlot& plot, size_t one, double z) {
    std::vector<ExactPoint> places;
    // In the order of the data, not of Categories(), so that the place at an index belongs to the
    // value of that category.
    for (size_t category = 0; category < plot.categories; ++category)
      places.push_back(plot.box.ToScreen(
          {(static_cast<double>(category) + 0.5) * plot.Band(), plot.HeightOf(category, one), z}));
    plot.AddValueRow(one, places);
  }
};

// --- Areas ---

class SpaceAreas : public SpaceChart {
 public:
  std::span<const KindOption> Options() const override { return kRowOptions; }
  size_t StoredSize() const override { return 4; }
  std::span<const int8_t> FaceCodes() const override {
    static constexpr int8_t kCodes[] = {1, 4, 3};
    return kCodes;
  }

 protected:
  // Places across come from AcrossOf here, not from the middle of a band as with the ribbons.
  bool IsOnTicks() const override { return true; }
  size_t LeastCategories() const override { return 2; }

  void AddMarks(const SpacePlot& plot) const override {
    const SlotPart deep =
        PartOfSlot(plot.Slot(), plot.layout.Option(0) != 0, plot.layout.Option(1));
    const double base = plot.Base(), width = plot.box.Width();
    const bool isThin = plot.IsThin(width / static_cast<double>(plot.categories));
    std::vector<size_t> categories = plot.Categories();
    for (const size_t one : plot.Series()) {
      const double front = static_cast<double>(one) * plot.Slot() + deep.start;
      const double back = front + deep.size;
      for (size_t i = 1; i < categories.size(); ++i) {
        const size_t from = std::min(categories[i - 1], categories[i]), to = from + 1;
        const double x0 = plot.AcrossOf(from), x1 = plot.AcrossOf(to);
        const double y0 = plot.HeightOf(from, one), y1 = plot.HeightOf(to, one);
        plot.AddFace({{x0, y0, front}, {x0, y0, back}, {x1, y1, back}, {x1, y1, front}}, from, one,
                     1, 1)
            .frames = !isThin;
      }
      // One end is closed, the one that is seen: at the full width with the last category, or at 0
      // with the first. Seen straight on, neither is drawn.
      if (plot.box.SeenAcross() != 0) {
        const bool isRight = plot.box.SeenAcross() > 0;
        const size_t last = isRight ? plot.categories - 1 : 0;
        const double x = isRight ? width : 0, y = plot.HeightOf(last, one);
        plot.AddFace({{x, y, front}, {x, y, back}, {x, base, back}, {x, base, front}}, last, one, 2,
                     -1);
      }
      // Comes after the tops and the end of the same series, on whichever of its two sides in
      // depth is seen.
      AddFront(plot, one, plot.box.SeenDeep() <= 0 ? front : back, base);
    }
  }

 private:
  static void AddFront(const SpacePlot& plot, size_t one, double z, double base) {
    std::vector<ExactPoint> face;
    for (size_t category = 0; category < plot.categories; ++category)
      face.push_back(plot.box.ToScreen({plot.AcrossOf(category), plot.HeightOf(category, one), z}));
    // Copied before the corners at the base join the outline: with 4 categories the polygon has 6
    // points, but AddValueRow needs the 4 that belong to values.
    const std::vector<ExactPoint> values = face;
    // From the last value down to the base at the right, then back to the left, which closes the
    // outline without crossing it.
    face.push_back(plot.box.ToScreen({plot.box.Width(), base, z}));
    face.push_back(plot.box.ToScreen({0, base, z}));
    // Series count from 1 in the part of a mark, but from 0 in the plot.
    plot.layout.plan.Add(MarkShape::kPolygon, {kSeriesPart, static_cast<int16_t>(one + 1)}, face);
    plot.AddValueRow(one, values);
  }
};

}  // namespace

const ChartKind* SpaceRowsOf(uint8_t kind) {
  static const SpaceLines kLines;
  static const SpaceAreas kAreas;
  switch (kind) {
    case kLinesInSpace: return &kLines;
    case kAreasInSpace: return &kAreas;
    default: return nullptr;
  }
}

}  // namespace zv
