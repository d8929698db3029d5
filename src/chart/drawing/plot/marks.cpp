/*
 * Keeps the list of marks that makes up a chart and answers what is asked of it: what the marks
 * cover, how they are drawn, where handles go, and what lies under a point. Marks refer to their
 * corners and texts by index, so those lists can grow while a chart is being laid out. Drawing
 * goes from the first mark to the last, so later ones cover earlier ones; the search for a point
 * goes from the end, so what lies on top is met first. The offset is added as marks and handles
 * are drawn, while bounds and searched points stay in the places of the plot.
 */
#include "chart/drawing/plot/marks.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "chart/drawing/chart_styles.h"
#include "chart/drawing/plot/chart_pen.h"
#include "chart/drawing/plot/picture_bars.h"
#include "platform/draw/draw_shapes.h"

namespace zv {

// The returned mark may be changed until the next one is added; then the list may move and the
// reference is gone. For the same reason `points` must not be a view of `corners`, which grows
// while they are read.
ChartMark& ChartPlan::Add(MarkShape shape, ChartPart part, std::span<const ExactPoint> points) {
  const auto first = static_cast<uint32_t>(corners.size());
  // Fractions that stay exact wherever the chart is drawn.
  constexpr double kParts = 128;
  // Rounded to 1/128: 10.3 becomes 1318 / 128 = 10.296875.
  for (const ExactPoint point : points)
    corners.push_back(
        {std::round(point.h * kParts) / kParts, std::round(point.v * kParts) / kParts});
  return marks.emplace_back(ChartMark{.shape = shape,
                                      .part = part,
                                      .look = part,
                                      .first = first,
                                      .count = static_cast<uint32_t>(points.size())});
}

ChartMark& ChartPlan::AddText(ChartPart part, ChartText text) {
  const Rect& box = text.box;
  ChartMark& mark =
      Add(MarkShape::kText, part,
          {{double(box.left), double(box.top)}, {double(box.right) - 1, double(box.bottom) - 1}});
  // Value labels alone get a ground of their own here; a caller may still change that on the
  // returned mark.
  mark.fills = part.code == kValueLabelsPart;
  mark.frames = false;
  // The index is taken before the text is added, so it is the place the text is about to get.
  mark.text = static_cast<int32_t>(texts.size());
  texts.push_back(std::move(text));
  return mark;
}

namespace {

struct Extent {
  // Starts inside out, with the left edge at the far right, so the first point taken sets all four
  // sides, and an extent that took none is known by its right being less than its left. The other
  // sides are derived from `left`, which has to be declared first.
  double left = std::numeric_limits<double>::max(), top = left, right = -left, bottom = -left;

  void Take(ExactPoint point, double around) {
    left = std::min(left, point.h - around);
    top = std::min(top, point.v - around);
    right = std::max(right, point.h + around);
    bottom = std::max(bottom, point.v + around);
  }
  bool IsEmpty() const { return right < left; }
  bool Holds(ExactPoint at, double around) const {
    return at.h >= left - around && at.h <= right + around && at.v >= top - around &&
           at.v <= bottom + around;
  }
  // Pixels that are touched.
  Rect Pixels() const {
    if (IsEmpty()) return {};
    const auto within = [](double place) {
      return static_cast<int16_t>(std::clamp(place, -32000.0, 32000.0));
    };
    // Keeps tiny errors from touching another pixel. A box from 10 to 20 with half a pixel around
    // it reaches from 9.5 to 20.5 and gives 10 and 21, the end being exclusive; a left edge of
    // 9.49 still gives 10.
    constexpr double kNoise = 1.0 / 64;
    return {within(std::floor(top + 0.5 + kNoise)), within(std::floor(left + 0.5 + kNoise)),
            within(std::ceil(bottom + 0.5 - kNoise)), within(std::ceil(right + 0.5 - kNoise))};
  }
};

Extent ExtentOf(const ChartPlan& plan, const ChartMark& mark, double around) {
  Extent extent;
  for (const ExactPoint corner : plan.CornersOf(mark)) extent.Take(corner, around);
  return extent;
}

}  // namespace

// Marks that are neither filled nor framed don't count, except texts, which show without either.
// If nothing counts, the result is an empty Rect at 0.
Rect BoundsOfMarks(const ChartPlan& plan, const ChartSettings& settings, bool inSpace) {
  Extent all;
  for (const ChartMark& mark : plan.marks) {
    double around = 0.5;
    const LineStyle* line = mark.frames ? LineOfPart(settings, inSpace, mark.look) : nullptr;
    if (line && line->IsDrawn()) around = std::max(around, ExactWidth(*line, mark.isData) / 2);
    if (mark.shape == MarkShape::kDots) around += mark.dotSize;
    if (!mark.fills && !mark.frames && mark.shape != MarkShape::kText) continue;
    const Extent extent = ExtentOf(plan, mark, around);
    if (extent.IsEmpty()) continue;
    // The room around the corners is already in `extent`, hence the 0.
    all.Take({extent.left, extent.top}, 0);
    all.Take({extent.right, extent.bottom}, 0);
  }
  return all.Pixels();
}

// --- Drawing ---

namespace {

class MarkDrawer {
 public:
  MarkDrawer(const ChartPlan& plan, const ChartSettings& settings, bool inSpace, Point offset)
      : fPlan(plan), fSettings(settings), fInSpace(inSpace), fOffset(offset), fPictures(settings) {}

