/*
 * Gives the pattern a fill is drawn with, and turns a format's text into a record that also
 * carries the number of a named format.
 */
#include "chart/drawing/chart_settings.h"

#include <algorithm>
#include <cstdlib>

#include "resources/app/startup.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {

Pattern FillRecord::Ink() const {
  if (kind == kPatternStyle) return pattern;
  Pattern ink;
  std::ranges::fill(ink.pat, IsSolid() ? 0xFF : 0);
  return ink;
}

ValueFormat FormatFromText(std::string text) {
  constexpr int16_t kFirstDate = 19, kFirstTime = 25, kLast = 29;
  constexpr size_t kLongest = 255;
  if (text.size() > kLongest) text.resize(kLongest);
  ValueFormat format{.text = std::move(text)};
  if (format.text.empty()) return format;
  for (int16_t item = kFirstDate; item <= kLast; ++item) {
    if (GetIndexedString(kChartFormatTexts[item]) != std::string_view(format.text)) continue;
    auto& code = item < kFirstTime ? format.date : format.time;
    // Item 19 becomes date 1 and item 24 date 6; item 25 becomes time 1 and item 29 time 5.
    code = static_cast<uint8_t>(item - (item < kFirstTime ? kFirstDate : kFirstTime) + 1);
    break;
  }
  return format;
}

}  // namespace zv
