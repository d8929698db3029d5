// Wraps 8-bit text in the current port's font. Lines end at carriage returns; blanks are spaces and
// all other characters below them.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "platform/draw/draw_types.h"
#include "toolbox/core/pstring.h"

namespace zv {

// How many bytes of a line, which has no carriage return, fit the width: up to a blank, else inside
// a word. One character at least.
int32_t FindLineBreak(std::string_view line, int32_t width);

// The bytes of the shortest beginning that is too wide, or all of them. `edges` holds where each
// character of it ends, the first place 0.
int32_t FitTextLength(std::string_view text, int32_t width, std::vector<int16_t>& edges);

// `just` is a TextJustification. A box with room for one line cuts it, others wrap; the last line
// may stand out at the bottom.
void DrawTextInBox(std::string_view text, const Rect& box, int16_t just);

struct TextLinesSize {
  int32_t width = 0, height = 0;
  int16_t lineHeight = 0;
};
TextLinesSize MeasureTextLines(std::string_view text, int32_t maximumWidth);
inline TextLinesSize MeasurePascalTextLines(PView text, int32_t maximumWidth) {
  return MeasureTextLines(text, maximumWidth);
}

}  // namespace zv