  void Draw(const ChartMark& mark) {
    // From here on, null stands both for a part without a fill or line and for one whose fill or
    // line isn't drawn.
    const FillRecord* fill = mark.fills ? FillOfPart(fSettings, fInSpace, mark.look) : nullptr;
    const LineStyle* line = mark.frames ? LineOfPart(fSettings, fInSpace, mark.look) : nullptr;
    if (fill && !fill->IsDrawn()) fill = nullptr;
    if (line && !line->IsDrawn()) line = nullptr;
    // Must be done anew for each mark, since drawing polygons and lines changes `fCorners`.
    TakeCorners(mark);
    switch (mark.shape) {
      case MarkShape::kBox:
      case MarkShape::kOval: return DrawBox(mark, fill, line);
      case MarkShape::kPolygon: return DrawPolygon(mark, fill, line);
      case MarkShape::kLines: return line ? DrawLines(mark, *line) : void();
      case MarkShape::kDots: return DrawDots(mark, fill, line);
      case MarkShape::kText: return DrawText(mark, fill);
      case MarkShape::kPicture: return DrawPicture(mark, line);
    }
  }

 private:
  void TakeCorners(const ChartMark& mark) {
    fCorners.clear();
    for (const ExactPoint corner : fPlan.CornersOf(mark))
      fCorners.push_back({corner.h + fOffset.h, corner.v + fOffset.v});
  }

  // The mark's shade is dropped when the style named by `shadeUnless` has a fill that differs from
  // this one. With 0 or a number beyond the styles there is nothing to compare, and the shade
  // stays; a negative number turns into a huge one and is treated alike.
  int ShadeOf(const ChartMark& mark, const FillRecord& fill) const {
    const auto other = static_cast<size_t>(mark.shadeUnless);
    const bool hasOwn = other >= 1 && other <= fSettings.styles.size() &&
                        !(fSettings.styles[other - 1].fill == fill);
    return hasOwn ? 0 : mark.shade;
  }

  // The corners may come in either order. Each goes to the nearest pixel, halves upwards, and the
  // end is one further because a Rect excludes it: 10 and 20 give 10 to 21. The limit of 32000
  // leaves room for that 1 in 16 bits.
  static Rect Pixels(ExactPoint a, ExactPoint b) {
    const auto pixel = [](double place) {
      return static_cast<int16_t>(std::clamp(std::floor(place + 0.5), -32000.0, 32000.0));
    };
    return {pixel(std::min(a.v, b.v)), pixel(std::min(a.h, b.h)),
            static_cast<int16_t>(pixel(std::max(a.v, b.v)) + 1),
            static_cast<int16_t>(pixel(std::max(a.h, b.h)) + 1)};
  }

