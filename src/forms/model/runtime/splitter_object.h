// The line between parts of a form that share its room.
#pragma once

#include "forms/model/runtime/control.h"

namespace zv {

class VFormObject_Splitter final : public VFormObject_Control {
 public:
  using VFormObject_Control::VFormObject_Control;

  bool IsMomentary() const override { return true; }
  void AddToOpaqueRegion(RgnHandle covered, RgnHandle own) override;

 protected:
  void ResetValue(bool forRecord) override { ResetNumber(forRecord, false); }
  void DrawValue(VPainter*, bool) override { DrawByLook(); }
  bool HasBorder() const override { return false; }
  bool Track(VClic& click) override { return click.IsDoubleClick() && !IsDisabled(); }
};

}  // namespace zv
