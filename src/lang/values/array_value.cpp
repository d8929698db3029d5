/*
 * Makes, grows, reads, searches and edits arrays that are held in a TypedValue. The block holds
 * element 0 besides elements 1 to count, and may be larger than they need: appending reserves
 * spare room, while ResizeArrayValue asks for the exact size. Bytes behind the last element may be
 * stale, so new elements are either written at once or emptied first. Access by index goes through
 * HasElement, and a wrong type or index then yields 0, an empty text or no change. Elements that
 * own memory are released before their places are overwritten or dropped.
 */
#include "lang/values/array_value.h"

#include <algorithm>
#include <cstring>

#include "platform/base/numbers.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/core/value_array.h"

namespace zv {
namespace {

// Rows are values themselves, so the zeroed bytes that callers leave are followed by a proper
// MakeUndefined.
void MakeRowsUndefined(TypedValue& array, int32_t first, int32_t last) {
  if (array.type != kZvArray2D) return;
  for (int32_t i = first; i <= last; ++i) MakeUndefined(RowAt(array, i));
}

// Arrays grow by half of what they have, so that appending costs the same however long they are.
bool ReserveElements(TypedValue& array, int32_t count) {
  // Makes room without changing the count. A longint array that grows to 100 elements needs 101 *
  // 4 = 404 bytes and gets 606, enough up to element 150. If that much can't be had, the exact
  // size is tried.
  const int64_t needed = ArrayBlockSize(*GetArrayType(array.type), count, GetStringSlotSize(array));
  if (needed <= GetHandleSize(array.array.elements)) return true;
  if (needed > INT32_MAX) {
    LastError = kMemoryFull;
    return false;
  }
  const auto withSpare = static_cast<Size>(std::min<int64_t>(needed + needed / 2, INT32_MAX));
  return SetHandleSizeErr(array.array.elements, withSpare) == 0 ||
         SetHandleSizeErr(array.array.elements, static_cast<Size>(needed)) == 0;
}

// Elements that exist already, and hold nothing yet.
void EmptyElements(TypedValue& array, int32_t first, int32_t last) {
  // Happens when ResizeArrayValue shrinks an array or keeps its size. The length for memset below
  // would come out negative for a shrunken one.
  if (first > last) return;
  if (array.type == kZvBooleanArray) {
    // One by one, because the neighbours in the same byte must keep their bits.
    for (int32_t i = first; i <= last; ++i) SetArrayBit(array, i, false);
    return;
  }
  char* from = static_cast<char*>(ElementAddress(array, first));
  // The address behind the last element marks the end. Zero bytes are a length of 0 for strings
  // and no handle for texts and pictures; nothing is released here, so whatever the elements owned
  // must have gone elsewhere before.
  std::memset(from, 0, static_cast<char*>(ElementAddress(array, last + 1)) - from);
  MakeRowsUndefined(array, first, last);
}

bool AppendEmpty(TypedValue& array) {
  const int32_t count = array.array.count;
  if (!array.array.elements || count == INT32_MAX || !ReserveElements(array, count + 1))
    return false;
  ++array.array.count;
  EmptyElements(array, count + 1, count + 1);
  return true;
}

// T must be the very type that the array stores, since its size determines the place; strings and
// booleans can't be appended this way. On false the array keeps its count, and the element still
// belongs to the caller.
template <class T>
bool AppendElement(TypedValue& array, const T& element) {
  const int32_t place = array.array.count + 1;
  if (!array.array.elements || place < 0 || !ReserveElements(array, place)) return false;
  HPtr<T>(array.array.elements)[place] = element;
  array.array.count = place;
  return true;
}

// Element 0 counts as existing, even in an array with a count of 0.
bool HasElement(const TypedValue& array, int32_t index) {
  return array.array.elements && index >= 0 && index <= array.array.count;
}
bool HasElement(const TypedValue& array, uint8_t type, int32_t index) {
  return array.type == type && HasElement(array, index);
}

// Cut where a character ends.
void StoreString(TypedValue& array, int32_t index, std::string_view text) {
  PStr<255> cut(text);
  // The first byte of a slot is the length, so a slot of 12 holds 11 characters.
  TruncatePString(cut, GetStringSlotSize(array) - 1);
  auto* slot = static_cast<unsigned char*>(ElementAddress(array, index));
  PBuffer(slot, GetStringSlotSize(array)).Assign(cut);
}

std::string_view TextOfHandle(Handle text) {
  return text ? std::string_view(*text, GetHandleSize(text)) : std::string_view();
}

bool AppendText(TypedValue& array, std::string_view text) {
  if (array.type == kZvTextArray) return AppendElement(array, NewText(text));
  // The size of a slot is known only at run time, so an empty one is appended and then filled in
  // place.
  if (array.type != kZvStringArray || !AppendEmpty(array)) return false;
  StoreString(array, array.array.count, text);
  return true;
}

void SetText(TypedValue& array, int32_t index, std::string_view text) {
  if (HasElement(array, kZvTextArray, index)) {
    // Made before the old text is released, because the new one may be a view of that same
    // element.
    const ZvText made = NewText(text);
    ReleaseElements(array, index, index);
    ElementAt<ZvText>(array, index) = made;
  } else if (HasElement(array, kZvStringArray, index)) {
    StoreString(array, index, text);
  }
}

// A kind of array stays, and what compiled code has declared as one of them is made. Elsewhere
// anything becomes the usual one.
void MakeEmptyOf(TypedValue& value, std::initializer_list<uint8_t> types, uint8_t usual) {
  const auto isOneOf = [&](uint8_t type) { return std::ranges::find(types, type) != types.end(); };
  if (isOneOf(value.type)) {
    // Element 0 and the slot size of strings survive this, as just the elements from 1 on are
    // dropped.
    ResizeArrayValue(value, 0);
  } else if (gCompiledVariables.AreUsed()) {
    // In compiled code, a value that is neither one of these types nor undefined and declared as
    // one stays as it is.
    if (value.type == kZvUndefined && isOneOf(value.declared.array))
      MaterializeCompiledArray(value);
  } else {
    ClearValue(value);
    MakeEmptyArray(value, usual);
  }
}

template <class T>
int32_t FindElement(const TypedValue& array, const T& value, int32_t start) {
  // Searches start at element 1 at the earliest, so element 0 is never found.
  start = std::max(start, 1);
  if (!array.array.elements || start > array.array.count) return kNotFound;
  const T* const elements = HPtr<T>(array.array.elements);
  const T* const end = elements + array.array.count + 1;
  // Whole runs at once first: those the compiler compares many elements at a time.
  constexpr int32_t kRun = 256;
  const T* from = elements + start;
  // Counting without leaving early lets the compiler compare many elements at once. A run with a
  // match is left to std::find for the exact place: with 1000 elements and the first match at 600,
  // the runs from 1 and 257 are skipped and the search goes on at 513. The last 256 elements or
  // fewer are always left to it.
  while (end - from > kRun) {
    int32_t matches = 0;
    for (int32_t i = 0; i < kRun; ++i) matches += from[i] == value;
    if (matches) break;
    from += kRun;
  }
  const T* const found = std::find(from, end, value);
  return found == end ? kNotFound : static_cast<int32_t>(found - elements);
}

bool MakeRowsLikeFirst(TypedValue& array, int32_t first, int32_t last) {
  for (int32_t i = first; i <= last; ++i) {
    // The model is row 0. When rows were inserted before it, it has moved behind them: two new
    // rows at 0 and 1 put it at 2, which is last + 1.
    const TypedValue& like = RowAt(array, first > 0 ? 0 : last + 1);
    // A model that is no array leaves the new row undefined.
    if (!GetArrayType(like.type)) continue;
    TypedValue& row = RowAt(array, i);
    if (!MakeEmptyArray(row, like.type, GetStringSlotSize(like))) return false;
    if (!ResizeArrayValue(row, like.array.count)) return false;
  }
  return true;
}

}  // namespace

// These drop the result of MakeEmptyArray, so a failure shows only in the value staying undefined.
void InitRealArrayValue(TypedValue& value) { MakeEmptyArray(value, kZvRealArray); }
void InitIntegerArrayValue(TypedValue& value) { MakeEmptyArray(value, kZvIntegerArray); }
void InitLongintArrayValue(TypedValue& value) { MakeEmptyArray(value, kZvLongintArray); }
void InitDateArrayValue(TypedValue& value) { MakeEmptyArray(value, kZvDateArray); }
void InitTextArrayValue(TypedValue& value) { MakeEmptyArray(value, kZvTextArray); }
void InitPictureArrayValue(TypedValue& value) { MakeEmptyArray(value, kZvPictureArray); }
void InitPointerArrayValue(TypedValue& value) { MakeEmptyArray(value, kZvPointerArray); }
void InitStringArrayValue(TypedValue& value, int16_t slotSize) {
  MakeEmptyArray(value, kZvStringArray, slotSize);
}
void InitBooleanArrayValue(TypedValue& value) { MakeEmptyArray(value, kZvBooleanArray); }

// The type must be one that GetArrayType knows. The value is made undefined first and gets its
// type after the block exists, so a failure leaves it undefined. The slot size isn't made even
// here, just at least 1, for the length byte; callers can use SlotSizeOfCapacity.
bool MakeEmptyArray(TypedValue& value, uint8_t type, int16_t slotSize) {
  MakeUndefined(value);
  slotSize = std::max<int16_t>(slotSize, 1);
  const auto size = static_cast<Size>(ArrayBlockSize(*GetArrayType(type), 0, slotSize));
  OwnedHandle elements = NewHandleErr(size);
  if (!elements) return false;
  std::memset(*elements, 0, size);
  // After the zeroing, which covers this word too.
  if (type == kZvStringArray) *HPtr<int16_t>(elements.get()) = slotSize;
  value.type = type;
  value.array = {0, 0, elements.release()};
  MakeRowsUndefined(value, 0, 0);
  return true;
}

void NewArrayOfType(TypedValue& value, uint8_t arrayType, int16_t slotSize) {
  MakeUndefined(value);
  // Two-dimensional arrays and those of 64-bit integers, BLOBs and times lie outside this range;
  // for them the value stays undefined.
  if (arrayType >= kZvRealArray && arrayType <= kZvBooleanArray)
    MakeEmptyArray(value, arrayType, slotSize);
}

void EmptyArrayValue(TypedValue& value) {
  MakeEmptyOf(value, {kZvTextArray, kZvStringArray}, kZvTextArray);
}
// An array of 64-bit integers isn't among these types, so outside compiled code it is replaced by
// one of longints.
void EmptyNumericArrayValue(TypedValue& value) {
  MakeEmptyOf(value, {kZvRealArray, kZvIntegerArray, kZvLongintArray}, kZvLongintArray);
}

// Only an undefined value is turned into its declared array, so one that already holds something
// is never overwritten.
bool MaterializeCompiledArray(TypedValue& value) {
  if (!gCompiledVariables.AreUsed() || value.type != kZvUndefined) return false;
  const auto declared = value.declared;
  if (declared.array < kZvArray2D || declared.array > kZvBooleanArray) return false;
  return MakeEmptyArray(value, declared.array, declared.slotSize);
}

// Sets the exact size, which also gives up spare room. Going from 5 to 3 elements releases 4 and
// 5, shortens the block to elements 0 to 3, and sets a current element of 4 to 0. If growing
// fails, the array is as before.
bool ResizeArrayValue(TypedValue& array, int32_t count) {
  const ArrayTypeInfo* type = GetArrayType(array.type);
  if (!type || !array.array.elements || count < 0) return false;
  const int32_t before = array.array.count;
  // While the elements are still inside the block.
  if (count < before) ReleaseElements(array, count + 1, before);
  const int64_t size = ArrayBlockSize(*type, count, GetStringSlotSize(array));
  const bool isTooLarge = size > INT32_MAX || count == INT32_MAX;  // loops end behind the last one
  if (isTooLarge) LastError = kMemoryFull;
  if (isTooLarge || SetHandleSizeErr(array.array.elements, static_cast<Size>(size))) {
    // A block that can't shrink just stays larger, and the count still falls.
    if (count > before) return false;
  }
  array.array.count = count;
  EmptyElements(array, before + 1, count);
  if (array.array.current > count) array.array.current = 0;
  return true;
}

bool AppendRealArrayElement(TypedValue& array, double number) {
  if (array.type == kZvRealArray) return AppendElement(array, number);
  if (array.type == kZvInteger64Array) return AppendElement(array, int64::FromReal(number));
  // Rounded, whereas reading and searching truncate: 2.7 is appended to longints as 3. Booleans
  // take the rounded number too, so 0.3 becomes false.
  return AppendArrayElement(array, rinttol(number));
}

bool AppendIntegerArrayElement(TypedValue& array, int16_t number) {
  return AppendArrayElement(array, number);
}

// The number is converted to what the array stores before AppendElement deduces its type from it.
// Integer arrays keep the low 16 bits: 40000 is stored as -25536. Types without a case, such as
// times and dates, are refused.
bool AppendArrayElement(TypedValue& array, int32_t number) {
  switch (array.type) {
    case kZvLongintArray: return AppendElement(array, number);
    case kZvInteger64Array: return AppendElement<int64_t>(array, number);
    case kZvRealArray: return AppendElement<double>(array, number);
    case kZvIntegerArray: return AppendElement(array, static_cast<int16_t>(number));
    case kZvBooleanArray:
      if (!AppendEmpty(array)) return false;
      SetArrayBit(array, array.array.count, number != 0);
      return true;
    default: return false;
  }
}

bool AppendBooleanArrayElement(TypedValue& array, bool boolean) {
  return AppendArrayElement(array, boolean);
}

bool AppendDateArrayElement(TypedValue& array, const DateRecord& date) {
  return array.type == kZvDateArray && AppendElement(array, date);
}

bool AppendTextArrayElement(TypedValue& array, PView text) { return AppendText(array, text); }
bool AppendTextArrayElementHandle(TypedValue& array, Handle text) {
  return AppendText(array, TextOfHandle(text));
}

// The type of the value chooses the way, and the array's type then decides whether the element is
// taken. False means that nothing was appended.
bool AppendValueToArray(TypedValue& array, const TypedValue& value) {
  switch (value.type) {
    case kZvAlpha:
    case kZvString:
    case kZvText: return AppendText(array, ValueText(value));
    case kZvReal: return AppendRealArrayElement(array, value.real);
    case kZvInteger:
    case kZvLongint:
    case kZvTime: return AppendArrayElement(array, ValueToLongint(value));
    case kZvInteger64:
      // Straight into its own kind of array, because a double holds whole numbers exactly just up
      // to 2^53; 9007199254740993 would lose its last digit.
      if (array.type == kZvInteger64Array) return AppendElement(array, value.integer64);
      return AppendRealArrayElement(array, int64::ToReal(value.integer64));
    case kZvBoolean: return AppendBooleanArrayElement(array, value.boolean);
    case kZvDate: return AppendDateArrayElement(array, value.date);
    case kZvPicture:
    case kZvBlob: {
      // Arrays of pictures keep BLOBs, too.
      if (array.type != kZvPictureArray && (value.type != kZvBlob || array.type != kZvBlobArray))
        return false;
      // The array gets a copy of its own. It is let go only once it is stored, so a failed append
      // disposes of it.
      OwnedHandle copy = CopyHandleErr(value.bytes.data);
      if (!AppendElement(array, copy.get())) return false;
      copy.release();
      return true;
    }
    case kZvPointer:
      return array.type == kZvPointerArray &&
             AppendElement(array, value.pointer ? *HPtr<ZvPointer>(value.pointer) : ZvPointer{});
    default: return false;
  }
}

bool GetBooleanArrayElement(const TypedValue& array, int32_t index) {
  return HasElement(array, kZvBooleanArray, index) && GetArrayBit(array, index);
}

// Without such an element the date stays as the caller passed it.
void GetDateArrayElement(const TypedValue& array, int32_t index, DateRecord& date) {
  if (HasElement(array, kZvDateArray, index)) date = ElementAt<DateRecord>(array, index);
}

int16_t GetIntegerArrayElement(const TypedValue& array, int32_t index) {
  return HasElement(array, kZvIntegerArray, index) ? ElementAt<int16_t>(array, index) : 0;
}

int32_t GetArrayElementAsLong(const TypedValue& array, int32_t index) {
  if (HasElement(array, kZvLongintArray, index)) return ElementAt<int32_t>(array, index);
  // The fraction is cut off, so 2.7 reads as 2.
  if (HasElement(array, kZvRealArray, index)) return TruncToLong(ElementAt<double>(array, index));
  return GetIntegerArrayElement(array, index);
}

double GetArrayElementAsReal(const TypedValue& array, int32_t index) {
  if (HasElement(array, kZvRealArray, index)) return ElementAt<double>(array, index);
  if (HasElement(array, kZvInteger64Array, index))
    return int64::ToReal(ElementAt<int64_t>(array, index));
  return GetArrayElementAsLong(array, index);
}

void GetTextArrayElement(const TypedValue& array, int32_t index, PBuffer text) {
  // At most 255 characters get through, however long the element is, and then as many as the
  // buffer has room for.
  PStr<255> found(ArrayElementText(array, index));
  TruncatePString(found, text.Room());
  text.Assign(found);
}

void GetStringArrayElement(const TypedValue& array, int32_t index, PBuffer text) {
  // Emptied first, so arrays of other types, texts among them, give an empty string.
  text.Assign({});
  if (array.type == kZvStringArray) GetTextArrayElement(array, index, text);
}

void GetTextArrayElementHandle(const TypedValue& array, int32_t index, Handle text) {
  const std::string_view found = ArrayElementText(array, index);
  const auto size = static_cast<Size>(found.size());
  // An empty element empties the handle. If the handle can't be resized, nothing is copied.
  if (SetHandleSizeErr(text, size) == 0 && size > 0) std::memcpy(*text, found.data(), size);
}

// The result is a view into the array's memory, good until the array changes. For strings it
// begins behind the length byte of the slot.
std::string_view ArrayElementText(const TypedValue& array, int32_t index) {
  if (HasElement(array, kZvStringArray, index)) {
    return PView(static_cast<const unsigned char*>(ElementAddress(array, index)));
  }
  if (!HasElement(array, kZvTextArray, index)) return {};
  const auto& text = ElementAt<ZvText>(array, index);
  return text.characters && text.length > 0 ? std::string_view(*text.characters, text.length)
                                            : std::string_view();
}

void SetTextArrayElement(TypedValue& array, int32_t index, PView text) {
  SetText(array, index, text);
}
void SetTextArrayElementHandle(TypedValue& array, int32_t index, Handle text) {
  SetText(array, index, TextOfHandle(text));
}

void SetNumericArrayElement(TypedValue& array, int32_t index, int32_t number) {
  if (!HasElement(array, index)) return;
  switch (array.type) {
    case kZvRealArray: ElementAt<double>(array, index) = number; break;
    case kZvIntegerArray: ElementAt<int16_t>(array, index) = static_cast<int16_t>(number); break;
    case kZvLongintArray: ElementAt<int32_t>(array, index) = number; break;
    default: break;
  }
}

// -1 tells a value that is no array from an empty one.
int32_t GetArraySize(const TypedValue& value) {
  return IsArrayType(value.type) ? value.array.count : -1;
}

int32_t FindLongintInArray(const TypedValue& array, int32_t value, int32_t start) {
  switch (array.type) {
    case kZvLongintArray: return FindElement(array, value, start);
    case kZvRealArray: return FindElement<double>(array, value, start);
    case kZvIntegerArray: return FindElement(array, static_cast<int16_t>(value), start);
    default: return kNotFound;
  }
}

int32_t FindRealInArray(const TypedValue& array, double value, int32_t start) {
  // For other arrays the fraction is cut off: looking for 2.7 finds a 2.
  return array.type == kZvRealArray ? FindElement(array, value, start)
                                    : FindLongintInArray(array, TruncToLong(value), start);
}

int32_t FindIntegerInArray(const TypedValue& array, int16_t value, int32_t start) {
  return FindLongintInArray(array, value, start);
}

int32_t FindInTextArray(const TypedValue& array, PView text, int32_t start) {
  if (array.type != kZvTextArray && array.type != kZvStringArray) return kNotFound;
  for (int32_t i = std::max(start, 1); i <= array.array.count; ++i) {
    const std::string_view element = ArrayElementText(array, i);
    // An empty element is found by an empty text alone, and no wildcard matches it.
    if (element.empty() ? text.empty() : MatchesTextPattern(element, text)) return i;
  }
  return kNotFound;
}

// Inserting 2 elements before 3 in an array of 5 resizes it to 7, moves 3 to 5 up to 5 to 7, and
// empties 3 and 4. Inserting before 0 moves element 0 as well, and a place behind the end appends.
bool InsertArrayElements(TypedValue& array, int32_t before, int32_t count) {
  const int32_t oldCount = GetArraySize(array);
  before = std::clamp(before, 0, oldCount + 1);
  // Compared by subtraction, as the sum could overflow.
  if (count > INT32_MAX - oldCount) LastError = kMemoryFull;
  if (count > INT32_MAX - oldCount || !ResizeArrayValue(array, oldCount + count)) return false;

  const int32_t next = before + count;
  if (array.type == kZvBooleanArray) {
    // From the end down, or bits would be overwritten before they are moved.
    for (int32_t i = oldCount; i >= before; --i)
      SetArrayBit(array, i + count, GetArrayBit(array, i));
  } else {
    // Addresses are taken after the resize, which may have moved the block.
    char* const from = static_cast<char*>(ElementAddress(array, before));
    char* const end = static_cast<char*>(ElementAddress(array, oldCount + 1));
    std::memmove(ElementAddress(array, next), from, end - from);
  }
  // The old places still hold copies of handles that moved up with their elements, so they are
  // zeroed and not released.
  EmptyElements(array, before, next - 1);
  // False here comes after the insertion: the rows are in place, but some may still lack their
  // elements.
  return array.type != kZvArray2D || MakeRowsLikeFirst(array, before, next - 1);
}

OSErr DeleteArrayElements(TypedValue& array, int32_t first, int32_t count) {
  const int32_t before = GetArraySize(array);
  first = std::max(first, 1);
  // A value that is no array has size -1 and leaves here too. Element 0 can't be deleted, as the
  // first is at least 1.
  if (first > before || count <= 0 || !array.array.elements) return 0;
  // Deleting 5 from element 8 of 10 deletes 3.
  count = std::min(count, before - first + 1);
  const int32_t next = first + count;

  // Before the move, which overwrites these places and with them the only handles to what they
  // own.
  ReleaseElements(array, first, next - 1);
  if (array.type == kZvBooleanArray) {
    // Upwards, since each bit moves to a lower place that has already been read.
    for (int32_t i = next; i <= before; ++i) SetArrayBit(array, i - count, GetArrayBit(array, i));
  } else {
    char* const from = static_cast<char*>(ElementAddress(array, next));
    char* const end = static_cast<char*>(ElementAddress(array, before + 1));
    std::memmove(ElementAddress(array, first), from, end - from);
  }
  array.array.count = before - count;
  const int64_t size =
      ArrayBlockSize(*GetArrayType(array.type), before - count, GetStringSlotSize(array));
  // The block shrinks only when it is at least twice as large as needed, so that most deletions
  // leave it alone. With 404 bytes for 100 longints, it stays when 50 are left (204 needed) and
  // shrinks at 49 (200 needed). An error from that leaves the deletion done.
  if (GetHandleSize(array.array.elements) < 2 * size) return 0;
  return SetHandleSizeErr(array.array.elements, static_cast<Size>(size));
}

// Goes through a copy, so both pointers may be the same buffer. The result needs room for the
// length byte, the characters and, below 255 of them, a zero: "abc" becomes 3, a, b, c, 0.
void ZeroTerminatedToLengthPrefixed(const char* text, unsigned char* result) {
  const PStr<255> prefixed(text);
  std::memcpy(result, prefixed.bytes, prefixed.Length() + 1);
  if (prefixed.Length() < 255) result[prefixed.Length() + 1] = 0;
}

// Copies directly, so the two buffers must not overlap. The result needs one byte more than the
// characters, at most 256.
int32_t LengthPrefixedToZeroTerminated(const unsigned char* text, char* result) {
  const std::string_view characters = PView(text);
  std::memcpy(result, characters.data(), characters.size());
  result[characters.size()] = 0;
  return static_cast<int32_t>(characters.size());
}

}  // namespace zv
