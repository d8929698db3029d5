/*
 * Measures, wraps and draws the texts of reports, with the grounds and borders of their cells, and
 * fills in marks for page, date, time and value. QRFont keeps the measures of a font, taken with
 * one shared painter that draws nothing on the page; the drawing functions use them to place lines
 * on the painter they are given. Marks are replaced in two steps, because the page number is known
 * only when a page is drawn.
 */
#include "report/outputs/report_text.h"

#include <algorithm>
#include <deque>

#include "platform/draw/draw_port.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/files/date_time.h"
#include "toolbox/controls/look/look_roles.h"
#include "toolbox/core/value_text.h"
#include "toolbox/graphics/painter/painter_kinds.h"
#include "toolbox/graphics/quickdraw/text_boxes.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {

// Whoever measures sets the font first, since the painter still has that of the last user.
VPainter& QRSharedMeasuringPainter() {
  static VComputingPainter painter;
  return painter;
}

// --- Fonts ---

void QRSetFont(VPainter& painter, const CQR_FontInfo& font) {
  if (font.name.empty())
    painter.SetFontByIndex(kApplicationFontRole);
  else
    painter.SetFontName(VStr<80>(PView(font.name)));
  painter.SetTextSize(font.size);
  painter.SetTextStyle(font.style);
  painter.SetTextColorRGB(font.color);
  painter.SetTextTransferMode(kPaintOr);  // on the ground that is there
}

QRFont::QRFont(const CQR_FontInfo& font) : fFont(font) {
  const StPort before;
  VPainter& painter = QRSharedMeasuringPainter();
  QRSetFont(painter, font);
  fLineHeight = painter.GetLineHeight();
  fAscent = painter.GetAscent();
  // With one byte to a character, a table of widths spares asking the painter for each text.
  // Two-byte scripts are measured as whole lines in WidthOf.
  fHasWidths = !IsTwoByteScript(0);
  if (!fHasWidths) return;
  painter.PrepareText();
  for (size_t code = 0; code < fWidths.size(); ++code)
    fWidths[code] = CharWidth(static_cast<int>(code));
}

// The colour isn't compared, as it changes no measure; so drawing has to set the font from its own
// CQR_FontInfo. Callers keep the references: a deque leaves them valid when fonts are added, which
// a vector wouldn't.
const QRFont& QRFont::Of(const CQR_FontInfo& font) {
  static std::deque<QRFont> fonts;  // a report has few
  const auto isSame = [&](const QRFont& known) {
    return known.fFont.size == font.size && known.fFont.style == font.style &&
           known.fFont.name == font.name;
  };
  if (const auto found = std::ranges::find_if(fonts, isSame); found != fonts.end()) return *found;
  fonts.push_back(QRFont(font));
  return fonts.back();
}

int32_t QRFont::WidthOf(std::string_view line) const {
  if (fHasWidths) {
    int32_t width = 0;
    // The cast keeps characters from 128 up from becoming negative indexes.
    for (const char character : line) width += fWidths[static_cast<uint8_t>(character)];
    return width;
  }
  const StPort before;
  QRSetFont(QRSharedMeasuringPainter(), fFont);
  return static_cast<int32_t>(QRSharedMeasuringPainter().GetTextWidth(line));
}

int32_t QRFont::WidthOfLines(std::string_view text) const {
  int32_t width = 0;
  while (!text.empty()) {
    const std::string_view line = text.substr(0, text.find('\r'));
    width = std::max(width, WidthOf(line));
    text.remove_prefix(std::min(text.size(), line.size() + 1));
  }
  return width;
}

// The lines are views of the text, which has to outlive them. Empty text has no lines, two returns
// in a row make an empty one, and a return at the very end adds none. Spaces after a break are
// dropped, so that the next line starts with a word.
std::vector<std::string_view> QRFont::Wrap(std::string_view text, int32_t width) const {
  std::vector<std::string_view> lines;
  if (text.empty()) return lines;
  if (text.find('\r') == text.npos && WidthOf(text) <= width) return {text};
  const StPort before;
  VPainter& painter = QRSharedMeasuringPainter();
  QRSetFont(painter, fFont);
  painter.PrepareText();
  while (!text.empty()) {
    const std::string_view paragraph = text.substr(0, text.find('\r'));
    std::string_view rest = paragraph;
    do {
      const auto length = static_cast<size_t>(FindLineBreak(rest, std::max(width, 1)));
      lines.push_back(rest.substr(0, length));
      rest.remove_prefix(length);
      while (rest.starts_with(' ')) rest.remove_prefix(1);
    } while (!rest.empty());
    text.remove_prefix(std::min(text.size(), paragraph.size() + 1));
  }
  return lines;
}

