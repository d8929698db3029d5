/*
 * Copies, converts and releases values of the language and keeps track of which value owns a block
 * of memory. CopyValue shares handles, DuplicateValue builds on it and then replaces the shared
 * handles by copies, and GiveTo shares and then forgets the giver's side, so that one owner
 * remains. Conversions go by the type that the target already has and read the source through
 * ValueText, ValueToLongint or ValueToReal. Failed allocations show as an undefined value, an
 * empty text or a false result, depending on the function.
 */
#include "lang/values/value_ops.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "lang/values/array_type.h"
#include "lang/values/value_kinds.h"
#include "platform/base/numbers.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

constexpr size_t kPayloadSize = sizeof(ZvRow::payload);  // of all but alphas and strings
constexpr int32_t kLongestAlpha = 81, kLongestAlphaFromText = 80;

bool HasText(uint8_t type) { return type == kZvAlpha || type == kZvString || type == kZvText; }

// The view points into the handle's block, so it must not outlive a resize or disposal. The
// smaller of the two lengths counts: a length of 50 with a block of 20 bytes gives 20 characters.
std::string_view HandleText(const ZvText& text) {
  if (!text.characters || text.length <= 0) return {};
  return {*text.characters,
          static_cast<size_t>(std::min<int32_t>(text.length, GetHandleSize(text.characters)))};
}

PStr<255> CutText(std::string_view text, int32_t maxLength) {
  PStr<255> cut(text);
  TruncatePString(cut, maxLength);
  return cut;
}

void SetString(TypedValue& value, std::string_view text) {
  // A Pascal string has one byte for its length, hence the limit of 255. CutText makes a copy
  // before anything is written, so the text may lie in the value itself.
  const int32_t capacity = std::clamp<int32_t>(value.string.capacity, 0, 255);
  PBuffer(value.string.text).Assign(CutText(text, capacity));
}

// Whether the type has a meaning here; what has none is copied with its flags, as it stands.
bool IsKnownType(uint8_t type) {
  switch (type) {
    case kZvField:
    case kZvSubtable:
    case kZvInteger64Array:
    case kZvBlobArray: return false;
    default:
      return IsArrayType(type) || HasText(type) || IsAnyNumber(type) || type == kZvDate ||
             type == kZvUndefined || type == kZvBoolean || type == kZvPicture || type == kZvBlob ||
             type == kZvPointer;
  }
}

void CopyPayload(const TypedValue& source, TypedValue& target) {
  std::memcpy(&target.real, &source.real, kPayloadSize);
}

// An element that takes a copy of what it shares with another block. False: there is no memory.
bool DuplicateElement(TypedValue& array, const ArrayTypeInfo& type, int32_t index) {
  const auto copy = [](Handle& handle) {
    // The shared handle is taken out first. If the copy fails, the element is left null and
    // clearing the array can't release the source's block. An element that was null already counts
    // as a success.
    const Handle source = std::exchange(handle, nullptr);
    if (source) handle = CopyHandleErr(source).release();
    return handle || !source;
  };
  switch (type.owns) {
    case ElementOwnership::kNothing: return true;
    case ElementOwnership::kText: return copy(ElementAt<ZvText>(array, index).characters);
    case ElementOwnership::kHandle: return copy(ElementAt<ZvHandle>(array, index));
    case ElementOwnership::kRow: {
      // The row is copied to the stack because the next steps overwrite its place in the array.
      // MakeUndefined then drops the shared handles without releasing them; otherwise
      // DuplicateValue, which clears its target first, would free what the source still owns.
      const ZvRow shared = ElementAt<ZvRow>(array, index);
      const auto& source = reinterpret_cast<const TypedValue&>(shared);
      TypedValue& row = RowAt(array, index);
      MakeUndefined(row);
      DuplicateValue(source, row);
      // DuplicateValue has no result. It leaves the row undefined when memory runs out, so a
      // differing type is the sign of failure.
      return row.type == source.type;
    }
  }
  return false;
}

