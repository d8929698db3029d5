// Measures and draws 8-bit text in the text state of the current port (see draw_port.h).
//
// Widths are whole pixels and add up: a text is as wide as its parts, and drawn as wide as
// measured.
#pragma once

#include "platform/base/types.h"
#include "platform/draw/fonts.h"

namespace zv {

// A line is ascent + descent + leading high.
struct FontInfo {
  int16_t ascent, descent, widMax, leading;
};
void GetFontInfo(FontInfo* info);

// Texts wider than 32767 pixels answer that.
int16_t TextWidth(const void* text, int first, int count);
extern "C" int16_t StringWidth(ConstStr255Param text);
int16_t CharWidth(int character);

// The `count` + 1 edges of the characters, the first 0. The edge inside a two-byte character is
// that of its start.
void MeasureText(int16_t count, const void* text, int16_t* edges);

// From the pen, which stands on the baseline and moves to the end of the text.
void DrawText(const void* text, int first, int count);
extern "C" void DrawString(ConstStr255Param text);

int16_t StdTxMeas(int16_t length, const void* text, Point* numerator, Point* denominator,
                  FontInfo* info);

// 0 draws without smoothing, for pixels that are copied by exact colour; 3 and 7 smooth.
uint32_t SwapQDTextFlags(uint32_t flags);

}  // namespace zv
