/*
 * Works out lines and frames as outlines with fractional corners and fills them with smooth edges
 * through FreeType. AreaAround and AreaOfLine make the outlines, and FillSoftly clips them to the
 * port and mixes the colour into its pixels by coverage. An empty area from AreaAround means that
 * the shape can't be widened this way.
 */
#include "platform/draw/soft_shapes.h"

#include <ft2build.h>
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>
#include <span>

#include "platform/draw/fine_pixels.h"

namespace zv {
namespace {

// A closed shape that is nowhere hollow, so its sides can be moved.
class ConvexShape {
 public:
  // Equal neighbours go first, as a side without length would divide by zero below. A shape that
  // turns out not to be convex loses its corners, which makes WithSidesMoved answer with nothing.
  explicit ConvexShape(const SoftOutline& corners) : fCorners(corners) {
    const auto isSame = [](ExactPoint a, ExactPoint b) {
      return std::abs(a.h - b.h) < kLeast && std::abs(a.v - b.v) < kLeast;
    };
    fCorners.erase(std::unique(fCorners.begin(), fCorners.end(), isSame), fCorners.end());
    if (fCorners.size() > 1 && isSame(fCorners.front(), fCorners.back())) fCorners.pop_back();
    double area = 0;
    for (size_t i = 0; i < fCorners.size(); ++i) {
      const ExactPoint from = fCorners[i], to = fCorners[(i + 1) % fCorners.size()];
      const double h = to.h - from.h, v = to.v - from.v, length = std::sqrt(h * h + v * v);
      fWays.push_back({h / length, v / length});
      area += from.h * to.v - from.v * to.h;
    }
    // The sum is twice the signed area, so its sign tells which way round the corners go, and
    // fSide makes "outwards" the same for both.
    fSide = area > 0 ? 1 : -1;
    if (!IsConvex()) fCorners.clear();
  }

  // Outwards, or inwards below 0. Empty: that can't be done.
  SoftOutline WithSidesMoved(double by) const {
    constexpr double kSharp = 0.5;  // below 60 degrees a corner is cut
    const size_t count = fCorners.size();
    SoftOutline moved;
    moved.reserve(count + 3);
    for (size_t i = 0; i < count; ++i) {
      const ExactPoint before = Before(i), after = fWays[i], at = fCorners[i];
      // `spread` is 1 plus the cosine of the turn. At a right angle it is 1: the corner (1, 0) of
      // a unit square, moved out by 1, lands on (2, -1). It nears 0 as the corner gets sharper,
      // and the tip would run ever further out.
      const double out = fSide * by, spread = 1 + Along(before, after);
      // A cut corner becomes two, one on the end of each moved side.
      if (by > 0 && spread < kSharp) {
        moved.push_back({at.h + before.v * out, at.v - before.h * out});
        moved.push_back({at.h + after.v * out, at.v - after.h * out});
      } else {
        moved.push_back({at.h + (before.v + after.v) * out / spread,
                         at.v - (before.h + after.h) * out / spread});
      }
    }
    // Moving outwards can't turn a side of a convex shape round, so only the other way is checked.
    return by > 0 || KeepsItsWays(moved) ? moved : SoftOutline();
  }

 private:
  static constexpr double kLeast = 0.01;

  static double Along(ExactPoint a, ExactPoint b) { return a.h * b.h + a.v * b.v; }
  ExactPoint Before(size_t i) const { return fWays[i == 0 ? fWays.size() - 1 : i - 1]; }

  // All corners turn to one side, and they go round once.
  bool IsConvex() const {
    if (fCorners.size() < 3) return false;
    int returns = 0;
    for (size_t i = 0; i < fWays.size(); ++i) {
      const ExactPoint before = Before(i), after = fWays[i];
      const double turn = (before.h * after.v - before.v * after.h) * fSide;
      // Going nearly straight on may bend the wrong way by a hair, but a way that doubles back
      // must clearly turn to the right side.
      if (turn < (Along(before, after) > 0 ? -kLeast : kLeast)) return false;
      // One round changes the horizontal direction twice. A five-pointed star turns to one side
      // throughout, yet goes round twice and is caught here.
      returns += (before.h < 0) != (after.h < 0);
    }
    return returns <= 2;
  }
  // Sides that are shorter than the way turn round.
  bool KeepsItsWays(const SoftOutline& moved) const {
    // Inwards no corner is cut, so side i of `moved` still belongs to way i. A square of 10 moved
    // in by 6 has sides that run from 6 back to 4, and fails.
    for (size_t i = 0; i < moved.size(); ++i) {
      const ExactPoint from = moved[i], to = moved[(i + 1) % moved.size()];
      if (Along({to.h - from.h, to.v - from.v}, fWays[i]) <= 0) return false;
    }
    return true;
  }

