#include "forms/model/runtime/radio_group.h"

#include "forms/model/runtime/form_context.h"

namespace zv {

void SelectInGroup(VFormObject& object) {
  object.SetBoolValue(true);
  object.InvalidateVisible(false);
  ClearRadioGroup(object);
}

void ClearRadioGroup(VFormObject& object) {
  for (FormObjectRecord& record : object.GetContext().CurrentChain()) {
    VFormObject* other = ObjectOf(&record);
    if (!other || other == &object || !object.IsInSameGroup(*other) || !other->GetBoolValue())
      continue;
    other->SetBoolValue(false);
    other->InvalidateVisible(false);
  }
}

VFormObject* FindRadioByKey(VFormObject& object, bool backwards) {
  const FormChain chain = object.GetContext().CurrentChain();
  const int32_t count = chain.Count(), start = chain.IndexOf(&object.GetRecord());
  for (int32_t distance = 1; start >= 0 && distance < count; ++distance) {
    VFormObject* other =
        ObjectOf(chain.At((start + (backwards ? count - distance : distance)) % count));
    if (other && object.IsInSameGroup(*other) && other->CanTakeFocus(FocusReason::kPassedOn))
      return other;
  }
  return nullptr;
}

}  // namespace zv
