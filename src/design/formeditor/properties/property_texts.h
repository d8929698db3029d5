// Values of properties as the list shows them, and as users type them.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "forms/model/layout/object_properties.h"

namespace zv {

// Items of their texts; each row of them ends with an empty one.
constexpr char kDifferentValues[] = "\xD0";  // a dash

enum PropertyChoices : int16_t {
  kNoChoices = 0,
  kSwitchChoices = 1,
  kAlignmentChoices = 4,
  kResizingChoices = 9,
  kBorderChoices = 13,
  kLookChoices = 21,
  kRowChoices = 31,
  kUsageChoices = 35,
  kArrayChoices = 41,
  kPicturePlaceChoices = 49,
  kSelectionChoices = 53,
  kActionChoices = 57,
  kFormLookChoices = 92,
  kDataChoices = 102,
  kTitlePlaceChoices = 109,
  kBevelChoices = 115,
  kBevelMenuChoices = 126,
  kRowClickChoices = 130,
  kBelowClickChoices = 134,
  kBooleanChoices = 137,
  kBooleanFieldChoices = 140,
  kPrintingChoices = 143,
  kTabSideChoices = 147,
};
std::vector<std::string> TextsOfChoices(PropertyChoices choices);

std::string NameOfProperty(int16_t item);
std::string NameOfTheme(int16_t item);
std::string TextOfFault(PropertyFault fault);  // empty: there is none

std::string TextOfValue(PropertyForm form, const PropertyValue& value,
                        const std::vector<std::string>& choices);
// Nothing: the property can't have such a value.
std::optional<PropertyValue> ValueOfText(PropertyForm form, std::string_view typed,
                                         const std::vector<std::string>& choices);

}  // namespace zv
