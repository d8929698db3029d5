/*
 * Turns the numbers that methods give for patterns, colours, widths and text styles into optional
 * values, in which nothing means that the number asks for no change or isn't valid. StyleOfPattern
 * and PatternOfStyle share one numbering, so the code read from a style can be given back. The
 * Wanted functions gather the values for a whole fill, line or text.
 */
#include "chart/commands/look_codes.h"

#include <algorithm>

namespace zv {
namespace {

enum PatternCode : int32_t { kNoPattern = 1, kClearPattern = 2, kSolidPattern = 3, kFirstOfPage };

std::optional<uint32_t> ColourOf(int32_t colour) {
  constexpr uint32_t kParts = 0xFFFFFF;
  // A negative number leaves the colour alone. Otherwise the top byte is dropped: 0x01FF0000
  // becomes 0xFF0000.
  return colour < 0 ? std::nullopt : std::optional(static_cast<uint32_t>(colour) & kParts);
}

std::optional<int16_t> Within(int32_t number, ChoiceRange range) {
  return range.Holds(number) ? std::optional(static_cast<int16_t>(number)) : std::nullopt;
}

}  // namespace

std::optional<LookValue> StyleOfPattern(int32_t pattern, const PagePatterns& patterns) {
  if (pattern == kNoPattern) return LookValue{.number = kNoStyle};
  if (pattern == kClearPattern) return LookValue{.number = kPlainStyle, .pattern = kEmptyFlag};
  if (pattern == kSolidPattern) return LookValue{.number = kPlainStyle, .pattern = kSolidFlag};
  // Code 4 is index 0 of the page's patterns, and the last code is 3 more than their number.
  if (pattern < kFirstOfPage || pattern >= kFirstOfPage + std::ssize(patterns)) return {};
  return LookValue{.number = kPatternStyle,
                   .pattern = patterns[static_cast<size_t>(pattern - kFirstOfPage)]};
}

int32_t PatternOfStyle(const LookValue& style, const PagePatterns& patterns) {
  if (style.number == kNoStyle) return kNoPattern;
  // A plain style with any pattern but the empty one reads as solid.
  if (style.number == kPlainStyle)
    return style.pattern == kEmptyFlag ? kClearPattern : kSolidPattern;
  // Finds the first match, so if the page holds a pattern twice, the lower code comes back.
  const auto found = std::ranges::find(patterns, style.pattern);
  return found == patterns.end() ? 0
                                 : kFirstOfPage + static_cast<int32_t>(found - patterns.begin());
}

void SetStyleOf(FillRecord& fill, const LookValue& style) {
  fill.kind = static_cast<uint8_t>(style.number);
  fill.pattern = style.pattern;
}

WantedLine WantedFillOf(int32_t pattern, int32_t colour, const PagePatterns& patterns) {
  return {.style = StyleOfPattern(pattern, patterns), .colour = ColourOf(colour), .width = {}};
}

WantedLine WantedLineOf(int32_t pattern, int32_t colour, double width,
                        const PagePatterns& patterns) {
  constexpr double kWidest = 16;
  WantedLine wanted = WantedFillOf(pattern, colour, patterns);
  // A width of 0 is set, while -1, 17 and NaN fail the test and leave the width. The fraction is
  // cut only after scaling, so parts of a pixel count as far as the unit allows.
  if (width >= 0 && width <= kWidest) wanted.width = static_cast<int16_t>(width * kPixelWidth);
  return wanted;
}

WantedText WantedTextOf(const ChartCall& call, int n) {
  return {.font = Within(call.Long(n), {1, INT16_MAX}),
          .size = Within(call.Long(n + 1), {4, UINT8_MAX}),
          .face = Within(call.Long(n + 2), {0, 31}),
          .colour = ColourOf(call.Long(n + 3))};
}

}  // namespace zv
