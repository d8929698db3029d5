// How methods name patterns, and which values of lines and texts they can give.
#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <optional>

#include "chart/document/objects/common_looks.h"
#include "chart/editor/chart_call.h"

namespace zv {

using PagePatterns = std::array<Pattern, kChartPatterns>;

// 1 none, 2 clear, 3 solid, 4 to 36 those of the page. Nothing: there is no such pattern.
std::optional<LookValue> StyleOfPattern(int32_t pattern, const PagePatterns& patterns);
int32_t PatternOfStyle(const LookValue& style, const PagePatterns& patterns);  // 0: none of these
void SetStyleOf(FillRecord& fill, const LookValue& style);

// What a method wants to change of a line or a fill; what it leaves is nothing.
struct WantedLine {
  std::optional<LookValue> style;
  std::optional<uint32_t> colour;
  std::optional<int16_t> width;
  bool IsNothing() const { return !style && !colour && !width; }
};
WantedLine WantedFillOf(int32_t pattern, int32_t colour, const PagePatterns& patterns);
WantedLine WantedLineOf(int32_t pattern, int32_t colour, double width,
                        const PagePatterns& patterns);

// The same for the style of a text.
struct WantedText {
  std::optional<int16_t> font, size, face;
  std::optional<uint32_t> colour;
  bool IsNothing() const { return !font && !size && !face && !colour; }
};
WantedText WantedTextOf(const ChartCall& call, int n);  // in four parameters

}  // namespace zv
