/*
 * Draws charts in space: columns, ribbons, areas, a surface, prisms and spikes. SpaceKindOf picks
 * a shared object by its number; the object's AddMarks asks the plot for the order of series and
 * categories, works out corners in the box and adds faces to the layout's plan. Later marks cover
 * earlier ones, so the order of the loops and of the calls inside them is part of the result.
 * Where a shape joins several values, as in ribbons and areas, an unseen row of dots holds the
 * place of each value.
 */
#include "chart/drawing/kinds/space_kinds.h"

#include <algorithm>
#include <cmath>

namespace zv {
namespace {

// Outlines would cover faces that are narrower.
constexpr double kTooThin = 4;

// Measures the same length across and into the depth, as both look on the screen, and judges by
// the longer one. Lengths of 3 and 2 are thin; 3 and 5 are not, since one direction still has room
// for outlines.
bool IsThin(const SpacePlot& plot, double across) {
  const ExactPoint a = plot.box.ToScreen({0, 0, 0}), b = plot.box.ToScreen({across, 0, 0});
  const ExactPoint deep = plot.box.ToScreen({0, 0, across});
  return std::max(std::hypot(a.h - b.h, a.v - b.v), std::hypot(a.h - deep.h, a.v - deep.v)) <
         kTooThin;
}

// --- Columns -----------------------------------------------------------------------------------

class SpaceColumns : public SpaceChart {
 public:
  std::span<const KindOption> Options() const override {
    // The numbers given to Option in AddMarks are places in this table: 0 is CatGap and 4 is
    // vTops. Keep the two in step.
    static constexpr KindOption kOptions[] = {
        {"CatGap", 0, 1, 1, 0, 1},     {"SerGap", 1, 1, 1, 0, 1}, {"vCatVal", 2, 2, 75, 0, 100},
        {"vSerVal", 4, 2, 75, 0, 100}, {"vTops", 6, 1, 0, 0, 1},
    };
    return kOptions;
  }
  size_t StoredSize() const override { return 8; }
  std::span<const int8_t> FaceCodes() const override {
    // Three codes, as AddBlock adds faces numbered 0, 1 and 2.
    static constexpr int8_t kCodes[] = {1, 4, 3};
    return kCodes;
  }

 protected:
  void AddMarks(const SpacePlot& plot) const override {
    const SlotPart across =
        PartOfSlot(plot.Band(), plot.layout.Option(0) != 0, plot.layout.Option(2));
    const SlotPart deep =
        PartOfSlot(plot.Slot(), plot.layout.Option(1) != 0, plot.layout.Option(3));
    const bool topsOnly = plot.layout.Option(4) != 0, isThin = IsThin(plot, across.size);
    for (const size_t one : plot.Series())
      for (const size_t category : plot.Categories()) {
        // Category and series count from 0, so category 3 with a band of 30 and a start of 4
        // begins at 94.
        const double x = static_cast<double>(category) * plot.Band() + across.start;
        const double z = static_cast<double>(one) * plot.Slot() + deep.start;
        // The number of marks before the block is added; the loop below takes the outlines from
        // the marks after it and from no others.
        const size_t first = plot.layout.plan.marks.size();
        AddBlock(plot, {x, plot.HeightOf(category, one), z}, across.size, deep.size, category, one,
                 topsOnly);
        if (!isThin) continue;
        for (size_t i = first; i < plot.layout.plan.marks.size(); ++i)
          plot.layout.plan.marks[i].frames = false;
      }
  }

