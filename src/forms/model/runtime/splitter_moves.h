// Splitters that move, and take the objects on both sides with them.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"

namespace zv {

class VFormObject;

// Follows the mouse while its button is down. The object's events run at every step; it may be gone
// afterwards.
void TrackSplit(VFormObject& splitter);
// As far as there is room, within what shows of the form.
void MoveFormSplitterBy(VFormObject& splitter, int32_t distance);

}  // namespace zv
