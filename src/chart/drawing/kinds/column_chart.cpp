// Columns side by side, one on the other, or as shares; standing or lying.
#include "chart/drawing/kinds/column_chart.h"

#include <algorithm>
#include <cmath>

namespace zv {
namespace {

// The places and sizes describe the stored block: the last option ends at 8 + 2 = 10, which is
// what StoredSize answers. Overlap and gap are percentages.
constexpr KindOption kOptions[] = {
    {"vHoriz", 4, 1, 0, 0, 1},
    {"vStack", 5, 1, 0, 0, 2},
    {"vOver", 6, 2, 0, 0, 100},
    {"vGap", 8, 2, 25, 0, 100},
};

// Halves go up on both sides of 0: 2.5 becomes 3 and -2.5 becomes -2, so spans keep their spacing
// across 0.
double Pixel(double place) { return std::floor(place + 0.5); }

// Whole pixels along the axis of the categories; `from` doesn't exceed `to`, on a reversed axis
// either.
struct PixelSpan {
  double from, to;
};

// All columns are equally wide; where they are too thin for gaps to be equal, they have none.
PixelSpan SpanOf(const PlotAxis& axis, double side, double width, double band) {
  constexpr double kTooThinForGaps = 4;
  // On a reversed axis the far side has the smaller place, so both ends are worked out and the
  // smaller one taken.
  const double ends[] = {axis.At(side), axis.At(side + width)};
  const double from = Pixel(std::min(ends[0], ends[1]));
  // The width is rounded by itself, not as the difference of two rounded ends. A column of 10.4
  // that begins at 3.3 would otherwise reach from 3 to 14, while its neighbour might get 10
  // pixels.
  if (band >= kTooThinForGaps) return {from, from + std::max(Pixel(width), 1.0)};
  // A thin column fills its whole band. With a band of 2.5 and a side at 6 the band goes from 5 to
  // 7.5, which rounds to 8 if the axis isn't reversed.
  const double first = Pixel(axis.At(std::floor(side / band) * band));
  const double last = Pixel(axis.At(std::floor(side / band + 1) * band));
  // One pixel less, here 5 to 7, since the next band begins at 8. Bands narrower than a pixel
  // still keep one.
  return {std::min(first, last), std::max(std::max(first, last) - 1, std::min(first, last))};
}

}  // namespace

std::vector<ColumnBox> ColumnsOf(const CategoryPlot& plot) {
  const ChartData& data = plot.layout.data;
  const size_t categories = data.CategoryCount(), series = data.SeriesCount();
  const bool isStacked = plot.stacking != Stacking::kNone;
  // Those of a stack lie in one place.
  const double overlap = isStacked ? 1 : plot.layout.Option(2) / 100.0;
  const double gap = plot.layout.Option(3) / 100.0;
  const double band = plot.categories.Band();
  // The band holds one full column, the uncovered parts of the others and the gap. Two series with
  // an overlap and a gap of 50 % in a band of 100 give 100 / (0.5 + 1 + 0.5) = 50. Half the gap
  // goes before them, so they begin at 12.5 and 37.5.
  const double width = band / ((static_cast<double>(series) - 1) * (1 - overlap) + 1 + gap);
  std::vector<ColumnBox> columns;
  columns.reserve(categories * series);
  for (size_t category = 0; category < categories; ++category) {
    // A new stack for each category, since its sums must begin at 0.
    ValueStack stack(plot, category);
    const double start = static_cast<double>(category) * band + width * gap / 2;
    for (size_t one = 0; one < series; ++one) {
      const double value = data.Value(category, one);
      double from = plot.base, to;
      if (isStacked) {
        const ValueStack::Ends ends = stack.Add(value);
        from = plot.values.PlaceOf(ends.from);
        to = plot.values.PlaceOf(ends.to);
      } else {
        to = plot.values.PlaceOf(PlaceOnScale(plot.values.scale->kind, value));
      }
      // Clamped to the axis before rounding: values beyond the limits of the scale end at the edge
      // of the plot.
      const auto within = [&](double place) {
        return Pixel(std::clamp(place, 0.0, plot.values.length));
      };
      const double side = start + static_cast<double>(one) * width * (1 - overlap);
      const PixelSpan span = SpanOf(plot.categories, side, width, band);
      const double near = span.from, far = span.to;
      from = within(from);
      to = within(to);
      // A value below the base reaches the other way, so the ends are sorted. Thus `from` of a box
      // is at most its `to` in both h and v, which the drawer relies on when it picks edges.
      const ExactPoint a = plot.Point(near, std::min(from, to));
      const ExactPoint b = plot.Point(far, std::max(from, to));
      columns.push_back({category, one, a, b});
    }
  }
  return columns;
}

std::span<const KindOption> ColumnChart::Options() const { return kOptions; }

namespace {

// The far box, the near one moved by the depth, and the faces that join them.
class ColumnDrawer {
 public:
  explicit ColumnDrawer(const CategoryPlot& plot)
      : fPlot(plot), fPlan(plot.layout.plan), fDepthH(plot.depthH), fDepthV(plot.depthV) {}

