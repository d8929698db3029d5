// Thermometers, rulers and dials: a number between two others.
#pragma once

#include "forms/model/runtime/control.h"

namespace zv {

class VFormObject_Indicator final : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

 protected:
  void ResetValue(bool forRecord) override { ResetNumber(forRecord, false); }
  void DrawValue(VPainter*, bool) override { DrawByLook(); }
  void DescribeLook(VIObj& context) override;
};

}  // namespace zv
