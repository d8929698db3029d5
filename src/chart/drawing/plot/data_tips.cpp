/*
 * Builds the text of a tip, either for a data point or for any place in a plot. DataTipText checks
 * the point, settles which contents to show and joins category, series and value in that order.
 * The value comes from PlaceText for charts whose points have two values, and from ValuePart for
 * the others. PlaceTipText works the other way round, from pixels back through the scales to
 * values.
 */
#include "chart/drawing/plot/data_tips.h"

#include <cmath>

#include "chart/drawing/plot/chart_text.h"
#include "chart/drawing/plot/value_labels.h"

namespace zv {
namespace {

// Of points: both values that place them.
std::string PlaceText(uint8_t kind, const ChartData& data, const DataTips& tips, size_t point,
                      size_t series) {
  const bool usesCategories = kind == kCategoryPointChart, isPolar = kind == kPolarChart;
  // Except with categories, series come in pairs of x and y: series 1, counted from 0, reads lists
  // 2 and 3. An odd list at the end has no partner and gives no text.
  const size_t first = usesCategories ? series : 2 * series;
  if (first + (usesCategories ? 0 : 1) >= data.SeriesCount()) return {};
  const ChartValueList& x = usesCategories ? data.categories : data.series[first].values;
  const ChartValueList& y = data.series[usesCategories ? first : first + 1].values;
  return ValueText(x, point, isPolar ? tips.format : tips.xFormat) + " * " +
         ValueText(y, point, tips.format);
}

void AppendAfter(std::string& text, std::string_view separator, std::string_view more) {
  if (!text.empty()) text += separator;
  text += more;
}

std::string ValuePart(uint8_t kind, const ChartData& data, const DataTips& tips, size_t category,
                      size_t series) {
  enum : uint8_t { kValueAlone, kShareAlone, kBoth };
  const bool isPie = kind == kPieChart;
  std::string text;
  if (tips.display != kShareAlone) {
    text = isPie ? NumberText(CategorySum(data, category), tips.format)
                 : ValueText(data.series[series].values, category, tips.format);
    if (tips.display != kBoth) return text;
  }
  // A slice is measured against the whole chart, anything else against its category: 3 of a total
  // of 12 reads "3 (25%)" when both are shown.
  const std::string share =
      isPie ? PercentText(CategoryTotal(data, category), ChartTotal(data))
            : PercentText(data.Value(category, series), CategoryTotal(data, category));
  return text.empty() ? share : text + " (" + share + ")";
}

}  // namespace

std::string DataTipText(uint8_t kind, const ChartData& data, const ChartSettings& settings,
                        const ChartPoint& point) {
  // Points count from 1. A 0 wraps to a huge index here, so the check below must come before any
  // use.
  const auto category = static_cast<size_t>(point.category - 1);
  const auto series = static_cast<size_t>(point.series - 1);
  if (point.category < 1 || point.series < 1 || category >= data.CategoryCount() ||
      series >= data.SeriesCount())
    return {};
  const bool isPlace = kind == kPointChart || kind == kCategoryPointChart || kind == kPolarChart;
  const DataTips& tips = settings.tips;
  uint8_t contents = tips.contents;
  if (kind == kPieChart) contents &= ~DataTips::kSeries;  // a slice stands for all of them
  // After the series is taken out, since a pie set to show nothing else would have an empty tip.
  if (contents == 0) contents = DataTips::kValue;
  std::string text;
  if (contents & DataTips::kCategory) text = ValueText(data.categories, category, {});
  // A series without a legend entry is left out, separator included.
  if (contents & DataTips::kSeries && series < settings.legend.entries.size())
    AppendAfter(text, " / ", settings.legend.entries[series].text);
  if (contents & DataTips::kValue)
    AppendAfter(text, " : ",
                isPlace ? PlaceText(kind, data, tips, category, series)
                        : ValuePart(kind, data, tips, category, series));
  constexpr size_t kLongest = 255;
  if (text.size() > kLongest) text.resize(kLongest);
  return text;
}

std::string PlaceTipText(const ChartSettings& settings, const Rect& plot, Point inPlot) {
  const auto valueAt = [](const ChartAxisScale& scale, int pixels) {
    const double place = scale.minimum + pixels / scale.pixelsPerUnit;
    return scale.kind == kLogarithmicScale ? std::pow(10, place) : place;
  };
  const auto textAt = [&](const ChartAxisScale& scale, int pixels, const ValueFormat& format) {
    double value = valueAt(scale, pixels);
    // What one pixel is worth at this very place, as it varies along a logarithmic scale. At 3
    // pixels per unit from 0, pixel 100 is 33.33 and a step 0.33, so the digit is 0.1 and the tip
    // says 33.3.
    const double step = std::abs(valueAt(scale, pixels + 1) - value);
    if (scale.kind == kDateScale) return ScaleText(scale.kind, value, format);
    if (step > 0) {
      const double digit = std::pow(10, std::floor(std::log10(step)));
      value = digit * std::floor(value / digit);
    }
    return NumberText(value, format);
  };
  // Pixels count from the edge where the scale has its minimum, which a reversed axis has on the
  // other side.
  const int across =
      settings.axes[kCategoryAxis].reversed ? plot.right - inPlot.h : inPlot.h - plot.left;
  const int up = settings.axes[kValueAxis].reversed ? inPlot.v - plot.top : plot.bottom - inPlot.v;
  return textAt(settings.xScale, across, settings.tips.xFormat) + " * " +
         textAt(settings.scale, up, settings.tips.format);
}

}  // namespace zv
