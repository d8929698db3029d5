/*
 * Adds the background, walls, grid, axis lines, labels and titles of a plot to the plan as marks,
 * in coordinates that begin at the plane's top left corner. PlotAxis turns values and categories
 * into distances along an axis and then into places, and PlotArea puts its lines and labels there.
 * Order matters: AddLabels measures the axis lines that are already in the plan, and AddTitle
 * measures the labels too, so that each stands clear of what came before. Scale tries out label
 * rows on candidate scales without adding marks.
 */
#include "chart/drawing/plot/plot_area.h"

#include <algorithm>
#include <cmath>

namespace zv {

// --- Axes ---

double PlotAxis::DistanceOf(double value) const {
  constexpr double kOutside = 8;
  const double distance = (value - scale->minimum) * scale->pixelsPerUnit;
  // Values off the scale stay at most 8 beyond either end, and what is not finite goes to the
  // beginning. With minimum 10, 2 pixels per unit and length 200, the value 60 lies at 100, and
  // 150 would lie at 280 but is held at 208.
  return std::clamp(std::isfinite(distance) ? distance : 0, -kOutside, length + kOutside);
}

double PlotAxis::Band() const {
  // On ticks, the first and last categories stand on the ends, so five categories have four bands
  // between them. The lower limits keep the division below from meeting zero.
  const size_t bands = isOnTicks ? std::max<size_t>(categories, 2) - 1 : categories;
  return length / static_cast<double>(std::max<size_t>(bands, 1));
}

double PlotAxis::MiddleOf(size_t category) const {
  // With bands of 50, the third category stands at 125, the middle of its band, or at 100 when on
  // ticks.
  return At((static_cast<double>(category) + (isOnTicks ? 0 : 0.5)) * Band());
}

std::vector<double> PlotAxis::Borders(size_t parts) const {
  // The check for zero categories keeps the unsigned subtraction from wrapping round.
  const size_t bands = categories - (isOnTicks && categories > 0 ? 1 : 0);
  const size_t count = bands * std::max<size_t>(parts, 1);
  std::vector<double> borders;
  if (count == 0) return borders;
  // One for each pixel at most.
  const auto every = static_cast<size_t>(static_cast<double>(count) / std::max(length, 1.0)) + 1;
  // 1000 borders on 300 pixels give a stride of 4. Each place is worked out from the whole length,
  // so rounding errors do not add up.
  for (size_t i = 0; i <= count; i += every)
    borders.push_back(At(length * static_cast<double>(i) / static_cast<double>(count)));
  return borders;
}

// --- The plane ---

PlotArea::PlotArea(ChartLayout& layout, int depthH, int depthV)
    : fLayout(layout),
      fPlan(layout.plan),
      fDepthH(depthH),
      fDepthV(depthV),
      fRight(layout.width),
      fBottom(layout.height) {
  SetRect(&fPlan.plot, 0, 0, layout.width, layout.height);
}

// A wall joins the plane to its front on the side to which the depth moves it: right for a
// positive fDepthH, left for a negative one. Without depth `at` is 0 as well, so isSeen must be
// asked first.
PlotArea::Wall PlotArea::SideWall() const { return {fDepthH != 0, fDepthH > 0 ? fRight : 0}; }
PlotArea::Wall PlotArea::LevelWall() const { return {fDepthV != 0, fDepthV > 0 ? fBottom : 0}; }

void PlotArea::AddWalls(bool fills, bool frames) {
  const double dh = fDepthH, dv = fDepthV;
  const auto add = [&](std::initializer_list<ExactPoint> corners) {
    ChartMark& mark = fPlan.Add(MarkShape::kPolygon, {kPlotPart, 0}, corners);
    mark.fills = fills;
    mark.frames = frames;
  };
  if (const Wall wall = SideWall(); wall.isSeen)
    add({{wall.at, 0}, {wall.at + dh, dv}, {wall.at + dh, fBottom + dv}, {wall.at, fBottom}});
  if (const Wall wall = LevelWall(); wall.isSeen)
    add({{0, wall.at}, {dh, wall.at + dv}, {fRight + dh, wall.at + dv}, {fRight, wall.at}});
}

void PlotArea::AddPlane() {
  fPlan.Add(MarkShape::kBox, {kPlotPart, 0}, {{0, 0}, {fRight, fBottom}}).frames = false;
  AddWalls(true, false);
}

void PlotArea::AddFrame() {
  fPlan.Add(MarkShape::kBox, {kPlotPart, 0}, {{0, 0}, {fRight, fBottom}}).fills = false;
  AddWalls(false, true);
}

std::vector<double> PlotArea::LinesOf(const PlotAxis& axis, TickSet set) const {
  if (!axis.scale) {
    constexpr double kTooDense = 4;
    // Categories narrower than 4 pixels get neither grid lines nor ticks, as both take their
    // places from here.
    if (axis.Band() < kTooDense) return {};
    if (set == TickSet::kMajor) return axis.Borders(1);
    // Minor lines divide each category by the number of series, so three series cut it into
    // thirds. On ticks there is no such division.
    return axis.isOnTicks ? std::vector<double>() : axis.Borders(fLayout.data.SeriesCount());
  }
  std::vector<double> places;
  for (const ScaleTick& tick : TicksOf(*axis.scale, set, axis.length))
    places.push_back(axis.At(tick.place));
  return places;
}

// Along the plane, and on along the wall that it meets.
void PlotArea::AddGridLine(const PlotAxis& axis, double place, ChartPart part) {
  // Whole pixels keep grid lines in step with the ticks, which AddLine rounds in the same way.
  place = std::floor(place + 0.5);
  const double dh = fDepthH, dv = fDepthV;
  ChartMark* mark;
  if (axis.isVertical) {
    // The line starts at the front of the wall, meets the plane at the wall's edge and runs to the
    // opposite edge, all as one mark.
    const Wall wall = SideWall();
    const double end = wall.at > 0 ? 0 : fRight;
    mark = wall.isSeen ? &fPlan.Add(MarkShape::kLines, part,
                                    {{wall.at + dh, place + dv}, {wall.at, place}, {end, place}})
                       : &fPlan.Add(MarkShape::kLines, part, {{0, place}, {fRight, place}});
  } else {
    const Wall wall = LevelWall();
    const double end = wall.at > 0 ? 0 : fBottom;
    mark = wall.isSeen ? &fPlan.Add(MarkShape::kLines, part,
                                    {{place + dh, wall.at + dv}, {place, wall.at}, {place, end}})
                       : &fPlan.Add(MarkShape::kLines, part, {{place, 0}, {place, fBottom}});
  }
  mark->fills = false;
}

void PlotArea::AddGrid(const PlotAxis& axis) {
  const ChartAxis& settings = fLayout.settings.axes[axis.number];
  if (settings.minorGrid.shown)
    for (const double place : LinesOf(axis, TickSet::kMinor))
      AddGridLine(axis, place, {kMinorGridPart, axis.number});
  if (settings.majorGrid.shown)
    for (const double place : LinesOf(axis, TickSet::kMajor))
      AddGridLine(axis, place, {kMajorGridPart, axis.number});
}

// --- Axis lines ---

double PlotArea::Crossing(const PlotAxis& axis, const PlotAxis& other) const {
  const ChartAxis& settings = fLayout.settings.axes[axis.number];
  const double crossing = settings.crossing;
  double distance = 0;
  // A logarithmic scale without a crossing set by hand is crossed at its beginning, whatever
  // number the settings hold.
  const bool standsOnLeast =
      other.scale && other.scale->kind == kLogarithmicScale && !settings.isSetByHand;
  if (axis.beginsAtStart || standsOnLeast) return other.At(0);
  if (other.scale) {
    // Categories and X axes cross at a value, which logarithmic scales have as an exponent.
    distance = (crossing - other.scale->minimum) * other.scale->pixelsPerUnit;
  } else if (crossing > 1) {
    // Category crossings count from 1: crossing 3 with bands of 50 lies at 100, and 1 or less
    // stays at the beginning.
    distance = (crossing - 1) * other.Band();
  }
  // A crossing beyond the scale puts the axis on the nearer edge, so it stays on the plot.
  return other.At(std::clamp(std::isfinite(distance) ? distance : 0, 0.0, other.length));
}

// An edge from which a wall comes forward is seen at the front of that wall.
ExactPoint PlotArea::OnEdge(const PlotAxis& axis, bool isFar) const {
  // Near means left or bottom, far means right or top. Vertical places grow downwards, which is
  // why the signs for the two directions are opposite.
  const bool hasWall =
      axis.isVertical ? (isFar ? fDepthH > 0 : fDepthH < 0) : (isFar ? fDepthV < 0 : fDepthV > 0);
  return hasWall ? ExactPoint{double(fDepthH), double(fDepthV)} : ExactPoint{0, 0};
}

void PlotArea::AddLine(const PlotAxis& axis, const PlotAxis& other) {
  const ChartAxis& settings = fLayout.settings.axes[axis.number];
  if (!settings.line.IsDrawn()) return;
  // Both edges are whole numbers, so only a rounded place can be compared with them exactly below.
  // An axis that stands between the edges is not moved by the depth.
  const double at = std::floor(Crossing(axis, other) + 0.5);
  const double farEdge = axis.isVertical ? fRight : 0, nearEdge = axis.isVertical ? 0 : fBottom;
  const ExactPoint moved = at == nearEdge  ? OnEdge(axis, false)
                           : at == farEdge ? OnEdge(axis, true)
                                           : ExactPoint{0, 0};
  // Points come as along and across the axis, so one set of sums serves both directions; they are
  // swapped for a vertical axis before the depth is added.
  const auto add = [&](double fromAlong, double fromAcross, double toAlong, double toAcross) {
    ExactPoint from{fromAlong, fromAcross}, to{toAlong, toAcross};
    if (axis.isVertical) {
      std::swap(from.h, from.v);
      std::swap(to.h, to.v);
    }
    for (ExactPoint* point : {&from, &to}) {
      point->h += moved.h;
      point->v += moved.v;
    }
    fPlan.Add(MarkShape::kLines, {kAxisPart, axis.number}, {from, to}).fills = false;
  };
  add(0, at, axis.length, at);
  const auto addTicks = [&](uint8_t style, TickSet set, double size) {
    if (style < 1 || style > 3) return;
    // Outward is left of a vertical axis and below a horizontal one. For a horizontal axis at 200
    // with size 3, style 1 runs from 197 to 200, style 2 from 200 to 203, and style 3 from 197 to
    // 203.
    const double outward = axis.isVertical ? -size : size;
    const double from = style == 2 ? at : at - outward, to = style == 1 ? at : at + outward;
    for (const double place : LinesOf(axis, set)) {
      const double pixel = std::floor(place + 0.5);
      add(pixel, from, pixel, to);
    }
  };
  addTicks(settings.minorTicks, TickSet::kMinor, 2);
  addTicks(settings.majorTicks, TickSet::kMajor, 3);
}

// --- Labels and titles ---

LabelRow PlotArea::RowOf(const PlotAxis& axis, const std::vector<ScaleTick>& ticks) const {
  const AxisLabels& style = fLayout.settings.axes[axis.number].labels;
  // The functions in the row refer to `axis` and `ticks` instead of copying them, so both must
  // outlive the row.
  LabelRow row{.isColumn = axis.isVertical, .style = &style};
  if (axis.scale) {
    row.count = ticks.size();
    row.place = [&](size_t i) { return axis.At(ticks[i].place); };
    row.text = [&](size_t i) { return ScaleText(axis.scale->kind, ticks[i].value, style.format); };
  } else {
    row.count = axis.categories;
    row.place = [&](size_t i) { return axis.MiddleOf(i); };
    // Half of the frame is left for the chart.
    const bool isTurned =
        style.orientation == kClockwiseText || style.orientation == kCounterClockwiseText;
    const int frame = axis.isVertical ? fLayout.frameWidth : fLayout.frameHeight;
    // The limit holds only where text runs away from the plot: level text beside a vertical axis,
    // or turned text at a horizontal one. Without a frame there is in effect no limit.
    const int most = frame > 0 && isTurned != axis.isVertical ? frame / 2 : 32767;
    row.text = [this, &style, most](size_t i) {
      return CutText(ValueText(fLayout.data.categories, i, style.format), style.font, most);
    };
    if (!axis.isVertical) row.room = std::max(static_cast<int>(axis.Band()), 1);
  }
  return row;
}

void PlotArea::Scale(ChartAxisScale& scale, const PlotAxis& axis) const {
  const AxisLabels& labels = fLayout.settings.axes[axis.number].labels;
  // Without labels, or with an orientation past kWrappedText, the fit goes by length alone.
  if (labels.position == 0 || labels.orientation > kWrappedText)
    return FitScale(scale, axis.length, nullptr);
  FitScale(scale, axis.length, [&](const ChartAxisScale& tried) {
    // The copy points to the scale being tried, so ticks and label places come from that scale and
    // not from the one that the axis has now.
    PlotAxis tryAxis = axis;
    tryAxis.scale = &tried;
    const std::vector<ScaleTick> ticks = TicksOf(tried, TickSet::kMajor, axis.length);
    return LabelsStandApart(RowOf(tryAxis, ticks));
  });
}

// The plane with its depth, the lines of the axes, and these labels.
Rect PlotArea::Around(ChartPart labels) const {
  Rect around = fPlan.plot, front = around;
  OffsetRect(&front, fDepthH, fDepthV);
  UnionRect(&around, &front, &around);
  for (const ChartMark& mark : fPlan.marks) {
    // Lines of all axes count, but labels only of the axis asked for. AddLabels passes an axis
    // part here, which leaves out the labels altogether.
    if (mark.part.code != kAxisPart && mark.part != labels) continue;
    for (const ExactPoint corner : fPlan.CornersOf(mark)) {
      const auto h = static_cast<int16_t>(corner.h), v = static_cast<int16_t>(corner.v);
      // Right and bottom of a Rect lie just past its last pixel, so a corner is taken as a box one
      // pixel wide and high.
      const Rect pixel{v, h, static_cast<int16_t>(v + 1), static_cast<int16_t>(h + 1)};
      UnionRect(&around, &pixel, &around);
    }
  }
  return around;
}

void PlotArea::AddLabels(const PlotAxis& axis) {
  constexpr int kGap = 4;
  ChartAxis& settings = fLayout.settings.axes[axis.number];
  if (settings.labels.position == 0 || settings.labels.position > 2) return;
  const std::vector<ScaleTick> ticks =
      axis.scale ? TicksOf(*axis.scale, TickSet::kMajor, axis.length) : std::vector<ScaleTick>();
  const LabelRow row = RowOf(axis, ticks);
  // Step 0 leaves the choice to ChooseLabels. The result is stored in labelStep below, where it is
  // read again once autoLabelStep is off, as StepHolder in plot_layout.cpp arranges.
  int step = axis.scale ? 1 : settings.autoLabelStep ? 0 : std::max<int>(settings.labelStep, 1);
  std::vector<RowLabel> labels = ChooseLabels(row, step);
  if (!axis.scale && settings.autoLabelStep) settings.labelStep = static_cast<uint8_t>(step);

  const bool isFar = settings.labels.position == 2;
  const ExactPoint moved = OnEdge(axis, isFar);
  const ChartPart part{kAxisLabelsPart, axis.number};
  const Rect around = Around({kAxisPart, axis.number});
  const int lineHeight = LineHeight(settings.labels.font);
  // The box goes in ahead of its texts and gets its corners when they are known. It is kept as an
  // index because adding texts may move the marks in memory.
  const size_t box = fPlan.marks.size();
  fPlan.Add(MarkShape::kBox, part, {{0, 0}, {0, 0}});
  Rect all{};
  for (RowLabel& label : labels) {
    ChartText& text = label.text;
    if (text.text.empty()) continue;
    if (axis.isVertical) {
      text.side = isFar ? Side::kLeft : Side::kRight;
      text.MoveTo(isFar ? around.right + kGap : around.left - kGap - text.Width(),
                  label.place + moved.v - text.Height() / 2.0 + 0.5);
    } else {
      const int lower = label.isLower ? lineHeight : 0;
      text.MoveTo(label.place + moved.h - text.Width() / 2.0 + 0.5,
                  isFar ? around.top - kGap - text.Height() - lower : around.bottom + kGap + lower);
    }
    // The box must be read before the text is moved into the plan.
    EmptyRect(&all) ? void(all = text.box) : UnionRect(&all, &text.box, &all);
    fPlan.AddText(part, std::move(text));
  }
  // A press between two labels means them, too.
  ChartMark& whole = fPlan.marks[box];
  whole.fills = whole.frames = false;
  // With no text placed, the mark gives up its part, so it no longer counts as labels of this
  // axis.
  if (EmptyRect(&all)) {
    whole.part = {};
    return;
  }
  // Corners name the last pixel inside, one less than the right and bottom of the Rect.
  fPlan.corners[whole.first] = {double(all.left), double(all.top)};
  fPlan.corners[whole.first + 1] = {double(all.right) - 1, double(all.bottom) - 1};
}

void PlotArea::AddTitle(const PlotAxis& axis) {
  constexpr int kGap = 6;
  const AxisTitle& title = fLayout.settings.axes[axis.number].title;
  if (title.position == 0 || title.position > 2 || title.text.empty()) return;
  ChartText text = LayTitle(title, fLayout.RoomOfTitle(axis.isVertical));
  if (text.text.empty()) return;
  // The labels of this axis must already be in the plan, or the title would be placed over them.
  // Along the axis, the title is centred on the plane, not on the front.
  const Rect around = Around({kAxisLabelsPart, axis.number});
  const bool isFar = title.position == 2;
  if (axis.isVertical) {
    text.MoveTo(isFar ? around.right + kGap : around.left - kGap - text.Width(),
                (fBottom - text.Height()) / 2);
  } else {
    text.MoveTo((fRight - text.Width()) / 2,
                isFar ? around.top - kGap - text.Height() : around.bottom + kGap);
  }
  fPlan.AddText({kAxisTitlePart, axis.number}, std::move(text));
}

}  // namespace zv
