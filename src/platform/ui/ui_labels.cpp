/*
 * Turns UTF-16 texts into layouts, to measure them or draw them into a port. The drawing functions
 * build a layout for the box, work out where it starts and hand it to DrawLayout; DrawCaption
 * tries wrapped lines first and falls back on DrawLabel. No state is kept between calls, so each
 * call that needs a layout builds its own.
 */
#include "platform/ui/ui_labels.h"

#include <cairo.h>

#include <algorithm>
#include <climits>
#include <ranges>
#include <utility>

#include "platform/draw/draw_core.h"

namespace zv {
namespace {

constexpr char16_t kEllipsis = 0x2026;

// Binary search for the longest beginning that fits with the ellipsis, which relies on the width
// growing with the length. If 3 characters fit and 4 don't, the test holds for indexes 0 to 2 and
// `end` is 3. When not even one fits, the ellipsis alone comes back.
std::u16string ShortenedTo(std::u16string_view text, const TextStyle& style, int width) {
  const auto shortened = [text](size_t length) {
    return std::u16string(text.substr(0, length)) + kEllipsis;
  };
  const auto characters = std::views::iota(size_t{0}, text.size());
  const auto end = std::ranges::partition_point(
      characters, [&](size_t last) { return LabelWidth(shortened(last + 1), style) <= width; });
  return shortened(static_cast<size_t>(end - characters.begin()));
}

void DrawLayout(CGrafPtr port, const TextLayout& layout, LayoutPoint origin) {
  // The port belongs to the caller, so its text mode is put back after drawing.
  const int16_t mode = std::exchange(port->text.mode, kSrcOr);
  layout.Draw(port, origin, SHRT_MIN, SHRT_MAX);
  port->text.mode = mode;
}

}  // namespace

void CopyToPString(std::u16string_view text, StringPtr out) {
  const std::string bytes = BytesOf(text);
  // The first byte holds the length, so 300 bytes are cut to 255; `out` needs room for 256.
  out[0] = static_cast<unsigned char>(std::min<size_t>(bytes.size(), 255));
  std::copy_n(bytes.begin(), out[0], out + 1);
}

int LabelWidth(std::u16string_view text, const TextStyle& style) {
  TextLayout layout;
  layout.Build(UnicodeText(text, style), {});
  return layout.Width();
}

int LabelHeight(const TextStyle& style) {
  return GlyphFont::Of(style.font, style.size, style.face).Metrics().LineHeight();
}

void DrawLabel(CGrafPtr port, std::u16string_view text, const TextStyle& style, const Rect& box,
               TextAlign align) {
  const int width = box.right - box.left;
  // Declared out here because `text` becomes a view of it and is used until the end.
  std::u16string shortened;
  if (LabelWidth(text, style) > width) text = shortened = ShortenedTo(text, style, width);
  const UnicodeText source(text, style);
  TextLayout layout;
  layout.Build(source, {.boxWidth = width, .align = align});
  // A layout 14 high in a box 20 high starts 3 below its top.
  DrawLayout(port, layout, {box.left, box.top + (box.bottom - box.top - layout.Height()) / 2});
}

void DrawCaption(CGrafPtr port, std::u16string_view text, const TextStyle& style, const Rect& box,
                 TextAlign align) {
  const int height = box.bottom - box.top;
  const UnicodeText source(text, style);
  TextLayout layout;
  layout.Build(source, {.wrapWidth = box.right - box.left, .align = align});
  if (layout.Lines().size() < 2 || layout.Height() > height)
    return DrawLabel(port, text, style, box, align);
  DrawLayout(port, layout, {box.left, box.top + (height - layout.Height()) / 2});
}

int WrappedHeight(std::u16string_view text, const TextStyle& style, int width) {
  if (text.empty()) return 0;
  TextLayout layout;
  const UnicodeText source(text, style);
  layout.Build(source, {.wrapWidth = width});
  return layout.Height();
}

void DrawWrapped(CGrafPtr port, std::u16string_view text, const TextStyle& style, const Rect& box) {
  TextLayout layout;
  const UnicodeText source(text, style);
  layout.Build(source, {.wrapWidth = box.right - box.left});
  DrawLayout(port, layout, {box.left, box.top});
}

void SetCairoColor(cairo_t* cr, uint32_t pixel, double alpha) {
  // Red is in bits 16 to 23, then green and blue: 0xFF8000 gives 1, 0.502 and 0. The top byte is
  // ignored.
  cairo_set_source_rgba(cr, (pixel >> 16 & 255) / 255.0, (pixel >> 8 & 255) / 255.0,
                        (pixel & 255) / 255.0, alpha);
}

}  // namespace zv
