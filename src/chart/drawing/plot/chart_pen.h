// Styles as pen, pattern and colour of the current port.
#pragma once

#include "chart/drawing/chart_settings.h"

namespace zv {

// Lines through the middles of pixels have the style's exact width. Lines that show data are a
// pixel wide at least. Answers the whole pixels of the pen.
int UseLine(const LineStyle& line, bool isData = false);
double ExactWidth(const LineStyle& line, bool isData = false);

// Sets the colour; the answer is the pattern. `shade`: 1 lighter, -1 darker.
Pattern UseFill(const FillRecord& fill, int shade = 0);

// Everything back to normal: a black pen on white, as charts begin.
class StChartPen {
 public:
  StChartPen();
  ~StChartPen();
  StChartPen(const StChartPen&) = delete;
  StChartPen& operator=(const StChartPen&) = delete;

 private:
  PenState fPen;
  RGBColor fFore, fBack;
};

}  // namespace zv
