// Labels at the marks: values, shares, categories.
#pragma once

#include <functional>
#include <string>

#include "chart/drawing/kinds/chart_kind.h"

namespace zv {

// The absolute values of all series in a category, or of the whole chart: what is 100 per cent.
double CategoryTotal(const ChartData& data, size_t category);
double ChartTotal(const ChartData& data);
// What the series of a category come to, with their signs.
double CategorySum(const ChartData& data, size_t category);

// What the label of a value says; of pies, where `isSum`, of all series in the category.
std::string ValueLabelText(const ChartLayout& layout, size_t category, size_t series, bool isSum);

// White instead of black where it lies on a dark fill without a box of its own.
void KeepReadable(ChartText& text, const SeriesStyle& style);

// For each mark that stands for a value. `axis`: where that of the categories stands, for labels on
// it. `textOf` a category and a series; null: as above.
using LabelText = std::function<std::string(size_t category, size_t series)>;
void AddValueLabels(ChartLayout& layout, double axis, const LabelText& textOf = nullptr);

}  // namespace zv
