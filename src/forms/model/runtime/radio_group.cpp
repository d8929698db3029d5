#include "forms/model/runtime/radio_group.h"

#include "data/structure/structure_prefs.h"
#include "forms/model/runtime/form_context.h"
#include "toolbox/core/text_compare.h"

namespace zv {

bool IsOfRadioGroup(VFormObject& object, VFormObject& other, bool isInDialog) {
  const ActiveObjectRecord& own = *AsActiveRecord(&object.GetRecord());
  const ActiveObjectRecord* theirs = AsActiveRecord(&other.GetRecord());
  if (!theirs || theirs->displayType != own.displayType) return false;
  const StructurePrefs* prefs = isInDialog ? nullptr : GetStructurePrefs();
  if (prefs && prefs->NumbersRadioGroups())
    return own.radioGroup != 0 && own.radioGroup == theirs->radioGroup;
  const PView name = own.variable, otherName = theirs->variable;
  return !name.empty() && !otherName.empty() &&
         UpperChar(static_cast<uint8_t>(name[0])) == UpperChar(static_cast<uint8_t>(otherName[0]));
}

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
