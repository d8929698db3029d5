/*
 * Gives a series its colour from a table of ten, and derives further rounds and shaded faces by
 * mixing each colour part with white or black.
 */
#include "chart/drawing/chart_palette.h"

#include <iterator>

namespace zv {
namespace {

constexpr uint32_t kClearColours[] = {
    // 0xRRGGBB
    0x2F62A3, 0xF39A3D, 0x3F8F57, 0xF7D35A, 0xB96FA8,
    0x8CC4E8, 0xC2413A, 0x7FCBB0, 0x7A4A26, 0xC9BEE6,
};

// Handles the three bytes apart, so that no part carries into its neighbour.
template <class Change>
uint32_t ChangeParts(uint32_t colour, Change change) {
  uint32_t changed = 0;
  for (const int shift : {0, 8, 16})
    changed |= static_cast<uint32_t>(change(colour >> shift & 0xFF)) << shift;
  return changed;
}

// Moves each part by parts/whole towards `with`, rounding down: 100 with 0xFF, 1 of 4, gives 138.
uint32_t Mix(uint32_t colour, uint32_t with, uint32_t parts, uint32_t whole) {
  return ChangeParts(
      colour, [=](uint32_t part) { return (part * (whole - parts) + with * parts) / whole; });
}

}  // namespace

uint32_t SeriesColour(size_t series) {
  constexpr size_t kCount = std::size(kClearColours);
  const uint32_t clear = kClearColours[series % kCount];
  // Swaps red and blue: 0x2F62A3 becomes 0xA3622F.
  const uint32_t packed = clear >> 16 | (clear & 0xFF00) | (clear & 0xFF) << 16;
  // Series 10 to 19 are half white, 20 to 29 two fifths darker; series 30 looks like series 0
  // again.
  switch (series / kCount % 3) {
    case 0: return packed;
    case 1: return Mix(packed, 0xFF, 5, 10);
    default: return Mix(packed, 0, 4, 10);
  }
}

uint32_t LighterColour(uint32_t packed) { return Mix(packed, 0xFF, 1, 4); }
uint32_t DarkerColour(uint32_t packed) { return Mix(packed, 0, 1, 5); }

}  // namespace zv
