/*
 * Builds charts in space: a box with walls, grid, labels and titles, into which a kind puts its
 * marks. SpaceChart::Build sets the limits of the data, makes the SpacePlot with its box, fits the
 * scale to the height on the screen, and lets SpaceFrame draw the surroundings before AddMarks
 * runs. SpacePlot gives kinds heights and places in the box and the order from far to near;
 * nothing hides covered faces but that order.
 */
#include "chart/drawing/kinds/kind_3d.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "chart/drawing/plot/label_row.h"
#include "chart/drawing/plot/legend.h"

namespace zv {

// --- Places ---

double SpacePlot::HeightOf(size_t category, size_t one) const {
  const ChartAxisScale& scale = layout.settings.scale;
  const double value = PlaceOnScale(scale.kind, layout.data.Value(category, one));
  // With limits of 20 and 120 a value of 45 stands at a quarter of the height.
  const double part = (value - scale.minimum) / (scale.maximum - scale.minimum);
  // Equal limits or a place that isn't finite give 0; values beyond the limits end at the floor or
  // the top of the box.
  return std::clamp(std::isfinite(part) ? part : 0, 0.0, 1.0) * box.Height();
}

double SpacePlot::Base() const {
  const ChartAxisScale& scale = layout.settings.scale;
  // A scale of dates or logarithms has no zero to stand on, so the floor serves.
  if (scale.kind != kLinearScale) return 0;
  // Where 0 lies: with limits of -50 and 150 at a quarter of the height, and at the nearer edge
  // when 0 is outside them.
  return std::clamp(-scale.minimum / (scale.maximum - scale.minimum), 0.0, 1.0) * box.Height();
}

// For places on ticks: the first category is at the left wall and the last at the right edge, so
// the second of five stands at a quarter. A single one stands at 0, since the divisor is at least
// 1.
double SpacePlot::AcrossOf(size_t category) const {
  return box.Width() * static_cast<double>(category) /
         static_cast<double>(std::max<size_t>(categories, 2) - 1);
}

// The same from front to back; the first series is at the front.
double SpacePlot::DeepOf(size_t one) const {
  return box.Depth() * static_cast<double>(one) /
         static_cast<double>(std::max<size_t>(series, 2) - 1);
}

namespace {

std::vector<size_t> Order(size_t count, bool isForward) {
  std::vector<size_t> order(count);
  std::iota(order.begin(), order.end(), size_t{0});
  if (!isForward) std::ranges::reverse(order);
  return order;
}

}  // namespace

std::vector<size_t> SpacePlot::Categories() const {
  // When right sides are seen the viewer is at the right, so the left categories are farther and
  // come first.
  return Order(categories, box.SeenAcross() >= 0);
}
// Seen from the front, the last series is farthest and comes first.
std::vector<size_t> SpacePlot::Series() const { return Order(series, box.SeenDeep() > 0); }

ChartMark& SpacePlot::AddFace(std::initializer_list<SpacePoint> corners, size_t category,
                              size_t one, size_t face, int8_t shade) const {
  std::vector<ExactPoint> places;
  places.reserve(corners.size());
  for (const SpacePoint corner : corners) places.push_back(box.ToScreen(corner));
  const auto main = static_cast<int16_t>(one + 1);
  // Styles go face by face through the series: of three series, face 2 of the second has style 2 +
  // 2 * 3 = 8. This must fit the count that StyleCount answers.
  const auto style = static_cast<int16_t>(one + 1 + face * series);
  ChartMark& mark = layout.plan.Add(MarkShape::kPolygon, {kSeriesPart, style}, places);
  mark.category = static_cast<int32_t>(category + 1);
  mark.series = main;
  mark.isSide = face > 0;
  mark.shade = shade;
  mark.shadeUnless = main;
  return mark;
}

// One mark holds the places of a whole series. It is neither filled nor framed, so it shows no
// area of its own.
void SpacePlot::AddValueRow(size_t one, const std::vector<ExactPoint>& places) const {
  const auto number = static_cast<int16_t>(one + 1);
  ChartMark& row = layout.plan.Add(MarkShape::kDots, {kSeriesPart, number}, places);
  row.category = 1;
  row.series = number;
  row.hasRow = true;
  row.fills = row.frames = false;
}

bool SpacePlot::IsThin(double across) const {
  constexpr double kTooThin = 4;
  const ExactPoint a = box.ToScreen({0, 0, 0}), b = box.ToScreen({across, 0, 0});
  const ExactPoint deep = box.ToScreen({0, 0, across});
  // Both a side across and one of the same length to the back are measured. Turning can shorten
  // one of them while the other stays wide, so a block is thin when both are under 4 pixels.
  return std::max(std::hypot(a.h - b.h, a.v - b.v), std::hypot(a.h - deep.h, a.v - deep.v)) <
         kTooThin;
}

// `first` is the number of marks before the caller added its own; the marks from there to the end
// of the plan lose their frames.
void SpacePlot::HideFrames(size_t first) const {
  for (size_t i = first; i < layout.plan.marks.size(); ++i) layout.plan.marks[i].frames = false;
}

// The percentage is either the gap in relation to the block or the block in relation to the slot.
// In a slot of 100, a gap of 25 leaves a block of 80 that begins at 10; a block of 60 begins at
// 20.
SlotPart PartOfSlot(double slot, bool isGap, int32_t percent) {
  const double size = isGap ? slot / (1 + percent / 100.0) : slot * percent / 100.0;
  return {(slot - size) / 2, size};
}

// --- The kind ---

ChartError SpaceChart::Check(const ChartData& data, uint8_t) const {
  if (data.CategoryCount() < LeastCategories()) return kTooFewCategories;
  return data.SeriesCount() < LeastSeries() ? kTooFewSeries : kChartOk;
}

size_t SpaceChart::StyleCount(const ChartData& data) const {
  // A kind that names no faces still has one style per series.
  return data.SeriesCount() * std::max<size_t>(FaceCodes().size(), 1);
}

void SpaceChart::Begin(ChartSettings& settings, const ChartData&) const {
  settings.categoriesOnTicks = IsOnTicks();
  settings.seriesOnTicks = HasSeriesOnTicks();
}

// --- The box around the data ---

namespace {

// Draws what stands around the data. AddLabels must run before AddTitles, because titles look up
// the boxes of the labels in the plan. It holds references into the plot and must not outlive it.
class SpaceFrame {
 public:
  explicit SpaceFrame(const SpacePlot& plot)
      : fPlot(plot),
        fPlan(plot.layout.plan),
        fSettings(plot.layout.settings),
        fBox(plot.box),
        fW(plot.box.Width()),
        fH(plot.box.Height()),
        fD(plot.box.Depth()) {}

