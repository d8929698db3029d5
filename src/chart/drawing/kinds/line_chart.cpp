/*
 * Turns the rows of a category chart into line marks. AddMarks takes the rows from RowsOf and has
 * InsidePlot cut each into pieces that lie in the plot. A piece becomes one line and, in a chart
 * with depth, a ribbon added just before it. The uncut row then goes to AddValues, which is also
 * told whether markers show.
 */
#include "chart/drawing/kinds/line_chart.h"

#include <algorithm>

#include "chart/drawing/plot/legend.h"
#include "chart/drawing/plot/value_row.h"

namespace zv {
namespace {

constexpr KindOption kOptions[] = {
    {"vHoriz", 4, 1, 0, 0, 1}, {"vStack", 5, 1, 0, 0, 1}, {"vRb", 6, 1, 1, 0, 1},  // markers
};
// The narrowest band in which a chart with lines still shows its markers: a band of 11.5 goes
// without them, one of 12 has them.
constexpr double kRoomOfMarker = 12;

// Strips from each value to the next, as deep as the chart; rising ones are in the light.
void AddRibbon(const CategoryPlot& plot, const std::vector<AlongAxes>& piece, ChartPart part) {
  const double dh = plot.depthH, dv = plot.depthV;
  const std::vector<ExactPoint> far = PlacesOf(plot, piece, 0, 0);
  // Starting at 1 pairs each value with the one before it, so five values give four strips and a
  // lone value gives none.
  for (size_t i = 1; i < far.size(); ++i) {
    const ExactPoint a = far[i - 1], b = far[i];
    // The corners go round the strip: along one edge, then back along the same edge moved by the
    // depth. Another order would make the outline cross itself.
    ChartMark& mark = plot.layout.plan.Add(MarkShape::kPolygon, part,
                                           {a, b, {b.h + dh, b.v + dv}, {a.h + dh, a.v + dv}});
    mark.frames = false;
    mark.isSide = true;
    // A level strip counts as rising.
    mark.shade = piece[i].distance >= piece[i - 1].distance ? int8_t{1} : int8_t{-1};
  }
}

}  // namespace

// The line takes its colour from the fill, so the fill must have its colour before this is called.
void BeginDataLine(SeriesStyle& style) {
  style.line = LineStyle::Solid(style.fill.colour, 2 * kPixelWidth);
}

std::span<const KindOption> LineChart::Options() const { return kOptions; }

void LineChart::BeginStyle(SeriesStyle& style) const { BeginDataLine(style); }

void LineChart::AddMarks(const CategoryPlot& plot) const {
  const std::vector<std::vector<AlongAxes>> rows = RowsOf(plot);
  const bool hasDepth = plot.depthH != 0 || plot.depthV != 0;
  const bool hasRoom = plot.categories.Band() >= kRoomOfMarker;
  // Markers alone always show, as nothing else would. Beside lines they need a flat chart, option
  // 2 (vRb, counting from 0) and enough room in the band.
  const bool showsMarkers = !fHasLines || (!hasDepth && plot.layout.Option(2) != 0 && hasRoom);
  for (size_t series = 0; series < rows.size(); ++series) {
    const ChartPart part{kSeriesPart, static_cast<int16_t>(series + 1)};
    if (fHasLines) {
      // Pieces stay separate marks, so no line runs across the gap between two of them.
      for (const auto& piece : InsidePlot(rows[series], plot.values.length)) {
        if (hasDepth) AddRibbon(plot, piece, part);
        ChartMark& line = plot.layout.plan.Add(MarkShape::kLines, part,
                                               PlacesOf(plot, piece, plot.depthH, plot.depthV));
        line.fills = false;
        line.isData = true;
      }
    }
    // Gets the whole row rather than the pieces, and is called without lines too, since the
    // markers depend on it.
    AddValues(plot, rows[series], series, showsMarkers, plot.depthH, plot.depthV);
  }
}

void LineChart::AddSample(const ChartLayout& layout, ChartPlan& plan, size_t entry,
                          const Rect& square) const {
  // Without lines the marker is in the sample whatever option 2 says; otherwise the sample would
  // be empty.
  AddLineSample(plan, entry, square, fHasLines, !fHasLines || layout.Option(2) != 0,
                DotShape::kSquare);
}

}  // namespace zv
