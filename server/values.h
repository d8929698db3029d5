#pragma once

// Values and arrays as they travel outside records: a type byte, then the value.

#include <vector>

#include "platform/base/bytes.h"
#include "server/record_stream.h"
#include "zvvalue.h"

namespace zv::server {

// The array that holds a field's values.
uint8_t ArrayTypeOf(FieldType type);
// The same for somebody who has an array of the wanted type already: that one, if it can hold them.
// Types that don't travel, as arrays of pointers, and numbers that are none stand for no array.
uint8_t ArrayTypeFor(uint8_t wanted, FieldType type);

// Arrays have an empty element 0 in front of the values. `stringLength` counts for string arrays.
void WriteArray(ByteWriter& out, uint8_t type, int stringLength, const std::vector<Value>& values);
// False when it is no array, or damaged.
[[nodiscard]] bool ReadArray(ByteReader& in, std::vector<Value>& values);

// Past a value of any type, which is then known to be whole.
[[nodiscard]] bool SkipValue(ByteReader& in);

// The value of a list's cell, whose type was told before.
void WriteCell(ByteWriter& out, FieldType type, const Value& value);
constexpr uint8_t CellTypeOf(FieldType type) {
  return type == kPictureField ? uint8_t(kZvPicture) : uint8_t(type);
}

}  // namespace zv::server
