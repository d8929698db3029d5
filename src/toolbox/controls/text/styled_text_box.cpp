/*
 * Draws and measures through the same text box call. Draw first narrows the clip, erases with the
 * paper, puts bullets for hidden text and cuts a single line to what can show; Measure does
 * without all of that but the bullets.
 */
#include "toolbox/controls/text/styled_text_box.h"

#include <algorithm>
#include <string>

#include "platform/draw/draw_shapes.h"
#include "platform/draw/text_box.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr UniChar kBullet = 0x2022;
constexpr size_t kWidestLine = 16000;  // pixels that a port's coordinates hold beside its content

double FlushnessOf(TextAlignment alignment) {
  switch (alignment) {
    case TextAlignment::kRight: return 1;
    case TextAlignment::kCenter: return 0.5;
    default: return 0;
  }
}

Rect MeasureLine(std::u16string_view text, const TextStyle& style) {
  Rect bounds{};
  TXNDrawUnicodeTextBox(text, &bounds, &style, {.noWrap = true, .measureOnly = true});
  return bounds;
}

int32_t WidthOf(const Rect& box) { return box.right - box.left; }

// Blanks at the end don't count for the text box, but all except the last of an underlined text do.
int32_t WidthWithBlanks(std::u16string_view text, TextStyle style) {
  // The style is a copy, so the underline is for measuring only; the blank added takes the place
  // of the last one, which does not count.
  style.face |= kFaceUnderline;
  return WidthOf(MeasureLine(std::u16string(text) + u' ', style));
}

// The part of a line that can be seen at all.
std::u16string_view Visible(std::u16string_view text, const TextStyle& style,
                            TextAlignment alignment) {
  // At size 12 that is 16000 / 12 = 1333 characters; of 2000 centred ones 333 are left out at the
  // start.
  const size_t most = kWidestLine / std::max<size_t>(style.size, 1);
  if (text.size() <= most) return text;
  const size_t excess = text.size() - most;
  return text.substr(alignment == TextAlignment::kCenter ? excess / 2 : 0, most);
}

}  // namespace

void StyledTextBox::Draw(std::u16string_view text, const Rect& box) const {
  ClipSaver clip;
  clip.ClipTo(box);
  if (paper) {
    const StPortColors colours(kBlackRGB, *paper);
    EraseRect(&box);
  }
  // Made outside the condition because text is a view and points into it until the end.
  const std::u16string bullets(hidesText ? text.size() : 0, kBullet);
  if (hidesText) text = bullets;
  TXNTextBoxOptions options{FlushnessOf(alignment), !wraps, false, true};
  Rect place = box;
  if (!wraps) {
    text = Visible(text, style, alignment);
    if (alignment == TextAlignment::kRight) {
      // Right alignment by the text box would ignore blanks at the end; drawing from the left at
      // this place keeps them. A text wider than the box begins at its left edge.
      const int32_t left = box.right - WidthWithBlanks(text, style);
      place.left = static_cast<int16_t>(std::max<int32_t>(left, box.left));
      options.flushness = 0;
    }
  }
  TXNDrawUnicodeTextBox(text, &place, &style, options);
}

void StyledTextBox::Measure(std::u16string_view text, const Rect& box, int32_t& width,
                            int32_t& height) const {
  const std::u16string bullets(hidesText ? text.size() : 0, kBullet);
  if (hidesText) text = bullets;
  Rect bounds = box;
  if (wraps) {
    TXNDrawUnicodeTextBox(text, &bounds, &style, {.measureOnly = true});
  } else {
    bounds = MeasureLine(text, style);
  }
  width = WidthOf(bounds);
  height = bounds.bottom - bounds.top;
}

}  // namespace zv
