/*
 * Converts colours from channels to hue, saturation and value and back, with 255 as the scale of
 * the value both ways, so that 16-bit channels give values up to 65535 / 255 = 257.
 */
#include "forms/look/hsv.h"

#include <algorithm>
#include <cmath>

namespace zv {
namespace {

constexpr float kScale = 255, kSectors = 6;

uint16_t ChannelOf(float part) { return static_cast<uint16_t>(kScale * part + 0.5F); }

}  // namespace

void RGBToHSV(const RGBColor& colour, HSVFloat& hsv) {
  const uint16_t most = std::max({colour.red, colour.green, colour.blue}),
                 least = std::min({colour.red, colour.green, colour.blue});
  hsv = {0, 0, most / kScale};
  // Greys end here, black included: after this neither `range` nor `most` is 0, and both are
  // divisors.
  if (most == least) return;
  const auto range = static_cast<float>(most - least);
  hsv.saturation = range / most;
  const float red = (most - colour.red) / range, green = (most - colour.green) / range,
              blue = (most - colour.blue) / range;
  const float sector = colour.red == most     ? blue - green
                       : colour.green == most ? 2 + red - blue
                                              : 4 + green - red;
  hsv.hue = sector / kSectors;
  // Reds that lean to blue come out negative: 255, 0, 255 gives sector -1 and hue -1/6, which
  // becomes 5/6.
  if (hsv.hue < 0) hsv.hue += 1;
}

void HSVToRGB(const HSVFloat& hsv, RGBColor& colour) {
  const float value = hsv.value;
  if (hsv.saturation == 0) {
    colour.red = colour.green = colour.blue = ChannelOf(value);
    return;
  }
  const float turned = kSectors * (hsv.hue - std::floor(hsv.hue));
  const int sector =
      static_cast<int>(turned) % 6;  // the tiniest negative hue rounds to a whole turn
  const float part = turned - std::floor(turned);
  const float low = value * (1 - hsv.saturation), falling = value * (1 - hsv.saturation * part),
              rising = value * (1 - hsv.saturation * (1 - part));
  // One row for each sixth of a turn. Hue 0.25 gives 1.5: row 1, half way through, where red falls
  // from yellow to green.
  const float rows[][3] = {{value, rising, low},  {falling, value, low}, {low, value, rising},
                           {low, falling, value}, {rising, low, value},  {value, low, falling}};
  const float* row = rows[sector];
  colour = {ChannelOf(row[0]), ChannelOf(row[1]), ChannelOf(row[2])};
}

}  // namespace zv
