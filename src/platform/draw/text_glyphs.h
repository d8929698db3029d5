// The glyphs of a font family at one size and face: their widths, shapes and drawing. Internal to
// the text services.
#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "platform/base/types.h"
#include "platform/draw/fonts.h"

struct _cairo_scaled_font;

namespace zv {

struct CGrafPort;
struct PlacedMask;
struct PointGrid;

// Texts may reach further than ports do.
inline int16_t ClampToShort(int64_t value) {
  return static_cast<int16_t>(std::clamp<int64_t>(value, -32768, 32767));
}

struct FontMetrics {
  int16_t ascent, descent, leading;
  int LineHeight() const { return ascent + descent + leading; }
};

struct PlacedGlyph {
  _cairo_scaled_font* font;
  uint32_t index;
  int32_t h, v;  // from the pen
};

// Pixels added to the width of every character, and of every blank besides.
struct ExtraWidth {
  int16_t character = 0, blank = 0;
};

// Stands for the first byte of a two-byte character, whose second byte then is the character.
constexpr char16_t kInvisibleCharacter = 0x200B;

// Off for pixels that are copied by exact colour. Answers the state before.
bool SetTextSmoothing(bool smooth);

// 8-bit text as characters, one for each byte, in the encoding that goes with the font.
void CharactersOfText(const uint8_t* text, int32_t length, FMFontFamily font, char16_t* out);

class GlyphFont {
 public:
  // Lives until fonts are activated; fetch it anew for every call.
  static GlyphFont& Of(FMFontFamily family, int16_t size, uint8_t face);
  ~GlyphFont();

  const FontMetrics& Metrics() const { return fMetrics; }
  int16_t WidestCharacter();  // of the system's encoding

  // The width of each character into `widths`; 0 for all but the first unit of a cluster. Appends
  // the glyphs to `glyphs` unless null. Answers the sum.
  int32_t Shape(std::u16string_view text, ExtraWidth extra, int32_t* widths,
                std::vector<PlacedGlyph>* glyphs);

  // Draws glyphs from a pen on the baseline in the port's foreground colour, on pixels or a page.
  void Draw(CGrafPort* port, const std::vector<PlacedGlyph>& glyphs, Point pen, int32_t width,
            int mode);

 private:
  struct Host;
  struct Glyph {
    _cairo_scaled_font* font = nullptr;  // null: nothing to draw
    uint32_t index = 0;
    int32_t width = -1;  // not looked up yet
  };

  GlyphFont(FMFontFamily family, int16_t size, uint8_t face);
  Glyph Find(char16_t character);
  const Glyph& GlyphOf(char16_t character);
  int32_t ShapeWithMarks(std::u16string_view text, ExtraWidth extra, int32_t* widths,
                         std::vector<PlacedGlyph>* glyphs);

  Rect UnderlineAt(Point pen, int32_t width) const;
  // The coverage of a whole text, as far as it lies within a rectangle.
  PlacedMask MaskOf(const std::vector<PlacedGlyph>& glyphs, Point pen, int32_t width, bool smooth,
                    const PointGrid& grid, const Rect& within);
  void DrawOnPage(CGrafPort* port, const std::vector<PlacedGlyph>& glyphs, Point pen, int32_t width,
                  int mode, const Rect& cell);

  const int16_t fSize;
  const uint8_t fFace;
  const bool fMenuSymbols;
  FontMetrics fMetrics{};
  int16_t fWidest = 0;
  std::unique_ptr<Host> fHost;
};

}  // namespace zv
