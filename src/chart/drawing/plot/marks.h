// All that a chart draws, as a list from far to near. Drawing, presses, handles and tips read it.
//
// Places are between pixels; whole numbers are the middles of pixels. They count from the top left
// of the plot.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <vector>

#include "chart/drawing/chart_record.h"
#include "chart/drawing/plot/chart_text.h"
#include "platform/draw/draw_smooth.h"

namespace zv {

enum class MarkShape : uint8_t {
  kBox,   // top left and bottom right
  kOval,  // in that box
  kPolygon,
  kLines,    // from corner to corner
  kDots,     // a marker at each corner
  kPicture,  // of the series, in a box
  kText,
};

enum class DotShape : uint8_t { kSquare, kCircle, kStar };

struct ChartMark {
  MarkShape shape = MarkShape::kBox;
  ChartPart part;        // what a press selects; none: it goes through
  ChartPart look;        // whose fill and line it has; none: those of `part`
  int32_t category = 0;  // from 1, of a single value or of the first corner; 0: of none
  int32_t series = 0;    // from 1, for tips; 0: it has none
  bool hasRow = false;   // each corner is a value: the categories follow one another
  bool fills = true, frames = true;
  bool isSide = false;      // of a solid whose front stands for the value
  bool isData = false;      // its line is a pixel wide at least
  int8_t shade = 0;         // 1 lighter, -1 darker than its fill
  int16_t shadeUnless = 0;  // the style (from 1) that must have the same fill; 0: always
  DotShape dot = DotShape::kSquare;
  int16_t dotSize = 3;            // from the middle to the side
  uint32_t first = 0, count = 0;  // corners
  int32_t text = -1;              // in `texts`
};

struct ChartPlan {
  Rect plot{};    // top and left are 0
  Rect bounds{};  // of all marks
  Rect legend{};
  bool isHorizontal = false;
  std::vector<ExactPoint> corners;
  std::vector<ChartText> texts;
  std::vector<ChartMark> marks;

  ChartMark& Add(MarkShape shape, ChartPart part, std::span<const ExactPoint> points);
  ChartMark& Add(MarkShape shape, ChartPart part, std::initializer_list<ExactPoint> points) {
    return Add(shape, part, std::span(points.begin(), points.size()));
  }
  ChartMark& AddText(ChartPart part, ChartText text);

  std::span<const ExactPoint> CornersOf(const ChartMark& mark) const {
    return std::span(corners).subspan(mark.first, mark.count);
  }
};

// What the marks cover, lines included.
Rect BoundsOfMarks(const ChartPlan& plan, const ChartSettings& settings, bool inSpace);

void DrawMarks(const ChartPlan& plan, const ChartSettings& settings, bool inSpace, Point offset);
void DrawMarkHandles(const ChartPlan& plan, ChartPart part, Point offset);

// The nearest mark of the list's end that has the point.
ChartPart PartAtPoint(const ChartPlan& plan, ExactPoint at);
std::optional<ChartPoint> ValueAtPoint(const ChartPlan& plan, ExactPoint at);

}  // namespace zv
