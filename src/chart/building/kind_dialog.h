// The dialog in which the user gives a chart another kind.
#pragma once

#include <cstdint>

#include "platform/base/memory.h"

namespace zv {

// Of those in a plane, or in space, as the chart is now. False: he leaves it as it is.
// `chart`: its place on the screen.
bool RunChartKindDialog(uint8_t& kind, const Rect& chart);

// A small chart of the kind.
OwnedHandle PictureOfChartKind(uint8_t kind);

}  // namespace zv