void DuplicateArray(const TypedValue& source, TypedValue& target) {
  const ArrayTypeInfo& type = *GetArrayType(source.type);
  target.array = source.array;
  // From here until the new block is attached the target owns nothing, so the early returns leave
  // no pointer to the source's elements behind.
  target.array.elements = nullptr;
  if (!source.array.elements) return;

  const auto size =
      static_cast<Size>(ArrayBlockSize(type, source.array.count, GetStringSlotSize(source)));
  OwnedHandle block = NewHandleErr(size);
  if (!block) return MakeUndefined(target);
  // The bytes are copied in one go, after which handles in the elements are still the source's.
  // The loop below replaces them one by one.
  std::memcpy(*block, *source.array.elements, size);
  target.array.elements = block.release();
  if (type.owns == ElementOwnership::kNothing) return;

  // Arrays have an element 0 besides the counted ones, so a count of 3 means four elements.
  for (int32_t i = 0; i <= source.array.count; ++i) {
    if (DuplicateElement(target, type, i)) continue;
    const OSErr error = LastError;
    // If element 2 of 5 fails, the count becomes 1 and ClearValue releases elements 0 and 1 and
    // the block. LastError is kept aside because releasing may change it, and the caller needs the
    // reason for the failure.
    target.array.count = i - 1;  // those behind it are still the source's
    ClearValue(target);
    LastError = error;
    return;
  }
}

bool ConvertToText(const TypedValue& source, TypedValue& target) {
  if (!HasText(source.type)) return false;
  if (source.type == kZvText) {
    DuplicateValue(source, target);
    return true;
  }
  // The new text is finished before the target's old one is released, and GiveTo releases nothing
  // itself, hence the ClearValue between them.
  OwnedValue text;
  SetValueFromText(ValueText(source), text);
  ClearValue(target);
  text.GiveTo(target);
  return true;
}

void SetNumber(const TypedValue& source, TypedValue& target) {
  switch (target.type) {
    case kZvReal: target.real = ValueToReal(source); break;
    // Only the low 16 bits are kept: 70000 becomes 4464.
    case kZvInteger: target.integer = static_cast<int16_t>(ValueToLongint(source)); break;
    case kZvInteger64:
      // Reals and 64-bit integers get ways of their own, because ValueToLongint would squeeze them
      // through 32 bits.
      target.integer64 = source.type == kZvInteger64 ? source.integer64
                         : source.type == kZvReal    ? int64::FromReal(source.real)
                                                     : ValueToLongint(source);
      break;
    default: target.longint = ValueToLongint(source); break;
  }
}

bool IsTrue(const TypedValue& number) {
  // A 64-bit number is tested at its full width. Reals are rounded first, so 0.4 is false and 0.6
  // is true.
  return number.type == kZvInteger64 ? number.integer64 != 0 : ValueToLongint(number) != 0;
}

bool ConvertToNumber(const TypedValue& source, TypedValue& target, BooleanNumbers booleans) {
  // The boolean travels as a longint of 0 or 1, so that SetNumber can store it in whichever
  // numeric type the target has. If booleans are kept apart, the check below refuses them and the
  // target stays untouched.
  if (source.type == kZvBoolean && booleans == BooleanNumbers::kConverted) {
    TypedValue number;
    number.type = kZvLongint;
    number.longint = source.boolean != 0;
    SetNumber(number, target);
    return true;
  }
  if (!IsAnyNumber(source.type)) return false;
  SetNumber(source, target);
  return true;
}

}  // namespace

// Alphas, strings, numbers and the like own nothing and just become undefined. The flags are left
// alone, unlike in MakeUndefined.
void ClearValue(TypedValue& value) {
  switch (value.type) {
    case kZvText: DisposeHandleVar(value.text.characters); break;
    case kZvPicture:
    case kZvBlob: DisposeHandleVar(value.bytes.data); break;
    case kZvPointer: DisposeHandleVar(value.pointer); break;
    default:
      if (!IsArrayType(value.type) || !value.array.elements) break;
      // The elements go before their block, since the handles they own are stored in it. Element 0
      // is included.
      ReleaseElements(value, 0, value.array.count);
      DisposeHandleVar(value.array.elements);
  }
  value.type = kZvUndefined;
  value.array = {};  // whatever type it gets next, it owns nothing yet
}

