/*
 * Holds the defaults that kinds of charts share, and finds the object that draws a given kind. The
 * objects keep no data of a chart: data, settings and plan come in with the calls, so one object
 * serves many charts.
 */
#include "chart/drawing/kinds/chart_kind.h"

#include "chart/drawing/kinds/area_chart.h"
#include "chart/drawing/kinds/column_chart.h"
#include "chart/drawing/kinds/line_chart.h"
#include "chart/drawing/kinds/picture_chart.h"
#include "chart/drawing/kinds/pie_chart.h"
#include "chart/drawing/kinds/point_chart.h"
#include "chart/drawing/kinds/polar_chart.h"
#include "chart/drawing/kinds/space_kinds.h"

namespace zv {

ChartError ChartKind::Check(const ChartData& data, uint8_t) const {
  return data.CategoryCount() < 1 ? kTooFewCategories : kChartOk;
}

uint8_t ChartKind::ScaleOf(const ChartData& data) const {
  // The first series alone decides for the whole chart; without series the scale is linear.
  return !data.series.empty() && data.series[0].values.HasDates() ? kDateScale : kLinearScale;
}

std::string ChartKind::LegendName(const ChartData& data, size_t entry) const {
  // An entry past the names gets an empty text.
  return entry < data.names.Count() ? ValueText(data.names, entry, {}) : std::string();
}

const ChartKind* KindOf(uint8_t kind) {
  // Made at the first call and kept until the program ends, so callers may hold the pointer but
  // must not delete it. Lines and points use one class twice, told apart by the flag.
  static const AreaChart kAreas;
  static const ColumnChart kColumns;
  static const LineChart kLines(true), kMarkers(false);
  static const PictureChart kPictures;
  static const PieChart kPies;
  static const PolarChart kPolar;
  static const PointChart kPoints(false), kCategoryPoints(true);
  switch (kind) {
    case kAreaChart: return &kAreas;
    case kPictureChart: return &kPictures;
    case kLineChart: return &kLines;
    case kPlainLineChart: return &kMarkers;
    case kPieChart: return &kPies;
    case kPolarChart: return &kPolar;
    case kPointChart: return &kPoints;
    case kCategoryPointChart: return &kCategoryPoints;
    case kColumnChart: return &kColumns;
    default: break;
  }
  // Kinds in space are asked for group by group; the last answer goes out as it is, null included.
  if (const ChartKind* blocks = SpaceBlocksOf(kind)) return blocks;
  if (const ChartKind* rows = SpaceRowsOf(kind)) return rows;
  return SpaceSurfaceOf(kind);
}

}  // namespace zv
