/*
 * Lays out a styled text, draws it from the top of a box and hands back the bounds it took. The
 * entry point turns flushness and box width into layout parameters, takes a matching layout from a
 * cache that outlives the call, draws it through the current port and only then overwrites the
 * box. Colour plays no part in finding a layout, so it is set anew after each lookup.
 */
#include "platform/draw/text_box.h"

#include <algorithm>
#include <array>
#include <functional>
#include <memory>
#include <string>
#include <utility>

#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/font_families.h"
#include "platform/draw/text_layout.h"

namespace zv {
namespace {

constexpr uint8_t kFacesOfFonts = kFaceBold | kFaceItalic;
constexpr int kFaceShift = 16;

// A text that was laid out. Its colour is that of the latest drawing.
struct LaidOutText {
  std::u16string text;
  TextStyle style;
  LayoutParams params;
  uint32_t fonts;  // that were there
  UnicodeText source;
  TextLayout layout;

  // The source is made from the members, not from the arguments, so text and style must stay
  // declared before it.
  LaidOutText(std::u16string_view characters, const TextStyle& textStyle,
              const LayoutParams& layoutParams)
      : text(characters),
        style(textStyle),
        params(layoutParams),
        fonts(FontFamiliesGeneration()),
        source(text, style) {
    layout.Build(source, params);
  }
  LaidOutText(const LaidOutText&) = delete;
  LaidOutText& operator=(const LaidOutText&) = delete;

  bool Is(std::u16string_view characters, const TextStyle& other,
          const LayoutParams& others) const {
    // A layout made before the font families changed no longer matches and is replaced, even for
    // the same text.
    return fonts == FontFamiliesGeneration() && style.font == other.font &&
           style.size == other.size && style.face == other.face &&
           params.wrapWidth == others.wrapWidth && params.align == others.align &&
           text == characters;
  }
  void SetColor(const RGBColor& color) {
    style.color = color;
    source = UnicodeText(text, style);
  }
};

// Lists draw the same cells again and again, each measured first: recent layouts are kept.
LaidOutText& LayOut(std::u16string_view text, const TextStyle& style, const LayoutParams& params) {
  constexpr size_t kLongestKept = 2000;
  static std::array<std::unique_ptr<LaidOutText>, 1024> recent;
  static std::unique_ptr<LaidOutText> longText;

  // Face and alignment stay out of the hash, so the bold and the plain form of a text share a
  // place and push each other out; Is tells them apart.
  const size_t hash =
      std::hash<std::u16string_view>()(text) ^ static_cast<size_t>(params.wrapWidth) * 31 ^
      static_cast<size_t>(style.font) * 131 ^ static_cast<size_t>(style.size) * 1031;
  // The reference that is returned holds until another text takes the same place. Texts above the
  // limit share a single place, so one of them is kept at most.
  auto& place = text.size() > kLongestKept ? longText : recent[hash % recent.size()];
  if (!place || !place->Is(text, style, params))
    place = std::make_unique<LaidOutText>(text, style, params);
  place->SetColor(style.color);
  return *place;
}

TextAlign AlignOfFlushness(double flushness) {
  // Both limits belong to the centre: 0.25 and 0.75 are centred, 0.2 goes left and 0.8 right.
  if (flushness < 0.25) return TextAlign::kLeft;
  return flushness > 0.75 ? TextAlign::kRight : TextAlign::kCenter;
}

int32_t MeasuredWidth(const LaidOutText& laidOut, const TextLine& line) {
  if (!(laidOut.style.face & kFaceUnderline)) return line.width;
  int32_t end = line.end;
  // With start 0, visibleEnd 5 and end 8 this measures from 0 up to 7, so two of the three blanks
  // count.
  if (end > line.visibleEnd) --end;
  return laidOut.layout.WidthOf(line.start, end);
}

Rect BoundsOf(const LaidOutText& laidOut, LayoutPoint origin) {
  int32_t left = INT32_MAX, right = INT32_MIN;
  for (const TextLine& line : laidOut.layout.Lines()) {
    const int32_t width = MeasuredWidth(laidOut, line);
    // The line was placed without these blanks. A centred one with left -20 and width 40 that
    // gains 6 pixels starts at -23 and ends at 23.
    const int32_t hanging = width - line.width;
    const int32_t lineLeft = laidOut.params.align == TextAlign::kLeft     ? line.left
                             : laidOut.params.align == TextAlign::kCenter ? line.left - hanging / 2
                                                                          : line.left - hanging;
    left = std::min(left, lineLeft);
    right = std::max(right, lineLeft + width);
  }
  return {ClampToShort(origin.v), ClampToShort(int64_t{origin.h} + left),
          ClampToShort(int64_t{origin.v} + laidOut.layout.Height()),
          ClampToShort(int64_t{origin.h} + right)};
}

}  // namespace

OSStatus TXNDrawUnicodeTextBox(std::u16string_view text, Rect* box, const TextStyle* style,
                               const TXNTextBoxOptions& options) {
  const int32_t width = box->right - box->left;
  const TextAlign align = AlignOfFlushness(options.flushness);
  const int32_t wrapWidth = options.noWrap ? LayoutParams::kNoWrap : std::max(width, 0);
  const LaidOutText& laidOut = LayOut(text, *style, {.wrapWidth = wrapWidth, .align = align});

  // What doesn't wrap was laid out around the place that it flushes to.
  LayoutPoint origin{box->left, box->top};
  if (options.noWrap && align == TextAlign::kCenter) origin.h += width / 2;
  if (options.noWrap && align == TextAlign::kRight) origin.h += width;

  CGrafPtr port;
  GetPort(&port);
  if (!options.measureOnly && port) {
    // The port's own mode must not affect the box, so it gives way to kSrcOr and is put back after
    // drawing.
    const int16_t mode = std::exchange(port->text.mode, kSrcOr);
    laidOut.layout.Draw(port, origin);
    port->text.mode = mode;
  }
  if (!options.keepBox) *box = BoundsOf(laidOut, origin);
  return 0;
}

}  // namespace zv
