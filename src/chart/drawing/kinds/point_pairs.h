// Series in pairs: each two give one row of points.
#pragma once

#include <string>

#include "chart/drawing/chart_data.h"
#include "chart/drawing/chart_settings.h"

namespace zv {

inline size_t PairCount(const ChartData& data) { return data.SeriesCount() / 2; }
std::string PairName(const ChartData& data, size_t pair);  // "North-South"

// Dates, or numbers.
inline uint8_t ScaleKindFor(const ChartValueList& values) {
  return values.HasDates() ? kDateScale : kLinearScale;
}

}  // namespace zv
