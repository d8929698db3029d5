// Values to test with.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "lang/values/array_value.h"

namespace zv {

inline OwnedValue RealValue(double real) {
  OwnedValue value;
  value.type = kZvReal;
  value.real = real;
  return value;
}
// The type can be replaced by another that keeps its number in longint, such as kZvTime.
inline OwnedValue LongValue(int32_t number, uint8_t type = kZvLongint) {
  OwnedValue value;
  value.type = type;
  value.longint = number;
  return value;
}
inline OwnedValue IntegerValue(int16_t number) {
  OwnedValue value;
  value.type = kZvInteger;
  value.integer = number;
  return value;
}
inline OwnedValue Integer64Value(int64_t number) {
  OwnedValue value;
  value.type = kZvInteger64;
  value.integer64 = number;
  return value;
}
inline OwnedValue BooleanValue(bool boolean) {
  OwnedValue value;
  value.type = kZvBoolean;
  value.boolean = boolean;
  return value;
}
inline OwnedValue DateValue(int16_t day, int16_t month, int16_t year) {
  OwnedValue value;
  value.type = kZvDate;
  value.date = {day, month, year};
  return value;
}
// A text longer than 32767 characters is cut there.
inline OwnedValue TextValue(std::string_view text) {
  OwnedValue value;
  SetValueFromText(text, value);
  return value;
}
// Type and capacity are set before the text, because the value itself is all that SetValueFromText
// has to go by.
inline OwnedValue StringValue(int16_t capacity, std::string_view text = {}) {
  OwnedValue value;
  value.type = kZvString;
  value.string.capacity = capacity;
  SetValueFromText(text, value);
  return value;
}
// Writes straight into the buffer, so 81 characters fit, while a conversion from a text stops at
// 80.
inline OwnedValue AlphaValue(std::string_view text) {
  OwnedValue value;
  value.type = kZvAlpha;
  PBuffer(value.alpha).Assign(text);
  return value;
}
// The size is stored beside the handle and must match it. The value owns the handle and releases
// it.
inline OwnedValue BytesValue(std::string_view bytes, uint8_t type = kZvBlob) {
  OwnedValue value;
  value.type = type;
  value.bytes = {static_cast<int32_t>(bytes.size()), NewHandleOf(bytes.data(), bytes.size())};
  return value;
}

// Elements are appended from 1 on. An empty list gives an array with a count of 0, ready for
// appending or resizing.
inline OwnedValue LongArray(std::initializer_list<int32_t> numbers) {
  OwnedValue array;
  InitLongintArrayValue(array);
  for (const int32_t number : numbers) AppendArrayElement(array, number);
  return array;
}
inline OwnedValue RealArray(std::initializer_list<double> numbers) {
  OwnedValue array;
  InitRealArrayValue(array);
  for (const double number : numbers) AppendRealArrayElement(array, number);
  return array;
}
inline OwnedValue TextArray(std::initializer_list<std::string_view> texts) {
  OwnedValue array;
  InitTextArrayValue(array);
  for (const std::string_view text : texts) AppendTextArrayElement(array, text);
  return array;
}

inline std::string TextOf(const TypedValue& value) { return std::string(ValueText(value)); }
// Element 0 is left out, so the result has exactly count numbers. Booleans have an accessor of
// their own and come out as 0 and 1.
inline std::vector<int32_t> NumbersOf(const TypedValue& array) {
  std::vector<int32_t> numbers;
  for (int32_t i = 1; i <= array.array.count; ++i) {
    numbers.push_back(array.type == kZvBooleanArray ? GetBooleanArrayElement(array, i)
                                                    : GetArrayElementAsLong(array, i));
  }
  return numbers;
}
// The texts are copied into strings, so the result stays good when the array is changed or
// released.
inline std::vector<std::string> TextsOf(const TypedValue& array) {
  std::vector<std::string> texts;
  for (int32_t i = 1; i <= array.array.count; ++i) texts.emplace_back(ArrayElementText(array, i));
  return texts;
}

}  // namespace zv
