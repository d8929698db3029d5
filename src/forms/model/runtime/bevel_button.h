// Buttons with a raised edge, a picture and a menu of their own; also as check boxes and radio
// buttons.
#pragma once

#include "forms/model/runtime/control.h"

namespace zv {

class VFormObject_BevelButton final : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

  bool IsMomentary() const override { return Active()->displayType == kBevelButtonDisplay; }
  bool CanSplit() const override { return IsMomentary(); }
  bool IsInSameGroup(VFormObject& other) override;

 protected:
  bool HasStandardAction() const override { return IsMomentary(); }
  void ResetValue(bool forRecord) override { ResetNumber(forRecord, true); }
  void DrawValue(VPainter*, bool) override { DrawByLook(); }
  void DescribeLook(VIObj& context) override;
  bool Press() override;
};

}  // namespace zv
