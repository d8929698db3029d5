/*
 * Reads, stores, declares and searches the elements of the program's arrays, and the single bytes
 * of blobs. Reading and storing check the index, report a wrong one and then branch by array type;
 * with a two-dimensional array they pick the row and come back with the second index as the first.
 * Accepts has to approve a value's type before StoreElement reads the matching member. Declaring
 * settles the shape, makes the array anew if it differs and then resizes it. Searching converts
 * the value once to the type of the elements and compares them in turn.
 */
#include "lang/interp/process/array_element.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/values/value_kinds.h"
#include "platform/base/numbers.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/real_math.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value_array.h"

namespace zv {
namespace {

// Arrays have an element 0 besides those they count, blobs don't: with a count of 3 the indexes 0
// to 3 are valid, with 3 bytes just 0 to 2.
bool HasElement(const TypedValue& array, int32_t index) {
  return array.array.elements && index >= 0 && index <= array.array.count;
}
bool HasByte(const TypedValue& blob, int32_t index) {
  return blob.bytes.data && index >= 0 && index < blob.bytes.size;
}

// Returns false so that callers can report and give up in one statement.
bool Refuse(int16_t error) {
  ReportStatementError(error);
  return false;
}

// A row may also hold a single value, which is duplicated whatever `second` is. Without a second
// index the row comes back as an array; see ReleaseElementValue for what that means to the caller.
void GetRow(const TypedValue& row, int32_t second, TypedValue& value) {
  if (!IsArrayType(row.type)) return DuplicateValue(row, value);
  if (second == kNoElement) return CopyValue(row, value);
  GetArrayElementValue(row, second, kNoElement, value);
}

void GetBytes(Handle data, uint8_t type, TypedValue& value) {
  value.type = type;
  value.bytes = {data ? GetHandleSize(data) : 0, CopyHandleErr(data).release()};
  // When there is nothing to copy, or the copy fails, the size has to agree with the missing data.
  if (!value.bytes.data) value.bytes.size = 0;
}

void StoreNumber(TypedValue& array, int32_t index, const TypedValue& value) {
  switch (array.type) {
    case kZvRealArray: ElementAt<double>(array, index) = ValueToReal(value); break;
    case kZvIntegerArray:
      // The low 16 bits are kept: 70000 is stored as 70000 - 65536 = 4464.
      ElementAt<int16_t>(array, index) = static_cast<int16_t>(ValueToLongint(value));
      break;
    case kZvInteger64Array:
      // Large integers and reals don't take the way through a longint, which would cut them to 32
      // bits.
      ElementAt<int64_t>(array, index) = value.type == kZvInteger64 ? value.integer64
                                         : value.type == kZvReal    ? int64::FromReal(value.real)
                                                                    : ValueToLongint(value);
      break;
    default: ElementAt<int32_t>(array, index) = ValueToLongint(value);
  }
}

void StoreBytes(TypedValue& array, int32_t index, const ZvBytes& bytes) {
  // Copied before the old element is released, because the bytes may be those of that element.
  // Without bytes, the element gets a null handle.
  OwnedHandle copy = bytes.size > 0 ? CopyHandleErr(bytes.data) : nullptr;
  ReleaseElements(array, index, index);
  ElementAt<ZvHandle>(array, index) = copy.release();
}

void StoreText(TypedValue& array, int32_t index, const TypedValue& value) {
  // String elements lie in the slots of the array and own nothing, so there is nothing to release.
  // Texts have a handle, and the new one is made before the old one goes, in case the value is a
  // view of it.
  if (array.type == kZvStringArray)
    return SetTextArrayElement(array, index, PStr<255>(ValueText(value)));
  const ZvText text = NewText(ValueText(value));
  ReleaseElements(array, index, index);
  ElementAt<ZvText>(array, index) = text;
}

// Whether elements of the array can hold such a value.
bool Accepts(uint8_t arrayType, uint8_t type) {
  // Numbers are converted by StoreNumber and texts by StoreText. Other elements take just their
  // own type, since StoreElement reads that member of the value without asking again.
  switch (arrayType) {
    case kZvIntegerArray: return IsAnyNumber(type);
    case kZvRealArray:
    case kZvLongintArray:
    case kZvTimeArray:
    case kZvInteger64Array: return IsVariableNumber(type);
    case kZvTextArray:
    case kZvStringArray: return type == kZvText || type == kZvString;
    default: return GetArrayType(arrayType)->element == type;
  }
}

void StoreElement(TypedValue& array, int32_t index, const TypedValue& value) {
  switch (array.type) {
    case kZvDateArray: ElementAt<DateRecord>(array, index) = value.date; break;
    case kZvTextArray:
    case kZvStringArray: StoreText(array, index, value); break;
    case kZvPictureArray:
    case kZvBlobArray: StoreBytes(array, index, value.bytes); break;
    case kZvPointerArray:
      // A pointer to nothing is stored as a record of zeros, and EqualsElement compares with the
      // same.
      ElementAt<ZvPointer>(array, index) =
          value.pointer ? *HPtr<ZvPointer>(value.pointer) : ZvPointer{};
      break;
    case kZvBooleanArray: SetArrayBit(array, index, value.boolean); break;
    default: StoreNumber(array, index, value);
  }
}

// A row stays an array, unless the database allows a value in its place.
bool StoreInRow(TypedValue& row, int32_t second, const TypedValue& value) {
  if (IsArrayType(row.type) && second != kNoElement)
    return SetArrayElementValue(row, second, kNoElement, value);
  if (IsArrayType(value.type)) {
    // When a row is assigned to itself, both share one block of elements; clearing the row would
    // dispose what is about to be copied.
    if (!(IsArrayType(row.type) && row.array.elements == value.array.elements)) ClearValue(row);
    CopyValue(value, row);
    return true;
  }
  if (IsArrayType(row.type) && !LenientElementAccess()) return Refuse(kNotAnArrayError);
  if (value.type == kZvString || value.type == kZvAlpha) {  // too long for a row
    // The text is complete before the row is cleared, and GiveTo then hands its memory over to the
    // row.
    OwnedValue text;
    SetValueFromText(ValueText(value), text);
    ClearValue(row);
    text.GiveTo(row);
    return true;
  }
  DuplicateValue(value, row);
  return true;
}

uint8_t ArrayTypeFor(uint8_t type, bool hasStringLength) {
  // A string array asked for without a length becomes a text array. Times are kept in longint
  // arrays and blobs in picture arrays; other array types stay what they are.
  switch (type) {
    case kZvAlpha:
    case kZvString:
    case kZvStringArray: return hasStringLength ? kZvStringArray : kZvTextArray;
    case kZvText: return kZvTextArray;
    case kZvReal: return kZvRealArray;
    case kZvField:  // the number that picture fields have
    case kZvPicture:
    case kZvBlob:
    case kZvBlobArray: return kZvPictureArray;
    case kZvDate: return kZvDateArray;
    case kZvBoolean: return kZvBooleanArray;
    case kZvInteger: return kZvIntegerArray;
    case kZvLongint:
    case kZvTime: return kZvLongintArray;
    case kZvPointer: return kZvPointerArray;
    case kZvInteger64: return kZvInteger64Array;
    default: return IsArrayType(type) ? type : uint8_t{kZvUndefined};
  }
}

struct ArrayShape {
  uint8_t type = kZvUndefined;
  int16_t slotSize = 0;
};

// Decides which array a declaration leads to, without changing the value. The slot size matters
// for string arrays only.
ArrayShape ShapeOf(const TypedValue& value, const ArrayDeclaration& declaration) {
  // A type that the variable was declared with before goes ahead of the one asked for now.
  if (value.type == kZvUndefined && IsArrayType(value.declared.array))
    return {value.declared.array, value.declared.slotSize};

  const uint8_t type = declaration.type == kZvUndefined ? value.type : declaration.type;
  const bool isText = type == kZvAlpha || type == kZvText || type == kZvStringArray;
  // A string array declared again as one of these text types keeps its slots, whatever length is
  // given.
  if (value.type == kZvStringArray && isText) return {kZvStringArray, GetStringSlotSize(value)};
  const int16_t length = std::min<int16_t>(declaration.stringLength, 255);
  // An existing text array stays one, even when the declaration has a string length.
  const bool makesStrings = length > 0 && value.type != kZvTextArray;
  return {ArrayTypeFor(type, makesStrings), SlotSizeOfCapacity(length)};
}

bool HasShape(const TypedValue& value, const ArrayShape& shape) {
  return value.type == shape.type &&
         (shape.type != kZvStringArray || GetStringSlotSize(value) == shape.slotSize);
}

bool ReportNoMemory(bool quiet) {
  constexpr int16_t kNoRoomForArray = 62;
  if (!quiet) ReportError(kNoRoomForArray, LastError);
  return false;
}

// What elements are compared with.
uint8_t SearchedType(uint8_t arrayType) {
  // Undefined means that the array can't be searched, as with pictures, blobs, times and rows.
  // Integers are compared as longints, the type in which GetArrayElementValue gives them too.
  switch (arrayType) {
    case kZvIntegerArray: return kZvLongint;
    case kZvRealArray:
    case kZvLongintArray:
    case kZvInteger64Array:
    case kZvDateArray:
    case kZvTextArray:
    case kZvPointerArray:
    case kZvStringArray:
    case kZvBooleanArray: return GetArrayType(arrayType)->element;
    default: return kZvUndefined;
  }
}

// Cut to the size of an element, other numbers would be found for it.
bool HasRoomFor(uint8_t arrayType, const TypedValue& value) {
  if (arrayType != kZvIntegerArray && arrayType != kZvLongintArray) return true;
  const double most = arrayType == kZvIntegerArray ? INT16_MAX : INT32_MAX;
  // Rounded before it is compared, so 32767.4 still fits an integer array and 32768 doesn't.
  const double number = std::rint(ValueToReal(value));
  return number >= -most - 1 && number <= most;
}

// `value` must have the type from SearchedType already, since the matching member is read without
// a check.
bool EqualsElement(const TypedValue& array, int32_t index, const TypedValue& value) {
  switch (array.type) {
    case kZvRealArray: return RealsNearlyEqual(ElementAt<double>(array, index), value.real);
    case kZvIntegerArray: return ElementAt<int16_t>(array, index) == value.longint;
    case kZvLongintArray: return ElementAt<int32_t>(array, index) == value.longint;
    case kZvInteger64Array: return ElementAt<int64_t>(array, index) == value.integer64;
    case kZvDateArray: return ElementAt<DateRecord>(array, index) == value.date;
    case kZvBooleanArray: return GetArrayBit(array, index) == (value.boolean != 0);
    case kZvPointerArray: {
      const ZvPointer none{};
      const ZvPointer& searched = value.pointer ? *HPtr<ZvPointer>(value.pointer) : none;
      return std::memcmp(&ElementAt<ZvPointer>(array, index), &searched, sizeof searched) == 0;
    }
    default: {
      const std::string_view element = ArrayElementText(array, index), text = ValueText(value);
      // The searched text serves as a pattern. An empty element is found by an empty text alone,
      // not by a pattern that would match anything.
      return element.empty() ? text.empty() : MatchesTextPattern(element, text);
    }
  }
}

}  // namespace

void GetArrayElementValue(const TypedValue& array, int32_t index, int32_t second,
                          TypedValue& value) {
  // The value is undefined from the start, so it stays so when the index is refused. What it held
  // is not released here.
  MakeUndefined(value);
  if (array.type == kZvBlob) {
    if (!HasByte(array, index)) return ReportStatementError(kIndexError);
    value.type = kZvLongint;
    // Through an unsigned byte, so the result is 0 to 255 and never negative.
    value.longint = static_cast<uint8_t>((*array.bytes.data)[index]);
    return;
  }
  if (!IsArrayType(array.type)) return;
  if (!HasElement(array, index)) return ReportStatementError(kIndexError);
  if (array.type == kZvArray2D) return GetRow(RowAt(array, index), second, value);

  value.type = GetArrayType(array.type)->element;
  switch (array.type) {
    case kZvRealArray: value.real = ElementAt<double>(array, index); break;
    // The table's type is replaced, so integers leave the array as longints.
    case kZvIntegerArray:
      value.type = kZvLongint;
      value.longint = ElementAt<int16_t>(array, index);
      break;
    case kZvLongintArray:
    case kZvTimeArray: value.longint = ElementAt<int32_t>(array, index); break;
    case kZvInteger64Array: value.integer64 = ElementAt<int64_t>(array, index); break;
    case kZvDateArray: value.date = ElementAt<DateRecord>(array, index); break;
    case kZvBooleanArray: value.boolean = GetArrayBit(array, index); break;
    case kZvPictureArray:
    case kZvBlobArray: GetBytes(ElementAt<ZvHandle>(array, index), value.type, value); break;
    case kZvPointerArray:
      value.pointer = NewHandleOf(&ElementAt<ZvPointer>(array, index), sizeof(ZvPointer));
      break;
    // Texts and strings both come out as texts, with characters of their own.
    default: value.type = kZvText; value.text = NewText(ArrayElementText(array, index));
  }
}

void ReleaseElementValue(TypedValue& value) {
  // A whole row got from GetArrayElementValue shares its elements with the array, so it is just
  // forgotten. Other values are copies and have to be released.
  IsArrayType(value.type) ? MakeUndefined(value) : ClearValue(value);
}

bool SetArrayElementValue(TypedValue& array, int32_t index, int32_t second,
                          const TypedValue& value) {
  if (array.type == kZvBlob) {
    // Of the number, the low eight bits are stored: 300 becomes 44.
    if (!HasByte(array, index)) return Refuse(kIndexError);
    (*array.bytes.data)[index] = static_cast<char>(ValueToLongint(value));
    return true;
  }
  if (!IsArrayType(array.type)) return false;
  if (!HasElement(array, index)) return Refuse(kIndexError);
  // Rows are dealt with before Accepts is asked, because they have rules of their own for what may
  // replace them.
  if (array.type == kZvArray2D) return StoreInRow(RowAt(array, index), second, value);
  if (!Accepts(array.type, value.type)) return Refuse(kElementTypeError);
  StoreElement(array, index, value);
  return true;
}

bool DeclareArrayValue(TypedValue& value, const ArrayDeclaration& declaration) {
  const ArrayShape shape = ShapeOf(value, declaration);
  if (!IsArrayType(shape.type)) return false;
  constexpr uint8_t kFreeType = 12;  // of a compiled variable that can hold anything
  // In compiled code a variable keeps its shape: only one that is undefined, or of the free type,
  // may become another array.
  if (gCompiledVariables.AreUsed() && value.type != kZvUndefined && value.type != kFreeType &&
      !HasShape(value, shape)) {
    if (!declaration.quiet) ShowRuntimeError(kDeclaredOtherwiseError);
    return false;
  }
  // With the same shape and no `recreate` the old elements stay, and only the count changes below.
  // Otherwise the value is gone even if there is no memory for the new array.
  if (declaration.recreate || !HasShape(value, shape)) {
    ClearValue(value);
    if (!MakeEmptyArray(value, shape.type, shape.slotSize))
      return ReportNoMemory(declaration.quiet);
  }
  return ResizeArrayValue(value, std::max(declaration.count, 0)) ||
         ReportNoMemory(declaration.quiet);
}

// Without `count` the first match ends the search. With it the search goes on, and the last match
// is returned: for 5, 7, 5 at 1 to 3, a search for 5 from 1 gives 1 without it, and 3 with a count
// of 2.
int32_t FindInArray(const TypedValue& array, const TypedValue& value, int32_t start,
                    int32_t* count) {
  if (count) *count = 0;
  OwnedValue searched;
  searched.type = SearchedType(array.type);
  if (searched.type == kZvUndefined) return kNotFound;
  // The conversion takes its target from `searched`, so the member for the type must be in order
  // before: full capacity for strings, no handle for texts and pointers.
  if (searched.type == kZvString) searched.string = {255, {}};
  if (searched.type == kZvText) searched.text = {};
  if (searched.type == kZvPointer) searched.pointer = nullptr;
  if (!ConvertValue(value, searched, BooleanNumbers::kConverted)) return kNotFound;
  // Asks about the value as it was given, since the converted one may have been cut already.
  if (!HasRoomFor(array.type, value)) return kNotFound;

  if (!count && start > 0 && array.type == kZvLongintArray)  // the frequent search, and fast
    return FindLongintInArray(array, searched.longint, start);
  int32_t found = kNotFound;
  // Starts at element 0 for a negative start, and includes the last element, whose index equals
  // the count.
  for (int32_t i = std::max(start, 0); i <= array.array.count; ++i) {
    if (!EqualsElement(array, i, searched)) continue;
    found = i;
    if (!count) break;
    ++*count;
  }
  return found;
}

}  // namespace zv
