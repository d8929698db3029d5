// The values of one series as places in the plot, and what of their line lies inside it.
#pragma once

#include <vector>

#include "chart/drawing/kinds/kind_2d.h"

namespace zv {

// Along the axes: where the category stands, and how far along the value axis the value lies. That
// may be far outside the plot.
struct AlongAxes {
  double category, distance;
};

// For each series, each with all categories.
std::vector<std::vector<AlongAxes>> RowsOf(const CategoryPlot& plot);

// Cuts a line where it leaves the plot.
std::vector<std::vector<AlongAxes>> InsidePlot(const std::vector<AlongAxes>& row, double length);
// Bends it there: what is outside runs along the edge.
std::vector<AlongAxes> AlongEdges(const std::vector<AlongAxes>& row, double length);

// Places in the plot, moved; distances outside end at the edge.
std::vector<ExactPoint> PlacesOf(const CategoryPlot& plot, const std::vector<AlongAxes>& row,
                                 double dh, double dv);

// The values themselves, for tips, handles and labels; a marker at each, if it shows.
void AddValues(const CategoryPlot& plot, const std::vector<AlongAxes>& row, size_t series,
               bool showsMarkers, double dh, double dv);

}  // namespace zv
