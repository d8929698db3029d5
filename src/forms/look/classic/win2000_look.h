// Grey faces with edges of two pixels, lit from the top left.
#pragma once

#include "forms/look/classic/classic_look.h"

namespace zv {

// Open to further derivation: a derived look passes its own number to the constructor and replaces
// single drawing steps.
class VI_Handler_2000 : public VI_Handler_MacOS {
 public:
  explicit VI_Handler_2000(int16_t look = 3) : VI_Handler_MacOS(look) {}

  void GetObjectColours(const VIObj& object, RGBColor& fore, RGBColor& back) const override;
  void DrawHighlight(VIObj& object) override;
  void DrawRadioCheck(VIObj& object) override;
  void LayoutBevel(VIObj& object, VI_BevelInfoBlock& info) override;

 protected:
  // Makes the system's border sunken, where VI_Handler_MacOS has a plain one.
  int16_t GetSystemBorder() const override { return kSunkenBorder; }
  bool GetLookColour(int32_t colour, RGBColor& out) const override;
  void DrawPushButton(VIObj& object) override;
  void DrawBorder(VIObj& object) override;
  void Draw3DFrame(VIObj& object) override;
  // This frame, the oval one and the dial skip VI_Handler_MacOS and use the Platinum drawing, so
  // changes to its versions have no effect here.
  void DrawRoundRectFrame(VIObj& object) override {
    VI_Handler_Platinum::DrawRoundRectFrame(object);
  }
  void DrawOvalFrame(VIObj& object) override { VI_Handler_Platinum::DrawOvalFrame(object); }
  void DrawDial(VIObj& object) override { VI_Handler_Platinum::DrawDial(object); }
  void DrawThermometer(VIObj& object) override;
  // Needed because the inherited DrawRuler would call DrawThermometer.
  void DrawRuler(VIObj& object) override { DrawSlider(object); }
  void DrawPopup(VIObj& object) override;
  void DrawLine(VIObj& object) override;
  void DrawBevelFace(VIObj& object, const VI_BevelInfoBlock& info) override;
  void DrawBevelArrow(VIObj& object, const VI_BevelInfoBlock& info) override;
};

}  // namespace zv