 private:
  // Adds only the faces turned to the viewer. One side across, one end in depth and one level face
  // are enough, since the opposite ones are hidden behind them.
  static void AddBlock(const SpacePlot& plot, SpacePoint at, double width, double depth,
                       size_t category, size_t one, bool topsOnly) {
    const SpaceBox& box = plot.box;
    // With topsOnly the block has no height, so the level face is drawn at the value and the
    // method returns before the sides.
    const double base = topsOnly ? at.y : plot.Base();
    // Sorted, because a value may lie under the base: base 20 and value -10 give top 20 and bottom
    // -10.
    const double top = std::max(at.y, base), bottom = std::min(at.y, base);
    const double left = at.x, right = at.x + width, front = at.z, back = at.z + depth;
    const double level = box.SeenUp() >= 0 ? top : bottom;
    const bool isFlat = top == bottom;
    // A flat block keeps its level face even when seen edge-on, or nothing would be added for its
    // value.
    if (isFlat || box.SeenUp() != 0) {
      ChartMark& face = plot.AddFace(
          {{left, level, front}, {left, level, back}, {right, level, back}, {right, level, front}},
          category, one, 1, 1);
      if (isFlat) face.isSide = false;  // nothing else stands for the value
    }
    if (isFlat) return;
    if (box.SeenAcross() != 0) {
      const double side = box.SeenAcross() > 0 ? right : left;
      plot.AddFace(
          {{side, top, front}, {side, top, back}, {side, bottom, back}, {side, bottom, front}},
          category, one, 2, -1);
    }
    // Zero means the ends are seen edge-on, so neither is drawn.
    if (box.SeenDeep() == 0) return;
    const double face = box.SeenDeep() < 0 ? front : back;
    plot.AddFace(
        {{left, top, face}, {right, top, face}, {right, bottom, face}, {left, bottom, face}},
        category, one, 0, 0);
  }
};

// --- Ribbons -----------------------------------------------------------------------------------

constexpr KindOption kRowOptions[] = {{"vSerGap", 1, 1, 1, 0, 1}, {"vSerVal", 2, 2, 75, 0, 100}};

class SpaceLines : public SpaceChart {
 public:
  // Ribbons and areas share one table, so Option(0) is vSerGap and Option(1) vSerVal in both. A
  // change for one kind changes the other.
  std::span<const KindOption> Options() const override { return kRowOptions; }
  size_t StoredSize() const override { return 4; }
  std::span<const int8_t> FaceCodes() const override {
    static constexpr int8_t kCodes[] = {4};
    return kCodes;
  }

 protected:
  bool StandsOnBase() const override { return false; }
  // A strip joins two neighbouring values; a single category would give none.
  size_t LeastCategories() const override { return 2; }

  void AddMarks(const SpacePlot& plot) const override {
    const SlotPart deep =
        PartOfSlot(plot.Slot(), plot.layout.Option(0) != 0, plot.layout.Option(1));
    const bool isThin = IsThin(plot, plot.Band());
    std::vector<size_t> categories = plot.Categories();
    for (const size_t one : plot.Series()) {
      const double front = static_cast<double>(one) * plot.Slot() + deep.start;
      const double back = front + deep.size;
      for (size_t i = 1; i < categories.size(); ++i) {
        // Categories may run either way. The smaller of two neighbours is the left end, so 1, 2
        // and 2, 1 both give the strip from 1 to 2. This needs neighbours that differ by one.
        const size_t from = std::min(categories[i - 1], categories[i]), to = from + 1;
        // Strips run between the middles of bands: with a band of 40, the one from category 1 goes
        // from 60 to 100.
        const double x0 = (static_cast<double>(from) + 0.5) * plot.Band(), x1 = x0 + plot.Band();
        const double y0 = plot.HeightOf(from, one), y1 = plot.HeightOf(to, one);
        // A strip that rises or stays level gets shade 0, one that falls to the right gets -1.
        ChartMark& strip =
            plot.AddFace({{x0, y0, front}, {x0, y0, back}, {x1, y1, back}, {x1, y1, front}}, from,
                         one, 0, y1 >= y0 ? int8_t{0} : int8_t{-1});
        strip.frames = !isThin;
        // The strip lies between two values, so it does not carry the series number; the row from
        // AddTips does.
        strip.series = 0;
      }
      AddTips(plot, one, (front + back) / 2);
    }
  }