  // Back, left and floor, whichever way the box is turned.
  void AddWalls() {
    AddWall(1, {{0, 0, fD}, {0, fH, fD}, {fW, fH, fD}, {fW, 0, fD}});
    AddWall(2, {{0, fH, 0}, {0, fH, fD}, {0, 0, fD}, {0, 0, 0}});
    AddWall(3, {{0, 0, 0}, {0, 0, fD}, {fW, 0, fD}, {fW, 0, 0}});
  }

  void AddGrid() {
    // A line for a series crosses the floor and climbs the left wall; one for a category runs back
    // over the floor and climbs the back wall.
    for (const double z : Lines(kSeriesAxis, fPlot.series, fSettings.seriesOnTicks, fD))
      AddLine({kMajorGridPart, kSeriesAxis}, {{fW, 0, z}, {0, 0, z}, {0, fH, z}});
    for (const double x : Lines(kCategoryAxis, fPlot.categories, fSettings.categoriesOnTicks, fW))
      AddLine({kMajorGridPart, kCategoryAxis}, {{x, 0, 0}, {x, 0, fD}, {x, fH, fD}});
    const ChartAxis& axis = fSettings.axes[kValueAxis];
    // Minor lines first, so that major ones lie over them.
    if (axis.minorGrid.shown) AddValueLines(TickSet::kMinor, {kMinorGridPart, kValueAxis});
    if (axis.majorGrid.shown) AddValueLines(TickSet::kMajor, {kMajorGridPart, kValueAxis});
  }

  void AddLabels();
  void AddTitles();

