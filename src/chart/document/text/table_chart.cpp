#include "chart/document/text/table_chart.h"

#include <utility>

namespace zv {

ChartObject MakeChartOfTable(ChartData data, const PageSettings& settings) {
  constexpr int16_t kWidth = 400, kHeight = 250;
  constexpr Rect kFrame{0, 0, kHeight, kWidth};
  // A number in the first row may be a value, in a table without names: then the user sees where it
  // has gone.
  const bool hasLegend = data.SeriesCount() > 1 || !data.names.HasTexts();
  ChartRecord chart;
  const auto kind = static_cast<uint8_t>(settings.chartKind);
  if (ChartRecord::Make(kind, data, kFrame, chart) != kChartOk &&
      ChartRecord::Make(kColumnChart, std::move(data), kFrame, chart) != kChartOk)
    return {};
  chart.settings.legend.shown = hasLegend || kind == kPieChart;
  return MakeChart({0, 0, -UnitsOfPixels(kHeight), UnitsOfPixels(kWidth)}, std::move(chart));
}

}  // namespace zv
