// How busy a process has been: a curve of the last minutes, and a meter of the last measurement.
#pragma once

#include "design/debugger/explorer/process_list.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {

// The newest measurement stands at the right. What the process did meanwhile is a strip below.
void DrawActivityCurve(VPainter& painter, const VRect& place, const ActivitySamples& samples);
const ActivitySample* SampleAt(const VRect& place, const ActivitySamples& samples, int32_t h);

// With a mark for the highest one of the last measurements.
void DrawActivityMeter(VPainter& painter, const VRect& place, const ActivitySamples& samples);

}  // namespace zv
