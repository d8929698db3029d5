/*
 * Turns values into strings of one line, and strings into measured boxes that can be placed and
 * drawn. A text usually goes through LayText, which sizes its box at 0, 0, then MoveTo, then
 * DrawChartText. Measuring sets font and colour in the current port and leaves them there, and
 * several helpers rely on the font set just before. Lines within a text are parted by '\r', which
 * is why values must not contain one.
 */
#include "chart/drawing/plot/chart_text.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "chart/drawing/plot/chart_calendar.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_smooth.h"
#include "platform/draw/quickdraw_text.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/value_text.h"
#include "toolbox/graphics/quickdraw/text_boxes.h"

namespace zv {
namespace {

// Control characters become spaces, '\r' among them, or ForLines would split the value. The cast
// keeps bytes from 0x80 up, negative where char is signed, from counting as controls.
std::string OneLine(PView text) {
  std::string line(text);
  std::ranges::replace_if(
      line, [](char c) { return static_cast<uint8_t>(c) < ' '; }, ' ');
  return line;
}

std::string TextOfDate(const DateRecord& date, const ValueFormat& format) {
  PStr<255> text;
  FormatDate(date, text, format.date);
  return OneLine(text);
}

std::string TextOfTime(double seconds, const ValueFormat& format) {
  PStr<255> text;
  // Clamped first, since converting a double beyond the range of int32_t is undefined.
  FormatTime(static_cast<int32_t>(std::clamp(seconds, -2e9, 2e9)), text, format.time);
  return OneLine(text);
}

int AscentOf(const FontRecord& font) {
  UseFont(font);
  FontInfo info;
  GetFontInfo(&info);
  return info.ascent;
}

// Calls `take` with each line.
template <class Take>
void ForLines(std::string_view text, Take take) {
  // Runs up to and including the size, so an empty text gives one empty line and "a\r" gives two.
  for (size_t start = 0; start <= text.size();) {
    const size_t end = std::min(text.find('\r', start), text.size());
    take(text.substr(start, end - start));
    start = end + 1;
  }
}

int LongestWord(std::string_view text) {
  int longest = 0;
  while (!text.empty()) {
    const size_t end = std::min(text.find(' '), text.size());
    longest = std::max<int>(longest, TextWidth(text.data(), 0, static_cast<int>(end)));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return longest;
}

std::string Wrapped(std::string_view text, int room) {
  // The room grows to the longest word if need be, so no word has to be split; the result may then
  // be wider than asked.
  room = std::max(room, LongestWord(text) + 1);
  std::string lines;
  while (!text.empty()) {
    const auto length = static_cast<size_t>(FindLineBreak(text, room));
    if (!lines.empty()) lines += '\r';
    lines += text.substr(0, length);
    // Spaces at a break go too, so the next line begins with its word.
    text.remove_prefix(length);
    while (!text.empty() && text.front() == ' ') text.remove_prefix(1);
  }
  return lines;
}

bool IsTurned(uint8_t orientation) {
  return orientation == kClockwiseText || orientation == kCounterClockwiseText;
}

}  // namespace

// --- Values ---

// What was computed has more digits than anybody reads: seven tell enough, and cents always show.
static double Readable(double number) {
  constexpr int kDigits = 7, kLeastDecimals = 2;
  if (number == 0 || !std::isfinite(number)) return number;
  // Digits before the point: 1234.5678 has 4, leaving 3 decimals, so it is shifted by 1000,
  // rounded and becomes 1234.568. 12345678.987 has 8 and still keeps two decimals, 12345678.99.
  // For 0.000123 the count is -3, which gives small numbers their seven digits as well.
  const int before = static_cast<int>(std::floor(std::log10(std::abs(number)))) + 1;
  const double shift = std::pow(10, std::max(kDigits - before, kLeastDecimals));
  const double shifted = number * shift;
  // Shifting a huge number can overflow to infinity; it then stays as it is.
  return std::isfinite(shifted) ? std::round(shifted) / shift : number;
}

std::string NumberText(double number, const ValueFormat& format) {
  PStr<255> text;
  // With a pattern the number goes on unrounded, both as text and as itself.
  FormatReal(format.text.empty() ? Readable(number) : number, text);
  if (!format.text.empty()) FormatWithPattern(text, format.text, number);
  return OneLine(text);
}

std::string DayText(int32_t day, const ValueFormat& format) {
  return TextOfDate(DateOfChartDay(day), format);
}

std::string ValueText(const ChartValueList& values, size_t index, const ValueFormat& format) {
  if (values.HasDates()) return TextOfDate(values.Date(index), format);
  if (values.Type() == kTimeValues) return TextOfTime(values.Number(index), format);
  if (!values.HasTexts()) {
    if (values.Type() != kBooleanValues) return NumberText(values.Number(index), format);
    PStr<255> text;
    BooleanToText(values.Number(index) != 0, text);
    return OneLine(text);
  }
  constexpr size_t kLongest = 255;
  const std::string_view text = values.Text(index).substr(0, kLongest);
  if (format.text.empty()) return OneLine(text);
  PStr<255> formatted(text);
  ApplyTextFormat(formatted, format.text);
  return OneLine(formatted);
}

std::string ScaleText(uint8_t scaleKind, double place, const ValueFormat& format) {
  // Clamped before the cast; a day this late lies in year 30116, which still fits the 16 bits of a
  // date.
  constexpr double kLastDay = 11'000'000;
  if (scaleKind == kDateScale)
    return DayText(static_cast<int32_t>(std::clamp(place, 1.0, kLastDay)), format);
  return NumberText(scaleKind == kLogarithmicScale ? std::pow(10, place) : place, format);
}

std::string PercentText(double part, double whole) {
  // Written so that a whole that is not a number ends here too, along with 0 and negative ones.
  if (!(whole > 0)) return "0%";
  std::array<char, 64> digits;
  const int length = std::snprintf(digits.data(), digits.size(), "%.2f", part / whole * 100);
  std::string text(digits.data(), static_cast<size_t>(std::max(length, 0)));
  // Two decimals always leave a point, which stops the erasing: "12.50" becomes "12.5", and
  // "100.00" becomes "100." and then "100". The separator of the settings comes in last, because
  // the test looks for '.'.
  text.erase(text.find_last_not_of('0') + 1);
  if (!text.empty() && text.back() == '.') text.pop_back();
  std::ranges::replace(text, '.', gSettings.decimalSeparator);
  return text + '%';
}

// --- Sizes ---

namespace {

CGrafPtr MeasuringPort() {
  static CGrafPtr port = CreateNewPort();
  return port;
}

}  // namespace

StMeasuring::StMeasuring() : fPort(MeasuringPort()) {}

void ChartText::MoveTo(double left, double top) {
  // Rounds to the nearest pixel and stays within the 16 bits of a Rect. The box is shifted by the
  // difference from where it is, so its size stays and moving twice doesn't add up.
  const auto pixel = [](double place) {
    return static_cast<int>(std::clamp(std::floor(place + 0.5), -30000.0, 30000.0));
  };
  OffsetRect(&box, pixel(left) - box.left, pixel(top) - box.top);
}

void UseFont(const FontRecord& font) {
  TextFont(font.font);
  TextSize(font.size);
  TextFace(font.face & 0xFF);
  const RGBColor colour = ColourOfPacked(font.colour);
  RGBForeColor(&colour);
}

int LineHeight(const FontRecord& font) {
  UseFont(font);
  FontInfo info;
  GetFontInfo(&info);
  return info.ascent + info.descent;
}

int WidthOfText(std::string_view text, const FontRecord& font) {
  UseFont(font);
  return TextWidth(text.data(), 0, static_cast<int>(text.size()));
}

std::string CutText(std::string text, const FontRecord& font, int room) {
  if (WidthOfText(text, font) <= room) return text;
  // One character stays however small the room, so the result can still be wider than it.
  while (text.size() > 1 && WidthOfText(text + std::string(kMoreText), font) > room)
    text.pop_back();
  return text + std::string(kMoreText);
}

ChartText LayText(std::string text, const FontRecord& font, uint8_t orientation, int room) {
  constexpr uint8_t kLastOrientation = kWrappedText;
  ChartText laid{.text = std::move(text), .font = font, .orientation = orientation};
  // An empty text keeps an empty box, which DrawChartText skips.
  if (laid.text.empty() || orientation > kLastOrientation) {
    laid.text.clear();
    return laid;
  }
  // Also sets the font: Wrapped and the loop over the lines measure with TextWidth in whatever
  // font the port has.
  const int lineHeight = LineHeight(font);
  if (orientation == kWrappedText && WidthOfText(laid.text, font) > room)
    laid.text = Wrapped(laid.text, std::max(room - 6, 1));
  int width = 0, lines = 0;
  ForLines(laid.text, [&](std::string_view line) {
    width = std::max<int>(width, TextWidth(line.data(), 0, static_cast<int>(line.size())));
    ++lines;
  });
  int height = lines * lineHeight;
  // One line height for each character, so 5 of them at 12 pixels are 60 high.
  if (orientation == kStackedText) {
    width = CharWidth('M');
    height = lineHeight * static_cast<int>(laid.text.size());
  } else if (IsTurned(orientation)) {
    // Turned text is a single line, so breaks become spaces, and its length becomes the height of
    // the box.
    std::ranges::replace(laid.text, '\r', ' ');
    height = WidthOfText(laid.text, font) + 2;
    width = lineHeight;
  }
  SetRect(&laid.box, 0, 0, std::min(width, 30000), std::min(height, 30000));
  return laid;
}

ChartText LayTitle(const AxisTitle& title, const TitleRoom& room) {
  const FontRecord& font = title.font;
  std::string text = title.text;
  if (IsTurned(title.orientation)) {
    text = CutText(std::move(text), font, room.height);
  } else if (title.orientation == kStackedText) {
    // As many characters as fit and one more: 100 pixels at a line height of 12 keep 9.
    text.resize(std::min(text.size(), static_cast<size_t>(room.height / LineHeight(font) + 1)));
  } else if (WidthOfText(text, font) > room.width) {
    // Wrapping is tried first but counts only if it fits both ways; a long word can make it too
    // wide. Otherwise the title stays on one line and is cut.
    ChartText wrapped = LayText(text, font, kWrappedText, room.width);
    if (wrapped.Width() <= room.width && wrapped.Height() <= room.height) return wrapped;
    text = CutText(std::move(text), font, room.width);
  }
  return LayText(std::move(text), font, title.orientation);
}

// --- Drawing ---

void DrawChartText(const ChartText& text, Point offset) {
  if (text.text.empty()) return;
  // Both calls also set font and colour in the port, which the drawing below needs.
  const int ascent = AscentOf(text.font), lineHeight = LineHeight(text.font);
  Rect box = text.box;
  OffsetRect(&box, offset.h, offset.v);
  if (IsTurned(text.orientation)) {
    // The right and bottom edges lie outside the box, so the middle of pixels 10 to 19 is 14.5.
    DrawTurnedText(
        text.text,
        text.orientation == kClockwiseText ? TextTurn::kClockwise : TextTurn::kCounterClockwise,
        {(box.left + box.right - 1) / 2.0, (box.top + box.bottom - 1) / 2.0});
    return;
  }
  const int width = box.right - box.left;
  int baseline = box.top + ascent;
  const auto drawLine = [&](std::string_view line, Side side) {
    // Negative where a line is wider than the box, which then sticks out on both sides if centred.
    const int length = static_cast<int>(line.size()),
              free = width - TextWidth(line.data(), 0, length);
    MoveTo(box.left + (side == Side::kLeft ? 0 : side == Side::kRight ? free : free / 2), baseline);
    DrawText(line.data(), 0, length);
    baseline += lineHeight;
  };
  if (text.orientation != kStackedText)
    return ForLines(text.text, [&](std::string_view line) { drawLine(line, text.side); });
  for (size_t i = 0; i < text.text.size(); ++i)
    drawLine(std::string_view(text.text).substr(i, 1), Side::kMiddle);
}

}  // namespace zv