  SoftOutline fCorners, fWays;  // the ways along the sides are one long
  double fSide = 1;
};

}  // namespace

std::vector<SoftOutline> AreaAround(const SoftOutline& corners, double width, bool isFilled) {
  const ConvexShape shape(corners);
  std::vector<SoftOutline> area{shape.WithSidesMoved(width / 2)};
  if (!isFilled) {
    area.push_back(shape.WithSidesMoved(-width / 2));
    // The inner outline runs the other way, so the two cancel out inside and the middle stays
    // hollow.
    std::ranges::reverse(area.back());
  }
  return area.front().empty() || area.back().empty() ? std::vector<SoftOutline>() : area;
}

// The ends reach half the width beyond the points: from (0, 0) to (10, 0) with width 2 covers -1
// to 11 by -1 to 1. A line without length becomes an upright square.
SoftOutline AreaOfLine(ExactPoint from, ExactPoint to, double width) {
  const double h = to.h - from.h, v = to.v - from.v, length = std::sqrt(h * h + v * v);
  const double alongH = length > 0 ? h / length * width / 2 : width / 2,
               alongV = length > 0 ? v / length * width / 2 : 0;
  return {{from.h - alongH - alongV, from.v - alongV + alongH},
          {from.h - alongH + alongV, from.v - alongV - alongH},
          {to.h + alongH + alongV, to.v + alongV - alongH},
          {to.h + alongH - alongV, to.v + alongV + alongH}};
}

// --- Filling ---

namespace {

struct Brush {
  const DeepPixels& pixels;
  uint32_t pixel;
};

// Coverage of 255 is stretched to 256, so full coverage gives exactly `over` and the division is a
// shift. Red and blue share one product because the gap between them takes the overflow of blue.
// The top byte comes out 0.
uint32_t Mixed(uint32_t under, uint32_t over, uint32_t coverage) {
  constexpr uint32_t kRedAndBlue = 0xFF00FF, kGreen = 0xFF00;
  const uint32_t part = coverage + (coverage >> 7), rest = 256 - part;
  const auto mix = [=](uint32_t mask) {
    return ((under & mask) * rest + (over & mask) * part) >> 8 & mask;
  };
  return mix(kRedAndBlue) | mix(kGreen);
}

void PaintSpans(int v, int count, const FT_Span* spans, void* user) {
  const auto& brush = *static_cast<const Brush*>(user);
  for (const FT_Span& span : std::span(spans, static_cast<size_t>(count))) {
    // There is no check of bounds here, because the spans arrive already cut to the clip box.
    uint32_t* to = brush.pixels.At(span.x, v);
    if (span.coverage == 255) {
      std::fill_n(to, span.len, brush.pixel);
    } else {
      for (int i = 0; i < span.len; ++i) to[i] = Mixed(to[i], brush.pixel, span.coverage);
    }
  }
}

// Made at first use and kept from then on; null if FreeType won't start, which FillSoftly checks
// before it draws.
FT_Library Rasterizer() {
  static const FT_Library library = [] {
    FT_Library made = nullptr;
    return FT_Init_FreeType(&made) == 0 ? made : nullptr;
  }();
  return library;
}

void FillOutlines(const BitMap& map, RgnHandle clip, const std::vector<SoftOutline>& area,
                  uint32_t pixel, const PointGrid& grid = {}) {
  std::vector<FT_Vector> points;
  std::vector<int16_t> ends;
  for (const SoftOutline& outline : area) {
    // FreeType counts in 64ths of a pixel: 2.5 from the origin at scale 1 becomes 160.
    const double parts = 64 * grid.scale;
    for (const ExactPoint corner : outline)
      points.push_back({std::lround((corner.h - grid.origin.h) * parts),
                        std::lround((corner.v - grid.origin.v) * parts)});
    // A contour is given by the index of its last point.
    ends.push_back(static_cast<int16_t>(points.size() - 1));
  }
  std::vector<char> tags(points.size(), FT_CURVE_TAG_ON);
  FT_Outline outline{};
  outline.n_contours = static_cast<int16_t>(ends.size());
  outline.n_points = static_cast<int16_t>(points.size());
  outline.points = points.data();
  outline.tags = tags.data();
  outline.contours = ends.data();

  Rect touched;
  GetRegionBounds(clip, &touched);
  const DeepPixels pixels(map, touched, DeepPixels::kWrite);
  Brush brush{pixels, pixel};
  FT_Raster_Params raster{};
  raster.source = &outline;
  // Direct mode hands the spans to PaintSpans and needs no bitmap as target.
  raster.flags = FT_RASTER_FLAG_AA | FT_RASTER_FLAG_DIRECT | FT_RASTER_FLAG_CLIP;
  raster.gray_spans = PaintSpans;
  raster.user = &brush;
  // The clip box is a single rectangle, so the outline is rendered once for each box of the
  // region. The boxes mustn't overlap, or a pixel on an edge would be mixed twice.
  for (const RegionBox& part : RegionBoxes(clip)) {
    raster.clip_box = {part.left, part.top, part.right, part.bottom};
    FT_Outline_Render(Rasterizer(), &outline, &raster);
  }
}

}  // namespace

// False means that nothing was drawn for want of a rasterizer. A clip that leaves nothing counts
// as done.
bool FillSoftly(CGrafPtr port, const Rect& box, const std::vector<SoftOutline>& area,
                uint32_t pixel) {
  if (!Rasterizer()) return false;
  const OwnedRegion clip = DrawDeviceClip(port, MakeRegion(box).get());
  if (EmptyRgn(clip.get())) return true;
  Rect touched;
  GetRegionBounds(clip.get(), &touched);
  const FineDrawing fine(port, touched);
  // A finer map that goes with the port gets the same outlines, with clip and corners converted by
  // its grid, and the port's own map is filled as well.
  if (fine) FillOutlines(fine.Map(), fine.Grid().At(clip.get()).get(), area, pixel, fine.Grid());
  FillOutlines(**port->map, clip.get(), area, pixel);
  DrawMarkDirty(port, touched);
  return true;
}

}  // namespace zv
