// The scale above the designer's grid, in the unit that the report has.
#pragma once

#include "toolbox/graphics/painter/painter.h"

namespace zv {

int32_t ReportRulerHeight();
// `left`: where 0 lies in the strip. `unit`: a QRRulerUnit.
void DrawReportRuler(VPainter& painter, const VRect& strip, int32_t left, int32_t unit);

}  // namespace zv
