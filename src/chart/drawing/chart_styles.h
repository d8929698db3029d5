// Which part of a chart has which style.
#pragma once

#include "chart/drawing/chart_record.h"

namespace zv {

// Null: the part has none.
LineStyle* LineOfPart(ChartSettings& settings, bool inSpace, ChartPart part);
FillRecord* FillOfPart(ChartSettings& settings, bool inSpace, ChartPart part);
FontRecord* FontOfPart(ChartSettings& settings, ChartPart part);

// For drawing, which changes none of them.
inline const LineStyle* LineOfPart(const ChartSettings& settings, bool inSpace, ChartPart part) {
  return LineOfPart(const_cast<ChartSettings&>(settings), inSpace, part);
}
inline const FillRecord* FillOfPart(const ChartSettings& settings, bool inSpace, ChartPart part) {
  return FillOfPart(const_cast<ChartSettings&>(settings), inSpace, part);
}

}  // namespace zv
