// Values of the language as XML Schema writes them, and back: in SOAP messages, service
// descriptions and exported documents. Texts are in the program's character set.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "lang/values/value_ops.h"
#include "toolbox/core/calendar.h"

namespace zv {

// BLOBs are their bytes; see base64.h. What XML Schema has no text for is empty. The format is a
// display pattern for numbers, and for times the number of a TimeFormat.
std::string FormatXsdValue(const TypedValue& value, std::optional<PView> format = {});
// Empty for what is no array of single values.
std::string FormatXsdArrayElement(const TypedValue& array, int32_t index,
                                  std::optional<PView> format = {});

// Into a value of the type that the target has; where that has no text form it becomes a text.
// False: it doesn't fit, as "2.5" no whole number and February 30 no date. The value is empty then.
bool ParseXsdValue(std::string_view text, TypedValue& value);
// Of no array; undefined: a text. None: it doesn't fit.
std::optional<OwnedValue> NewXsdValue(std::string_view text, uint8_t type);
// Also out of a dateTime, and without the zone. What the text lacks stays as it is.
void ParseXsdDate(std::string_view text, DateRecord& date);

}  // namespace zv