// --- Drawing ---

void QRDrawTextLine(VPainter& painter, const QRFont& font, std::string_view line,
                    QRPlacement placement, int32_t left, int32_t width, int32_t baseline) {
  // In a width of 100, a line of 60 starts at 20 if centred and at 40 if on the right. One of 120
  // starts at -10 if centred, losing both ends alike, but at 0 on the right, so that its beginning
  // shows.
  const int32_t room = placement == kQRPlaceLeft ? 0 : width - font.WidthOf(line);
  painter.SetTextPosition(left + (placement == kQRPlaceCenter ? room / 2 : std::max(room, 0)),
                          baseline);
  painter.DrawText(line);
}

void QRDrawTextInBox(VPainter& painter, const CQR_FontInfo& font, std::string_view text,
                     QRPlacement placement, const VRect& box) {
  if (box.GetWidth() < 2) return;
  const QRFont& measures = QRFont::Of(font);
  painter.SaveClip();
  painter.ClipToRect(box, true);
  QRSetFont(painter, font);
  int32_t top = box.GetY();
  for (const std::string_view line : measures.Wrap(text, box.GetWidth())) {
    // A last line that fits only in part is still drawn, and the clip cuts it.
    if (top >= box.GetBottom()) break;
    QRDrawTextLine(painter, measures, line, placement, box.GetX(), box.GetWidth(),
                   top + measures.Ascent());
    top += measures.LineHeight();
  }
  painter.RestoreClip();
}

void QRDrawBackground(VPainter& painter, const CQR_FontInfo& font, bool isSecond,
                      const VRect& box) {
  constexpr int32_t kWhite = 0xFFFFFF;
  const bool hasSecond = isSecond && font.secondBackground != kQRNoColor;
  const int32_t ground = hasSecond ? font.secondBackground : font.background;
  // White is left to the paper.
  if (ground == kWhite) return;
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColor(ground);
  painter.PaintRectCoords(box.GetX(), box.GetY(), box.GetWidth(), box.GetHeight());
}

void QRDrawBorders(VPainter& painter, const QRBorderSet& borders, const VRect& box) {
  const int32_t left = box.GetX(), top = box.GetY(), right = box.GetRight(),
                bottom = box.GetBottom();
  const auto draw = [&](QRBorderPlace place, int32_t x1, int32_t y1, int32_t x2, int32_t y2) {
    // A width of 0 means no border on this side.
    const double width = QRBorderWidth(borders[place].kind);
    if (width == 0) return;
    const int32_t color = borders[place].color;
    painter.SetLineWidth(width);
    painter.SetLineColor(color == kQRDefaultColor ? 0 : color);
    painter.DrawLine(x1, y1, x2, y2);
  };
  painter.SetLinePattern(kPatternSolid);
  draw(kQRLeft, left, top, left, bottom);
  draw(kQRRight, right, top, right, bottom);
  draw(kQRTop, left, top, right, top);
  draw(kQRBottom, left, bottom, right, bottom);
  painter.SetLineWidth(1);
}

// --- Marks in texts ---

std::string QRReplaceMarks(std::string_view text, std::string_view value) {
  constexpr std::string_view kPage = "<Page>", kDate = "<Date>", kTime = "<Time>",
                             kValue = "<Value>";
  DateTimeRec now;
  // Read once, so that date and time within a text belong together.
  GetTime(&now);
  std::string replaced;
  while (!text.empty()) {
    const auto takes = [&](std::string_view mark) {
      if (!text.starts_with(mark)) return false;
      text.remove_prefix(mark.size());
      return true;
    };
    if (takes(kPage)) {
      replaced += kQRPageMark;
    } else if (takes(kDate)) {
      PStr<255> date;
      FormatDate({now.day, now.month, now.year}, date, kNumericDate);
      replaced += date.View();
    } else if (takes(kTime)) {
      PStr<255> time;
      // In seconds since midnight, without the odd ones: 14:30 is 52200.
      FormatTime(now.hour * 3600 + now.minute * 60, time, kHoursMinutes);
      replaced += time.View();
    } else if (takes(kValue)) {
      std::ranges::copy_if(value, std::back_inserter(replaced),
                           [](char character) { return character != kQRPageMark; });
    } else {
      if (text.front() != kQRPageMark) replaced += text.front();
      text.remove_prefix(1);
    }
  }
  return replaced;
}

// Comes after QRReplaceMarks, once for each sheet, as the number differs there.
std::string QRReplacePageMark(std::string_view text, std::string_view page) {
  std::string replaced;
  for (const char character : text) {
    if (character == kQRPageMark)
      replaced += page;
    else
      replaced += character;
  }
  return replaced;
}

}  // namespace zv
