/*
 * Draws points whose two coordinates are both values. Build first fits the two scales to the data,
 * then has PlotArea scale the axes and add the plane, grid, lines and texts, and finally makes a
 * PointRow for each plotted series. A PointRow turns values into places once and adds its marks
 * from them. XValues and YValues hide whether the x values are the categories or the first series
 * of a pair, so the rest of the code need not ask.
 */
#include "chart/drawing/kinds/point_chart.h"

#include <algorithm>
#include <cmath>

#include "chart/drawing/kinds/line_chart.h"
#include "chart/drawing/kinds/point_pairs.h"
#include "chart/drawing/plot/legend.h"
#include "chart/drawing/plot/plot_area.h"
#include "chart/drawing/plot/value_labels.h"

namespace zv {
namespace {

constexpr KindOption kOptions[] = {
    {"pRB", 106, 1, 1, 0, 3},        // marker: none, circle, square, star
    {"lRB", 107, 1, 0, 0, 2},        // no line, line, arrows
    {"vShowLine", 108, 1, 0, 0, 1},  // of regression
};

// Goes by exclusion: dates and times pass as well.
bool IsNumeric(const ChartValueList& values) {
  return !values.HasTexts() && values.Type() != kBooleanValues && values.Type() != kPictureValues;
}

// Collects places on the scale, not raw values, and passes over values that have none there.
void TakeAll(ValueRange& range, const ChartValueList& values, uint8_t scaleKind) {
  for (size_t i = 0; i < values.Count(); ++i)
    if (HasPlaceOnScale(scaleKind, values.Number(i)))
      range.Take(PlaceOnScale(scaleKind, values.Number(i)));
}

// Other settings, 0 included, give a circle, so a chart with neither marker nor line still has a
// shape for its dots.
DotShape MarkerOf(const ChartLayout& layout) {
  const int32_t marker = layout.Option(0);
  return marker == 2 ? DotShape::kSquare : marker == 3 ? DotShape::kStar : DotShape::kCircle;
}

// The points of one series, its line and its regression.
class PointRow {
 public:
  // Both axes must have their scale set and fitted by now, as the places are worked out here. The
  // value lists are not kept.
  PointRow(ChartLayout& layout, const PlotAxis& x, const PlotAxis& y, const ChartValueList& xValues,
           const ChartValueList& yValues, size_t series)
      : fLayout(layout),
        fPlan(layout.plan),
        fX(x),
        fY(y),
        fPart{kSeriesPart, static_cast<int16_t>(series + 1)} {
    for (size_t i = 0; i < xValues.Count(); ++i) {
      const double xValue = xValues.Number(i), yValue = yValues.Number(i);
      // A point needs both coordinates, so if one has no place the pair is dropped. The four lists
      // grow together and share an index; fCategories remembers which row of the data a point came
      // from.
      if (!HasPlaceOnScale(x.scale->kind, xValue) || !HasPlaceOnScale(y.scale->kind, yValue))
        continue;
      fCategories.push_back(static_cast<int32_t>(i + 1));
      fXs.push_back(PlaceOnScale(x.scale->kind, xValue));
      fYs.push_back(PlaceOnScale(y.scale->kind, yValue));
      fPlaces.push_back({InPlot(x, fXs.back()), InPlot(y, fYs.back())});
    }
  }

  void Add() {
    const int32_t line = fLayout.Option(1);
    // One point makes no line. Setting 2 draws the line as well as the arrows.
    if (line != 0 && fPlaces.size() > 1) AddLine(fPlaces);
    if (line == 2) AddArrows();
    if (fLayout.Option(2) != 0) AddRegression();
    // Splits the points wherever a category was dropped, because a dots mark stores only its first
    // category and the others follow by counting. Categories 1, 2, 4, 5, 6 give a run of 2 from
    // index 0 and a run of 3 from index 2. The first test of a run compares a category with
    // itself, so each run has at least one point and the loop ends.
    for (size_t first = 0, end = 0; first < fPlaces.size(); first = end) {
      while (end < fPlaces.size() && fCategories[end] - fCategories[first] == int32_t(end - first))
        ++end;
      AddDots(first, end - first);
    }
  }

 private:
  // Values beyond the scale land on the edge of the plot. With a minimum of 10 and 2 pixels per
  // unit, 25 is 30 along the axis, and 5 would be -10 and becomes 0.
  static double InPlot(const PlotAxis& axis, double value) {
    return axis.At(
        std::clamp((value - axis.scale->minimum) * axis.scale->pixelsPerUnit, 0.0, axis.length));
  }

  // Their categories follow one another.
  void AddDots(size_t first, size_t count) {
    ChartMark& dots = fPlan.Add(MarkShape::kDots, fPart, std::span(fPlaces).subspan(first, count));
    dots.category = fCategories[first];
    dots.series = fPart.index;
    dots.hasRow = true;
    dots.frames = false;
    // With a line and no marker the dots are neither filled nor framed, yet the mark stays in the
    // plan and carries the places of the values.
    dots.fills = fLayout.Option(0) != 0 || fLayout.Option(1) == 0;
    dots.dot = MarkerOf(fLayout);
  }

