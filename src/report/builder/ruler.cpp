/*
 * Paints a strip with a ground, a line at its lower edge, and ticks and numbers from the scale
 * that the unit picks. Height and numbers go by the same small font, so a strip of
 * ReportRulerHeight has room for a line of text and the ticks.
 */
#include "report/builder/ruler.h"

#include <array>
#include <string>

#include "report/outputs/report_text.h"

namespace zv {
namespace {

constexpr int32_t kGround = 0xF4F4F4, kInk = 0x707070, kEdge = 0xC8C8C8;

const CQR_FontInfo& RulerFont() {
  static const CQR_FontInfo font{.size = 9, .color = kInk};
  return font;
}

struct Scale {
  double step;      // between two numbers, in points
  int32_t number;   // that the first one shows
  int32_t ticks;    // of a step
  int32_t longOne;  // the tick that stands out; 0: none
};
constexpr std::array<Scale, 3> kScales = {{{50, 50, 5, 0}, {72 / 2.54, 1, 4, 2}, {72, 1, 8, 4}}};

}  // namespace

int32_t ReportRulerHeight() { return QRFont::Of(RulerFont()).LineHeight() + 5; }

void DrawReportRuler(VPainter& painter, const VRect& strip, int32_t left, int32_t unit) {
  const Scale& scale = kScales[static_cast<size_t>(unit)];
  const QRFont& font = QRFont::Of(RulerFont());
  const int32_t bottom = strip.GetBottom() - 1;
  painter.SaveClip();
  painter.ClipToRect(strip, true);
  painter.SetFillPattern(kPatternSolid);
  painter.SetFillColor(kGround);
  painter.PaintRectCoords(strip.GetX(), strip.GetY(), strip.GetWidth(), strip.GetHeight());
  painter.SetLinePattern(kPatternSolid);
  painter.SetLineWidth(1);
  painter.SetLineColor(kEdge);
  painter.DrawLine(strip.GetX(), bottom, strip.GetRight(), bottom);
  painter.SetLineColor(kInk);
  QRSetFont(painter, RulerFont());
  // Each place is reckoned from 0, so rounding doesn't add up: at four ticks a centimetre, tick 3
  // lies at 21 and tick 4 at 28.
  for (int32_t tick = 0;; ++tick) {
    const int32_t x = left + static_cast<int32_t>(tick * scale.step / scale.ticks);
    if (x > strip.GetRight()) break;
    const int32_t within = tick % scale.ticks;
    if (tick > 0 && within == 0) {
      const std::string number = std::to_string(tick / scale.ticks * scale.number);
      // The box is 40 wide and begins 20 before the tick, which centres the number on it.
      QRDrawTextLine(painter, font, number, kQRPlaceCenter, x - 20, 40,
                     strip.GetY() + 1 + font.Ascent());
    } else if (tick > 0) {
      // `within` isn't 0 here, so a scale whose longOne is 0 has short ticks alone.
      const int32_t length = within == scale.longOne ? 5 : 3;
      painter.DrawLine(x, bottom - 1 - length, x, bottom - 2);
    }
  }
  painter.RestoreClip();
}

}  // namespace zv
