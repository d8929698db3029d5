// Numbers, dates, times and truth values that users type. They are read whole or not at all: what
// the language's conversions would skip or guess is no value here. Nothing typed is 0, no date, or
// false.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "toolbox/core/calendar.h"
#include "toolbox/core/pstring.h"

namespace zv {

// A dash before a number is a minus, as many texts and pages have it. Behind letters it is none.
std::string WithMinus(std::string_view text);

// With separators between groups of three digits; signs of a currency and open places, "_", may
// stand around it.
std::optional<double> ReadTypedNumber(PView text);
std::optional<int64_t> ReadTypedInteger64(PView text);  // rounded; none: beyond the range
// One of a list of choices, which somebody may have written on another desktop: as the user types
// it.
PStr<255> ChoiceAsTypedNumber(PView choice);

// In the user's order. Without a year it is one of this year. A year of two digits stays in the
// century of the date before, when that had the same two.
std::optional<DateRecord> ReadTypedDate(PView text, const DateRecord& before);

std::optional<int32_t> ReadTypedTime(PView text);  // seconds

std::optional<bool> ReadTypedBoolean(PView text);  // in the words that show it

}  // namespace zv
