// Thermometers, rulers and dials: a number between two others, which can be dragged.
#pragma once

#include "forms/look/look_context.h"
#include "forms/model/runtime/control.h"

namespace zv {

class VFormObject_Indicator final : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

 protected:
  void ResetValue(bool forRecord) override { ResetNumber(forRecord, false); }
  void DrawValue(VPainter*, bool) override { DrawByLook(); }
  void DescribeLook(VIObj& context) override;
  bool Track(VClic& click) override;  // the value follows at once, and its events if the scale asks

 private:
  double ValueAt(Point mouse, const IndicatorScale& scale, const Rect& track);
  void StoreNumber(double number);
};

}  // namespace zv