 private:
  // A place for each value, on the ribbon.
  static void AddTips(const SpacePlot& plot, size_t one, double z) {
    std::vector<ExactPoint> places;
    // Runs upwards whatever order the strips were drawn in, because the row starts at category 1
    // and its places are counted from there.
    for (size_t category = 0; category < plot.categories; ++category)
      places.push_back(plot.box.ToScreen(
          {(static_cast<double>(category) + 0.5) * plot.Band(), plot.HeightOf(category, one), z}));
    const auto number = static_cast<int16_t>(one + 1);
    ChartMark& row = plot.layout.plan.Add(MarkShape::kDots, {kSeriesPart, number}, places);
    row.category = 1;
    row.series = number;
    row.hasRow = true;
    // Without fill and frame the dots are not seen; they only hold the places.
    row.fills = row.frames = false;
  }
};

// --- Areas -------------------------------------------------------------------------------------

class SpaceAreas : public SpaceChart {
 public:
  std::span<const KindOption> Options() const override { return kRowOptions; }
  size_t StoredSize() const override { return 4; }
  std::span<const int8_t> FaceCodes() const override {
    static constexpr int8_t kCodes[] = {1, 4, 3};
    return kCodes;
  }

 protected:
  // The first category lies on the left edge of the box and the last on the right. The end walls
  // and the front face rely on this, as they use 0 and the full width.
  bool IsOnTicks() const override { return true; }
  size_t LeastCategories() const override { return 2; }

  void AddMarks(const SpacePlot& plot) const override {
    const SlotPart deep =
        PartOfSlot(plot.Slot(), plot.layout.Option(0) != 0, plot.layout.Option(1));
    const double base = plot.Base(), width = plot.box.Width();
    // Categories on ticks leave one space fewer than there are categories, so this width is
    // slightly less than the real one: 300 over 4 gives 75, where the spaces are 100.
    const bool isThin = IsThin(plot, width / static_cast<double>(plot.categories));
    std::vector<size_t> categories = plot.Categories();
    for (const size_t one : plot.Series()) {
      const double front = static_cast<double>(one) * plot.Slot() + deep.start;
      const double back = front + deep.size;
      for (size_t i = 1; i < categories.size(); ++i) {
        // Taking the smaller neighbour lets the slices be added from left to right or from right
        // to left.
        const size_t from = std::min(categories[i - 1], categories[i]), to = from + 1;
        const double x0 = plot.AcrossOf(from), x1 = plot.AcrossOf(to);
        const double y0 = plot.HeightOf(from, one), y1 = plot.HeightOf(to, one);
        plot.AddFace({{x0, y0, front}, {x0, y0, back}, {x1, y1, back}, {x1, y1, front}}, from, one,
                     1, 1)
            .frames = !isThin;
      }
      // Closes the end turned to the viewer, from the value down to the base. Seen straight on,
      // neither end shows.
      if (plot.box.SeenAcross() != 0) {
        const bool isRight = plot.box.SeenAcross() > 0;
        const size_t last = isRight ? plot.categories - 1 : 0;
        const double x = isRight ? width : 0, y = plot.HeightOf(last, one);
        plot.AddFace({{x, y, front}, {x, y, back}, {x, base, back}, {x, base, front}}, last, one, 2,
                     -1);
      }
      // The front goes in after the tops and the end wall of its series, so that it covers what
      // lies behind it.
      AddFront(plot, one, plot.box.SeenDeep() <= 0 ? front : back, base);
    }
  }

