// Texts of a chart: how values read, how large a text is, and its drawing.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "chart/drawing/chart_data.h"
#include "chart/drawing/chart_settings.h"
#include "platform/draw/draw_port.h"

namespace zv {

// One line each.
std::string NumberText(double number, const ValueFormat& format);
std::string DayText(int32_t day, const ValueFormat& format);
std::string ValueText(const ChartValueList& values, size_t index, const ValueFormat& format);
// A place on a scale: powers of ten on logarithmic ones, dates on those of dates.
std::string ScaleText(uint8_t scaleKind, double place, const ValueFormat& format);
// "12.5%"
std::string PercentText(double part, double whole);

enum class Side : int8_t { kLeft = -1, kMiddle = 0, kRight = 1 };

struct ChartText {
  std::string text;  // '\r' between lines
  FontRecord font;
  uint8_t orientation = kHorizontalText;
  Side side = Side::kMiddle;  // where its lines stand in the box
  Rect box{};

  int Width() const { return box.right - box.left; }
  int Height() const { return box.bottom - box.top; }
  void MoveTo(double left, double top);
};

// Inside, texts are measured alike whatever port is current, and if none is.
class StMeasuring {
 public:
  StMeasuring();

 private:
  StPort fPort;
};

void UseFont(const FontRecord& font);  // in the current port, with its colour
int LineHeight(const FontRecord& font);
int WidthOfText(std::string_view text, const FontRecord& font);
constexpr std::string_view kMoreText = "\xC9";                            // "..." in one character
std::string CutText(std::string text, const FontRecord& font, int room);  // ends with that then

// A text with its size, at 0, 0. Wrapped ones are no wider than `room`, unless a word is.
ChartText LayText(std::string text, const FontRecord& font, uint8_t orientation, int room = 32767);

// The title of an axis. What has no room there is wrapped or, where it is turned, cut.
struct TitleRoom {
  int width = 32767, height = 32767;
};
ChartText LayTitle(const AxisTitle& title, const TitleRoom& room);

void DrawChartText(const ChartText& text, Point offset);

}  // namespace zv
