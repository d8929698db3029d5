// Windows that the user drags or resizes stop at the edges of the screen, at the tool bar and at
// palettes when they come near.
#pragma once

#include <cstdint>

#include "platform/ui/ui_types.h"

namespace zv {

// `content`: the global bounds that the window is about to have. `change`: WindowBoundsChange bits.
// Answers whether it moved them.
bool SnapWindow(WindowRef window, uint32_t change, Rect& content);

}  // namespace zv
