// What all areas of the label editor share: they take back and do again what was changed in any of
// them.
#pragma once

#include <cstdint>

#include "labels/label_design.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {

class LabelArea : public VPlugIn {
 public:
  LabelArea(const AreaPlace& place, LabelDesign& design, MessageTarget* dialog = nullptr)
      : VPlugIn(place, dialog), fSteps(design) {
    SetActive(true);
  }

  bool IsEditTarget() const override { return true; }
  int32_t GetEditState() override;
  void GetUndoText(VString& text) const override;
  void GetRedoText(VString& text) const override;

 protected:
  bool HandleCommand(VObject* sender, int32_t command, intptr_t parameter) override;

 private:
  LabelDesign& fSteps;
};

}  // namespace zv
