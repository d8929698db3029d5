// Grey buttons with round corners, thermometers made of blocks.
#pragma once

#include "forms/look/classic/classic_look.h"

namespace zv {

class VI_Handler_311 final : public VI_Handler_MacOS {
 public:
  VI_Handler_311() : VI_Handler_MacOS(2) {}

 protected:
  int16_t GetSystemBorder() const override { return kSunkenBorder; }
  bool GetLookColour(int32_t colour, RGBColor& out) const override;
  void DrawPushButton(VIObj& object) override;
  void DrawThermometer(VIObj& object) override;
  void DrawRuler(VIObj& object) override { DrawSlider(object); }
};

}  // namespace zv
