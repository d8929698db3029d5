#include "web/forms/input_names.h"

#include "forms/model/runtime/control.h"
#include "forms/model/runtime/radio_group.h"
#include "platform/base/numbers.h"
#include "xml/http/http_text.h"

namespace zv {
namespace {

// Tells the scope of a variable.
char Separator(bool isInterprocess) { return isInterprocess ? '-' : '.'; }

std::string BeginningForTable(int16_t table) { return "ZvField-" + std::to_string(table) + '-'; }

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

std::string WebRadioGroupName(VFormObject_Control& button) {
  const ActiveObjectRecord& record = *AsActiveRecord(&button.GetRecord());
  const std::string group = RadioGroupOf(button, button.IsInDialog());
  return std::string("zvradio") + Separator(record.isInterprocess) +
         (group.empty() ? std::string(record.variable.View()) : group);
}

bool IsWebInputName(std::string_view name) {
  for (const std::string_view prefix : {"ZvField", "ZvVar", "zvradio"})
    if (EqualIgnoringCase(name.substr(0, prefix.size()), prefix)) return true;
  return !name.empty() && name.front() >= '0' && name.front() <= '9';
}

int32_t NewWebImageId() {
  static int32_t number = [] {
    uint32_t first = 0;  // not where the program began the last time
    SecureRandom(&first, sizeof first);
    return static_cast<int32_t>(first & INT32_MAX);
  }();
  number = number == INT32_MAX ? 1 : number + 1;
  return number;
}

}  // namespace zv