void CopyValue(const TypedValue& source, TypedValue& target) {
  if (&source == &target) return;
  target.type = source.type;
  switch (source.type) {
    case kZvAlpha: PBuffer(target.alpha).Assign(source.alpha); break;
    case kZvString:
      // The capacity has to be set before the text, because SetString cuts to it.
      target.string.capacity = source.string.capacity;
      SetString(target, PView(source.string.text));
      break;
    default:
      // For known types the target keeps its own flags; GiveTo therefore sets them itself.
      if (!IsKnownType(source.type)) target.flags = source.flags;
      CopyPayload(source, target);
  }
}

void DuplicateValue(const TypedValue& source, TypedValue& target) {
  // Without this check, ClearValue would release the source before it is copied.
  if (&source == &target) return;
  ClearValue(target);
  CopyValue(source, target);
  const auto copy = [&target](Handle& handle) {
    if (!handle) return;
    handle = CopyHandleErr(handle).release();
    // The handle is null by now and the source still has its block, so forgetting the target's
    // contents loses nothing.
    if (!handle) MakeUndefined(target);
  };
  switch (source.type) {
    case kZvText: copy(target.text.characters); break;
    case kZvPicture:
    case kZvBlob: copy(target.bytes.data); break;
    case kZvPointer: copy(target.pointer); break;
    default:
      if (IsArrayType(source.type)) DuplicateArray(source, target);
  }
}

bool ReplaceHandleContents(Handle source, Handle& variable) {
  if (source == variable) return true;
  const Size size = source ? GetHandleSize(source) : 0;
  // A null or empty source leaves the variable without a block, rather than with one of size 0.
  if (size == 0) {
    DisposeHandleVar(variable);
    return true;
  }
  if (variable) {
    if (SetHandleSizeErr(variable, size)) return false;
  } else {
    variable = NewHandleErr(size).release();
    if (!variable) return false;
  }
  // Both handles are followed only now, because resizing or allocating may move blocks.
  std::memcpy(*variable, *source, size);
  return true;
}

bool AssignValueInPlace(const TypedValue& source, TypedValue& target) {
  if (source.type != target.type) return false;
  switch (source.type) {
    // One byte more than the longest alpha, for the length: 82 in all.
    case kZvAlpha: PBuffer(target.alpha, kLongestAlpha + 1).Assign(source.alpha); return true;
    case kZvString:
      if (source.string.capacity != target.string.capacity) return false;
      SetString(target, PView(source.string.text));
      return true;
    case kZvReal:
    case kZvDate:
    case kZvBoolean:
    case kZvLongint:
    case kZvTime:
    case kZvInteger64:
    case kZvUndefined: CopyPayload(source, target); return true;
    case kZvText:
      if (!ReplaceHandleContents(source.text.characters, target.text.characters)) return false;
      // The length changes only once the bytes have arrived, so after a failure it still fits the
      // old characters.
      target.text.length = source.text.length;
      return true;
    case kZvPicture:
    case kZvBlob:
      if (!ReplaceHandleContents(source.bytes.data, target.bytes.data)) return false;
      target.bytes.size = source.bytes.size;
      return true;
    case kZvPointer: return ReplaceHandleContents(source.pointer, target.pointer);
    default:
      // Arrays pass only if both values already share the same block of elements. Then there is
      // nothing to copy but the header; other arrays have to be duplicated.
      if (!IsArrayType(source.type) || source.array.elements != target.array.elements) return false;
      target.array = source.array;
      return true;
  }
}

OwnedValue& OwnedValue::MoveFrom(OwnedValue& other) {
  // Clearing first would destroy the value if it were moved to itself.
  if (this == &other) return *this;
  ClearValue(*this);
  other.GiveTo(*this);
  return *this;
}

OwnedValue OwnedValue::CopyOf(const TypedValue& source) {
  OwnedValue copy;
  DuplicateValue(source, copy);
  return copy;
}

