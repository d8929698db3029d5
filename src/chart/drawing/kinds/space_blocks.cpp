/*
 * Turns each value of a chart in space into a block, a prism or a spike. SpaceBlocksOf picks the
 * kind and hands out a shared object without state of its own. Its AddMarks walks series and
 * categories in the order the plot gives, works out places in the box, and adds marks to the
 * layout's plan. That order has to be kept, because later marks cover earlier ones.
 */
#include <algorithm>
#include <cmath>

#include "chart/drawing/kinds/space_kinds.h"

namespace zv {
namespace {

// --- Columns ---

class SpaceColumns : public SpaceChart {
 public:
  std::span<const KindOption> Options() const override {
    // AddMarks reads these by their place in the table, so Option(4) is vTops. A new entry in
    // between would shift the numbers.
    static constexpr KindOption kOptions[] = {
        {"CatGap", 0, 1, 1, 0, 1},     {"SerGap", 1, 1, 1, 0, 1}, {"vCatVal", 2, 2, 75, 0, 100},
        {"vSerVal", 4, 2, 75, 0, 100}, {"vTops", 6, 1, 0, 0, 1},
    };
    return kOptions;
  }
  size_t StoredSize() const override { return 8; }
  std::span<const int8_t> FaceCodes() const override {
    static constexpr int8_t kCodes[] = {1, 4, 3};
    return kCodes;
  }
  // FaceCodes holds no 2, so 2 is taken for 3, which it does hold.
  int32_t FaceNamedBy(int32_t number) const override { return number == 2 ? 3 : number; }

 protected:
  void AddMarks(const SpacePlot& plot) const override {
    const SlotPart across =
        PartOfSlot(plot.Band(), plot.layout.Option(0) != 0, plot.layout.Option(2));
    const SlotPart deep =
        PartOfSlot(plot.Slot(), plot.layout.Option(1) != 0, plot.layout.Option(3));
    const bool topsOnly = plot.layout.Option(4) != 0, isThin = plot.IsThin(across.size);
    for (const size_t one : plot.Series())
      for (const size_t category : plot.Categories()) {
        // With a band of 40 and a start of 5, category 2 begins at 85.
        const double x = static_cast<double>(category) * plot.Band() + across.start;
        const double z = static_cast<double>(one) * plot.Slot() + deep.start;
        // Remembers where this block's faces begin, so that HideFrames leaves the earlier blocks
        // alone.
        const size_t first = plot.layout.plan.marks.size();
        AddBlock(plot, {x, plot.HeightOf(category, one), z}, across.size, deep.size, category, one,
                 topsOnly);
        if (isThin) plot.HideFrames(first);
      }
  }

