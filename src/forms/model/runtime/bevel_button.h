// Buttons with a raised edge, a picture and a menu of their own; also as check boxes and radio
// buttons. Their format says all that, see forms/look/bevel_info.h.
#pragma once

#include "forms/model/runtime/control.h"

namespace zv {

class VFormObject_BevelButton final : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

  bool IsMomentary() const override { return Active()->displayType == kBevelButtonDisplay; }
  bool CanSplit() const override { return IsMomentary(); }
  bool IsInSameGroup(VFormObject& other) override;

  // Parts that are empty stay as they are.
  void SetFormatText(PView format, const VFormObjectRef* part = nullptr) override;
  void SetFormatTextOfPart(PView title, const VFormObjectRef* part) override;  // the title alone

  void Click(VClic& click) override;
  void PerformClick(const EventRecord& event) override;

 protected:
  bool HasStandardAction() const override { return IsMomentary(); }
  void ResetValue(bool forRecord) override { ResetNumber(forRecord, true); }
  void DrawValue(VPainter*, bool) override { DrawByLook(); }
  void DescribeLook(VIObj& context) override;
  bool Press() override;
};

}  // namespace zv
