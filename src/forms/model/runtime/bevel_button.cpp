#include "forms/model/runtime/bevel_button.h"

#include "forms/look/look_context.h"
#include "forms/model/runtime/radio_group.h"

namespace zv {

bool VFormObject_BevelButton::IsInSameGroup(VFormObject& other) {
  return Active()->displayType == kBevelRadioButtonDisplay &&
         IsOfRadioGroup(*this, other, IsInDialog());
}

void VFormObject_BevelButton::DescribeLook(VIObj& context) {
  VFormObject_Control::DescribeLook(context);
  context.value = IsMomentary() ? 0 : context.value != 0;
}

bool VFormObject_BevelButton::Press() {
  switch (Active()->displayType) {
    case kBevelRadioButtonDisplay: SelectInGroup(*this); break;
    case kBevelCheckBoxDisplay: SetBoolValue(!GetBoolValue()); break;
    default: SetBoolValue(true); break;
  }
  return true;
}

}  // namespace zv