  void Add(const ColumnBox& column, bool hasEnd) {
    constexpr double kTooThin = 4;
    const ChartPart part{kSeriesPart, static_cast<int16_t>(column.series + 1)};
    const ExactPoint a = column.from, b = column.to;
    const bool isHorizontal = fPlot.IsHorizontal();
    // Measured across the column, not along its value: frames on both sides would leave little of
    // a thin one.
    const bool frames = (isHorizontal ? b.v - a.v : b.h - a.h) >= kTooThin;
    const auto finish = [&](ChartMark& mark) {
      mark.category = static_cast<int32_t>(column.category + 1);
      mark.series = static_cast<int32_t>(column.series + 1);
      mark.frames = frames;
    };
    const double dh = fDepthH, dv = fDepthV;
    const auto addFace = [&](std::initializer_list<ExactPoint> corners, int8_t shade) {
      ChartMark& mark = fPlan.Add(MarkShape::kPolygon, part, corners);
      finish(mark);
      mark.isSide = true;
      mark.shade = shade;
    };
    // This face is the long side of a lying column but the end of a standing one, where a stack
    // shows just one.
    if (dv != 0 && (isHorizontal || hasEnd)) {
      // v grows downwards: a front moved down shows the upper face, one moved up the lower face,
      // with the opposite shade.
      const double v = dv > 0 ? a.v : b.v;
      addFace({{a.h, v}, {a.h + dh, v + dv}, {b.h + dh, v + dv}, {b.h, v}},
              static_cast<int8_t>(dv > 0 ? 1 : -1));
    }
    // The same with the roles swapped: the long side of a standing column, the end of a lying one.
    if (dh != 0 && (!isHorizontal || hasEnd)) {
      const double h = dh > 0 ? a.h : b.h;
      addFace({{h, a.v}, {h + dh, a.v + dv}, {h + dh, b.v + dv}, {h, b.v}}, -1);
    }
    // The front is added last and covers the inner edges of the faces.
    finish(fPlan.Add(MarkShape::kBox, part, {{a.h + dh, a.v + dv}, {b.h + dh, b.v + dv}}));
  }

  // Of a stack only one column shows its end: the one whose edge lies there.
  std::vector<size_t> EndsOfStacks(const std::vector<ColumnBox>& columns, size_t series) const {
    std::vector<size_t> ends;
    // Turned so that the smallest number is the edge that shows, whichever way the depth goes.
    const auto edge = [&](const ColumnBox& column) {
      if (fPlot.IsHorizontal()) return fDepthH > 0 ? column.from.h : -column.to.h;
      return fDepthV > 0 ? column.from.v : -column.to.v;
    };
    // Relies on the order of ColumnsOf, where a category is a run of `series` columns. `series`
    // must not be 0, or the loop wouldn't move on; AddMarks calls this just for more than one.
    for (size_t first = 0; first + series <= columns.size(); first += series) {
      size_t end = first;
      for (size_t i = first; i < first + series; ++i)
        if (edge(columns[i]) < edge(columns[end])) end = i;
      // Of equal edges the first column wins, so a stack has exactly one end.
      ends.push_back(end);
    }
    return ends;
  }

 private:
  const CategoryPlot& fPlot;
  ChartPlan& fPlan;
  const int fDepthH, fDepthV;
};

}  // namespace

void ColumnChart::AddMarks(const CategoryPlot& plot) const {
  const std::vector<ColumnBox> columns = ColumnsOf(plot);
  const size_t series = plot.layout.data.SeriesCount();
  ColumnDrawer drawer(plot);
  const bool isStacked = plot.stacking != Stacking::kNone && series > 1;
  const std::vector<size_t> ends =
      isStacked ? drawer.EndsOfStacks(columns, series) : std::vector<size_t>();
  // What stands nearer comes later.
  const bool goesOn = plot.IsHorizontal() ? (plot.depthV > 0) != plot.categories.isReversed
                                          : (plot.depthH > 0) == plot.categories.isReversed;
  // Without a depth nothing overlaps through it, and the order of the data stays.
  const bool isForward = (plot.depthH == 0 && plot.depthV == 0) || goesOn;
  for (size_t i = 0; i < columns.size(); ++i) {
    const size_t place = isForward ? i : columns.size() - 1 - i;
    // `ends` has one entry per category: with three series place 7 belongs to category 2. Columns
    // that aren't stacked all have their ends.
    drawer.Add(columns[place], !isStacked || ends[place / series] == place);
  }
}

}  // namespace zv
