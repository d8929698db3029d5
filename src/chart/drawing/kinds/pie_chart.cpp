/*
 * Draws one pie in a square as wide as the shorter side of the layout. SlicesOf turns the category
 * totals into angles, Build moves the centre of each pulled-out slice, and OutlineOf makes
 * polygons from both. AddLabels then works from the same slices and centres, and the legend comes
 * last. Slices, centres and styles share the category as their index, so empty slices are skipped
 * when drawing but never removed from the lists.
 */
#include "chart/drawing/kinds/pie_chart.h"

#include <algorithm>
#include <cmath>

#include "chart/drawing/plot/legend.h"
#include "chart/drawing/plot/value_labels.h"

namespace zv {
namespace {

constexpr KindOption kOptions[] = {{"vAngle", 12, 2, 0, 0, 359}};

// Sine goes across and cosine up, which makes 0 degrees the top and 90 the right; the minus is
// there because v grows downwards.
ExactPoint OnRim(ExactPoint centre, double radius, double degrees) {
  const double angle = degrees * M_PI / 180;
  return {centre.h + radius * std::sin(angle), centre.v - radius * std::cos(angle)};
}

// A closed outline: from the middle along the rim, or the rim alone.
std::vector<ExactPoint> OutlineOf(ExactPoint centre, double radius, const PieChart::Slice& slice) {
  constexpr double kPixelsApart = 3;
  const double length = radius * slice.extent * M_PI / 180;
  // Points lie about 3 apart on the rim: radius 100 and 90 degrees give an arc of 157 and so 52
  // steps. At least 2 steps keep a sliver from losing its curve, and 720 limit the size of the
  // outline.
  const int steps = std::clamp(static_cast<int>(length / kPixelsApart), 2, 720);
  std::vector<ExactPoint> outline;
  const bool isWhole = slice.extent >= 360;
  // A full circle leaves out the middle, which would draw a line from there to the rim, and also
  // its last rim point, which would repeat the first. A slice needs both ends of its arc, hence
  // one point more than steps.
  if (!isWhole) outline.push_back(centre);
  for (int i = 0; i < steps + (isWhole ? 0 : 1); ++i)
    outline.push_back(OnRim(centre, radius, slice.start + slice.extent * i / steps));
  return outline;
}

void AddLabels(ChartLayout& layout, const std::vector<PieChart::Slice>& slices,
               const std::vector<ExactPoint>& centres, double radius) {
  const ValueLabels& labels = layout.settings.valueLabels;
  if (labels.position == 0) return;
  for (size_t i = 0; i < slices.size(); ++i) {
    if (slices[i].extent <= 0) continue;
    ChartText text = LayText(ValueLabelText(layout, i, 0, true),
                             layout.settings.styles[i].labelFont, labels.orientation);
    if (text.text.empty()) continue;
    const double angle = slices[i].Middle() * M_PI / 180;
    const double halfWidth = text.Width() / 2.0, halfHeight = text.Height() / 2.0;
    // Distance from the slice's centre to the middle of the text. For position 1 the half size of
    // the text is added as far as it points towards the rim: with radius 100, a text 40 wide at 90
    // degrees gets 100 + 5 + 20 = 125, so its near edge is 5 from the rim.
    double distance = radius * 0.68;
    if (labels.position == 7) distance = radius;
    // Outside, its box keeps clear of the rim.
    if (labels.position == 1)
      distance = radius + 5 + std::abs(std::sin(angle)) * halfWidth +
                 std::abs(std::cos(angle)) * halfHeight;
    // Measured from the slice's own centre, so the label moves along with a slice that is pulled
    // out.
    const ExactPoint at = OnRim(centres[i], distance, slices[i].Middle());
    text.MoveTo(at.h - halfWidth + 0.5, at.v - halfHeight + 0.5);
    if (labels.position == 4) KeepReadable(text, layout.settings.styles[i]);
    layout.plan.AddText({kValueLabelsPart, static_cast<int16_t>(i + 1)}, std::move(text));
  }
}

}  // namespace

std::vector<PieChart::Slice> PieChart::SlicesOf(const ChartData& data, double rotation) {
  const size_t count = data.CategoryCount();
  const double total = ChartTotal(data);
  std::vector<Slice> slices;
  double sum = 0, start = 0;
  for (size_t i = 0; i < count; ++i) {
    sum += CategoryTotal(data, i);
    // Ends come from the running sum, not from added angles, so rounding doesn't pile up, and the
    // last is set to 360 to close the circle. Totals of 1, 1 and 2 end at 90, 180 and 360. With a
    // total of 0 the earlier slices are empty and the last one is the whole circle.
    const double end = i + 1 == count ? 360 : total > 0 ? std::min(sum / total * 360, 360.0) : 0;
    slices.push_back({start + rotation, end - start});
    start = end;
  }
  return slices;
}

std::span<const KindOption> PieChart::Options() const { return kOptions; }

ChartError PieChart::Check(const ChartData& data, uint8_t scaleKind) const {
  // Dates are turned away before the general check, so this error takes precedence.
  return scaleKind == kDateScale ? kNoPieOfDates : ChartKind::Check(data, scaleKind);
}

std::string PieChart::LegendName(const ChartData& data, size_t entry) const {
  return ValueText(data.categories, entry, {});
}

void PieChart::Begin(ChartSettings& settings, const ChartData&) const {
  // Clears just the series flag and leaves the other contents as they were; all slices belong to
  // series 1.
  settings.tips.contents &= static_cast<uint8_t>(~DataTips::kSeries);
}

void PieChart::BeginStyle(SeriesStyle& style) const {
  style.line = LineStyle::Solid(0xFFFFFF, kPixelWidth);
}

void PieChart::Build(ChartLayout& layout) const {
  constexpr double kTooThin = 4;
  ChartPlan& plan = layout.plan;
  const int size = std::min(layout.width, layout.height);
  SetRect(&plan.plot, 0, 0, size, size);
  const double radius = size / 2.0;
  const std::vector<Slice> slices = SlicesOf(layout.data, layout.Option(0));
  std::vector<ExactPoint> centres;
  for (size_t i = 0; i < slices.size(); ++i) {
    // A percentage of the radius, with negative values taken as 0: 20 at radius 100 moves the
    // slice by 20 along its middle angle.
    const double out = std::max<double>(layout.settings.styles[i].pulledOut, 0) / 100 * radius;
    // Added before empty slices are skipped, or the later centres would no longer match their
    // slices.
    centres.push_back(OnRim({radius, radius}, out, slices[i].Middle()));
    if (slices[i].extent <= 0) continue;
    const auto number = static_cast<int16_t>(i + 1);
    ChartMark& mark = plan.Add(MarkShape::kPolygon, {kSeriesPart, number},
                               OutlineOf(centres[i], radius, slices[i]));
    mark.category = number;
    mark.series = 1;
    // Goes by the length of the arc: at radius 100 a slice of 2 degrees is 3.5 long and gets no
    // frame, one of 3 degrees is 5.2 long and gets it.
    mark.frames = slices[i].extent * M_PI / 180 * radius >= kTooThin;
  }
  AddLabels(layout, slices, centres, radius);
  AddLegend(layout);
}

}  // namespace zv
