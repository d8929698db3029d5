// How a chart looks: plain values that dialogs, menus and methods change. ChartRecord::Layout makes
// a change show.
//
// Texts are in the program's character set and have at most 255 characters. Places and numbers of
// choices are those of stored charts.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "platform/draw/draw_types.h"

namespace zv {

// --- Styles ---

enum StyleKind : uint8_t { kNoStyle = 0, kPlainStyle = 1, kPatternStyle = 2 };

constexpr uint32_t PackedColour(const RGBColor& colour) {  // 0x00BBGGRR
  return static_cast<uint32_t>(colour.blue >> 8) << 16 | (colour.green & 0xFF00u) | colour.red >> 8;
}
constexpr RGBColor ColourOfPacked(uint32_t colour) {
  const auto part = [&](int shift) {
    return static_cast<uint16_t>((colour >> shift & 0xFF) * 257);
  };
  return {part(0), part(8), part(16)};
}

// What plain styles have in place of a pattern: a flag in the first two bytes.
constexpr Pattern kSolidFlag = {{10000 >> 8, 10000 & 0xFF}};
constexpr Pattern kEmptyFlag = {};

struct FillRecord {
  uint8_t kind = kPlainStyle;
  uint8_t spare = 0;    // kept for others
  uint32_t colour = 0;  // packed
  Pattern pattern = kEmptyFlag;

  bool IsDrawn() const { return kind != kNoStyle; }
  bool IsSolid() const { return kind == kPlainStyle && (pattern.pat[0] || pattern.pat[1]); }
  Pattern Ink() const;  // all set, all clear, or the pattern itself
  bool operator==(const FillRecord&) const = default;

  static constexpr FillRecord Solid(uint32_t packed) {
    return {kPlainStyle, 0, packed, kSolidFlag};
  }
};

constexpr int16_t kPixelWidth = 1024;  // of lines
constexpr int16_t kHairline = 256;

struct LineStyle : FillRecord {
  int16_t width = kHairline;

  bool operator==(const LineStyle&) const = default;

