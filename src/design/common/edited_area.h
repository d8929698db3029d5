// Texts that are edited in areas of the design environment's dialogs.
#pragma once

#include "platform/ui/ui_types.h"

namespace zv {

// The dialog with such an area, for which Undo, Copy and the like are then. Null: there is none.
// The area says so.
inline constinit WindowRef gEditedAreaWindow = nullptr;

}  // namespace zv
