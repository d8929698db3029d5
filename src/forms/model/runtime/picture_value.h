// Pictures that fields and variables hold.
#pragma once

#include "platform/draw_types.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/typed_value.h"

namespace zv {

// In the current port, placed as the format of the object says. A selected one is highlighted.
void DrawPictureValue(const TypedValue& value, const Rect& area, PView format, bool isSelected);

}  // namespace zv