// What the target held is overwritten, not released, so a caller has to clear it beforehand. This
// value ends undefined without a release, which makes the target the sole owner.
void OwnedValue::GiveTo(TypedValue& target) {
  CopyValue(*this, target);
  target.flags = flags;
  MakeUndefined(*this);
}

bool ConvertValue(const TypedValue& source, TypedValue& target, BooleanNumbers booleans) {
  switch (target.type) {
    case kZvAlpha:
      if (!HasText(source.type)) return false;
      PBuffer(target.alpha)
          .Assign(CutText(ValueText(source),
                          source.type == kZvText ? kLongestAlphaFromText : kLongestAlpha));
      return true;
    case kZvString:
      if (!HasText(source.type)) return false;
      SetString(target, ValueText(source));
      return true;
    case kZvText: return ConvertToText(source, target);
    case kZvReal:
    case kZvInteger:
    case kZvLongint:
    case kZvTime:
    case kZvInteger64: return ConvertToNumber(source, target, booleans);
    case kZvBoolean:
      if (source.type == kZvBoolean) {
        target.boolean = source.boolean;
        return true;
      }
      if (!IsAnyNumber(source.type) || booleans == BooleanNumbers::kKeptApart) return false;
      target.boolean = IsTrue(source);
      return true;
    default:
      // Dates, pictures, BLOBs, pointers, arrays and undefined values convert only to their own
      // type, which is a plain duplicate.
      if (source.type != target.type) return false;
      DuplicateValue(source, target);
      return true;
  }
}

int32_t ValueToLongint(const TypedValue& value) {
  switch (value.type) {
    // Rounding follows the current mode; by default halves go to the even neighbour, so 2.5 gives
    // 2 and 3.5 gives 4.
    case kZvReal: return rinttol(value.real);
    case kZvInteger: return value.integer;
    case kZvLongint:
    case kZvTime: return value.longint;
    case kZvInteger64: return int64::ToLong(value.integer64);
    default: return 0;
  }
}

double ValueToReal(const TypedValue& value) {
  switch (value.type) {
    case kZvReal: return value.real;
    case kZvInteger64: return int64::ToReal(value.integer64);
    // The remaining numbers fit into 32 bits, which a double holds exactly. What isn't a number
    // arrives here as 0.
    default: return ValueToLongint(value);
  }
}

ZvText NewText(std::string_view text) {
  // The limit is also the largest value of the 16-bit length: 40000 characters are cut to 32767.
  text = text.substr(0, kMaxTextLength);
  // An empty text has no handle, so callers can't tell it from a failed allocation by the result
  // alone.
  if (text.empty()) return {0, nullptr};
  OwnedHandle characters = NewHandleErr(static_cast<Size>(text.size()));
  if (!characters) return {0, nullptr};
  std::memcpy(*characters, text.data(), text.size());
  return {static_cast<int16_t>(text.size()), characters.release()};
}

void SetValueFromPString(PView text, TypedValue& value) { SetValueFromText(text, value); }

void SetValueFromText(std::string_view text, TypedValue& value) {
  if (value.type == kZvString) return SetString(value, text);
  value.type = kZvText;
  value.text = NewText(text);
}

std::string_view ValueText(const TypedValue& value) {
  switch (value.type) {
    case kZvAlpha: return PView(value.alpha);
    case kZvString: return PView(value.string.text);
    case kZvText: return HandleText(value.text);
    default: return {};
  }
}

PStr<80> GetValueText80(const TypedValue& value) { return CutText(ValueText(value), 80); }

bool GetValueText255(const TypedValue& value, PStr<255>& text) {
  text = CutText(ValueText(value), 255);
  return HasText(value.type);
}

OwnedHandle GetValueTextHandle(const TypedValue& value) {
  // Alphas get null too, although ValueText could read them.
  if (value.type != kZvText && value.type != kZvString) return nullptr;
  return OwnedHandle(NewText(ValueText(value)).characters);
}

}  // namespace zv
