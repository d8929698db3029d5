/*
 * Measures and draws 8-bit text. ShapedText turns the bytes into characters, widths and, for
 * drawing, glyphs; the measuring calls use its widths, and DrawTextAtPen draws the glyphs and
 * moves the pen by the same width. TextWidth asks the port's own measuring procedure first when
 * there is one.
 */
#include "platform/draw/quickdraw_text.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/text_glyphs.h"

namespace zv {
namespace {

// Without a current port the default state answers, so measuring still works.
const TextState& CurrentState() {
  static const TextState kDefault;
  CGrafPtr port;
  GetPort(&port);
  return port ? port->text : kDefault;
}

// Rounds 16.16 to the nearest whole, halves upwards: 1.5 gives 2 and -0.5 gives 0. The sum is made
// in 64 bits so that it can't overflow.
int16_t Rounded(Fixed number) { return static_cast<int16_t>((int64_t{number} + 0x8000) >> 16); }

GlyphFont& FontOf(const TextState& state) {
  return GlyphFont::Of(state.font, state.size, state.face);
}

struct ShapedText {
  std::u16string characters;
  std::vector<int32_t> widths;
  std::vector<PlacedGlyph> glyphs;
  int32_t width = 0;

  // There is one entry per byte in both arrays, which MeasureText relies on for its edges. A
  // length of 0 or less leaves them empty and the width 0.
  ShapedText(const TextState& state, const void* text, int length, bool withGlyphs) {
    if (length <= 0) return;
    characters.resize(static_cast<size_t>(length));
    widths.resize(characters.size());
    CharactersOfText(static_cast<const uint8_t*>(text), length, state.font, characters.data());
    width = FontOf(state).Shape(characters, {Rounded(state.charExtra), Rounded(state.spaceExtra)},
                                widths.data(), withGlyphs ? &glyphs : nullptr);
  }
};

const void* After(const void* text, int first) { return static_cast<const char*>(text) + first; }

// The product is made in 64 bits and the fraction is dropped: 10 at 3 to 4 gives 7. A denominator
// of 0 leaves the length as it is.
int32_t Scaled(int32_t length, int numerator, int denominator) {
  if (numerator == denominator || denominator == 0) return length;
  return static_cast<int32_t>(int64_t{length} * numerator / denominator);
}

uint32_t gTextFlags = 7;

}  // namespace

void GetFontInfo(FontInfo* info) {
  const TextState& state = CurrentState();
  GlyphFont& font = FontOf(state);
  const FontMetrics& metrics = font.Metrics();
  *info = {metrics.ascent, metrics.descent, font.WidestCharacter(), metrics.leading};
}

int16_t TextWidth(const void* text, int first, int count) {
  CGrafPtr port;
  GetPort(&port);
  Point numerator{1, 1}, denominator{1, 1};
  FontInfo info;
  if (port && port->procs && port->procs->textMeasure)
    return port->procs->textMeasure(ClampToShort(count), After(text, first), &numerator,
                                    &denominator, &info);
  return ClampToShort(ShapedText(CurrentState(), After(text, first), count, false).width);
}

int16_t StringWidth(ConstStr255Param text) { return TextWidth(text, 1, text[0]); }

int16_t CharWidth(int character) {
  const auto byte = static_cast<uint8_t>(character);
  return TextWidth(&byte, 0, 1);
}

// `edges` needs room for `count` + 1 numbers. Widths of 6, 0 and 7 give 0, 6, 6, 13. The sum
// itself isn't clamped, so edges past 32767 stay there and don't wrap.
void MeasureText(int16_t count, const void* text, int16_t* edges) {
  const ShapedText shaped(CurrentState(), text, count, false);
  int64_t edge = 0;
  *edges = 0;
  for (int32_t width : shaped.widths) *++edges = ClampToShort(edge += width);
}

void DrawText(const void* text, int first, int count) {
  CGrafPtr port;
  GetPort(&port);
  if (port && count > 0) DrawCallText(port, After(text, first), count);
}

void DrawString(ConstStr255Param text) { DrawText(text, 1, text[0]); }

// `info` is filled in each call and can't be null.
int16_t StdTxMeas(int16_t length, const void* text, Point*, Point*, FontInfo* info) {
  GetFontInfo(info);
  return ClampToShort(ShapedText(CurrentState(), text, length, false).width);
}

// Returns the flags before, so that a caller can put them back.
uint32_t SwapQDTextFlags(uint32_t flags) {
  SetTextSmoothing(flags != 0);
  return std::exchange(gTextFlags, flags);
}

// The pen moves on even when nothing is to be seen.
void DrawTextAtPen(CGrafPtr port, const uint8_t* text, int length, Point numerator,
                   Point denominator, bool visible) {
  const TextState& state = port->text;
  const bool scaled = numerator != denominator;
  ShapedText shaped(state, text, length, visible && !scaled);
  const int32_t width = Scaled(shaped.width, numerator.h, denominator.h);
  if (visible && !scaled) {
    FontOf(state).Draw(port, shaped.glyphs, port->pen, width, state.mode);
  } else if (visible) {
    // The characters keep their places: only their shapes come from another size.
    const int size = Scaled(state.size > 0 ? state.size : 12, numerator.v, denominator.v);
    GlyphFont& font = GlyphFont::Of(state.font, ClampToShort(std::max(1, size)), state.face);
    int32_t edge = 0;
    // With size 12 at 2 to 1 the shapes come from size 24, and a character whose edge is 13 is
    // drawn at 26. Scaling the whole edge and not each width keeps rounding from adding up: widths
    // of 5 at 1 to 2 stand at 0, 2, 5.
    for (size_t i = 0; i < shaped.characters.size(); edge += shaped.widths[i++]) {
      // Shape adds to the glyphs already there, so only those from here on belong to this
      // character and get moved.
      const size_t first = shaped.glyphs.size();
      int32_t ownWidth;
      font.Shape({&shaped.characters[i], 1}, {}, &ownWidth, &shaped.glyphs);
      for (size_t g = first; g < shaped.glyphs.size(); ++g)
        shaped.glyphs[g].h += Scaled(edge, numerator.h, denominator.h);
    }
    font.Draw(port, shaped.glyphs, port->pen, width, state.mode);
  }
  port->pen.h = ClampToShort(int64_t{port->pen.h} + width);
}

}  // namespace zv
