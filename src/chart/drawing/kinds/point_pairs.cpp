/*
 * Builds one name for a pair of series from whichever of its two names are there.
 */
#include "chart/drawing/kinds/point_pairs.h"

#include "chart/drawing/plot/chart_text.h"

namespace zv {

std::string PairName(const ChartData& data, size_t pair) {
  const auto name = [&](size_t index) {
    return index < data.names.Count() ? ValueText(data.names, index, {}) : std::string();
  };
  // Pair 1 reads names 2 and 3, counted from 0.
  const std::string first = name(2 * pair), second = name(2 * pair + 1);
  return first.empty() || second.empty() ? first + second : first + "-" + second;
}

}  // namespace zv
