/*
 * Decides which radio objects of a form belong together, turns the others off when one is chosen,
 * and finds the next one for a key. Groups aren't stored here but worked out from the records at
 * each call.
 */
#include "forms/model/runtime/radio_group.h"

#include "data/structure/structure_prefs.h"
#include "forms/model/runtime/form_context.h"
#include "toolbox/core/text_compare.h"

namespace zv {

std::string RadioGroupOf(VFormObject& object, bool isInDialog) {
  const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
  if (!active) return {};
  // Dialogs don't use the structure's setting, and group by name.
  const StructurePrefs* prefs = isInDialog ? nullptr : GetStructurePrefs();
  if (prefs && prefs->NumbersRadioGroups())
    return active->radioGroup != 0 ? std::to_string(active->radioGroup) : std::string();
  const PView name = active->variable;
  // The first letter counts, in upper case: rOne and Rtwo are both in group R.
  return name.empty() ? std::string()
                      : std::string(1, static_cast<char>(UpperChar(static_cast<uint8_t>(name[0]))));
}

bool IsOfRadioGroup(VFormObject& object, VFormObject& other, bool isInDialog) {
  const ActiveObjectRecord* theirs = AsActiveRecord(&other.GetRecord());
  if (!theirs || theirs->displayType != AsActiveRecord(&object.GetRecord())->displayType)
    return false;
  const std::string group = RadioGroupOf(object, isInDialog);
  // Two objects without a group don't belong together, although their strings are equal.
  return !group.empty() && group == RadioGroupOf(other, isInDialog);
}

void SelectInGroup(VFormObject& object) {
  object.SetBoolValue(true);
  object.InvalidateVisible(false);
  ClearRadioGroup(object);
}

void ClearRadioGroup(VFormObject& object) {
  for (FormObjectRecord& record : object.GetContext().CurrentChain()) {
    VFormObject* other = ObjectOf(&record);
    // Those already off are passed over, and so aren't redrawn.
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
