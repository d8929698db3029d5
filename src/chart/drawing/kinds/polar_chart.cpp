/*
 * Plots points by distance and angle inside a circle. Build makes the plot a square, collects the
 * range of the distances and fits the scale to the radius; PolarPlot then reads that scale from
 * the layout and adds marks to its plan. The fit must come first, since circles, labels and points
 * all take their radii from it. Marks go in from back to front: plane, grid, rim, labels, points.
 */
#include "chart/drawing/kinds/polar_chart.h"

#include <algorithm>
#include <cmath>

#include "chart/drawing/kinds/point_pairs.h"
#include "chart/drawing/plot/axis_scale.h"
#include "chart/drawing/plot/label_row.h"
#include "chart/drawing/plot/legend.h"

namespace zv {
namespace {

constexpr KindOption kOptions[] = {{"", 0, 2, 0, INT16_MIN, INT16_MAX}};

class PolarPlot {
 public:
  // Keeps references to the layout and its plan, so it must not outlive them. With the middle at
  // (rim, rim) the circle fills a square that starts at 0, 0.
  PolarPlot(ChartLayout& layout, double rim)
      : fLayout(layout), fPlan(layout.plan), fRim(rim), fMiddle{rim, rim} {}

  // Zero degrees points up: with the middle at 100, 100, a radius of 50 at 90 degrees gives 150,
  // 100. Negative angles work too, -90 being the same as 270.
  ExactPoint At(double radius, double degrees) const {
    const double angle = std::fmod(degrees, 360) * M_PI / 180;
    return {fMiddle.h + radius * std::sin(angle), fMiddle.v - radius * std::cos(angle)};
  }

  void AddPlane() { fPlan.Add(MarkShape::kPolygon, {kPlotPart, 0}, Circle(fRim)).frames = false; }

  // Circles of the distances; then spokes between the last of them and the rim.
  void AddGrid() {
    const ChartAxis& distances = fLayout.settings.axes[kValueAxis];
    if (distances.minorGrid.shown) AddCircles(TickSet::kMinor, {kMinorGridPart, kValueAxis});
    // Both stay 0 when no circle is drawn, and the spokes then start at the middle. After a single
    // circle, before is still 0.
    double last = 0, before = 0;
    if (distances.majorGrid.shown) {
      for (const double radius : AddCircles(TickSet::kMajor, {kMajorGridPart, kValueAxis})) {
        before = last;
        last = radius;
      }
    }
    if (!fLayout.settings.axes[kCategoryAxis].majorGrid.shown) return;
    for (int degrees = 0; degrees < 360; degrees += 10) {
      // With circles at 20, 40 and 60, the spokes at 0 and 30 degrees start at 40 and those at 10
      // and 20 start at 60, so fewer crowd towards the middle.
      const double from = degrees % 30 == 0 ? before : last;
      AddLines({kMajorGridPart, kCategoryAxis},
               std::initializer_list<ExactPoint>{At(from, degrees), At(fRim, degrees)});
    }
  }

  void AddRim() { AddLines({kPlotPart, 0}, Circle(fRim)); }
  void AddLabels();
  void AddPoints(size_t pair);

 private:
  std::vector<ChartText> Angles(int step) const;
  std::vector<ExactPoint> Circle(double radius) const {
    const int steps = std::clamp(static_cast<int>(radius * 2), 24, 720);
    std::vector<ExactPoint> circle;
    for (int i = 0; i <= steps; ++i)
      circle.push_back(At(radius, i == steps ? 0 : 360.0 * i / steps));
    return circle;
  }
  void AddLines(ChartPart part, std::span<const ExactPoint> points) {
    fPlan.Add(MarkShape::kLines, part, points).fills = false;
  }
  std::vector<double> AddCircles(TickSet set, ChartPart part) {
    std::vector<double> radii;
    for (const ScaleTick& tick : TicksOf(fLayout.settings.scale, set, fRim)) {
      // A circle this near the middle or the rim is not drawn. It is left out of radii too, so
      // that spokes start from circles that are there.
      if (tick.place < 1 || tick.place > fRim - 1) continue;
      AddLines(part, Circle(tick.place));
      radii.push_back(tick.place);
    }
    return radii;
  }