  static void FillShape(bool isOval, const Rect& box, const Pattern& pattern) {
    isOval ? FillOval(&box, &pattern) : FillRect(&box, &pattern);
  }
  // The line's middle goes through the outermost pixels.
  static void FrameShape(bool isOval, Rect box, int pen) {
    // The frame is drawn inside its box, so the box grows first. With a pen of 3, 10 to 21 becomes
    // 9 to 22, and the line covers 9 to 11 around pixel 10 and 19 to 21 around pixel 20.
    InsetRect(&box, (1 - pen) >> 1, (1 - pen) >> 1);
    // An even pen has no middle pixel. With 4 the box becomes 8 to 23, and taking 1 off makes the
    // far side cover 18 to 21, shifted from 20 just as 8 to 11 is from 10.
    if (pen % 2 == 0) {
      --box.right;
      --box.bottom;
    }
    isOval ? FrameOval(&box) : FrameRect(&box);
  }

  void DrawBox(const ChartMark& mark, const FillRecord* fill, const LineStyle* line) const {
    const Rect box = Pixels(fCorners[0], fCorners[1]);
    const bool isOval = mark.shape == MarkShape::kOval;
    if (fill) FillShape(isOval, box, UseFill(*fill, ShadeOf(mark, *fill)));
    if (line) FrameShape(isOval, box, UseLine(*line, mark.isData));
  }

  void DrawPolygon(const ChartMark& mark, const FillRecord* fill, const LineStyle* line) {
    if (fill) FillExactPoly(fCorners, UseFill(*fill, ShadeOf(mark, *fill)));
    // The check has to come before `front()`, which needs a corner. The first corner is then
    // repeated, so that the outline is closed.
    if (!line || fCorners.empty()) return;
    fCorners.push_back(fCorners.front());
    UseLine(*line, mark.isData);
    FrameExactPoly(fCorners);
  }

  void DrawLines(const ChartMark& mark, const LineStyle& line) {
    constexpr size_t kMany = 500;
    if (fCorners.size() > kMany) KeepWhatShows();
    const int pen = UseLine(line, mark.isData);
    const ExactPoint a = fCorners.front(), b = fCorners.back();
    const auto isWhole = [](double place) { return place == std::floor(place); };
    // Level and upright lines between whole places go through the plain pen, the others through
    // the exact one. The offset is whole, so it doesn't change which way a line takes.
    const bool isStraight = fCorners.size() == 2 && (a.h == b.h || a.v == b.v) && isWhole(a.h) &&
                            isWhole(a.v) && isWhole(b.h) && isWhole(b.v);
    if (!isStraight) return FrameExactPoly(fCorners);
    // The pen hangs to the right and below its place, so it is moved back by half its width: a pen
    // of 3 at 17 starts at 16 and covers 16 to 18.
    const int off = (1 - pen) >> 1;
    MoveTo(static_cast<int>(a.h) + off, static_cast<int>(a.v) + off);
    LineTo(static_cast<int>(b.h) + off, static_cast<int>(b.v) + off);
  }

  // Of the corners in one column of pixels the first, highest, lowest and last.
  void KeepWhatShows() {
    // Corners are grouped only while they follow one another in the same column. For the heights
    // 5, 9, 7, 2, 6 in one column, 5, 9, 2 and 6 are kept and 7 goes, as the line passes it
    // anyway. At most four remain of each group.
    std::vector<ExactPoint> kept;
    for (size_t i = 0; i < fCorners.size();) {
      const double column = std::floor(fCorners[i].h + 0.5);
      size_t end = i, high = i, low = i;
      for (; end < fCorners.size() && std::floor(fCorners[end].h + 0.5) == column; ++end) {
        if (fCorners[end].v < fCorners[high].v) high = end;
        if (fCorners[end].v > fCorners[low].v) low = end;
      }
      // `end` is none of the four places, so the first is kept. The places are in rising order, so
      // a corner with two roles is met twice in a row and kept once.
      size_t last = end;
      for (const size_t place : {i, std::min(high, low), std::max(high, low), end - 1}) {
        if (place != last) kept.push_back(fCorners[place]);
        last = place;
      }
      i = end;
    }
    fCorners = std::move(kept);
  }