  void AddLine(std::span<const ExactPoint> points) {
    ChartMark& line = fPlan.Add(MarkShape::kLines, fPart, points);
    line.fills = false;
    line.isData = true;
  }

  void AddArrows() {
    constexpr double kLength = 9.24, kHalfWidth = 3.83;
    for (size_t i = 1; i < fPlaces.size(); ++i) {
      const ExactPoint to = fPlaces[i], from = fPlaces[i - 1];
      // Points backwards, from the tip to where the line comes from.
      const double h = from.h - to.h, v = from.v - to.v, length = std::hypot(h, v);
      // Points that practically coincide give no direction, and a length of 0 would be divided by
      // below.
      if (length < 1) continue;
      const double dh = h / length, dv = v / length;
      // The foot lies behind the tip on the line, and the other corners are set off from it at
      // right angles. An arrow from (0, 0) to (100, 0) has its foot at (90.76, 0) and corners 3.83
      // above and below.
      const ExactPoint foot{to.h + dh * kLength, to.v + dv * kLength};
      fPlan
          .Add(MarkShape::kPolygon, fPart,
               {to,
                {foot.h - dv * kHalfWidth, foot.v + dh * kHalfWidth},
                {foot.h + dv * kHalfWidth, foot.v - dh * kHalfWidth}})
          .frames = false;
    }
  }

  // The line of least squares, as far as it lies in the plot.
  void AddRegression() {
    const auto count = static_cast<double>(fXs.size());
    // Without points the means below would divide by 0.
    if (count == 0) return;
    double meanX = 0, meanY = 0, variance = 0, product = 0;
    for (size_t i = 0; i < fXs.size(); ++i) {
      meanX += fXs[i] / count;
      meanY += fYs[i] / count;
    }
    // A second pass, since the deviations need the finished means.
    for (size_t i = 0; i < fXs.size(); ++i) {
      variance += (fXs[i] - meanX) * (fXs[i] - meanX) / count;
      product += (fXs[i] - meanX) * (fYs[i] - meanY) / count;
    }
    const ChartAxisScale &x = *fX.scale, &y = *fY.scale;
    // When the points share one x, as a single point does, the slope would divide by 0; an upright
    // line through the full height stands in for it. Written with a negation so that a variance
    // that is not a number ends up here too.
    if (!(variance > 0)) {
      const double h = InPlot(fX, meanX);
      return AddLine(std::initializer_list<ExactPoint>{{h, fY.At(0)}, {h, fY.At(fY.length)}});
    }
    // Points (1, 1) and (2, 3) have means 1.5 and 2, variance 0.25 and product 0.5, hence a slope
    // of 2.
    const double slope = product / variance;
    double from = x.minimum, to = x.maximum;
    // Narrows the x range to where the line is inside the y range. InPlot would otherwise clamp
    // the ends one by one and tilt the line. With slope 2 through (1.5, 2) and y from 0 to 4, x
    // runs from 0.5 to 2.5. A falling line swaps low and high, hence min and max; a level one is
    // never divided by its slope.
    if (slope != 0) {
      const double low = meanX + (y.minimum - meanY) / slope;
      const double high = meanX + (y.maximum - meanY) / slope;
      from = std::max(from, std::min(low, high));
      to = std::min(to, std::max(low, high));
    }
    // The line misses the plot, or a bound is not a number.
    if (!(from < to)) return;
    const auto at = [&](double value) {
      return ExactPoint{InPlot(fX, value), InPlot(fY, meanY + slope * (value - meanX))};
    };
    AddLine(std::initializer_list<ExactPoint>{at(from), at(to)});
  }

