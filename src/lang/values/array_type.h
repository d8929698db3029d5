// How the elements of each type of array are stored.
#pragma once

#include <cstdint>

#include "toolbox/core/typed_value.h"

namespace zv {

// Text slots, handles and rows hold memory of their own.
enum class ElementOwnership : uint8_t { kNothing, kText, kHandle, kRow };

struct ArrayTypeInfo {
  uint8_t array;        // ZvType of the array,
  uint8_t element;      // and of what an element is as a value
  int32_t elementSize;  // 0: a bit, or for strings the slot size at the start of the block
  ElementOwnership owns;
};

// Null for types that are no arrays.
const ArrayTypeInfo* GetArrayType(uint8_t type);

// Bytes of a block with elements 0 to `count`. `slotSize` is for strings only.
int64_t ArrayBlockSize(const ArrayTypeInfo& type, int32_t count, int16_t slotSize = 0);
int16_t GetStringSlotSize(const TypedValue& array);
// Slots are even, so that the block's other words stay so.
constexpr int16_t SlotSizeOfCapacity(int16_t characters) {
  return static_cast<int16_t>((characters + 2) / 2 * 2);
}

// The address of an element whose size is a number of bytes. Good until the array changes.
void* ElementAddress(const TypedValue& array, int32_t index);
template <class T>
T& ElementAt(const TypedValue& array, int32_t index) {
  return *static_cast<T*>(ElementAddress(array, index));
}
// A row can be used as the value that it begins like, but never copied as one.
inline TypedValue& RowAt(const TypedValue& array, int32_t index) {
  return ElementAt<TypedValue>(array, index);
}

// Disposes of what the elements from one to another own, and leaves them empty.
void ReleaseElements(TypedValue& array, int32_t first, int32_t last);

bool GetArrayBit(const TypedValue& array, int32_t index);
void SetArrayBit(const TypedValue& array, int32_t index, bool bit);

}  // namespace zv
