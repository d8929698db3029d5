/*
 * Makes the names under which the inputs of a form are posted, and recognises such names by how
 * they begin. A field is named by table and field number, a variable by scope and name, a radio
 * button by its group. WebInputNameOf chooses among these and numbers the repeats it finds earlier
 * in the form's chain.
 */
#include "web/forms/input_names.h"

#include "forms/model/runtime/control.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/radio_group.h"
#include "platform/base/numbers.h"
#include "xml/http/http_text.h"

namespace zv {
namespace {

// Tells the scope of a variable.
char Separator(bool isInterprocess) { return isInterprocess ? '-' : '.'; }

// The dash at the end matters to IsWebInputOfTable: without it, table 1 would also match the
// fields of table 12.
std::string BeginningForTable(int16_t table) { return "ZvField-" + std::to_string(table) + '-'; }

std::string RadioGroupName(VFormObject_Control& button) {
  // The record is used without a test for null, so the caller must have found a radio button
  // first. Without a group, the variable's name takes its place.
  const ActiveObjectRecord& record = *AsActiveRecord(&button.GetRecord());
  const std::string group = RadioGroupOf(button, button.IsInDialog());
  return std::string("zvradio") + Separator(record.isInterprocess) +
         (group.empty() ? std::string(record.variable.View()) : group);
}

// A text that is only shown takes no name.
bool IsInput(FormObjectRecord& object) {
  const ControlRecord* control = AsControlRecord(&object);
  const ActiveObjectRecord* active = AsActiveRecord(&object);
  if (!control || (active && active->displayType == kShownTextDisplay)) return false;
  // A control that is no active object counts as text, and is an input unless its entry says it
  // can't be entered.
  const bool isText = !active || active->displayType == kEntryDisplay;
  return !isText || !control->entry || control->entry->isEnterable;
}

std::string NameOfShown(FormObjectRecord& object, int16_t table) {
  // Table 0 in the record stands for the table of the form.
  if (const FieldObjectRecord* field = AsFieldRecord(&object))
    return WebFieldInputName(field->table != 0 ? field->table : table, field->field);
  const ActiveObjectRecord* active = AsActiveRecord(&object);
  return active ? WebVariableInputName(active->variable, active->isInterprocess) : std::string();
}

}  // namespace

std::string WebFieldInputName(int16_t table, int16_t field) {
  return BeginningForTable(table) + std::to_string(field);
}

bool IsWebInputOfTable(std::string_view name, int16_t table) {
  return name.starts_with(BeginningForTable(table));
}

bool IsWebInputOfField(std::string_view name) { return name.starts_with("ZvField"); }

std::string WebVariableInputName(PView name, bool isInterprocess) {
  return std::string("ZvVar") + Separator(isInterprocess) + std::string(name);
}

std::string WebInputNameOf(VFormObject& object) {
  FormObjectRecord& record = object.GetRecord();
  const ActiveObjectRecord* active = AsActiveRecord(&record);
  if (active && active->displayType == kRadioButtonDisplay)
    return RadioGroupName(static_cast<VFormObject_Control&>(object));
  const VFormContext& form = object.GetContext();
  const std::string name = NameOfShown(record, form.GetTableNumber());
  int32_t place = 1;
  for (FormObjectRecord& other : form.CurrentChain()) {
    if (&other == &record) break;
    // The first input keeps the bare name, and the third one with ZvVar.x becomes ZvVar.x:3. Texts
    // that are only shown take no number.
    place += IsInput(other) && NameOfShown(other, form.GetTableNumber()) == name;
  }
  return place == 1 ? name : name + ':' + std::to_string(place);
}

bool IsWebInputName(std::string_view name) {
  // A name shorter than the prefix is compared as it is and doesn't match. Case is ignored here,
  // unlike in the two tests above.
  for (const std::string_view prefix : {"ZvField", "ZvVar", "zvradio"})
    if (EqualIgnoringCase(name.substr(0, prefix.size()), prefix)) return true;
  return !name.empty() && name.front() >= '0' && name.front() <= '9';
}

int32_t NewWebImageId() {
  static int32_t number = [] {
    uint32_t first = 0;  // not where the program began the last time
    SecureRandom(&first, sizeof first);
    // The mask clears the sign bit, so the start is never negative.
    return static_cast<int32_t>(first & INT32_MAX);
  }();
  // Goes back to 1 instead of overflowing; even a start of 0 gives 1 first.
  number = number == INT32_MAX ? 1 : number + 1;
  return number;
}

}  // namespace zv