  ChartLayout& fLayout;
  ChartPlan& fPlan;
  const double fRim;
  const ExactPoint fMiddle;
};

// The row's functions hold references to scale, ticks and style, which must live as long as the
// row is in use.
LabelRow DistanceRow(const ChartAxisScale& scale, const std::vector<ScaleTick>& ticks,
                     const AxisLabels& style, double start) {
  return {.count = ticks.size(),
          .place = [&ticks, start](size_t i) { return start + ticks[i].place; },
          .text = [&](size_t i) { return ScaleText(scale.kind, ticks[i].value, style.format); },
          .style = &style};
}

// Compares each text with the next and the last with the first, as they stand in a ring. The list
// needs at least two texts, or one would be compared with itself.
bool DoMeet(const std::vector<ChartText>& texts) {
  for (size_t i = 0; i < texts.size(); ++i) {
    Rect common;
    if (SectRect(&texts[i].box, &texts[(i + 1) % texts.size()].box, &common)) return true;
  }
  return false;
}

void PolarPlot::AddLabels() {
  ChartSettings& settings = fLayout.settings;
  const AxisLabels& distances = settings.axes[kValueAxis].labels;
  if (distances.position != 0) {
    const std::vector<ScaleTick> ticks = TicksOf(settings.scale, TickSet::kMajor, fRim);
    int step = 1;
    for (RowLabel& label :
         ChooseLabels(DistanceRow(settings.scale, ticks, distances, fMiddle.h), step)) {
      // On the rim stand the angles.
      const bool isOnRim = label.place + label.text.Width() / 2.0 > fMiddle.h + fRim;
      if (label.text.text.empty() || isOnRim) continue;
      const int lower = label.isLower ? label.text.Height() : 0;
      label.text.MoveTo(label.place - label.text.Width() / 2.0, fMiddle.v + 2 + lower);
      fPlan.AddText({kAxisLabelsPart, kValueAxis}, std::move(label.text));
    }
  }
  if (settings.axes[kCategoryAxis].labels.position == 0) return;
  // Tries 12 angles, then 4, then 2, until neighbours no longer overlap. The step of 180 is taken
  // without the test, so the loop ends with some angles drawn.
  for (const int step : {30, 90, 180}) {
    std::vector<ChartText> angles = Angles(step);
    if (step < 180 && DoMeet(angles)) continue;
    for (ChartText& text : angles) fPlan.AddText({kAxisLabelsPart, kCategoryAxis}, std::move(text));
    return;
  }
}

// Around the rim, each beyond its spoke.
std::vector<ChartText> PolarPlot::Angles(int step) const {
  constexpr double kGap = 7;
  const AxisLabels& style = fLayout.settings.axes[kCategoryAxis].labels;
  std::vector<ChartText> angles;
  for (int degrees = 0; degrees < 360; degrees += step) {
    ChartText text = LayText(std::to_string(degrees), style.font, style.orientation);
    const double angle = degrees * M_PI / 180, distance = fRim + kGap;
    // Half the text's own size is added to the distance, so at 90 degrees a wide text begins about
    // kGap beyond the rim instead of reaching back over it.
    const double h = std::sin(angle) * (distance + text.Width() / 2.0);
    const double v = std::cos(angle) * (distance + text.Height() / 2.0);
    text.MoveTo(fMiddle.h + h - text.Width() / 2.0 + 0.5,
                fMiddle.v - v - text.Height() / 2.0 + 0.5);
    angles.push_back(std::move(text));
  }
  return angles;
}

void PolarPlot::AddPoints(size_t pair) {
  const ChartAxisScale& scale = fLayout.settings.scale;
  std::vector<ExactPoint> points;
  for (size_t i = 0; i < fLayout.data.CategoryCount(); ++i) {
    const double distance = PlaceOnScale(scale.kind, fLayout.data.Value(i, 2 * pair));
    // Values below the minimum land in the middle and those too far out on the rim: with minimum
    // 0, 2 pixels a unit and a rim of 100, 30 gives 60 and 70 gives 100.
    const double radius = std::clamp((distance - scale.minimum) * scale.pixelsPerUnit, 0.0, fRim);
    points.push_back(At(radius, fLayout.data.Value(i, 2 * pair + 1)));
  }
  // Counts pairs, not series, to agree with StyleCount and LegendName: series 2 and 3, counted
  // from 0, are pair 1 and get number 2.
  const auto number = static_cast<int16_t>(pair + 1);
  ChartMark& dots = fPlan.Add(MarkShape::kDots, {kSeriesPart, number}, points);
  dots.category = 1;
  dots.series = number;
  dots.hasRow = true;
  dots.dot = DotShape::kCircle;
  dots.dotSize = 4;
}

}  // namespace

std::span<const KindOption> PolarChart::Options() const { return kOptions; }

ChartError PolarChart::Check(const ChartData& data, uint8_t scaleKind) const {
  if (scaleKind == kDateScale) return kNoPieOfDates;
  // One series makes no pair. An odd one at the end is let through but not drawn: five series give
  // two pairs.
  if (data.SeriesCount() < 2) return kTooFewSeries;
  return ChartKind::Check(data, scaleKind);
}

size_t PolarChart::StyleCount(const ChartData& data) const { return PairCount(data); }

std::string PolarChart::LegendName(const ChartData& data, size_t entry) const {
  return PairName(data, entry);
}

void PolarChart::Begin(ChartSettings& settings, const ChartData&) const {
  settings.axes[kCategoryAxis].majorGrid.shown = true;
  settings.axes[kValueAxis].majorGrid.shown = true;
  settings.axes[kCategoryAxis].labels.orientation = kHorizontalText;
}

void PolarChart::Build(ChartLayout& layout) const {
  const int size = std::min(layout.width, layout.height);
  SetRect(&layout.plan.plot, 0, 0, size, size);
  ChartAxisScale& scale = layout.settings.scale;
  ValueRange range{1e300, -1e300};
  for (size_t pair = 0; pair < PairCount(layout.data); ++pair)
    for (size_t i = 0; i < layout.data.CategoryCount(); ++i)
      range.Take(PlaceOnScale(scale.kind, layout.data.Value(i, 2 * pair)));
  // Puts zero in the middle when the distances are all positive: 3 to 9 becomes 0 to 9.
  if (range.least > 0 && scale.kind == kLinearScale) range.least = 0;
  // Distances that are all zero would leave a range without length to spread over the radius.
  if (range.least == 0 && range.most == 0) range.most = 1;
  scale.dataMinimum = range.least;
  scale.dataMaximum = range.most;
  const AxisLabels& labels = layout.settings.axes[kValueAxis].labels;
  const double rim = size / 2.0;
  FitScale(scale, rim, [&](const ChartAxisScale& tried) {
    const std::vector<ScaleTick> ticks = TicksOf(tried, TickSet::kMajor, rim);
    // Refuses steps under 12 pixels: at 4 pixels a unit, a step of 2 gives 8 and fails, a step of
    // 5 gives 20 and passes. Only the gaps between labels matter here, so the row may start at 0.
    return tried.pixelsPerUnit * tried.majorStep >= 12 &&
           (labels.position == 0 || LabelsStandApart(DistanceRow(tried, ticks, labels, 0)));
  });
  PolarPlot plot(layout, rim);
  plot.AddPlane();
  plot.AddGrid();
  plot.AddRim();
  plot.AddLabels();
  for (size_t pair = 0; pair < PairCount(layout.data); ++pair) plot.AddPoints(pair);
  AddLegend(layout, [](ChartPlan& plan, size_t entry, const Rect& square) {
    AddLineSample(plan, entry, square, false, true, DotShape::kCircle);
  });
}

}  // namespace zv