  void DrawDots(const ChartMark& mark, const FillRecord* fill, const LineStyle* line) const {
    const Pattern pattern = fill ? UseFill(*fill) : Pattern{};
    const bool isRound = mark.dot == DotShape::kCircle;
    const double size = mark.dotSize;
    for (const ExactPoint at : fCorners) {
      const Rect box = Pixels({at.h - size, at.v - size}, {at.h + size, at.v + size});
      if (mark.dot == DotShape::kStar) {
        if (fill) DrawStar(*fill, at, size);
        continue;
      }
      if (fill) {
        // The line of the marker before has been set up since, so the fill is set up again.
        if (line) UseFill(*fill);
        FillShape(isRound, box, pattern);
      }
      if (line) FrameShape(isRound, box, UseLine(*line));
    }
  }

  // A star has no area: its rays are lines in the colour of the fill, and the line of the mark
  // isn't used. Slanting rays go 0.75 of the size each way, so for a size of 4 they reach 4.24
  // from the middle, about as far as the upright ones.
  static void DrawStar(const FillRecord& fill, ExactPoint at, double size) {
    LineStyle line = LineStyle::Solid(fill.colour, kPixelWidth);
    UseLine(line);
    const double slope = size * 0.75;
    const ExactPoint rays[][2] = {{{at.h - slope, at.v - slope}, {at.h + slope, at.v + slope}},
                                  {{at.h - slope, at.v + slope}, {at.h + slope, at.v - slope}},
                                  {{at.h, at.v - size}, {at.h, at.v + size}},
                                  {{at.h - size, at.v}, {at.h + size, at.v}}};
    for (const auto& ray : rays) FrameExactPoly(ray);
  }

  void DrawPicture(const ChartMark& mark, const LineStyle* line) {
    const Rect box = Pixels(fCorners[0], fCorners[1]);
    // `look` has to name a series, counted from 1.
    const auto series = static_cast<size_t>(mark.look.index - 1);
    mark.part.code == kLegendPart ? fPictures.DrawWhole(series, box) : fPictures.Draw(series, box);
    if (line) FrameShape(false, box, UseLine(*line));
  }

  void DrawText(const ChartMark& mark, const FillRecord* fill) const {
    const ChartText& text = fPlan.texts[static_cast<size_t>(mark.text)];
    // Other kinds of fill leave the text without a ground.
    if (fill && (fill->IsSolid() || fill->kind == kPatternStyle)) {
      Rect box = text.box;
      OffsetRect(&box, fOffset.h, fOffset.v);
      const Pattern pattern = UseFill(*fill);
      FillRect(&box, &pattern);
    }
    DrawChartText(text, fOffset);
  }

  const ChartPlan& fPlan;
  const ChartSettings& fSettings;
  const bool fInSpace;
  const Point fOffset;
  std::vector<ExactPoint> fCorners;
  SeriesPictures fPictures;
};

}  // namespace

void DrawMarks(const ChartPlan& plan, const ChartSettings& settings, bool inSpace, Point offset) {
  MarkDrawer drawer(plan, settings, inSpace, offset);
  for (const ChartMark& mark : plan.marks) drawer.Draw(mark);
}

// --- Handles ---

namespace {

class HandleDrawer {
 public:
  explicit HandleDrawer(Point offset) : fOffset(offset) {}

  // One for each place; where many lie close together, some of them.
  void Draw(ExactPoint at) {
    constexpr int kSize = 3;
    const Point place{static_cast<int16_t>(std::lround(at.v) + fOffset.v),
                      static_cast<int16_t>(std::lround(at.h) + fOffset.h)};
    // Handles are 7 pixels wide. One at 10 covers 7 to 13 and one at 16 covers 13 to 19, so 6
    // apart is still too near, while 7 apart they only touch.
    const auto isNear = [&](Point other) {
      return std::abs(other.h - place.h) <= 2 * kSize && std::abs(other.v - place.v) <= 2 * kSize;
    };
    constexpr size_t kLookedAt = 200;
    // Comparing with the last 200 alone keeps a long row of values from taking ever longer for
    // each handle.
    const size_t from = fDrawn.size() > kLookedAt ? fDrawn.size() - kLookedAt : 0;
    if (std::any_of(fDrawn.begin() + static_cast<ptrdiff_t>(from), fDrawn.end(), isNear)) return;
    fDrawn.push_back(place);
    Rect box;
    SetRect(&box, place.h - kSize, place.v - kSize, place.h + kSize + 1, place.v + kSize + 1);
    // A white square of 7 pixels with a black one of 5 in it, so the handle shows on dark and
    // light grounds.
    ForeColor(kWhiteColor);
    PaintRect(&box);
    InsetRect(&box, 1, 1);
    ForeColor(kBlackColor);
    PaintRect(&box);
  }

