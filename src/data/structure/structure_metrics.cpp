/*
 * Measures text for the plan of a structure. Each measurement sets the font in a port made for it,
 * so that the port being drawn to keeps its own. The common measures are taken once and kept,
 * while names are measured at each call.
 */
#include "data/structure/structure_metrics.h"

#include "platform/draw/draw_port.h"
#include "platform/draw/fonts.h"
#include "platform/draw/quickdraw_text.h"

namespace zv {
namespace {

constexpr int16_t kFont = 1, kSize = 12;

// The measures are those of the screen, whatever is being drawn.
class StMeasuring {
 public:
  explicit StMeasuring(uint8_t face) {
    TextFont(kFont);
    TextSize(kSize);
    TextFace(face);
  }
  ~StMeasuring() { DisposePort(fPort); }
  StMeasuring(const StMeasuring&) = delete;
  StMeasuring& operator=(const StMeasuring&) = delete;

 private:
  // Has to be declared before fBefore, which is built from it.
  const CGrafPtr fPort = CreateNewPort();
  const StPort fBefore{fPort};
};

StructureMetrics Measure() {
  constexpr int16_t kPadding = 4, kMargin = 6;
  const StMeasuring measuring(kFacePlain);
  FontInfo info;
  GetFontInfo(&info);
  // Ascent 12, descent 3 and leading 1 make a row of 16 and a title of 24.
  const auto line = static_cast<int16_t>(info.ascent + info.descent + info.leading);
  return {.font = kFont,
          .size = kSize,
          .titleHeight = static_cast<int16_t>(line + 2 * kPadding),
          .rowHeight = line,
          .lineHeight = line,
          .margin = kMargin};
}

}  // namespace

const StructureMetrics& ComputeStructureMetrics() {
  static const StructureMetrics metrics = Measure();
  return metrics;
}

int16_t MeasureStructureText(PView text, uint8_t face) {
  const StMeasuring measuring(face);
  return StringWidth(PStr<255>(text));
}

}  // namespace zv
