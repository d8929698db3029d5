// Colours for series: clear ones, which differ in lightness too, so that they differ in grey.
#pragma once

#include <cstddef>
#include <cstdint>

namespace zv {

// Packed, for series 0 and following; they never end.
uint32_t SeriesColour(size_t series);

// A quarter lighter or a fifth darker: faces that look up, or to the side.
uint32_t LighterColour(uint32_t packed);
uint32_t DarkerColour(uint32_t packed);

}  // namespace zv