  void DrawAround(ExactPoint a, ExactPoint b) {
    const double middleH = (a.h + b.h) / 2, middleV = (a.v + b.v) / 2;
    // The corners come first, so in a small box they are kept and the middles give way: at a width
    // of 12 the middle is 6 from both corners and is left out.
    for (const ExactPoint at :
         {a, ExactPoint{b.h, a.v}, b, ExactPoint{a.h, b.v}, ExactPoint{middleH, a.v},
          ExactPoint{b.h, middleV}, ExactPoint{middleH, b.v}, ExactPoint{a.h, middleV}})
      Draw(at);
  }

 private:
  const Point fOffset;
  std::vector<Point> fDrawn;
};

}  // namespace

void DrawMarkHandles(const ChartPlan& plan, ChartPart part, Point offset) {
  if (!part) return;
  // Of these parts just the first mark gets handles. For the legend that is its box, which is
  // added ahead of the samples and names that share its part.
  const bool isOne = part.code == kLegendPart || part.code == kAxisLabelsPart ||
                     part.code == kAxisTitlePart || part.code == kAxisPart;
  HandleDrawer handles(offset);
  for (const ChartMark& mark : plan.marks) {
    if (mark.part != part) continue;
    const std::span<const ExactPoint> corners = plan.CornersOf(mark);
    const bool isBox = mark.shape == MarkShape::kBox || mark.shape == MarkShape::kOval ||
                       mark.shape == MarkShape::kText || mark.shape == MarkShape::kPicture;
    if (isBox && corners.size() == 2) {
      handles.DrawAround(corners[0], corners[1]);
    } else {
      for (const ExactPoint corner : corners) handles.Draw(corner);
    }
    if (isOne) return;
  }
}

// --- Presses ---

namespace {

double DistanceToSegment(ExactPoint at, ExactPoint a, ExactPoint b) {
  const double h = b.h - a.h, v = b.v - a.v, length = h * h + v * v;
  // How far along the segment the nearest place lies, from 0 at `a` to 1 at `b`; beyond the ends
  // it is the end itself. A segment without length counts as the point `a`. From (3, 4) to a
  // segment from (0, 0) to (10, 0) it is 0.3, and the distance 4.
  const double along =
      length > 0 ? std::clamp(((at.h - a.h) * h + (at.v - a.v) * v) / length, 0.0, 1.0) : 0;
  return std::hypot(at.h - a.h - along * h, at.v - a.v - along * v);
}

double DistanceToLines(ExactPoint at, std::span<const ExactPoint> corners) {
  // Stays this large with fewer than two corners, so such a line is never near.
  double distance = std::numeric_limits<double>::max();
  for (size_t i = 1; i < corners.size(); ++i)
    distance = std::min(distance, DistanceToSegment(at, corners[i - 1], corners[i]));
  return distance;
}

// Counts the edges to the right of the point: an odd number means inside. Needs at least one
// corner, which IsInMark sees to.
bool IsInPolygon(ExactPoint at, std::span<const ExactPoint> corners) {
  bool isInside = false;
  for (size_t i = 0, before = corners.size() - 1; i < corners.size(); before = i++) {
    const ExactPoint a = corners[i], b = corners[before];
    // The first test passes only edges with one end above the point and one not, so a level edge
    // is skipped before the division by its height.
    if ((a.v > at.v) != (b.v > at.v) && at.h < (b.h - a.h) * (at.v - a.v) / (b.v - a.v) + a.h)
      isInside = !isInside;
  }
  constexpr double kEdge = 0.6;
  // A point just outside the edge counts too. The lines run from the first corner to the last, so
  // the closing edge is measured by itself.
  return isInside || DistanceToLines(at, corners) <= kEdge ||
         (corners.size() > 1 && DistanceToSegment(at, corners.back(), corners.front()) <= kEdge);
}

// Lines are left to the callers, which measure distances or corners instead. Ovals, pictures and
// texts take a point anywhere in their box, whether they are filled or not.
bool IsInMark(const ChartPlan& plan, const ChartMark& mark, ExactPoint at) {
  const std::span<const ExactPoint> corners = plan.CornersOf(mark);
  if (corners.empty()) return false;
  switch (mark.shape) {
    case MarkShape::kPolygon: return IsInPolygon(at, corners);
    case MarkShape::kDots:
      return std::ranges::any_of(corners, [&](ExactPoint dot) {
        return std::max(std::abs(dot.h - at.h), std::abs(dot.v - at.v)) <= mark.dotSize + 1;
      });
    case MarkShape::kLines: return false;
    default: return ExtentOf(plan, mark, 0.5).Holds(at, 0);
  }
}

// The corner of a row of values that is nearest to the point, -1: none is near.
int32_t NearestCorner(std::span<const ExactPoint> corners, ExactPoint at, double most) {
  int32_t nearest = -1;
  for (size_t i = 0; i < corners.size(); ++i) {
    const double distance = std::hypot(corners[i].h - at.h, corners[i].v - at.v);
    if (distance > most) continue;
    // The limit shrinks to the best distance so far. Of equal ones the later wins: 5, 3, 3 gives
    // the third.
    most = distance;
    nearest = static_cast<int32_t>(i);
  }
  return nearest;
}

}  // namespace

// A line within 1 pixel is taken at once if no other was near before it. One less than 3 away is
// remembered, and gives way to a nearer one further back; it wins over the area behind it, but an
// area in front of it ends the search first.
ChartPart PartAtPoint(const ChartPlan& plan, ExactPoint at) {
  constexpr double kOnLine = 1, kNearLine = 3;
  ChartPart near;
  double distance = kNearLine;
  for (size_t i = plan.marks.size(); i-- > 0;) {
    const ChartMark& mark = plan.marks[i];
    if (!mark.part) continue;
    if (mark.shape == MarkShape::kLines) {
      const double off = DistanceToLines(at, plan.CornersOf(mark));
      if (off <= kOnLine && !near) return mark.part;
      if (off >= distance) continue;
      distance = off;
      near = mark.part;
    } else if (IsInMark(plan, mark, at)) {
      return near ? near : mark.part;
    }
  }
  return near;
}

std::optional<ChartPoint> ValueAtPoint(const ChartPlan& plan, ExactPoint at) {
  constexpr double kNear = 6;
  for (size_t i = plan.marks.size(); i-- > 0;) {
    const ChartMark& mark = plan.marks[i];
    // Comes before the test for lines, as the corners of a line can be values themselves. If no
    // corner is within 6 pixels, the search goes on behind the mark.
    if (mark.series > 0 && mark.hasRow) {
      const int32_t corner = NearestCorner(plan.CornersOf(mark), at, kNear);
      if (corner < 0) continue;
      Extent around;
      around.Take(plan.CornersOf(mark)[static_cast<size_t>(corner)], mark.dotSize);
      // `category` is that of the first corner: with 3 there, the corner of index 2 belongs to
      // category 5.
      return ChartPoint{mark.category + corner, mark.series, around.Pixels()};
    }
    if (mark.shape == MarkShape::kLines || !IsInMark(plan, mark, at)) continue;
    if (mark.series > 0)
      return ChartPoint{mark.category, mark.series, ExtentOf(plan, mark, 0.5).Pixels()};
    // The legend hides the values behind it; other marks without a value let the search go on.
    if (mark.part.code == kLegendPart) return {};
  }
  return {};
}

}  // namespace zv
