#pragma once

#include "toolbox/controls/basic/control.h"

namespace zv {

// A check box with its title: 0, 1, and 2 for values that differ. The user sets the latter only
// with three states.
class VCheckBox : public VControl {
 public:
  // As large as the title needs, unless it gets bounds.
  VCheckBox(VView* parent, int32_t command, const VString& title, const VRect* bounds = nullptr);

  void SetThreeStates(bool on) { fHasThreeStates = on; }
  VPoint Measure() const;

  VValue* GetValue() override { return GetValueOfKind(kLongValue); }
  void Draw(VPainter& painter) override;

 protected:
  void Perform() override;

 private:
  bool fHasThreeStates = false;
};

}  // namespace zv
