#include "xml/soap/xsd_values.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <type_traits>

#include "lang/interp/process/array_element.h"
#include "lang/values/value_ops.h"
#include "toolbox/core/number_format.h"
#include "toolbox/core/value_text.h"
#include "xml/http/http_date.h"

namespace zv {
namespace {

constexpr size_t kLongestNumber = 80;  // what follows isn't read

std::string Padded(int32_t number, size_t width) {
  std::string digits = std::to_string(std::abs(number));
  if (digits.size() < width) digits.insert(0, width - digits.size(), '0');
  return digits;
}

std::string NumberText(const TypedValue& value, std::optional<PView> format) {
  PStr<255> text;
  if (value.type == kZvReal)
    FormatReal(value.real, text, true);
  else if (value.type == kZvInteger64)
    text = std::to_string(value.integer64);
  else
    NumToPString(value.type == kZvInteger ? value.integer : value.longint, text);
  if (format) FormatWithPattern(text, *format, ValueToReal(value));
  return std::string(text.View());
}

// The format is a character with the number as its code, or the number as text.
int32_t TimeFormatNumber(PView format) {
  if (!format.empty() && static_cast<uint8_t>(format[0]) < 32) return format[0];
  return PStringToLong(format);
}

std::string TimeText(int32_t seconds, std::optional<PView> format) {
  const int32_t zone = GetGMTOffsetSeconds() / 60;
  const std::string zoneText =
      (zone < 0 ? '-' : '+') + Padded(zone / 60, 2) + ':' + Padded(zone % 60, 2);
  if (!format) {  // whatever separator the user has
    return (seconds < 0 ? "-" : "") + Padded(seconds / 3600, 2) + ':' +
           Padded(seconds / 60 % 60, 2) + ':' + Padded(seconds % 60, 2) + zoneText;
  }
  PStr<255> text;
  FormatTime(seconds, text, TimeFormatNumber(*format));
  return std::string(text.View()) + zoneText;
}

std::string DateText(const DateRecord& date) {
  return Padded(date.year, 4) + '-' + Padded(date.month, 2) + '-' + Padded(date.day, 2);
}

bool IsFalse(std::string_view text) {
  return text == "0" || text == "false" || text == "False" || text == "FALSE";
}

int16_t DatePart(std::string_view digits) {
  return static_cast<int16_t>(
      PStringToLong(digits.substr(0, digits.find_first_not_of("0123456789"))));
}

// One point and no thousands. Many programs write whole numbers as "3.0".
template <class Number>
bool ReadNumber(std::string_view text, Number& number) {
  number = 0;
  text = TrimBlanks(text);
  if (text.starts_with('+')) text.remove_prefix(1);
  if (text.empty()) return true;
  Number read{};
  const char* const end = text.data() + text.size();
  const auto [behind, error] = std::from_chars(text.data(), end, read);
  std::string_view rest(behind, end);
  if (std::is_integral_v<Number> && rest.starts_with('.'))
    rest.remove_prefix(std::min(rest.find_first_not_of('0', 1), rest.size()));
  const bool fits = error == std::errc() && rest.empty() && std::isfinite(double(read));
  if (fits) number = read;
  return fits;
}

bool ReadDate(std::string_view text, DateRecord& date) {
  date = {};
  text = TrimBlanks(text);
  if (text.empty() || text.starts_with("0000-00-00")) return true;
  DateRecord read{};
  const bool beginsWithYear = text.find_first_not_of("0123456789") >= 4;
  if (beginsWithYear) ParseXsdDate(text, read);
  if (!IsDateSet(read) || !IsValidDate(read)) return false;
  date = read;
  return true;
}

// "2004-03-05T10:00:00Z"
std::string_view WithoutDate(std::string_view text) {
  constexpr size_t kDate = 10;
  return text.substr(0, kDate + 1).find('T') == kDate ? text.substr(kDate + 1) : text;
}

bool ReadTime(std::string_view text, int32_t& seconds) {
  seconds = 0;
  const bool hasNumbers = text.find_first_of("0123456789") != text.npos;
  return hasNumbers ? ParseTime(WithoutDate(text), seconds) : TrimBlanks(text).empty();
}

}  // namespace

std::string FormatXsdValue(const TypedValue& value, std::optional<PView> format) {
  switch (value.type) {
    case kZvReal:
    case kZvInteger:
    case kZvLongint:
    case kZvInteger64: return NumberText(value, format);
    case kZvDate: return DateText(value.date);
    case kZvBoolean: return value.boolean ? "1" : "0";
    case kZvTime: return TimeText(value.time, format);
    case kZvText:
    case kZvString: return std::string(ValueText(value));
    case kZvBlob:
      return value.bytes.data ? std::string(*value.bytes.data, GetHandleSize(value.bytes.data))
                              : std::string();
    default: return {};
  }
}

std::string FormatXsdArrayElement(const TypedValue& array, int32_t index,
                                  std::optional<PView> format) {
  const bool hasSingleValues = (array.type >= kZvRealArray && array.type <= kZvTextArray) ||
                               array.type == kZvStringArray || array.type == kZvBooleanArray;
  if (!hasSingleValues || index < 0 || index > array.array.count) return {};
  OwnedValue element;
  GetArrayElementValue(array, index, kNoElement, element);
  return FormatXsdValue(element, format);
}

bool ParseXsdValue(std::string_view text, TypedValue& value) {
  const std::string_view number = text.substr(0, kLongestNumber);
  switch (value.type) {
    case kZvReal: return ReadNumber(number, value.real);
    case kZvInteger: return ReadNumber(number, value.integer);
    case kZvLongint: return ReadNumber(number, value.longint);
    case kZvInteger64: return ReadNumber(number, value.integer64);
    case kZvDate: return ReadDate(number, value.date);
    case kZvTime: return ReadTime(number, value.time);
    case kZvBoolean: value.boolean = !IsFalse(number); return true;
    case kZvBlob: {
      ClearValue(value);
      OwnedHandle bytes(NewHandleOf(text.data(), text.size()));
      if (!bytes) return false;
      value.type = kZvBlob;
      value.bytes = {static_cast<int32_t>(text.size()), bytes.release()};
      return true;
    }
    case kZvString: SetValueFromText(text, value); return true;
    default:
      ClearValue(value);
      SetValueFromText(text, value);
      return true;
  }
}

std::optional<OwnedValue> NewXsdValue(std::string_view text, uint8_t type) {
  OwnedValue value;
  value.bytes = {};
  value.type = type;
  if (type == kZvString) value.string = {.capacity = 255};
  return ParseXsdValue(text, value) ? std::optional(std::move(value)) : std::nullopt;
}

void ParseXsdDate(std::string_view text, DateRecord& date) {
  const size_t year = text.find('-');
  if (year == text.npos) return;
  date.year = DatePart(text.substr(0, year));
  text.remove_prefix(year + 1);
  const size_t month = text.find('-');
  if (month == text.npos) return;
  date.month = DatePart(text.substr(0, month));
  date.day = DatePart(text.substr(month + 1));
}

}  // namespace zv
