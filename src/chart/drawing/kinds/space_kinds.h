// The six kinds of charts in space.
#pragma once

#include "chart/drawing/kinds/kind_3d.h"

namespace zv {

// Null: it is none of these.
const ChartKind* SpaceBlocksOf(uint8_t kind);  // columns, triangles, spikes
const ChartKind* SpaceRowsOf(uint8_t kind);    // lines, areas
const ChartKind* SpaceSurfaceOf(uint8_t kind);

}  // namespace zv