  // The layout and axes are held by reference and must outlive the row; Build uses each row as a
  // temporary.
  ChartLayout& fLayout;
  ChartPlan& fPlan;
  const PlotAxis &fX, &fY;
  const ChartPart fPart;
  std::vector<int32_t> fCategories;  // from 1, of those that have a place
  std::vector<double> fXs, fYs;
  std::vector<ExactPoint> fPlaces;
};

}  // namespace

std::span<const KindOption> PointChart::Options() const { return kOptions; }

size_t PointChart::Plotted(const ChartData& data) const {
  return fUsesCategories ? data.SeriesCount() : PairCount(data);
}
// Pairs lie next to each other: plotted 1 has its x values in series 2 and its y values in series
// 3. The index must be below Plotted, as it isn't checked.
const ChartValueList& PointChart::XValues(const ChartData& data, size_t plotted) const {
  return fUsesCategories ? data.categories : data.series[2 * plotted].values;
}
const ChartValueList& PointChart::YValues(const ChartData& data, size_t plotted) const {
  return data.series[fUsesCategories ? plotted : 2 * plotted + 1].values;
}

uint8_t PointChart::ScaleOf(const ChartData& data) const {
  // The first plotted series decides for all; the test keeps YValues from reading a series that
  // isn't there.
  return Plotted(data) > 0 ? ScaleKindFor(YValues(data, 0)) : uint8_t{kLinearScale};
}

ChartError PointChart::Check(const ChartData& data, uint8_t scaleKind) const {
  if (const ChartError error = ChartKind::Check(data, scaleKind)) return error;
  // Has to come before the values of plotted 0 are read. Only that first one is tested for its
  // type.
  if (Plotted(data) < 1) return kTooFewSeries;
  const ChartValueList& x = XValues(data, 0);
  const bool isTime = fUsesCategories && x.Type() == kTimeValues;
  return IsNumeric(x) && !isTime && IsNumeric(YValues(data, 0)) ? kChartOk : kNoPieOfDates;
}

std::string PointChart::LegendName(const ChartData& data, size_t entry) const {
  return fUsesCategories ? ChartKind::LegendName(data, entry) : PairName(data, entry);
}

// Takes away depth and major grids, and resets the x scale so that Build fits it from its
// defaults.
void PointChart::Begin(ChartSettings& settings, const ChartData&) const {
  settings.depthH = settings.depthV = 0;
  for (ChartAxis& axis : settings.axes) axis.majorGrid.shown = false;
  settings.axes[kCategoryAxis].labels.orientation = kHorizontalText;
  settings.xScale = {};
}

void PointChart::BeginStyle(SeriesStyle& style) const { BeginDataLine(style); }

void PointChart::Build(ChartLayout& layout) const {
  ChartSettings& settings = layout.settings;
  const ChartData& data = layout.data;
  const size_t plotted = Plotted(data);
  const auto fit = [&](ChartAxisScale& scale, bool isX) {
    const ChartValueList& first = isX ? XValues(data, 0) : YValues(data, 0);
    // Replaces the kind only when one side is dates and the other is not, so another kind of scale
    // that was chosen stays.
    if ((ScaleKindFor(first) == kDateScale) != (scale.kind == kDateScale))
      scale.kind = ScaleKindFor(first);
    // Starting from 0 keeps 0 on the axis: values from 5 to 9 give 0 to 9. Dates would be squeezed
    // together by that, so their range starts inside out and takes its ends from the data alone.
    ValueRange range{0, 0};
    if (scale.kind == kDateScale) range = {HUGE_VAL, -HUGE_VAL};
    for (size_t i = 0; i < plotted; ++i)
      TakeAll(range, isX ? XValues(data, i) : YValues(data, i), scale.kind);
    // Still inside out means that no date had a place, and 0 to 0 has no extent; both fall back to
    // the default range.
    if (range.least > range.most || (range.least == 0 && range.most == 0)) range = {};
    scale.dataMinimum = range.least;
    scale.dataMaximum = range.most;
  };
  // Both fits must precede the scaling of the axes, which works from the data limits set here.
  fit(settings.xScale, true);
  fit(settings.scale, false);

  PlotArea area(layout, 0, 0);
  PlotAxis x{.number = kCategoryAxis,
             .isReversed = settings.axes[kCategoryAxis].reversed,
             .length = double(layout.width),
             .beginsAtStart = true};
  PlotAxis y{.number = kValueAxis,
             .isVertical = true,
             .isReversed = settings.axes[kValueAxis].reversed,
             .length = double(layout.height),
             .beginsAtStart = true};
  area.Scale(settings.xScale, x);
  area.Scale(settings.scale, y);
  // The rows read kind, minimum and pixels per unit through these pointers, so they must be set
  // before the first PointRow is made.
  x.scale = &settings.xScale;
  y.scale = &settings.scale;
  area.AddPlane();
  area.AddGrid(x);
  area.AddGrid(y);
  area.AddFrame();
  area.AddLine(x, y);
  area.AddLine(y, x);
  area.AddLabels(x);
  area.AddLabels(y);
  area.AddTitle(x);
  area.AddTitle(y);
  for (size_t i = 0; i < plotted; ++i)
    PointRow(layout, x, y, XValues(data, i), YValues(data, i), i).Add();
  AddValueLabels(layout, 0, [&](size_t point, size_t series) {
    const ValueFormat& format = settings.valueLabels.format;
    // Values are shown as a pair, such as "(3 ; 7)"; other contents show the category's text.
    if (settings.valueLabels.content != kValueContent)
      return ValueText(data.categories, point, format);
    return "(" + ValueText(XValues(data, series), point, format) + " ; " +
           ValueText(YValues(data, series), point, format) + ")";
  });
  AddLegend(layout, [&](ChartPlan& plan, size_t entry, const Rect& square) {
    // The same rule as for the dots in the plot: a marker shows if one is chosen or if there is no
    // line.
    AddLineSample(plan, entry, square, layout.Option(1) != 0,
                  layout.Option(0) != 0 || layout.Option(1) == 0, MarkerOf(layout));
  });
}

}  // namespace zv
