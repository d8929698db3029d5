/*
 * Translates between the axis and side codes that methods pass and the axis numbers and positions
 * that a chart stores. Both directions read the same small tables, in which the index is the
 * stored position and the entry is the side code, so a side that is accepted reads back unchanged.
 * Which table applies depends on how the chart lies and, for labels, on whether it is in space.
 */
#include "chart/commands/axis_codes.h"

#include <algorithm>
#include <span>

namespace zv {
namespace {

using Sides = std::span<const int32_t>;  // by position

Sides SidesOf(const ChartRecord& chart, ChartAxisNumber axis) {
  static constexpr int32_t kUpright[] = {kNoSide, kLeftSide, kRightSide},
                           kLevel[] = {kNoSide, kBottomSide, kTopSide};
  // In a chart that isn't horizontal the value axis is upright, so its position 1 is left; in a
  // horizontal one the category axis is, and the others are level.
  const bool isUpright = (axis == kCategoryAxis) == chart.IsHorizontal();
  return isUpright ? kUpright : kLevel;
}

Sides LabelSidesOf(const ChartRecord& chart, ChartAxisNumber axis) {
  // The row is the axis number. Rows have two entries, so position 2 reads back as kUnknownSide.
  static constexpr int32_t kInSpace[][2] = {
      {kNoSide, kBottomSide}, {kNoSide, kLeftSide}, {kNoSide, kRightSide}};
  return chart.IsInSpace() ? Sides(kInSpace[axis]) : SidesOf(chart, axis);
}

std::optional<uint8_t> PositionIn(Sides sides, int32_t side) {
  const auto found = std::ranges::find(sides, side);
  return found == sides.end() ? std::nullopt
                              : std::optional(static_cast<uint8_t>(found - sides.begin()));
}

int32_t SideIn(Sides sides, uint8_t position) {
  return position < sides.size() ? sides[position] : int32_t{kUnknownSide};
}

}  // namespace

std::optional<ChartAxisNumber> AxisFromCode(const ChartRecord& chart, int32_t code) {
  const std::vector<ChartPart> parts = chart.PartsFromExternal(kAxisPart, code);
  return parts.empty() ? std::nullopt
                       : std::optional(static_cast<ChartAxisNumber>(parts.front().index));
}

std::optional<uint8_t> PositionFromSide(const ChartRecord& chart, ChartAxisNumber axis,
                                        int32_t side) {
  return PositionIn(SidesOf(chart, axis), side);
}

int32_t SideOfPosition(const ChartRecord& chart, ChartAxisNumber axis, uint8_t position) {
  return SideIn(SidesOf(chart, axis), position);
}

std::optional<uint8_t> LabelPositionFromSide(const ChartRecord& chart, ChartAxisNumber axis,
                                             int32_t side) {
  return PositionIn(LabelSidesOf(chart, axis), side);
}

int32_t SideOfLabelPosition(const ChartRecord& chart, ChartAxisNumber axis, uint8_t position) {
  return SideIn(LabelSidesOf(chart, axis), position);
}

}  // namespace zv
