/*
 * Puts line and fill styles into the current port as colour, pattern and pen width. UseLine sets
 * all three, while UseFill sets only the colour and leaves the pattern to its caller. StChartPen
 * saves pen and colours before it resets them and puts them back at its end, so the same port must
 * be current then.
 */
#include "chart/drawing/plot/chart_pen.h"

#include <algorithm>
#include <cstdlib>

#include "chart/drawing/chart_palette.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_smooth.h"

namespace zv {

double ExactWidth(const LineStyle& line, bool isData) {
  constexpr double kThinnest = 0.125;
  const double width = std::abs(static_cast<double>(line.width)) / kPixelWidth;
  // Even a width of 0 gives an eighth of a pixel.
  return std::max(width, isData ? 1 : kThinnest);
}

int UseLine(const LineStyle& line, bool isData) {
  const Pattern ink = line.Ink();
  const RGBColor colour = ColourOfPacked(line.colour);
  PenPat(&ink);
  RGBForeColor(&colour);
  return SetExactPen(ExactWidth(line, isData));
}

Pattern UseFill(const FillRecord& fill, int shade) {
  const uint32_t packed = shade > 0   ? LighterColour(fill.colour)
                          : shade < 0 ? DarkerColour(fill.colour)
                                      : fill.colour;
  const RGBColor colour = ColourOfPacked(packed);
  RGBForeColor(&colour);
  return fill.Ink();
}

StChartPen::StChartPen() {
  constexpr RGBColor kBlack{}, kWhite{0xFFFF, 0xFFFF, 0xFFFF};
  GetPenState(&fPen);
  GetForeColor(&fFore);
  GetBackColor(&fBack);
  PenNormal();
  RGBForeColor(&kBlack);
  RGBBackColor(&kWhite);
}

StChartPen::~StChartPen() {
  SetPenState(&fPen);
  RGBForeColor(&fFore);
  RGBBackColor(&fBack);
}

}  // namespace zv
