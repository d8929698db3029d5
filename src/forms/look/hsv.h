// Colours by hue, saturation and value, for tones that belong together.
//
// The value has the scale of the channels: up to 1 for channels up to 255, up to 257 for the 16
// bits of a screen's colour. What one scale gives goes back to the same.
#pragma once

#include "platform/draw/draw_types.h"

namespace zv {

struct HSVFloat {
  float hue = 0;         // in turns: 0 red, 1/3 green, 2/3 blue. Whole turns don't matter
  float saturation = 0;  // 0 to 1; 0: a grey, whose hue is 0
  float value = 0;
};

void RGBToHSV(const RGBColor& colour, HSVFloat& hsv);
void HSVToRGB(const HSVFloat& hsv, RGBColor& colour);

}  // namespace zv
