/*
 * Draws, measures and shortens texts by way of one short-lived TextDrawing per call. Its
 * constructor takes the style from the painter or the port, decides whether lines wrap, measures,
 * and shortens a text that is too wide; width and height then hold the result. Draw uses them to
 * place the text, so whatever changes fText must be followed by Measure before its size is read.
 */
#include "toolbox/controls/text/shared_text.h"

#include <algorithm>

#include "platform/draw/draw_port.h"
#include "platform/draw/quickdraw_text.h"
#include "toolbox/controls/text/styled_text_box.h"
#include "toolbox/core/bisection.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr std::u16string_view kDots = u"...";

TextStyle StyleOfPort() {
  CGrafPtr port;
  GetPort(&port);
  TextStyle style;
  if (!port) return style;
  style.font = GetPortTextFont(port);
  style.size = GetPortTextSize(port);
  style.face = GetPortTextFace(port);
  GetForeColor(&style.color);
  return style;
}

TextStyle StyleOf(VPainter& painter) {
  painter.PrepareText();
  TextStyle style;
  style.font = painter.GetFontNumber();
  style.size = static_cast<int16_t>(painter.GetTextSize());
  style.face = painter.GetTextStyle();
  uint8_t red, green, blue;
  painter.GetTextColorBytes(red, green, blue);
  style.color = RGBFromBytes(red, green, blue);
  return style;
}

TextStyle GetTextStyleForDrawing(VPainter* painter) {
  constexpr int16_t kUsualSize = 12;
  TextStyle style = painter ? StyleOf(*painter) : StyleOfPort();
  if (style.size <= 0) style.size = kUsualSize;
  return style;
}

int32_t LineHeightOfPort() {
  FontInfo info{};
  GetFontInfo(&info);
  return info.ascent + info.descent + info.leading;
}

// Text and place of one call.
class TextDrawing {
 public:
  TextDrawing(VPainter* painter, const VString& text, const VRect& rect, const TextInRect& how)
      : fPainter(painter), fRect(rect), fHow(how), fText(UniView(text)) {
    fBox.style = GetTextStyleForDrawing(painter);
    fBox.hidesText = fBox.style.font == kPasswordFont;
    // kPasswordFont only marks hidden text, so the test above comes first and the bullets are then
    // set in the system font.
    if (fBox.hidesText) fBox.style.font = kSystemFont;
    fBox.wraps = !how.singleLine && HasRoomForLines();
    fBox.alignment = AlignmentOf(how.horizontal);
    Measure();
    if (how.truncates && width > rect.GetWidth()) {
      Truncate(rect.GetWidth());
      Measure();
    }
  }

  void Draw() {
    if (fHow.singleLine && !HasRoomForLines()) KeepFirstLine();
    int32_t h = 0, v = 0;
    if (fPainter) fPainter->GetPortOrigin(h, v);
    Rect place;
    VRect(fRect.GetX() + h, fRect.GetY() + v + Descent(), fRect.GetWidth(), Height())
        .ToQDRect(place);
    fBox.Draw(fText, place);
  }

  void Truncate(int32_t room) {
    room -= WidthOf(kDots);
    const std::u16string_view text = fText;
    // The entry for last asks whether last + 1 characters fit, so the index found is the number
    // that do: if 5 fit, 0 to 4 answer -1 and the result is 5.
    const int32_t fitting = Bisect(static_cast<int32_t>(text.size()), [&](int32_t last) {
                              return WidthOf(text.substr(0, last + 1)) <= room ? -1 : 1;
                            }).index;
    // The view points into fText, so the new text is finished before it replaces the old.
    fText = std::u16string(text.substr(0, std::max(fitting, 1))).append(kDots);
  }

  const std::u16string& Text() const { return fText; }
  int32_t width = 0, height = 0;

 private:
  static TextAlignment AlignmentOf(int32_t horizontal) {
    switch (horizontal) {
      case kAlignStart: return TextAlignment::kLeft;
      case kAlignCenter: return TextAlignment::kCenter;
      case kAlignEnd: return TextAlignment::kRight;
      default: return TextAlignment::kDefault;
    }
  }

  // More than one and a half lines: at a line height of 16 the rectangle must be at least 25 high.
  bool HasRoomForLines() const { return 2 * fRect.GetHeight() > 3 * LineHeightOfPort(); }
  // In the middle of them all, halves of others would show.
  void KeepFirstLine() {
    constexpr const char16_t* kLineEnds = u"\r\n";
    if (fText.find_first_of(kLineEnds) == fText.npos) return;
    const size_t ink = fText.find_first_not_of(u"\r\n\t ");  // empty lines may stand before it
    // "\r\n Name\rCity" has its ink at 3 and the line end before it at 1, so two characters go.
    // Without such a line end, npos + 1 is 0 and nothing goes.
    if (ink != fText.npos) fText.erase(0, fText.find_last_of(kLineEnds, ink) + 1);
    fText.resize(std::min(fText.find_first_of(kLineEnds), fText.size()));
    Measure();
  }

  void Measure() {
    Rect place;
    fRect.ToQDRect(place);
    fBox.Measure(fText, place, width, height);
  }
  int32_t WidthOf(std::u16string_view text) const {
    int32_t textWidth, textHeight;
    fBox.Measure(text, {}, textWidth, textHeight);
    return textWidth;
  }

  // How far below the top of the rectangle the text begins.
  int32_t Descent() const {
    // A text 13 high in a rectangle of 20 begins at 10 - 6 - 1 = 3; one higher than the rectangle
    // begins above it.
    if (fHow.singleLine) return fRect.GetHeight() / 2 - height / 2 - 1;
    if (fHow.vertical == kAlignEnd) return fRect.GetHeight() - height;
    return fHow.vertical == kAlignCenter ? (fRect.GetHeight() - height) / 2 + 1 : 0;
  }
  int32_t Height() const { return fHow.singleLine ? height : fRect.GetHeight(); }

  VPainter* fPainter;
  // References to the caller's arguments, so an object must not outlive the call that makes it.
  const VRect& fRect;
  const TextInRect& fHow;
  std::u16string fText;
  StyledTextBox fBox;
};

}  // namespace

void DrawTextValueInRect(VPainter* painter, const VString& text, const VRect& rect,
                         const TextInRect& how) {
  if (!text.IsEmpty()) TextDrawing(painter, text, rect, how).Draw();
}

void MeasureStyledTextInRect(VPainter* painter, const VString& text, const VRect& rect,
                             const TextInRect& how, int32_t& width, int32_t& height) {
  const TextDrawing drawing(painter, text, rect, how);
  width = drawing.width;
  height = drawing.height;
}

void TruncateTextToWidth(VPainter* painter, VString& text, int32_t width) {
  const VRect nowhere;
  const TextInRect how{.singleLine = true};
  TextDrawing drawing(painter, text, nowhere, how);
  // The dots come even to a text that would fit, as only the constructor compares widths, and only
  // for how.truncates.
  drawing.Truncate(width);
  text.SetUniChars(drawing.Text());
}

}  // namespace zv
