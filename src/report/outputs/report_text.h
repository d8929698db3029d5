// Measures, wraps and draws the texts of reports, in the same way on paper and in the designer.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "report/model/report_document.h"
#include "toolbox/graphics/painter/painter.h"

namespace zv {

VPainter& QRSharedMeasuringPainter();

// A font with its measures, which are kept as long as the program runs.
class QRFont {
 public:
  static const QRFont& Of(const CQR_FontInfo& font);

  int16_t LineHeight() const { return fLineHeight; }
  int16_t Ascent() const { return fAscent; }
  int32_t WidthOf(std::string_view line) const;
  // Lines end at returns, else at blanks, else inside a word. An empty text has none.
  std::vector<std::string_view> Wrap(std::string_view text, int32_t width) const;
  // Of the widest line, where only returns end lines.
  int32_t WidthOfLines(std::string_view text) const;

 private:
  explicit QRFont(const CQR_FontInfo& font);

  CQR_FontInfo fFont;
  int16_t fLineHeight = 0, fAscent = 0;
  std::array<int16_t, 256> fWidths{};
  bool fHasWidths = false;  // else characters may have two bytes
};

void QRSetFont(VPainter& painter, const CQR_FontInfo& font);  // with its colour
// `baseline`: of the line. The font has been set.
void QRDrawTextLine(VPainter& painter, const QRFont& font, std::string_view line,
                    QRPlacement placement, int32_t left, int32_t width, int32_t baseline);
// From the top, as many lines as begin in there; what stands out is cut.
void QRDrawTextInBox(VPainter& painter, const CQR_FontInfo& font, std::string_view text,
                     QRPlacement placement, const VRect& box);

void QRDrawBackground(VPainter& painter, const CQR_FontInfo& font, bool isSecond, const VRect& box);
void QRDrawBorders(VPainter& painter, const QRBorderSet& borders, const VRect& box);

// Stands in headings, totals, and texts of pages for what only the page knows.
constexpr char kQRPageMark = '\x02';
// Puts what they stand for in place of "<Date>", "<Time>", "<Value>" and, by the mark, "<Page>".
std::string QRReplaceMarks(std::string_view text, std::string_view value = {});
std::string QRReplacePageMark(std::string_view text, std::string_view page);

}  // namespace zv
