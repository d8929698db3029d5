// How methods name axes and the sides of a chart.
#pragma once

#include <cstdint>
#include <optional>

#include "chart/drawing/chart_record.h"

namespace zv {

// 0 the categories, 1 the series of charts in space, 2 the values. Nothing: it has no such axis.
std::optional<ChartAxisNumber> AxisFromCode(const ChartRecord& chart, int32_t code);

enum SideCode : int32_t {
  kNoSide = 0,
  kTopSide = 1,
  kLeftSide = 2,
  kBottomSide = 3,
  kRightSide = 4,
  kUnknownSide = -32001,
};
// Of labels and titles, whose positions are those of chart_settings.h. Nothing: the axis has no
// such side.
std::optional<uint8_t> PositionFromSide(const ChartRecord& chart, ChartAxisNumber axis,
                                        int32_t side);
int32_t SideOfPosition(const ChartRecord& chart, ChartAxisNumber axis, uint8_t position);

// Labels of charts in space have one side for each axis.
std::optional<uint8_t> LabelPositionFromSide(const ChartRecord& chart, ChartAxisNumber axis,
                                             int32_t side);
int32_t SideOfLabelPosition(const ChartRecord& chart, ChartAxisNumber axis, uint8_t position);

}  // namespace zv
