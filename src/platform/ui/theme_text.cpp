/*
 * Measures, draws and shortens text in theme fonts, and looks up theme text colours. StyleOf turns
 * a theme font into a style for the current port; the measuring, drawing and truncating functions
 * build a TextLayout from it, so they agree on sizes as long as port and font stay the same.
 */
#include "platform/ui/theme_text.h"

#include <algorithm>
#include <utility>

#include "platform/base/core_foundation.h"
#include "platform/draw/draw_core.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/text_layout.h"

namespace zv {
namespace {

TextStyle StyleOf(uint16_t themeFont) {
  // Size and face come from the theme font, the family from the system font. The port supplies the
  // colour, and the family too for kThemeCurrentPortFont; without a port both keep their earlier
  // values.
  TextStyle style{.font = GetSysFont()};
  GetThemeFont(themeFont, 0, nullptr, &style.size, &style.face);
  CGrafPtr port;
  GetPort(&port);
  if (port) {
    style.color = port->fore;
    if (themeFont == kThemeCurrentPortFont) style.font = port->text.font;
  }
  return style;
}

constexpr int16_t kInactiveColors[] = {
    2, 13, 16, 19, 42, 43, 46, kTextColorMenuTitleDisabled, kTextColorMenuItemDisabled};

RGBColor ColorOfThemeText(int16_t color) {
  if (color == kTextColorMenuTitleSelected || color == kTextColorMenuItemSelected)
    return {0xFFFF, 0xFFFF, 0xFFFF};
  // Whatever is neither selected nor listed as inactive comes out black, unknown numbers included.
  if (std::ranges::count(kInactiveColors, color)) return {0x6E6E, 0x6E6E, 0x6E6E};
  return {0, 0, 0};
}

}  // namespace

TextAlign AlignOf(int16_t justification) {
  switch (justification) {
    case kJustifyCenter: return TextAlign::kCenter;
    case kJustifyRight: return TextAlign::kRight;
    case kJustifyLeft: return TextAlign::kLeft;
    default: return TextAlign::kDefault;
  }
}

OSStatus GetThemeTextDimensions(const CFString* text, uint16_t font, uint32_t /*state*/,
                                Boolean wrap, Point* size, int16_t* baseline) {
  const UnicodeText source(text->text, StyleOf(font));
  TextLayout layout;
  // The wrap width comes in through `size`, which is overwritten with the result further down.
  // Without `size` there is no width, so the text isn't wrapped even if `wrap` is set.
  layout.Build(source, {.wrapWidth = wrap && size ? size->h : LayoutParams::kNoWrap});
  const TextLine& last = layout.Lines().back();
  // Point holds 16-bit values, so a text 40000 high is reported as 32767 rather than wrapping
  // round to a negative number.
  if (size)
    *size = {static_cast<int16_t>(std::min(layout.Height(), 32767)),
             static_cast<int16_t>(std::min(layout.Width(), 32767))};
  if (baseline) *baseline = static_cast<int16_t>(last.Baseline() - last.Bottom());
  return 0;
}

OSStatus DrawThemeTextBox(const CFString* text, uint16_t font, uint32_t /*state*/, Boolean wrap,
                          const Rect* box, int16_t justification, void* /*context*/) {
  CGrafPtr port;
  GetPort(&port);
  if (!port) return 0;
  const UnicodeText source(text->text, StyleOf(font));
  const int32_t width = box->right - box->left;
  TextLayout layout;
  // The box width is passed even when lines don't wrap, as the alignment needs it.
  layout.Build(source, {.wrapWidth = wrap ? width : LayoutParams::kNoWrap,
                        .boxWidth = width,
                        .align = AlignOf(justification)});
  // The text mode belongs to the port, so it is changed for this one drawing and then put back.
  const int16_t modeBefore = std::exchange(port->text.mode, kSrcOr);
  layout.Draw(port, {box->left, box->top});
  port->text.mode = modeBefore;
  return 0;
}

OSStatus TruncateThemeText(CFString* text, uint16_t font, uint32_t /*state*/, int16_t width,
                           Boolean* truncated) {
  constexpr char16_t kEllipsis[] = u"…";
  const TextStyle style = StyleOf(font);
  TextLayout layout;
  const UnicodeText whole(text->text, style);
  layout.Build(whole, {});
  const bool tooWide = layout.Width() > width;
  if (truncated) *truncated = tooWide;
  // A text that fits is left as it is, without an ellipsis.
  if (!tooWide) return 0;

  TextLayout ending;
  const UnicodeText ellipsis(kEllipsis, style);
  ending.Build(ellipsis, {});
  int32_t kept = whole.Length();
  // The ellipsis's width is set aside first: with a width of 100 and an ellipsis of 12, the
  // beginning is shortened until it takes 88 or less. If nothing fits, `kept` reaches 0 and the
  // ellipsis stands alone, even where it is wider than `width`.
  while (kept > 0 && layout.WidthOf(0, kept) > width - ending.Width())
    kept = layout.PreviousCharacter(kept);
  text->text.replace(static_cast<size_t>(kept), std::u16string::npos, kEllipsis);
  return 0;
}

OSStatus SetThemeTextColor(int16_t color, int16_t /*depth*/, Boolean /*colorDevice*/) {
  const RGBColor rgb = ColorOfThemeText(color);
  RGBForeColor(&rgb);
  return 0;
}

OSStatus GetThemeTextColor(int16_t color, int16_t /*depth*/, Boolean /*colorDevice*/,
                           RGBColor* out) {
  *out = ColorOfThemeText(color);
  return 0;
}

}  // namespace zv
