/*
 * Turns single field values into text and back, with fixed forms for dates, times and yes or no.
 * ReadDataValue chooses a reader by the type of the field, and a text that the reader can't take
 * as a whole gives nullopt, so that the caller can tell the fault. The functions keep no state.
 */
#include "server/data_values.h"

#include <charconv>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <limits>
#include <sstream>

namespace zv::server {
namespace {

// Fills up to two digits but cuts nothing: 2024, 2, 3 give "2024-02-03", and 130 hours stay "130".
std::string WriteThreeNumbers(int a, char separator, int b, int c) {
  const auto twoDigits = [](int number) {
    return (number < 10 ? "0" : "") + std::to_string(number);
  };
  return twoDigits(a) + separator + twoDigits(b) + separator + twoDigits(c);
}

bool ReadThreeNumbers(const std::string& text, char separator, int& a, int& b, int& c) {
  std::istringstream reader(text);
  char first = 0, second = 0;
  // The look at the end must follow the reads: without it "1:2:3x" would pass.
  return reader >> a >> first >> b >> second >> c && reader.peek() == EOF && first == separator &&
         second == separator;
}

std::optional<Value> ReadDate(const std::string& text) {
  constexpr size_t kDigitsOfYear = 4;  // "24-02-03" may be any day
  int year = 0, month = 0, day = 0;
  const bool isSound =
      text.find('-') >= kDigitsOfYear && ReadThreeNumbers(text, '-', year, month, day) &&
      std::chrono::year_month_day(std::chrono::year(year), std::chrono::month(unsigned(month)),
                                  std::chrono::day(unsigned(day)))
          .ok();
  if (!isSound) return std::nullopt;
  return DateValue({int16_t(day), int16_t(month), int16_t(year)});
}

std::optional<Value> ReadTime(const std::string& text) {
  // The sign belongs to the whole time, so it is taken off first: "-00:30:00" gives -1800, though
  // its hours alone would lose the sign. A second minus is refused, or the two would cancel out.
  if (text.starts_with('-')) {
    const auto time = text.starts_with("--") ? std::nullopt : ReadTime(text.substr(1));
    return time ? std::optional(IntegerValue(-time->integer)) : std::nullopt;
  }
  int hours = 0, minutes = 0, seconds = 0;
  const bool isSound = ReadThreeNumbers(text, ':', hours, minutes, seconds) && hours >= 0 &&
                       minutes >= 0 && minutes <= 59 && seconds >= 0 && seconds <= 59;
  if (!isSound) return std::nullopt;
  // 12:05:09 gives 43200 + 300 + 9 = 43509. Hours may go beyond a day: 30:00:00 is 108000.
  return IntegerValue(hours * 3600 + minutes * 60 + seconds);
}

// The whole text is one number.
template <class Number>
std::optional<Number> ReadNumber(const std::string& text) {
  Number number = 0;
  const char* end = text.data() + text.size();
  const auto [stop, error] = std::from_chars(text.data(), end, number);
  // Matters for real numbers: from_chars also takes "inf" and "nan", and neither passes both
  // comparisons.
  const bool isWithin = number >= std::numeric_limits<Number>::lowest() &&
                        number <= std::numeric_limits<Number>::max();
  return error == std::errc() && stop == end && isWithin ? std::optional(number) : std::nullopt;
}

std::optional<Value> ReadWholeNumber(FieldType type, const std::string& text) {
  const auto number = ReadNumber<int64_t>(text);
  // Read with 64 bits first, so that a number too large for the field is refused and not cut.
  if (!number || !FitsField(IntegerValue(*number), type)) return std::nullopt;
  return IntegerValue(*number);
}

}  // namespace

std::string WriteDataValue(FieldType type, const Value& value) {
  switch (type) {
    case kDateField: {
      const Date date = DateOf(value);
      return WriteThreeNumbers(date.year, '-', date.month, date.day);
    }
    case kTimeField: {
      // Split without its sign, as otherwise each part would carry one: -5400 becomes "-01:30:00".
      const int64_t seconds = std::abs(value.integer);
      return (value.integer < 0 ? "-" : "") +
             WriteThreeNumbers(int(seconds / 3600), ':', int(seconds / 60 % 60), int(seconds % 60));
    }
    case kBooleanField: return value.integer ? "yes" : "no";
    default: return ConvertValue(value, kTextField).text;
  }
}

std::optional<Value> ReadDataValue(FieldType type, const std::string& text) {
  // Comes before the types, so empty text is no fault in any field: it gives what an empty Value
  // converts to.
  if (text.empty()) return ConvertValue({}, type);
  switch (type) {
    case kAlphaField:
    case kTextField: return TextValue(text);
    case kRealField: {
      const auto number = ReadNumber<double>(text);
      return number ? std::optional(RealValue(*number)) : std::nullopt;
    }
    case kIntegerField:
    case kLongintField:
    case kInteger64Field: return ReadWholeNumber(type, text);
    case kDateField: return ReadDate(text);
    case kTimeField: return ReadTime(text);
    case kBooleanField:
      if (text == "yes" || text == "no") return IntegerValue(text == "yes");
      break;
    default: break;
  }
  return std::nullopt;
}

}  // namespace zv::server