 private:
  std::vector<ExactPoint> Project(std::initializer_list<SpacePoint> points) const {
    std::vector<ExactPoint> places;
    for (const SpacePoint point : points) places.push_back(fBox.ToScreen(point));
    return places;
  }
  void AddWall(int16_t wall, std::initializer_list<SpacePoint> corners) {
    fPlan.Add(MarkShape::kPolygon, {kPlotPart, wall}, Project(corners));
  }
  void AddLine(ChartPart part, std::initializer_list<SpacePoint> points) {
    // An open path: filled, the bent line would become an area.
    fPlan.Add(MarkShape::kLines, part, Project(points)).fills = false;
  }
  void AddValueLines(TickSet set, ChartPart part) {
    const double length = fBox.HeightOnScreen();
    for (const ScaleTick& tick : TicksOf(fSettings.scale, set, length)) {
      // Ticks are placed in pixels on the screen, but the line needs a height in the box: a tick
      // at 50 of 200 pixels in a box 300 high is at 75. Seen straight from above the length is 0,
      // and the lines fall on the floor.
      const double y = length > 0 ? tick.place / length * fH : 0;
      AddLine(part, {{0, y, 0}, {0, y, fD}, {fW, y, fD}});
    }
  }
  std::vector<double> Lines(ChartAxisNumber axis, size_t count, bool isOnTicks,
                            double length) const {
    constexpr size_t kMost = 300;
    // Five names on ticks have four bands between them and five lines; between ticks they have
    // five bands and six lines.
    const size_t bands = count - (isOnTicks && count > 0 ? 1 : 0);
    std::vector<double> lines;
    // One name on a tick has no band, and dividing by 0 must not happen.
    if (!fSettings.axes[axis].majorGrid.shown || bands == 0) return lines;
    // Thins out long rows: 1000 bands give a step of 1000 / 300 + 1 = 4, so 251 lines.
    for (size_t i = 0; i <= bands; i += bands / kMost + 1)
      lines.push_back(length * static_cast<double>(i) / static_cast<double>(bands));
    return lines;
  }

  // The left wall lies in front then: its labels stand at its outer edges.
  bool IsTurnedBack() const { return fSettings.rotation < 0; }
  // `place` gets the index and the laid text and must move the text to its place, since the
  // overlap is tested right after it.
  template <class PlaceText>
  void AddNames(ChartAxisNumber axis, const ChartValueList& names, size_t count, PlaceText place);
  void AddValueLabels();
  void AddTitle(ChartAxisNumber axis, SpacePoint from, SpacePoint to);
  Rect LabelsOf(ChartAxisNumber axis) const;

