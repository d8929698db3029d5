#include "lang/values/given_value.h"

#include <algorithm>

#include "lang/values/array_type.h"

namespace zv {
namespace {

bool IsSoundHandle(Handle handle, int64_t size) {
  return handle ? IsHandleValid(handle) && GetHandleSize(handle) >= size : size <= 0;
}

bool AreSoundElements(TypedValue& array, const ArrayTypeInfo& type) {
  switch (type.owns) {
    case ElementOwnership::kNothing: return true;
    case ElementOwnership::kText:
      for (int32_t i = 0; i <= array.array.count; ++i) {
        const ZvText& text = ElementAt<ZvText>(array, i);
        if (text.length < 0 || !IsSoundHandle(text.characters, text.length)) return false;
      }
      return true;
    case ElementOwnership::kHandle:
      for (int32_t i = 0; i <= array.array.count; ++i)
        if (!IsSoundHandle(ElementAt<ZvHandle>(array, i), 0)) return false;
      return true;
    case ElementOwnership::kRow:
      for (int32_t i = 0; i <= array.array.count; ++i) {
        TypedValue& row = RowAt(array, i);
        const bool isRow =
            row.type == kZvUndefined || (IsArrayType(row.type) && row.type != kZvArray2D);
        if (!isRow || !IsSoundValue(row)) return false;
      }
      return true;
  }
  return false;
}

bool IsSoundArray(TypedValue& value) {
  const ArrayTypeInfo* type = GetArrayType(value.type);
  ZvArray& array = value.array;
  if (!type || array.count < 0 || !IsHandleValid(array.elements)) return false;
  int16_t slotSize = 0;
  if (value.type == kZvStringArray) {
    if (GetHandleSize(array.elements) < Size{sizeof slotSize}) return false;
    slotSize = GetStringSlotSize(value);
    if (slotSize < 2 || slotSize > 256) return false;
  }
  if (GetHandleSize(array.elements) < ArrayBlockSize(*type, array.count, slotSize)) return false;
  array.current = std::clamp(array.current, 0, array.count);
  return AreSoundElements(value, *type);
}

}  // namespace

bool IsSoundValue(TypedValue& value) {
  switch (value.type) {
    case kZvText: {
      ZvText& text = value.text;
      if (text.characters && !IsHandleValid(text.characters)) return false;
      const int32_t size = text.characters ? GetHandleSize(text.characters) : 0;
      text.length = static_cast<int16_t>(std::clamp<int32_t>(text.length, 0, size));
      return true;
    }
    case kZvPicture:
    case kZvBlob:
      if (!IsSoundHandle(value.bytes.data, 0)) return false;
      value.bytes.size = value.bytes.data ? GetHandleSize(value.bytes.data) : 0;
      return true;
    case kZvPointer: return IsSoundHandle(value.pointer, value.pointer ? sizeof(ZvPointer) : 0);
    case kZvString:
      value.string.capacity = std::clamp<int16_t>(value.string.capacity, 0, 255);
      return true;
    case kZvAlpha:
    case kZvReal:
    case kZvDate:
    case kZvUndefined:
    case kZvBoolean:
    case kZvInteger:
    case kZvLongint:
    case kZvTime:
    case kZvInteger64: return true;
    default: return IsSoundArray(value);
  }
}

Handle HandleOfValue(const TypedValue& value) {
  if (value.type == kZvText) return value.text.characters;
  return value.type == kZvPicture || value.type == kZvBlob ? value.bytes.data : nullptr;
}

OwnedValue TakeGivenValue(TypedValue& value) {
  OwnedValue taken;
  if (!IsSoundValue(value)) return taken;
  CopyValue(value, taken);
  taken.flags = 0;
  return taken;
}

void GiveValue(OwnedValue value, TypedValue& target) {
  MakeUndefined(target);
  value.GiveTo(target);
}

}  // namespace zv
