/*
 * Describes how the block of an array is laid out, and measures, addresses and releases its
 * elements by that description. GetArrayType supplies the row of the table that the sizes and the
 * release depend on. Strings and booleans are handled apart, as slots of a size kept in the block
 * and as single bits. Indexes aren't checked here, so callers must do that first.
 */
#include "lang/values/array_type.h"

#include "lang/values/value_ops.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

// The rows up to kZvBooleanArray must stand in the order of their type numbers, because
// GetArrayType uses the number as an index there. Those behind it are searched for.
constexpr ArrayTypeInfo kArrayTypes[] = {
    {kZvArray2D, kZvUndefined, sizeof(ZvRow), ElementOwnership::kRow},
    {kZvRealArray, kZvReal, sizeof(double), ElementOwnership::kNothing},
    {kZvIntegerArray, kZvInteger, sizeof(int16_t), ElementOwnership::kNothing},
    {kZvLongintArray, kZvLongint, sizeof(int32_t), ElementOwnership::kNothing},
    {kZvDateArray, kZvDate, sizeof(ZvDate), ElementOwnership::kNothing},
    {kZvTextArray, kZvText, sizeof(ZvText), ElementOwnership::kText},
    {kZvPictureArray, kZvPicture, sizeof(ZvHandle), ElementOwnership::kHandle},
    {kZvPointerArray, kZvPointer, sizeof(ZvPointer), ElementOwnership::kNothing},
    {kZvStringArray, kZvString, 0, ElementOwnership::kNothing},
    {kZvBooleanArray, kZvBoolean, 0, ElementOwnership::kNothing},
    {kZvInteger64Array, kZvInteger64, sizeof(int64_t), ElementOwnership::kNothing},
    {kZvBlobArray, kZvBlob, sizeof(ZvHandle), ElementOwnership::kHandle},
    {kZvTimeArray, kZvTime, sizeof(int32_t), ElementOwnership::kNothing},
};

// Strings lie behind the size of their slots.
constexpr int32_t kStringsAt = sizeof(int16_t);

}  // namespace

const ArrayTypeInfo* GetArrayType(uint8_t type) {
  if (type >= kZvArray2D && type <= kZvBooleanArray) return &kArrayTypes[type - kZvArray2D];
  for (const ArrayTypeInfo& info : kArrayTypes) {
    if (info.array == type) return &info;
  }
  return nullptr;
}

int64_t ArrayBlockSize(const ArrayTypeInfo& type, int32_t count, int16_t slotSize) {
  // Element 0 comes on top of the count, and 64 bits keep the sum from overflowing. 16 booleans
  // are 17 bits and take 4 bytes; 3 strings in slots of 12 take 2 + 4 * 12 = 50.
  const int64_t elements = int64_t{count} + 1;
  switch (type.array) {
    case kZvBooleanArray: return (elements + 15) / 16 * 2;
    case kZvStringArray: return kStringsAt + elements * slotSize;
    default: return elements * type.elementSize;
  }
}

int16_t GetStringSlotSize(const TypedValue& array) {
  if (array.type != kZvStringArray || !array.array.elements) return 0;
  return *HPtr<int16_t>(array.array.elements);
}

// Not for booleans, whose element size is 0. The index behind the last element is allowed, as the
// end of a range. In slots of 12, string 2 starts at byte 2 + 24 = 26.
void* ElementAddress(const TypedValue& array, int32_t index) {
  char* block = *array.array.elements;
  if (array.type == kZvStringArray) {
    return block + kStringsAt + int64_t{index} * GetStringSlotSize(array);
  }
  return block + int64_t{index} * GetArrayType(array.type)->elementSize;
}

void ReleaseElements(TypedValue& array, int32_t first, int32_t last) {
  const ElementOwnership owns = GetArrayType(array.type)->owns;
  // Such elements keep their old bytes.
  if (owns == ElementOwnership::kNothing) return;
  for (int32_t i = first; i <= last; ++i) {
    switch (owns) {
      case ElementOwnership::kText: {
        auto& text = ElementAt<ZvText>(array, i);
        DisposeHandleVar(text.characters);
        text.length = 0;
        break;
      }
      case ElementOwnership::kHandle: DisposeHandleVar(ElementAt<ZvHandle>(array, i)); break;
      // Just rows get here, each a value that may own an array itself.
      default: ClearValue(RowAt(array, i));
    }
  }
}

bool GetArrayBit(const TypedValue& array, int32_t index) {
  // Bits count from the lowest of each byte: element 10 is bit 2 of byte 1.
  return (*array.array.elements)[index / 8] >> index % 8 & 1;
}

void SetArrayBit(const TypedValue& array, int32_t index, bool bit) {
  char& byte = (*array.array.elements)[index / 8];
  const int mask = 1 << index % 8;
  byte = static_cast<char>(bit ? byte | mask : byte & ~mask);
}

}  // namespace zv
