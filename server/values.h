#pragma once

// Values and arrays as they travel outside records: a type byte, then the value.

#include <vector>

#include "platform/base/bytes.h"
#include "server/record_stream.h"

namespace zv {

enum WireType : uint8_t {
  kWireReal = 1,
  kWireText = 2,
  kWireDate = 4,
  kWireBoolean = 6,
  kWireLongint = 9,
  kWirePicture = 10,
  kWireTime = 11,
  kByFieldType = 12,
  kRealArray = 14,
  kIntegerArray = 15,
  kLongintArray = 16,
  kDateArray = 17,
  kTextArray = 18,
  kPictureArray = 19,
  kStringArray = 21,
  kBooleanArray = 22,
  kWireString = 24,
  kWireBlob = 30,
};

// The array that holds a field's values.
uint8_t ArrayTypeOf(FieldType type);

// Arrays have an empty element 0 in front of the values. `stringLength` counts for string arrays.
void WriteArray(ByteWriter& out, uint8_t type, int stringLength, const std::vector<Value>& values);
// False when it is no array, or damaged.
bool ReadArray(ByteReader& in, std::vector<Value>& values);

// Past a value of any type, which is then known to be whole.
bool SkipValue(ByteReader& in);

// The value of a list's cell, whose type was told before.
void WriteCell(ByteWriter& out, FieldType type, const Value& value);
constexpr uint8_t CellTypeOf(FieldType type) {
  return type == kPicture ? uint8_t(kWirePicture) : uint8_t(type);
}

}  // namespace zv
