/*
 * Turns the data into one row of points for each series, held as category place and distance along
 * the value axis, and makes plan marks of them. RowsOf works out the points without cutting them
 * at the plot, so that InsidePlot and AlongEdges can find where a line really passes an edge.
 * InsidePlot breaks a row into the pieces within the plot, while AlongEdges keeps it whole and
 * bends it along the edges. PlacesOf and AddValues come last and yield plan coordinates.
 */
#include "chart/drawing/plot/value_row.h"

#include <algorithm>
#include <cmath>

namespace zv {

std::vector<std::vector<AlongAxes>> RowsOf(const CategoryPlot& plot) {
  constexpr double kFarOutside = 1e6;
  const ChartData& data = plot.layout.data;
  const ChartAxisScale& scale = *plot.values.scale;
  std::vector<std::vector<AlongAxes>> rows(data.SeriesCount());
  for (auto& row : rows) row.reserve(data.CategoryCount());
  for (size_t category = 0; category < data.CategoryCount(); ++category) {
    const double place = plot.categories.MiddleOf(category);
    // A stack serves a single category, which is why categories form the outer loop although the
    // rows are by series.
    ValueStack stack(plot, category);
    for (size_t series = 0; series < rows.size(); ++series) {
      const double value = data.Value(category, series);
      const double onScale =
          plot.stacking == Stacking::kNone ? PlaceOnScale(scale.kind, value) : stack.Add(value).to;
      const double distance = (onScale - scale.minimum) * scale.pixelsPerUnit;
      // The limit is far enough out to keep the slope of nearly any line, yet finite. Values that
      // are not finite stand at the beginning of the axis.
      rows[series].push_back(
          {place, std::isfinite(distance) ? std::clamp(distance, -kFarOutside, kFarOutside) : 0});
    }
  }
  return rows;
}

namespace {

AlongAxes Between(AlongAxes a, AlongAxes b, double distance) {
  // The distances must differ, which the strict comparisons in ForCrossings ensure. From (10, 50)
  // to (30, 150), distance 100 is halfway and gives category 20.
  const double part = (distance - a.distance) / (b.distance - a.distance);
  return {a.category + part * (b.category - a.category), distance};
}

// The edges that a line passes on its way, the nearer one first.
template <class Take>
void ForCrossings(AlongAxes a, AlongAxes b, double length, Take take) {
  const bool rises = a.distance < b.distance;
  for (const double edge : {rises ? 0 : length, rises ? length : 0})
    if ((a.distance < edge && b.distance > edge) || (a.distance > edge && b.distance < edge))
      take(Between(a, b, edge));
}

bool IsInside(AlongAxes at, double length) { return at.distance >= 0 && at.distance <= length; }

}  // namespace

std::vector<std::vector<AlongAxes>> InsidePlot(const std::vector<AlongAxes>& row, double length) {
  std::vector<std::vector<AlongAxes>> pieces;
  std::vector<AlongAxes> piece;
  const auto end = [&] {
    // A single point makes no line and is dropped.
    if (piece.size() > 1) pieces.push_back(std::move(piece));
    piece.clear();
  };
  for (size_t i = 0; i < row.size(); ++i) {
    if (i > 0) {
      ForCrossings(row[i - 1], row[i], length, [&](AlongAxes crossing) {
        // A crossing leaves the plot if a piece is open and enters it otherwise. Between distances
        // -50 and 150 with length 100, the crossing at 0 opens a piece and that at 100 closes it,
        // which is why the nearer edge must come first.
        const bool leaves = !piece.empty();
        piece.push_back(crossing);
        if (leaves) end();
      });
    }
    if (IsInside(row[i], length))
      piece.push_back(row[i]);
    else
      end();  // also from a value on the very edge
  }
  end();
  return pieces;
}

std::vector<AlongAxes> AlongEdges(const std::vector<AlongAxes>& row, double length) {
  std::vector<AlongAxes> bent;
  for (size_t i = 0; i < row.size(); ++i) {
    if (i > 0)
      ForCrossings(row[i - 1], row[i], length,
                   [&](AlongAxes crossing) { bent.push_back(crossing); });
    // Crossings go in before the held value, so the slope inside the plot is kept: with length
    // 100, (0, 50) and (10, 150) become (0, 50), (5, 100) and (10, 100).
    bent.push_back({row[i].category, std::clamp(row[i].distance, 0.0, length)});
  }
  return bent;
}

std::vector<ExactPoint> PlacesOf(const CategoryPlot& plot, const std::vector<AlongAxes>& row,
                                 double dh, double dv) {
  std::vector<ExactPoint> places;
  places.reserve(row.size());
  for (const AlongAxes at : row) {
    const double distance = std::clamp(at.distance, 0.0, plot.values.length);
    const ExactPoint place = plot.Point(at.category, plot.values.At(distance));
    places.push_back({place.h + dh, place.v + dv});
  }
  return places;
}

void AddValues(const CategoryPlot& plot, const std::vector<AlongAxes>& row, size_t series,
               bool showsMarkers, double dh, double dv) {
  const auto number = static_cast<int16_t>(series + 1);
  ChartMark& mark =
      plot.layout.plan.Add(MarkShape::kDots, {kSeriesPart, number}, PlacesOf(plot, row, dh, dv));
  // Marks count categories and series from 1. With hasRow, ValuesOf in value_labels.cpp gives each
  // dot the next category, so the row needs one entry for each category, in order.
  mark.category = 1;
  mark.series = number;
  mark.hasRow = true;
  // Without markers the dots are still added, neither filled nor framed, so that value labels find
  // their places.
  mark.fills = showsMarkers;
  mark.frames = false;
}

}  // namespace zv