  static constexpr LineStyle Solid(uint32_t packed = 0, int16_t width = kHairline) {
    return {FillRecord::Solid(packed), width};
  }
};

struct FontRecord {
  int16_t font = 1, size = 9;
  int16_t face = 0;
  uint32_t colour = 0;  // packed
  bool operator==(const FontRecord&) const = default;
};

// A format with a name of its own also has a number: dates 1 to 6, times 1 to 5.
struct ValueFormat {
  uint8_t date = 0, time = 0;
  std::string text;  // empty: as such values usually look
  bool operator==(const ValueFormat&) const = default;
};

// Recognises the named formats.
ValueFormat FormatFromText(std::string text);

// --- Axes ---

enum ScaleKind : uint8_t { kLinearScale = 0, kLogarithmicScale = 1, kDateScale = 2 };
enum DateUnit : int16_t { kDayUnit = 2, kWeekUnit = 3, kMonthUnit = 4, kYearUnit = 5 };

// Limits of logarithmic scales are exponents of ten, those of date scales day numbers.
struct ChartAxisScale {
  uint8_t kind = kLinearScale;
  bool autoMinimum = true, autoMaximum = true, autoMinorStep = true, autoMajorStep = true;
  double dataMinimum = 0, dataMaximum = 1;  // of what the chart shows
  double minimum = 0, maximum = 1;
  double minorStep = 0.2, majorStep = 1;
  int16_t minorUnit = 1, majorUnit = 1;  // DateUnit
  double pixelsPerUnit = 0;
};

struct GridLines {
  bool shown = false;
  uint8_t spare = 0;
  LineStyle line = LineStyle::Solid();
};

enum LabelOrientation : uint8_t {
  kHorizontalText = 0,
  kStackedText = 1,
  kClockwiseText = 2,         // reads from top to bottom
  kCounterClockwiseText = 3,  // reads from bottom to top
  kAlternateRows = 4,
  kWrappedText = 5,
};

struct AxisLabels {
  uint8_t position = 1;  // 0 hidden, 1 below or left of the plot, 2 above or right of it
  uint8_t orientation = kHorizontalText;
  FontRecord font;
  ValueFormat format;
};

struct AxisTitle {
  uint8_t position = 0;  // as above
  uint8_t orientation = kHorizontalText;
  FontRecord font;
  std::string text;
};

enum ChartAxisNumber : int16_t { kCategoryAxis = 0, kValueAxis = 1, kSeriesAxis = 2 };

struct ChartAxis {
  uint8_t minorTicks = 0, majorTicks = 3;  // 0 none, 1 inside, 2 outside, 3 both
  LineStyle line = LineStyle::Solid();
  bool reversed = false;
  uint8_t isSetByHand = 0;  // 5: the crossing stays when the scale changes
  // The value at which the category axis crosses the value axis; there, the number of the category.
  double crossing = 0;
  bool autoLabelStep = true;
  uint8_t labelStep = 1;  // every so many categories or series have a label
  AxisLabels labels;
  AxisTitle title;
  GridLines minorGrid, majorGrid;
};

// --- Around the marks ---

struct LegendEntry {
  std::string text;
  bool isOwnText = false;  // stays when the names of the data change
};

struct ChartLegend {
  bool shown = false;
  bool isColumn = true;
  bool reversed = false;
  bool sampleAfterText = false;
  uint8_t across = 3;  // 0 where the user put it, 1 left of the chart, 2 centred, 3 right of it
  uint8_t down = 2;    // 1 above, 2 at the top, 3 centred, 4 at the bottom, 5 below
  Rect box{};          // from the top left of the plot
  LineStyle frame = LineStyle::Solid();
  FillRecord fill;
  FontRecord font;
  int16_t marginH = 8, marginV = 8;
  int16_t sampleSize = 16;           // as high as the font, once it is laid out
  std::vector<LegendEntry> entries;  // of each series; of pies each category
};

enum LabelContent : uint8_t {
  kValueContent = 0,
  kPercentContent = 1,
  kCategoryContent = 2,
  kValueAndPercentContent = 3,
  kCategoryAndPercentContent = 4,
};

struct ValueLabels {
  // 0 none, 1 above, 2 below, 3 inside at the top, 4 in the middle, 5 inside at the bottom, 6 on
  // the axis; of pies 7 on the rim; of points 8 left, 9 right, 10 below.
  uint8_t position = 0;
  uint8_t content = kValueContent;
  uint8_t orientation = kHorizontalText;
  uint8_t spare = 0;
  ValueFormat format;
};

struct DataTips {
  enum Contents : uint8_t { kCategory = 1, kSeries = 2, kValue = 4 };
  enum Mode : uint8_t { kNever = 0, kAlways = 1, kWithCommandKey = 2 };
  uint8_t contents = kCategory | kSeries | kValue;
  uint8_t option = 1;  // kept for methods, without effect
  uint8_t mode = kNever;
  uint8_t display = 0;  // 0 value, 1 per cent, 2 both
  ValueFormat format;
  ValueFormat xFormat;  // of points in a plane
  std::string method;   // at most 15 characters; called when a tip shows
};

// Of a series; of pies of a category. In space the faces follow in groups: first the main face of
// every series, then the second face of each ...
struct SeriesStyle {
  FillRecord fill = FillRecord::Solid(0);
  LineStyle line = LineStyle::Solid();
  FillRecord labelFill;
  FontRecord labelFont;
  int16_t pulledOut = 0;                       // slices: per cent of the radius
  std::shared_ptr<const std::string> picture;  // of picture charts; null: the usual one
};

struct ChartWall {
  LineStyle line = LineStyle::Solid();
  FillRecord fill;
};

struct ChartSettings {
  ChartAxisScale scale;   // of the value axis
  ChartAxisScale xScale;  // of the other one, in charts of points
  std::array<ChartAxis, 3> axes;
  bool categoriesOnTicks = false, seriesOnTicks = false;  // else between two of them
  ChartLegend legend;
  ValueLabels valueLabels;
  DataTips tips;
  std::vector<SeriesStyle> styles;
  std::vector<int32_t> options;  // of the kind, in the order of its table (kind_options.h)

  // In a plane.
  int16_t depthH = 0, depthV = 0;  // -100 to 100
  LineStyle plotLine = LineStyle::Solid();
  FillRecord plotFill;

  // In space, degrees as 16.16.
  Fixed rotation = 25 << 16, elevation = 10 << 16;
  std::array<ChartWall, 3> walls;  // back, left, floor
};

}  // namespace zv
