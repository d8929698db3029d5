// The six kinds of charts in space.
#pragma once

#include "chart/drawing/kinds/kind_3d.h"

namespace zv {

const ChartKind* SpaceKindOf(uint8_t kind);  // null: there is no such kind

}  // namespace zv
