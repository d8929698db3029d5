/*
 * Turns an object's colour number into one shade of that colour. Numbers -1 to -4 take fixed
 * accents; the others keep their hue and saturation and borrow only the lightness of a grey,
 * except that greys 0 and 1 stay untinted.
 */
#include "forms/look/platinum/platinum_colours.h"

#include "platform/draw/draw_screen.h"
#include "toolbox/screen/colours.h"

namespace zv {
namespace {

constexpr RGBColor kAccents[] = {
    {0xEFEF, 0xEFEF, 0xEFEF}, {0xCECE, 0xCECE, 0xFFFF}, {0x9C9C, 0x9C9C, 0xFFFF},
    {0x6363, 0x6363, 0xCECE}, {0x3131, 0x3131, 0x9C9C}, {0x0000, 0x0000, 0x8C8C},
};
constexpr int kAccentOfShade[] = {-1, -1, 0, 1, 1, 2, 2, 2, 3, 3, 4, 4, 5};
constexpr int kDarkestGrey = 13;

RGBColor TintOfGrey(int grey, const RGBColor& base) {
  const RGBColor light = PlatinumGrey(grey);
  if (grey <= 1) return light;
  HSLColor tint;
  RGB2HSL(&base, &tint);
  tint.lightness = light.red;
  RGBColor colour;
  HSL2RGB(&tint, &colour);
  return colour;
}

RGBColor GetAccentColour(int shade) {
  if (shade <= 1) return PlatinumGrey(shade);
  // The table ends at 12. Shade 13 takes the hue of kAccents[3] at the lightness of grey 13,
  // 0x3333.
  if (shade == 13) return TintOfGrey(kDarkestGrey, kAccents[3]);
  return kAccents[kAccentOfShade[shade]];
}

}  // namespace

RGBColor ShadeOf(int32_t objectColour, int grey, int accent) {
  const bool isAccent = objectColour < 0 && objectColour >= -4;
  return isAccent ? GetAccentColour(accent) : TintOfGrey(grey, LongToRGB(objectColour));
}

}  // namespace zv
