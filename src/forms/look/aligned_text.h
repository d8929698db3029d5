// Texts that stand in a rectangle as those of form objects do.
#pragma once

#include <cstdint>

#include "platform/draw/draw_types.h"
#include "toolbox/core/string.h"

namespace zv {

// The TextJustification, never the default one, of a LookJustification.
int16_t AlignmentToJustification(int16_t alignment);

// In the font and the colour of the current port; `justification` is a TextJustification. A single
// line is centred vertically, other texts wrap where there is room for it.
void DrawAlignedText(const VString& text, const Rect& area, int16_t justification,
                     bool singleLine = false);

}  // namespace zv
