#include "forms/model/runtime/indicator_object.h"

#include "forms/look/look_context.h"

namespace zv {

void VFormObject_Indicator::DescribeLook(VIObj& context) {
  VFormObject_Control::DescribeLook(context);
  context.real = GetRealValue();
  context.enterable = GetValueType() == kZvReal;
}

}  // namespace zv
