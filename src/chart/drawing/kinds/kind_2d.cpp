/*
 * Lays out and draws charts with values over categories. Build settles the stacking, the range of
 * the data and the depth, fits the scale, finds the base, and then fills the plan from back to
 * front, leaving the marks themselves to AddMarks of the kind. ValueStack serves kinds that pile
 * values up and needs a plot whose scale is set. Build writes limits and crossings back into the
 * settings, so later readers see what was drawn.
 */
#include "chart/drawing/kinds/kind_2d.h"

#include <algorithm>
#include <cmath>

#include "chart/drawing/plot/legend.h"
#include "chart/drawing/plot/value_labels.h"

namespace zv {

ValueStack::ValueStack(const CategoryPlot& plot, size_t category) : fPlot(plot) {
  if (plot.stacking != Stacking::kPercent) return;
  const double total = CategoryTotal(plot.layout.data, category);
  // A total of 40 gives 0.4, and a value of 10 becomes 25 percent. Without a positive total the
  // divisor stays 1, which avoids dividing by 0.
  if (total > 0) fPercent = total / 100;
}

double ValueStack::OnScale(double sum) const {
  return PlaceOnScale(fPlot.values.scale->kind, sum / fPercent);
}

ValueStack::Ends ValueStack::Add(double value) {
  // 5, -2 and 3 make the sums 0 to 5, 0 to -2 and 5 to 8. A zero counts with the positive ones.
  double& sum = value < 0 ? fBelow : fAbove;
  const double before = sum;
  sum += value;
  // Judged by the sum, not by the count: after leading zeros the next value is still the first.
  const bool isFirst = before == 0;
  // On a logarithmic scale nothing is at 0: the first one stands on the minimum.
  const double from = isFirst && fPlot.values.scale->kind != kLinearScale
                          ? fPlot.values.scale->minimum
                          : OnScale(before);
  return {from, OnScale(sum)};
}

Stacking CategoryChart::StackingOf(const ChartLayout& layout) const {
  // Dates can't be added up.
  if (layout.settings.scale.kind == kDateScale) return Stacking::kNone;
  // The option is a plain number; clamping keeps it within the three ways of stacking.
  return static_cast<Stacking>(std::clamp(layout.Option(1), 0, 2));
}

void CategoryChart::Begin(ChartSettings& settings, const ChartData&) const {
  settings.categoriesOnTicks = IsOnTicks();
}

void CategoryChart::AddSample(const ChartLayout&, ChartPlan& plan, size_t entry,
                              const Rect& square) const {
  AddBoxSample(plan, entry, square);
}

void CategoryChart::Build(ChartLayout& layout) const {
  ChartSettings& settings = layout.settings;
  ChartAxisScale& scale = settings.scale;
  CategoryPlot plot{.layout = layout, .categories = {}, .values = {}};
  plot.stacking = StackingOf(layout);
  // Must come before the range is worked out, which depends on the kind of scale.
  if (plot.stacking == Stacking::kPercent) scale.kind = kLinearScale;
  const ValueRange range = RangeOfData(layout.data, scale.kind, plot.stacking, StandsOnBase());
  scale.dataMinimum = range.least;
  scale.dataMaximum = range.most;

  const bool isHorizontal = layout.plan.isHorizontal = IsHorizontal(settings);
  plot.depthH = HasDepth() ? settings.depthH : 0;
  plot.depthV = HasDepth() ? settings.depthV : 0;
  // The area makes room for the depth of all slices, while plot.depthH and plot.depthV stay those
  // of one series.
  const int slices = Slices(layout, plot.stacking);
  PlotArea area(layout, plot.depthH * slices, plot.depthV * slices);
  const double width = layout.width, height = layout.height;
  plot.categories = {.number = kCategoryAxis,
                     .isVertical = isHorizontal,
                     .isReversed = settings.axes[kCategoryAxis].reversed,
                     .length = isHorizontal ? height : width,
                     .categories = layout.data.CategoryCount(),
                     .isOnTicks = settings.categoriesOnTicks};
  plot.values = {.number = kValueAxis,
                 .isVertical = !isHorizontal,
                 .isReversed = settings.axes[kValueAxis].reversed,
                 .length = isHorizontal ? width : height};
  area.Scale(scale, plot.values);
  // The values point into the settings, so marks read the fitted scale; the base below needs its
  // minimum and pixelsPerUnit too.
  plot.values.scale = &scale;
  ChartAxis& categoryAxis = settings.axes[kCategoryAxis];
  // The crossing follows the earliest date until somebody sets it.
  if (scale.kind == kDateScale && !categoryAxis.isSetByHand) categoryAxis.crossing = scale.minimum;
  const double crossing = scale.kind == kLinearScale || categoryAxis.isSetByHand
                              ? categoryAxis.crossing
                              : scale.minimum;
  // With a minimum of -20, a crossing at 0 and 3 pixels per unit the base is at 60. Clamping keeps
  // it in the plot when the crossing lies outside the limits.
  plot.base = plot.values.At(
      std::clamp((crossing - scale.minimum) * scale.pixelsPerUnit, 0.0, plot.values.length));

  // The order is that of drawing: plane and grid lie under the marks, values and legend come after
  // them.
  area.AddPlane();
  area.AddGrid(plot.categories);
  area.AddGrid(plot.values);
  area.AddFrame();
  area.AddLine(plot.values, plot.categories);
  area.AddLine(plot.categories, plot.values);
  area.AddLabels(plot.values);
  area.AddLabels(plot.categories);
  area.AddTitle(plot.categories);
  area.AddTitle(plot.values);
  AddMarks(plot);
  AddValueLabels(layout, plot.base);
  AddLegend(layout, [&](ChartPlan& plan, size_t entry, const Rect& square) {
    AddSample(layout, plan, entry, square);
  });
}

}  // namespace zv