 private:
  // The point is the block's left front corner, at the height of the value. At most three faces
  // are added: the level one, one side and one end, chosen by where the box is seen from.
  static void AddBlock(const SpacePlot& plot, SpacePoint at, double width, double depth,
                       size_t category, size_t one, bool topsOnly) {
    const SpaceBox& box = plot.box;
    // Taking the value itself as the base makes top and bottom equal, and the block shrinks to one
    // flat face. A value that lies on the base ends the same way.
    const double base = topsOnly ? at.y : plot.Base();
    // A value below the base hangs down from it: base 50 and value 30 give top 50 and bottom 30.
    const double top = std::max(at.y, base), bottom = std::min(at.y, base);
    const double left = at.x, right = at.x + width, front = at.z, back = at.z + depth;
    const double level = box.SeenUp() >= 0 ? top : bottom;
    const bool isFlat = top == bottom;
    // Seen edge-on, the level face is left out, unless the block is flat and has no other face.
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
    if (box.SeenDeep() == 0) return;
    const double face = box.SeenDeep() < 0 ? front : back;
    plot.AddFace(
        {{left, top, face}, {right, top, face}, {right, bottom, face}, {left, bottom, face}},
        category, one, 0, 0);
  }
};

// --- Triangles ---

class SpaceTriangles : public SpaceChart {
 public:
  std::span<const KindOption> Options() const override {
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
  // 2 and 4 are not among the FaceCodes; they become 3 and 5, which are.
  int32_t FaceNamedBy(int32_t number) const override {
    return number == 2 || number == 4 ? number + 1 : number;
  }

 protected:
  void AddMarks(const SpacePlot& plot) const override {
    const SlotPart deep =
        PartOfSlot(plot.Slot(), plot.layout.Option(2) != 0, plot.layout.Option(3));
    // Prisms fill the whole band, without a gap between categories, so the band itself is
    // measured.
    const bool isThin = plot.IsThin(plot.Band());
    for (const size_t one : plot.Series())
      for (const size_t category : plot.Categories()) {
        const double z = static_cast<double>(one) * plot.Slot() + deep.start;
        const size_t first = plot.layout.plan.marks.size();
        AddPrism(plot, category, one, z, deep.size);
        if (isThin) plot.HideFrames(first);
      }
  }

 private:
  static void AddPrism(const SpacePlot& plot, size_t category, size_t one, double front,
                       double depth) {
    const bool flips = plot.layout.Option(0) != 0, showsAll = plot.layout.Option(1) != 0;
    const double level = plot.HeightOf(category, one), floor = plot.Base();
    // A value on the floor would give a prism without height; it is skipped unless Option(1) asks
    // for all.
    if (level == floor && !showsAll) return;
    // Flipping swaps the two heights: value 80 over floor 0 has its foot at 0 and tip at 80, or
    // flipped its foot at 80 and tip at 0.
    const double foot = flips ? level : floor, tip = flips ? floor : level;
    const double left = static_cast<double>(category) * plot.Band(), right = left + plot.Band();
    const double middle = (left + right) / 2, back = front + depth;
    const SpacePoint leftFront{left, foot, front}, leftBack{left, foot, back};
    const SpacePoint rightFront{right, foot, front}, rightBack{right, foot, back};
    const SpacePoint tipFront{middle, tip, front}, tipBack{middle, tip, back};
    // With less depth than this the slopes are left out and the triangle alone stands for the
    // value.
    if (depth >= 1) {
      const auto addLeft = [&] {
        // A flipped prism has its wide side at the height of the value, and that side takes the
        // place of the left slope.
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
    // The triangle at the end towards the viewer goes in last, over the slopes. Seen straight from
    // the side, it is the front one.
    const bool isFront = plot.box.SeenDeep() <= 0;
    plot.AddFace({isFront ? leftFront : leftBack, isFront ? tipFront : tipBack,
                  isFront ? rightFront : rightBack},
                 category, one, 0, 0);
  }
};

// --- Spikes ---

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
    // The marker grows with a band's length on the screen: 80 gives a half-width of 10, while 8 is
    // raised to 2 and 200 cut to 12.
    const ExactPoint a = plot.box.ToScreen({0, 0, 0}), b = plot.box.ToScreen({plot.Band(), 0, 0});
    const double size = std::clamp(std::hypot(a.h - b.h, a.v - b.v) / 8, 2.0, 12.0);
    for (const size_t one : plot.Series())
      for (const size_t category : plot.Categories()) {
        const double x = (static_cast<double>(category) + 0.5) * plot.Band();
        const double z = (static_cast<double>(one) + 0.5) * plot.Slot();
        const double y = plot.HeightOf(category, one), base = plot.Base();
        const ExactPoint foot = plot.box.ToScreen({x, base, z}),
                         head = plot.box.ToScreen({x, y, z});
        const auto number = static_cast<int16_t>(one + 1);
        const ChartPart part{kSeriesPart, number};
        // The line goes in before the marker, which then covers its end.
        ChartMark& line = plot.layout.plan.Add(MarkShape::kLines, part, {foot, head});
        line.fills = false;
        line.isData = true;
        ChartMark& marker =
            plot.layout.plan.Add(isSquare ? MarkShape::kBox : MarkShape::kOval, part,
                                 {{head.h - size, head.v - size}, {head.h + size, head.v + size}});
        marker.category = static_cast<int32_t>(category + 1);
        marker.series = number;
      }
  }
};

}  // namespace

// The objects live until the program ends and must not be deleted. A kind that is not one of the
// three gives nullptr, which the caller has to expect.
const ChartKind* SpaceBlocksOf(uint8_t kind) {
  static const SpaceColumns kColumns;
  static const SpaceTriangles kTriangles;
  static const SpaceSpikes kSpikes;
  switch (kind) {
    case kColumnsInSpace: return &kColumns;
    case kTrianglesInSpace: return &kTriangles;
    case kSpikesInSpace: return &kSpikes;
    default: return nullptr;
  }
}

}  // namespace zv