 private:
  // The outline follows the values from left to right, then goes down to the base at the right
  // edge and back along it to the left.
  static void AddFront(const SpacePlot& plot, size_t one, double z, double base) {
    std::vector<ExactPoint> face;
    for (size_t category = 0; category < plot.categories; ++category)
      face.push_back(plot.box.ToScreen({plot.AcrossOf(category), plot.HeightOf(category, one), z}));
    // Copied before the two corners on the base are added, so the dots keep one place for each
    // value: five categories give five dots and a polygon of seven points.
    const std::vector<ExactPoint> values = face;
    face.push_back(plot.box.ToScreen({plot.box.Width(), base, z}));
    face.push_back(plot.box.ToScreen({0, base, z}));
    const auto number = static_cast<int16_t>(one + 1);
    plot.layout.plan.Add(MarkShape::kPolygon, {kSeriesPart, number}, face);
    // The polygon stands for the whole series; this unseen row holds the single values, from
    // category 1 on.
    ChartMark& row = plot.layout.plan.Add(MarkShape::kDots, {kSeriesPart, number}, values);
    row.category = 1;
    row.series = number;
    row.hasRow = true;
    row.fills = row.frames = false;
  }
};

// --- Surface -----------------------------------------------------------------------------------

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
  // A cell needs two categories and two series, as its corners are four values.
  size_t LeastCategories() const override { return 2; }
  size_t LeastSeries() const override { return 2; }

  void AddMarks(const SpacePlot& plot) const override {
    const bool topsOnly = plot.layout.Option(0) != 0;
    const bool isThin = IsThin(plot, plot.box.Width() / static_cast<double>(plot.categories));
    const std::vector<size_t> series = plot.Series(), categories = plot.Categories();
    // Works strip by strip between neighbouring series, in the plot's order. Three series and four
    // categories give two strips of three cells, six in all.
    for (size_t s = 1; s < series.size(); ++s) {
      const size_t strip = std::min(series[s - 1], series[s]);
      for (size_t c = 1; c < categories.size(); ++c)
        AddCell(plot, std::min(categories[c - 1], categories[c]), strip, isThin);
      // The piece of the end wall is added with its own strip, so that strips added later can
      // cover it.
      if (!topsOnly && plot.box.SeenAcross() != 0) AddEnd(plot, strip);
    }
    if (topsOnly) return;
    // The front wall comes after all strips, and covers what lies behind it.
    for (size_t c = 1; c < categories.size(); ++c)
      AddCurtain(plot, std::min(categories[c - 1], categories[c]));
  }

 private:
  static SpacePoint At(const SpacePlot& plot, size_t category, size_t one) {
    return {plot.AcrossOf(category), plot.HeightOf(category, one), plot.DeepOf(one)};
  }
  // Straight down to height 0, the floor of the box, and not to the base that columns stand on.
  static SpacePoint Below(SpacePoint point) { return {point.x, 0, point.z}; }

  // What falls to the right lies in the shade.
  static void AddCell(const SpacePlot& plot, size_t category, size_t strip, bool isThin) {
    // Corners go round the cell: a and b on the left, c and d on the right, with a and d on the
    // nearer series number.
    const SpacePoint a = At(plot, category, strip), b = At(plot, category, strip + 1);
    const SpacePoint c = At(plot, category + 1, strip + 1), d = At(plot, category + 1, strip);
    // The mean rise from left to right as a part of the box's height. In a box 200 high, 50 and 50
    // on the left with 60 and 70 on the right give 0.075, and so shade 1; a rise of 4 on both
    // sides gives 0.02 and counts as flat.
    const double slope = (c.y + d.y - a.y - b.y) / 2 / plot.box.Height();
    constexpr double kFlat = 0.04;
    plot.AddFace({a, b, c, d}, category, strip, 0,
                 static_cast<int8_t>(slope > kFlat    ? 1
                                     : slope < -kFlat ? -1
                                                      : 0))
        .frames = !isThin;
    // Reaches the cell just added as the last mark, so no other mark may be added in between.
    plot.layout.plan.marks.back().shadeUnless = 0;
  }
  // Expects SeenAcross not to be zero, which AddMarks has tested; zero would be taken for the left
  // end.
  static void AddEnd(const SpacePlot& plot, size_t strip) {
    const size_t last = plot.box.SeenAcross() > 0 ? plot.categories - 1 : 0;
    const SpacePoint a = At(plot, last, strip), b = At(plot, last, strip + 1);
    plot.AddFace({a, b, Below(b), Below(a)}, last, strip, 1, -1);
  }
  // One piece of the wall under series 0, between two categories. Without frames, no lines show
  // where the pieces join.
  static void AddCurtain(const SpacePlot& plot, size_t category) {
    const SpacePoint a = At(plot, category, 0), b = At(plot, category + 1, 0);
    plot.AddFace({Below(a), a, b, Below(b)}, category, 0, 2, 0).frames = false;
  }
};

// --- Triangles ---------------------------------------------------------------------------------

class SpaceTriangles : public SpaceChart {
 public:
  std::span<const KindOption> Options() const override {
    // The order here fixes the numbers used below: AddMarks reads 2 and 3 for the depth, AddPrism
    // 0 and 1 for the shape.
    static constexpr KindOption kOptions[] = {
        {"vFlip", 0, 1, 0, 0, 1},
        {"vPlot", 1, 1, 0, 0, 1},
        {"vSerGap", 3, 1, 1, 0, 1},
        {"vSerVal", 4, 2, 75, 0, 100},
    };
    return kOptions;
  }
  size_t StoredSize() const override { return 6; }
  std::span<const int8_t> FaceCodes() const override {
    static constexpr int8_t kCodes[] = {1, 3, 5};
    return kCodes;
  }

