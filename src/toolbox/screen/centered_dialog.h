#pragma once

#include <cstdint>

#include "platform/ui/ui_types.h"

namespace zv {

// From a 'DLOG' resource, or from the variant of it for large screens: its number + 6000 or + 5000.
DialogRef GetNewDialogCentered(int16_t id, void* storage, WindowRef behind, bool hidden = false);

// For a user item that lies around the default button, item 1.
void DrawDefaultButtonRing(DialogRef dialog, int16_t item);

}  // namespace zv