  const SpacePlot& fPlot;
  ChartPlan& fPlan;
  ChartSettings& fSettings;
  const SpaceBox& fBox;
  const double fW, fH, fD;
};

bool Meet(const Rect& a, const Rect& b, int gap) {
  // The gap counts sideways only; texts one above the other may touch.
  return a.left < b.right + gap && b.left < a.right + gap && a.top < b.bottom && b.top < a.bottom;
}

// Every so many names, as few as it takes to keep them apart.
template <class PlaceText>
void SpaceFrame::AddNames(ChartAxisNumber number, const ChartValueList& names, size_t count,
                          PlaceText place) {
  constexpr size_t kMostMeasured = 200;
  constexpr int kGap = 3;
  ChartAxis& axis = fSettings.axes[number];
  if (axis.labels.position == 0 || count == 0) return;
  size_t step = axis.autoLabelStep ? 1 : std::max<size_t>(axis.labelStep, 1);
  // Limits the work for long lists, even against a step set by hand: 1000 names give a step of at
  // least 6, so at most 167 are laid out in one pass.
  step = std::max(step, count / kMostMeasured + 1);
  // A name may take a third of the frame; without a frame the limit is practically none.
  const int most = fPlot.layout.frameWidth > 0 ? fPlot.layout.frameWidth / 3 : 32767;
  std::vector<ChartText> kept;
  for (;; ++step) {
    kept.clear();
    bool meets = false;
    for (size_t i = 0; i < count; i += step) {
      ChartText text =
          LayText(CutText(ValueText(names, i, axis.labels.format), axis.labels.font, most),
                  axis.labels.font, axis.labels.orientation);
      // An empty name takes no room and can't push out its neighbours.
      if (text.text.empty()) continue;
      place(i, text);
      // Compared with the last name kept, not with one that was dropped.
      if (!kept.empty() && Meet(kept.back().box, text.box, kGap)) {
        meets = true;
        // With a step set by hand the name is left out and the row goes on; with an automatic one
        // the pass ends and a larger step is tried.
        if (!axis.autoLabelStep) continue;
        break;
      }
      kept.push_back(std::move(text));
    }
    // A step as large as the count leaves just the first name, so the search ends.
    if (!meets || !axis.autoLabelStep || step >= count) break;
  }
  // The step found goes back into the settings, which hold it in one byte, hence the limit of 255.
  if (axis.autoLabelStep) axis.labelStep = static_cast<uint8_t>(std::min<size_t>(step, 255));
  for (ChartText& text : kept) fPlan.AddText({kAxisLabelsPart, number}, std::move(text));
}

void SpaceFrame::AddValueLabels() {
  constexpr int kGap = 5;
  const AxisLabels& style = fSettings.axes[kValueAxis].labels;
  if (style.position == 0) return;
  const double length = fBox.HeightOnScreen();
  // The labels stand along the left upright edge in front, or along the one at the back when the
  // box is turned the other way.
  const ExactPoint foot = fBox.ToScreen({0, 0, IsTurnedBack() ? fD : 0});
  const std::vector<ScaleTick> ticks = TicksOf(fSettings.scale, TickSet::kMajor, length);
  LabelRow row{.isColumn = true, .count = ticks.size(), .style = &style};
  // Ticks count upwards from the foot, while v on the screen grows downwards.
  row.place = [&](size_t i) { return foot.v - ticks[i].place; };
  row.text = [&](size_t i) {
    return ScaleText(fSettings.scale.kind, ticks[i].value, style.format);
  };
  int step = 1;
  for (RowLabel& label : ChooseLabels(row, step)) {
    if (label.text.text.empty()) continue;
    // Texts end at the same distance from the edge and are centred on their ticks.
    label.text.MoveTo(foot.h - kGap - label.text.Width(),
                      label.place - label.text.Height() / 2.0 + 0.5);
    fPlan.AddText({kAxisLabelsPart, kValueAxis}, std::move(label.text));
  }
}

void SpaceFrame::AddLabels() {
  constexpr double kGap = 5;
  // On a length of 300 the second of four names is at 300 * 1.5 / 4 = 112.5 between ticks, and at
  // 300 / 3 = 100 on ticks. A single name on a tick stands at 0.
  const auto middle = [](size_t i, size_t count, bool isOnTicks, double length) {
    const double bands = static_cast<double>(isOnTicks ? std::max<size_t>(count, 2) - 1 : count);
    return length * (static_cast<double>(i) + (isOnTicks ? 0 : 0.5)) / bands;
  };
  // Below an edge that goes across the screen, else beside it.
  const ExactPoint left = fBox.ToScreen({0, 0, 0}), right = fBox.ToScreen({fW, 0, 0});
  // The front edge can look steep on the screen when the box is turned and tilted; names below it
  // would then run into the chart.
  const bool isAcross = std::abs(right.h - left.h) >= std::abs(right.v - left.v);
  int lastWidth = 0;
  AddNames(kCategoryAxis, fPlot.layout.data.categories, fPlot.categories,
           [&](size_t i, ChartText& text) {
             const ExactPoint at = fBox.ToScreen(
                 {middle(i, fPlot.categories, fSettings.categoriesOnTicks, fW), 0, 0});
             // Kept for the row of series, which is laid out later and has to know how far the
             // last name reaches.
             lastWidth = text.Width();
             if (isAcross) {
               text.MoveTo(at.h - text.Width() / 2.0, at.v + kGap);
             } else {
               text.MoveTo(at.h - kGap - text.Width(), at.v - text.Height() / 2.0);
             }
           });
  AddValueLabels();
  // Where both rows begin at one corner, the second one keeps clear of the first one's last name.
  const bool shareCorner = fSettings.categoriesOnTicks && fSettings.seriesOnTicks && isAcross;
  // A centred name reaches past the corner by half its width.
  const double aside = shareCorner ? lastWidth / 2.0 : 0;
  AddNames(kSeriesAxis, fPlot.layout.data.names, fPlot.series, [&](size_t i, ChartText& text) {
    const ExactPoint at = fBox.ToScreen(
        {IsTurnedBack() ? 0 : fW, 0, middle(i, fPlot.series, fSettings.seriesOnTicks, fD)});
    // Just the first series stands at the shared corner, so the others keep the plain gap.
    const double space = kGap + (i == 0 ? aside : 0);
    text.MoveTo(IsTurnedBack() ? at.h - space - text.Width() : at.h + space, at.v + kGap - 2);
  });
}

// Finds the labels of an axis among the marks of the plan, so it sees those that were kept. The
// answer is empty if there are none.
Rect SpaceFrame::LabelsOf(ChartAxisNumber axis) const {
  Rect all{};
  for (const ChartMark& mark : fPlan.marks) {
    if (mark.part != ChartPart{kAxisLabelsPart, axis}) continue;
    const Rect& box = fPlan.texts[static_cast<size_t>(mark.text)].box;
    // The first box is taken as it is, not joined with the empty one at the start.
    EmptyRect(&all) ? void(all = box) : UnionRect(&all, &box, &all);
  }
  return all;
}

// Beside the labels of its edge, or the edge itself.
void SpaceFrame::AddTitle(ChartAxisNumber axis, SpacePoint from, SpacePoint to) {
  constexpr double kGap = 4;
  const AxisTitle& title = fSettings.axes[axis].title;
  if (title.position == 0 || title.text.empty()) return;
  // The title of the categories lies flat; the others stand beside the plot and get the room for
  // that.
  ChartText text = LayTitle(title, fPlot.layout.RoomOfTitle(axis != kCategoryAxis));
  if (text.text.empty()) return;
  const ExactPoint a = fBox.ToScreen(from), b = fBox.ToScreen(to);
  const Rect labels = LabelsOf(axis);
  const bool hasLabels = !EmptyRect(&labels);
  // Centred on the edge as it appears on the screen, not on the labels, which may be uneven.
  const double middleH = (a.h + b.h - text.Width()) / 2, middleV = (a.v + b.v - text.Height()) / 2;
  // Categories have their title below. That of the values goes to the left, and so does that of
  // the series when the box is turned back, because their labels are there; otherwise it goes to
  // the right.
  if (axis == kCategoryAxis) {
    text.MoveTo(middleH, (hasLabels ? labels.bottom : std::max(a.v, b.v)) + kGap);
  } else if (axis == kValueAxis || IsTurnedBack()) {
    text.MoveTo((hasLabels ? labels.left : std::min(a.h, b.h)) - kGap - text.Width(), middleV);
  } else {
    text.MoveTo((hasLabels ? labels.right : std::max(a.h, b.h)) + kGap, middleV);
  }
  fPlan.AddText({kAxisTitlePart, axis}, std::move(text));
}

void SpaceFrame::AddTitles() {
  AddTitle(kCategoryAxis, {0, 0, 0}, {fW, 0, 0});
  // The same edges that the labels use, or titles and labels would part.
  const double depth = IsTurnedBack() ? fD : 0, side = IsTurnedBack() ? 0 : fW;
  AddTitle(kValueAxis, {0, 0, depth}, {0, fH, depth});
  AddTitle(kSeriesAxis, {side, 0, 0}, {side, 0, fD});
}

void FitSpaceScale(ChartLayout& layout, const SpaceBox& box) {
  ChartAxisScale& scale = layout.settings.scale;
  const AxisLabels& labels = layout.settings.axes[kValueAxis].labels;
  const double length = box.HeightOnScreen();
  // Without labels nothing can collide, so the scale is fitted by length alone.
  if (labels.position == 0) return FitScale(scale, length, nullptr);
  // FitScale gets a test that lays out the labels of a scale it tries, in the format in which they
  // are shown later.
  FitScale(scale, length, [&](const ChartAxisScale& tried) {
    const std::vector<ScaleTick> ticks = TicksOf(tried, TickSet::kMajor, length);
    LabelRow row{.isColumn = true, .count = ticks.size(), .style = &labels};
    // The foot of the edge is left out: it would move all labels alike and change no distance.
    row.place = [&](size_t i) { return -ticks[i].place; };
    row.text = [&](size_t i) { return ScaleText(tried.kind, ticks[i].value, labels.format); };
    return LabelsStandApart(row);
  });
}

}  // namespace

void SpaceChart::Build(ChartLayout& layout) const {
  ChartSettings& settings = layout.settings;
  SetRect(&layout.plan.plot, 0, 0, layout.width, layout.height);
  const ValueRange range =
      RangeOfData(layout.data, settings.scale.kind, Stacking::kNone, StandsOnBase());
  // The limits of the data must be in the settings before the scale is fitted to them.
  settings.scale.dataMinimum = range.least;
  settings.scale.dataMaximum = range.most;
  // At least one series, so that an empty chart still has a band for its grid and labels.
  const SpacePlot plot{layout,
                       SpaceBox(layout.width, layout.height, settings.rotation, settings.elevation),
                       layout.data.CategoryCount(), std::max<size_t>(layout.data.SeriesCount(), 1)};
  // Needs the box for its height on the screen, and must come before the frame: grid, labels and
  // HeightOf read the fitted limits.
  FitSpaceScale(layout, plot.box);
  SpaceFrame frame(plot);
  frame.AddWalls();
  frame.AddGrid();
  frame.AddLabels();
  frame.AddTitles();
  // Without series the empty box is still drawn, but the kind isn't asked for marks.
  if (!layout.data.series.empty()) AddMarks(plot);
  AddLegend(layout);
}

}  // namespace zv