 protected:
  void AddMarks(const SpacePlot& plot) const override {
    const SlotPart deep =
        PartOfSlot(plot.Slot(), plot.layout.Option(2) != 0, plot.layout.Option(3));
    // The prism is as wide as its band; the options narrow it in depth alone.
    const bool isThin = IsThin(plot, plot.Band());
    for (const size_t one : plot.Series())
      for (const size_t category : plot.Categories()) {
        const double z = static_cast<double>(one) * plot.Slot() + deep.start;
        const size_t first = plot.layout.plan.marks.size();
        AddPrism(plot, category, one, z, deep.size);
        if (!isThin) continue;
        for (size_t i = first; i < plot.layout.plan.marks.size(); ++i)
          plot.layout.plan.marks[i].frames = false;
      }
  }

 private:
  // Builds a prism from two triangles, front and back, that share a foot height and a tip height.
  // The tip stands over the middle of the band, so neighbouring prisms touch at their feet.
  static void AddPrism(const SpacePlot& plot, size_t category, size_t one, double front,
                       double depth) {
    const bool flips = plot.layout.Option(0) != 0, showsAll = plot.layout.Option(1) != 0;
    const double level = plot.HeightOf(category, one), floor = plot.Base();
    // Leaves without adding a mark; the caller's loop over new marks then has nothing to do.
    if (level == floor && !showsAll) return;
    // For value 60 and floor 10, the foot is at 10 and the tip at 60; flipped, the foot is at 60
    // and the tip at 10.
    const double foot = flips ? level : floor, tip = flips ? floor : level;
    const double left = static_cast<double>(category) * plot.Band(), right = left + plot.Band();
    const double middle = (left + right) / 2, back = front + depth;
    const SpacePoint leftFront{left, foot, front}, leftBack{left, foot, back};
    const SpacePoint rightFront{right, foot, front}, rightBack{right, foot, back};
    const SpacePoint tipFront{middle, tip, front}, tipBack{middle, tip, back};
    // Slopes less than one unit deep are left out, and the prism is drawn as a plain triangle.
    if (depth >= 1) {
      const auto addLeft = [&] {
        // Both branches add face 2. When flipped it is the wide side between the feet, which then
        // lies at the value's height; the left slope itself is not drawn.
        flips ? plot.AddFace({leftFront, leftBack, rightBack, rightFront}, category, one, 2, 1)
              : plot.AddFace({leftFront, leftBack, tipBack, tipFront}, category, one, 2, 1);
      };
      const auto addRight = [&] {
        plot.AddFace({rightFront, rightBack, tipBack, tipFront}, category, one, 1, -1);
      };
      // The slope that looks away comes first, and is covered.
      if (plot.box.SeenAcross() >= 0) {
        addLeft();
        addRight();
      } else {
        addRight();
        addLeft();
      }
    }
    // Added after the slopes, so it lies over them. When neither end is turned to the viewer, the
    // front one is taken.
    const bool isFront = plot.box.SeenDeep() <= 0;
    plot.AddFace({isFront ? leftFront : leftBack, isFront ? tipFront : tipBack,
                  isFront ? rightFront : rightBack},
                 category, one, 0, 0);
  }
};

// --- Spikes ------------------------------------------------------------------------------------

class SpaceSpikes : public SpaceChart {
 public:
  std::span<const KindOption> Options() const override {
    static constexpr KindOption kOptions[] = {{"vSquare", 0, 2, 0, 0, 1}};
    return kOptions;
  }
  size_t StoredSize() const override { return 2; }
  std::span<const int8_t> FaceCodes() const override {
    static constexpr int8_t kCodes[] = {1};
    return kCodes;
  }

