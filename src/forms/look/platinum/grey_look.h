// The grey look as a whole: round buttons, thermometers like tubes.
#pragma once

#include "forms/look/classic/win2000_look.h"

namespace zv {

// Painting not overridden here is inherited from VI_Handler_2000. Colours and plain bevels call
// VI_Handler_Platinum by name, so they pass over whatever the class between does; colour -2, for
// one, becomes PlatinumGrey(3).
class VI_Handler_Grey final : public VI_Handler_2000 {
 public:
  VI_Handler_Grey() : VI_Handler_2000(4) {}

  void DrawHighlight(VIObj& object) override;

 protected:
  bool GetLookColour(int32_t colour, RGBColor& out) const override {
    return VI_Handler_Platinum::GetLookColour(colour, out);
  }
  void DrawPushButton(VIObj& object) override;
  void DrawBorder(VIObj& object) override;
  void Draw3DFrame(VIObj& object) override;
  void DrawBevelPlain(VIObj& object) override { VI_Handler_Platinum::DrawBevelPlain(object); }
  void DrawThermometer(VIObj& object) override;
};

}  // namespace zv
