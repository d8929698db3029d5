/*
 * Checks the conversion of colours from RGB to HSV and back. Known pairs pin down the first
 * direction, a walk through many colours shows that both together lose nothing, and hues outside 0
 * to 1 pin down how the second wraps.
 */
#include "forms/look/hsv.h"

#include <gtest/gtest.h>

#include <array>

namespace zv {
namespace {

using Channels = std::array<uint16_t, 3>;

Channels ThereAndBack(const Channels& from) {
  HSVFloat hsv;
  RGBColor colour{from[0], from[1], from[2]};
  RGBToHSV(colour, hsv);
  HSVToRGB(hsv, colour);
  return {colour.red, colour.green, colour.blue};
}

TEST(Hsv, KnowsColours) {
  struct Known {
    RGBColor colour;
    HSVFloat hsv;
  };
  // A channel of 255 counts as value 1, so 65535 gives 257. For 10, 20, 30 the saturation is (30 -
  // 10) / 30 = 2/3 and the hue (4 - 10 / 20) / 6 = 7/12.
  const Known known[] = {{{0, 0, 0}, {0, 0, 0}},
                         {{65535, 65535, 65535}, {0, 0, 257}},
                         {{255, 0, 0}, {0, 1, 1}},
                         {{255, 255, 0}, {1 / 6.F, 1, 1}},
                         {{0, 255, 255}, {0.5F, 1, 1}},
                         {{255, 0, 255}, {5 / 6.F, 1, 1}},
                         {{10, 20, 30}, {7 / 12.F, 2 / 3.F, 30 / 255.F}}};
  for (const Known& one : known) {
    HSVFloat hsv;
    RGBToHSV(one.colour, hsv);
    EXPECT_FLOAT_EQ(hsv.hue, one.hsv.hue);
    EXPECT_FLOAT_EQ(hsv.saturation, one.hsv.saturation);
    EXPECT_FLOAT_EQ(hsv.value, one.hsv.value);
  }
}

TEST(Hsv, ComesBackUnchanged) {
  // Multiplying by 257 repeats the byte in both halves of the channel: 0x12 becomes 0x1212.
  constexpr int kStep = 15, kBothBytes = 257;
  for (int red = 0; red <= 255; red += kStep)
    for (int green = 0; green <= 255; green += kStep)
      for (int blue = 0; blue <= 255; ++blue)
        for (const int scale : {1, kBothBytes}) {
          const Channels colour{static_cast<uint16_t>(red * scale),
                                static_cast<uint16_t>(green * scale),
                                static_cast<uint16_t>(blue * scale)};
          ASSERT_EQ(ThereAndBack(colour), colour);
        }
}

TEST(Hsv, CountsHuesInTurns) {
  struct Turned {
    float hue;
    Channels colour;
  };
  // Whole turns drop out, so 1.5 is 0.5. A hue of -0.25 is 0.75, where red is 127.5 and rounds to
  // 128. Adding 1 to -1e-9 gives exactly 1 as a float, which must still come out as red.
  const Turned turned[] = {{0, {255, 0, 0}},
                           {360, {255, 0, 0}},
                           {1.5F, {0, 255, 255}},
                           {-0.25F, {128, 0, 255}},
                           {-1e-9F, {255, 0, 0}}};
  for (const Turned& one : turned) {
    RGBColor colour;
    HSVToRGB({one.hue, 1, 1}, colour);
    EXPECT_EQ((Channels{colour.red, colour.green, colour.blue}), one.colour) << one.hue;
  }
}

}  // namespace
}  // namespace zv