 protected:
  // A line from the floor, and a marker on its end.
  void AddMarks(const SpacePlot& plot) const override {
    const bool isSquare = plot.layout.Option(0) != 0;
    const ExactPoint a = plot.box.ToScreen({0, 0, 0}), b = plot.box.ToScreen({plot.Band(), 0, 0});
    // An eighth of a band on the screen, kept from 2 to 12. It is half the marker's side: a band
    // of 64 gives 8 and a marker 16 wide.
    const double size = std::clamp(std::hypot(a.h - b.h, a.v - b.v) / 8, 2.0, 12.0);
    for (const size_t one : plot.Series())
      for (const size_t category : plot.Categories()) {
        // Half a band is added to stand in the middle: category 2 with a band of 40 stands at 100.
        const double x = (static_cast<double>(category) + 0.5) * plot.Band();
        const double z = (static_cast<double>(one) + 0.5) * plot.Slot();
        const double y = plot.HeightOf(category, one), base = plot.Base();
        const ExactPoint foot = plot.box.ToScreen({x, base, z}),
                         head = plot.box.ToScreen({x, y, z});
        const auto number = static_cast<int16_t>(one + 1);
        const ChartPart part{kSeriesPart, number};
        ChartMark& line = plot.layout.plan.Add(MarkShape::kLines, part, {foot, head});
        line.fills = false;
        line.isData = true;
        // Sized on the screen after the head is projected, so markers at the back are as large as
        // those in front. It follows the line in order to cover its end.
        ChartMark& marker =
            plot.layout.plan.Add(isSquare ? MarkShape::kBox : MarkShape::kOval, part,
                                 {{head.h - size, head.v - size}, {head.h + size, head.v + size}});
        // Numbers in marks count from 1, while the loops count from 0.
        marker.category = static_cast<int32_t>(category + 1);
        marker.series = number;
      }
  }
};

}  // namespace

// Returns a pointer to an object that is made on the first call and kept until the program ends,
// so callers share it and must not delete it. Sharing works because the classes have no fields. A
// kind outside the six gives nullptr.
const ChartKind* SpaceKindOf(uint8_t kind) {
  static const SpaceColumns kColumns;
  static const SpaceLines kLines;
  static const SpaceAreas kAreas;
  static const SpaceSurface kSurface;
  static const SpaceTriangles kTriangles;
  static const SpaceSpikes kSpikes;
  switch (kind) {
    case kColumnsInSpace: return &kColumns;
    case kLinesInSpace: return &kLines;
    case kAreasInSpace: return &kAreas;
    case kSurfaceInSpace: return &kSurface;
    case kTrianglesInSpace: return &kTriangles;
    case kSpikesInSpace: return &kSpikes;
    default: return nullptr;
  }
}

}  // namespace zv
