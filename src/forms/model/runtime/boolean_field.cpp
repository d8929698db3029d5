/*
 * Turns a press or a typed key on a boolean field into a choice, which is then stored either as
 * the criterion of a search, with no event, or as the field's value, followed by the object's
 * event.
 */
#include "forms/model/runtime/boolean_field.h"

#include <optional>

#include "forms/look/look_context.h"
#include "forms/model/runtime/control.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// An empty label matches no key, and case makes no difference.
bool BeginsWith(PView label, char key) {
  return !label.empty() &&
         UpperChar(static_cast<uint8_t>(label[0])) == UpperChar(static_cast<uint8_t>(key));
}

// None: the key means nothing here.
std::optional<bool> ValueOfKey(VIObj& field, char key) {
  // Off (0) and neither (2) both become on; only on (1) becomes off.
  if (key >= kLeftArrowCharacter && key <= ' ') return field.value != 1;
  PStr<63> yes, no;
  if (!field.GetBooleanLabels(yes, no)) VIObj().GetBooleanLabels(yes, no);
  if (BeginsWith(yes, key)) return true;
  if (BeginsWith(no, key)) return false;
  return std::nullopt;
}

// `chosen` as a check box has it.
void StoreChoice(VFormObject_Control& object, int32_t chosen, int32_t event) {
  EntryHost& host = *object.GetEntryHost();
  const VFormObject::FieldInfo info = object.GetFieldInfo();
  object.InvalidateVisible(false);
  if (host.IsQueryByForm()) {
    // On stays 1, off turns from 0 to 2 (false), and neither from 2 to 0 (any).
    if (auto* criterion = host.GetCriterion(info.definition, info.field))
      criterion->choice = static_cast<int16_t>(SwapChoiceAndCheckValue(chosen));
    return;
  }
  // Choosing what is there already runs no event.
  if (object.GetBoolValue() == (chosen != 0)) return;

  TypedValue value{};
  value.type = kZvBoolean;
  value.boolean = chosen != 0;
  host.ResetModifiedFlags(info.definition, info.buffer);
  object.SetValue(value, false);
  object.SetModified(true);
  // The method may remove the object, so the flag is cleared only if it is still there.
  const ObjectGuard guard(&object);
  object.CallObjectMethod(event);
  if (guard) object.SetModified(false);
}

}  // namespace

void ClickBooleanField(VFormObject_Control& object, Point press, int32_t event) {
  const ObjectGuard guard(&object);
  VIObj field(object);
  if (field.Track(press) && guard) StoreChoice(object, field.value, event);
}

void TypeInBooleanField(VFormObject_Control& object, char key) {
  VIObj field(object);
  if (const std::optional<bool> value = ValueOfKey(field, key))
    StoreChoice(object, *value, kEventClick);
}

}  // namespace zv
