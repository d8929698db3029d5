/*
 * Copies values between the memory of compiled code, where numbers have the other byte order and
 * longer data hangs on window handles, and the TypedValues of the rest of the program. A read
 * starts from an undefined value and fills it in by type; writing a whole value releases what the
 * place owned, then builds the new one there. Rows of two-dimensional arrays go down the same
 * paths again. Single elements travel through an array of one, so the interpreter's element rules
 * apply to them. Outside arrays, blocks carry their holder's address, by which ReleaseHeldBetween
 * finds them later.
 */
#include "lang/compiled/window_values.h"

#include <algorithm>

#include "lang/interp/process/array_element.h"
#include "lang/values/array_value.h"
#include "platform/base/memory.h"

namespace zv {
namespace {

// Where the length byte stands: behind type, flags and a two-byte capacity in a string, right
// behind type and flags in an alpha. The characters follow it.
constexpr uint32_t kStringText = 4, kAlphaText = 2;  // from the beginning of the value
// Read clamps the stored depth of a field to this, which bounds the loop that fills the path.
constexpr int32_t kLongestPath = 5;

// Of one element, for arrays whose elements have a size in bytes.
uint32_t ElementSize(uint8_t arrayType) {
  // These are sizes in window memory: a date is three 2-byte numbers, a text a 2-byte length and a
  // 4-byte handle. Strings and booleans get 0, and BlockSize answers for both before it asks here.
  switch (arrayType) {
    case kZvArray2D: return sizeof(WindowValue);
    case kZvRealArray:
    case kZvInteger64Array: return 8;
    case kZvIntegerArray: return 2;
    case kZvLongintArray:
    case kZvTimeArray:
    case kZvPictureArray:
    case kZvBlobArray: return 4;
    case kZvDateArray:
    case kZvTextArray: return 6;
    case kZvPointerArray: return sizeof(WindowPointer);
    default: return 0;
  }
}

// Bytes that elements 0 to count take, hence one more than count. The sum is done in 64 bits so
// that a huge count can't wrap round to a small size that would pass the checks of the callers.
uint64_t BlockSize(uint8_t arrayType, int32_t count, int16_t slotSize) {
  const uint64_t elements = uint64_t{static_cast<uint32_t>(count)} + 1;
  // One bit each, in whole 2-byte words: a count of 20 means 21 bits, (21 + 15) / 16 * 2 = 4
  // bytes.
  if (arrayType == kZvBooleanArray) return (elements + 15) / 16 * 2;
  // The block begins with its slot size, in 2 bytes. A count of 3 with slots of 16 takes 2 + 4 *
  // 16 = 66 bytes.
  if (arrayType == kZvStringArray) return 2 + elements * static_cast<uint16_t>(slotSize);
  return elements * ElementSize(arrayType);
}

// The smallest slot has the length byte and one character, the largest the length byte and 255
// characters.
constexpr bool IsSlotSize(int16_t size) { return size >= 2 && size <= 256; }

// Numbers in a row, from one order of bytes to the other.
template <class T>
void Reverse(const char* from, char* to, size_t count) {
  // Each number goes through a local copy, since neither side has to be aligned for T. Reversing
  // twice gives the number back, so this serves reading and writing alike.
  for (size_t i = 0; i < count; ++i) {
    T number;
    std::memcpy(&number, from + i * sizeof(T), sizeof(T));
    number = ReverseBytes(number);
    std::memcpy(to + i * sizeof(T), &number, sizeof(T));
  }
}

// Texts of an array of strings. None goes on behind its slot, whatever its length says.
void CopySlots(const char* from, char* to, size_t count, int16_t slotSize) {
  const auto size = static_cast<size_t>(slotSize);
  std::memcpy(to, from, count * size);
  for (size_t i = 0; i < count; ++i) {
    char& length = to[i * size];
    // The length is compared as an unsigned byte. In a slot of 16, a length of 200 becomes 15; in
    // a slot of 256 no byte can be too large.
    if (static_cast<uint8_t>(length) >= size) length = static_cast<char>(size - 1);
  }
}

// Elements that are nothing but numbers. False: they are more than that.
bool CopyNumbers(uint8_t arrayType, const char* from, char* to, size_t elements, int16_t slotSize) {
  switch (arrayType) {
    case kZvRealArray:
    case kZvInteger64Array: Reverse<uint64_t>(from, to, elements); return true;
    case kZvLongintArray:
    case kZvTimeArray: Reverse<uint32_t>(from, to, elements); return true;
    case kZvIntegerArray: Reverse<uint16_t>(from, to, elements); return true;
    case kZvDateArray: Reverse<uint16_t>(from, to, 3 * elements); return true;
    // Bits are copied as they are; there is no number in them to reverse.
    case kZvBooleanArray: std::memcpy(to, from, (elements + 15) / 16 * 2); return true;
    case kZvStringArray:
      // The slot size at the beginning is the one number in the block; the rest is bytes, which
      // keep their order.
      Reverse<uint16_t>(from, to, 1);
      CopySlots(from + 2, to + 2, elements, slotSize);
      return true;
    default: return false;
  }
}

// Zeroes the payload without releasing a handle in it, so whatever the value owned must be
// released before. The flags stay as they are.
void BecomeEmpty(WindowValue& value, uint8_t type) {
  value.type = type;
  std::memset(value.payload, 0, sizeof value.payload);
}

// The characters are not copied: the view is good as long as the block of the handle neither moves
// nor is disposed.
std::string_view BytesOf(Handle handle) {
  if (!handle) return {};
  return {*handle, static_cast<size_t>(GetHandleSize(handle))};
}

}  // namespace

uint32_t WindowValues::SizeOf(WindowAddress address) const {
  const WindowValue* value = At(address);
  if (!value) return 0;
  if (value->type == kZvAlpha) return kAlphaText + 256;
  if (value->type != kZvString) return sizeof(WindowValue);
  // A short string still takes a whole record: capacity 3 needs 4 + 1 + 3 = 8 bytes and counts as
  // 12, while capacity 80 gives 85.
  return std::max<uint32_t>(sizeof(WindowValue),
                            kStringText + 1 + static_cast<uint8_t>(value->string.capacity));
}

// The result is a view into window memory, not a copy, so a later write to the value changes or
// invalidates it. Types without characters give an empty view.
std::string_view WindowValues::Characters(WindowAddress address) const {
  const WindowValue* value = At(address);
  if (!value) return {};
  if (value->type == kZvText) {
    const std::span<char> bytes = fHandles.Bytes(value->text.characters);
    // A negative length counts as 0, and one that goes beyond the block is cut to the block.
    const auto length = static_cast<size_t>(std::max<int16_t>(value->text.length, 0));
    return {bytes.data(), std::min(length, bytes.size())};
  }
  if (value->type != kZvString && value->type != kZvAlpha) return {};
  const uint32_t start = value->type == kZvString ? kStringText : kAlphaText;
  // Two look-ups: the length byte has to be inside the memory before it can be read, and then the
  // characters it announces have to be inside as well.
  const char* const text = fMemory.At(address + start, 1);
  if (!text) return {};
  const uint32_t length = static_cast<uint8_t>(*text);
  return fMemory.At(address + start + 1, length) ? std::string_view(text + 1, length)
                                                 : std::string_view();
}

bool WindowValues::SetCharacters(WindowAddress address, std::string_view text) {
  WindowValue* const value = At(address);
  if (!value) return false;
  if (value->type == kZvText) {
    // The length of a text is a signed 16-bit number, so the text is cut before it is stored.
    // False then means shortened, though the shortened text is in place.
    const std::string_view cut = text.substr(0, kMaxTextLength);
    if (!WriteBytes(value->text.characters, address, cut)) return false;
    value->text.length = static_cast<int16_t>(cut.size());
    return cut.size() == text.size();
  }
  if (value->type != kZvString && value->type != kZvAlpha) return false;
  const bool isString = value->type == kZvString;
  const auto room = static_cast<size_t>(
      isString ? std::clamp<int16_t>(value->string.capacity, 0, 255) : int16_t{255});
  const uint32_t start = isString ? kStringText : kAlphaText;
  const std::string_view cut = text.substr(0, room);
  // Asks for the whole capacity and not just for this text, so a string that reaches beyond the
  // memory is refused even when the new text is short.
  char* const characters = fMemory.At(address + start, static_cast<uint32_t>(room) + 1);
  if (!characters) return false;
  // The text may be a view of this very string, got from Characters, so the two can overlap. The
  // length byte is set after the move for the same reason: the text may include its place.
  if (!cut.empty()) std::memmove(characters + 1, cut.data(), cut.size());
  *characters = static_cast<char>(cut.size());
  return cut.size() == text.size();
}

// `length` is an upper limit, and UINT32_MAX takes the whole block. The new handle belongs to the
// caller; it is null when the window handle isn't valid.
Handle WindowValues::CopyOf(WindowAddress handle, uint32_t length) const {
  if (!fHandles.IsValid(handle)) return nullptr;
  const std::span<char> bytes = fHandles.Bytes(handle);
  return NewHandleOf(bytes.data(), std::min<size_t>(bytes.size(), length));
}

void WindowValues::ReadPlainValue(const WindowValue& from, TypedValue& value) const {
  switch (from.type) {
    case kZvReal: value.real = from.real; break;
    case kZvDate: value.date = {from.date.day, from.date.month, from.date.year}; break;
    case kZvBoolean: value.boolean = from.boolean != 0; break;
    case kZvInteger: value.integer = from.integer; break;
    case kZvLongint:
    case kZvTime: value.longint = from.longint; break;
    case kZvInteger64: value.integer64 = from.integer64; break;
    // An undefined variable still carries the array type it was declared with, and that has to
    // survive the copy.
    case kZvUndefined:
      value.declared = {from.declared.array, from.declared.kept, from.declared.slotSize};
      break;
    // Leaves before the type is set, so a type that isn't known here stays undefined, as ReadInto
    // has made it.
    default: return;
  }
  value.type = from.type;
}

// Strings, alphas and fields have parts found by address, and Read deals with them before it comes
// here. One met inside an array ends up undefined.
void WindowValues::ReadInto(const WindowValue& from, TypedValue& value) const {
  MakeUndefined(value);
  switch (from.type) {
    case kZvText: {
      const auto length = static_cast<uint32_t>(std::max<int16_t>(from.text.length, 0));
      value.type = kZvText;
      value.text.characters = length > 0 ? CopyOf(from.text.characters, length) : nullptr;
      // The length is taken from what was copied, not from what was stored: a length of 100 on a
      // block of 40 bytes gives 40, and an invalid handle gives 0.
      const std::string_view copied = BytesOf(value.text.characters);
      value.text.length = static_cast<int16_t>(copied.size());
      return;
    }
    case kZvPicture:
    case kZvBlob:
      value.type = from.type;
      value.bytes.data = CopyOf(from.bytes.data, static_cast<uint32_t>(int32_t{from.bytes.size}));
      value.bytes.size = static_cast<int32_t>(BytesOf(value.bytes.data).size());
      return;
    case kZvPointer: {
      const std::span<char> bytes = fHandles.Bytes(from.pointer);
      value.type = kZvPointer;
      value.pointer = nullptr;
      // A block too short for a whole record gives a pointer to nothing; the type remains a
      // pointer.
      if (bytes.size() < sizeof(WindowPointer)) return;
      PointerRecord pointer{};
      fPointers.ToProgram(*reinterpret_cast<const WindowPointer*>(bytes.data()), pointer);
      value.pointer = NewHandleOf(&pointer, sizeof pointer);
      return;
    }
    default: IsArrayType(from.type) ? ReadArray(from, value) : ReadPlainValue(from, value);
  }
}

void WindowValues::ReadArray(const WindowValue& from, TypedValue& value) const {
  const std::span<const char> bytes = fHandles.Bytes(from.array.elements);
  const int32_t count = std::max<int32_t>(from.array.count, 0);
  int16_t slotSize = 0;
  if (from.type == kZvStringArray && bytes.size() >= 2)
    slotSize = *reinterpret_cast<const be16*>(bytes.data());
  const bool hasSlots = from.type != kZvStringArray || IsSlotSize(slotSize);
  const bool isWhole = BlockSize(from.type, count, slotSize) <= bytes.size();
  // Without a usable slot size the value stays undefined, as no string array can be made with it.
  if (!hasSlots || !MakeEmptyArray(value, from.type, slotSize)) return;
  // A block shorter than its count requires leaves an empty array of the right type. A longint
  // array with count 10 needs 11 * 4 = 44 bytes, and with fewer none of them is read.
  if (!isWhole || !ResizeArrayValue(value, count)) return;
  value.array.current = from.array.current;
  ReadElements(bytes, value);
}

// Fills elements that already exist in `array`, so it must have its final count, and `bytes` must
// be long enough for them. ReadArray and ReadElement check that before they call.
void WindowValues::ReadElements(std::span<const char> bytes, TypedValue& array) const {
  const auto elements = static_cast<size_t>(array.array.count) + 1;
  if (CopyNumbers(array.type, bytes.data(), *array.array.elements, elements,
                  GetStringSlotSize(array)))
    return;
  for (size_t i = 0; i < elements; ++i) {
    const char* const from = bytes.data() + i * ElementSize(array.type);
    const auto index = static_cast<int32_t>(i);
    switch (array.type) {
      case kZvTextArray: {
        // A negative length turns into a huge unsigned one, -1 into 4294967295, and fails the
        // comparison with kMaxTextLength below, so the element becomes an empty text.
        const auto length = static_cast<uint32_t>(int16_t{*reinterpret_cast<const be16*>(from)});
        const WindowAddress text = *reinterpret_cast<const beu32*>(from + 2);
        const Handle copied =
            length > 0 && length <= kMaxTextLength ? CopyOf(text, length) : nullptr;
        ElementAt<ZvText>(array, index) = {static_cast<int16_t>(BytesOf(copied).size()), copied};
        break;
      }
      case kZvPictureArray:
      case kZvBlobArray:
        // No size stands beside the handle in these elements, so the whole block is taken.
        ElementAt<ZvHandle>(array, index) =
            CopyOf(*reinterpret_cast<const beu32*>(from), UINT32_MAX);
        break;
      case kZvPointerArray:
        fPointers.ToProgram(*reinterpret_cast<const WindowPointer*>(from),
                            ElementAt<ZvPointer>(array, index));
        break;
      default: {
        TypedValue row;
        const auto& stored = *reinterpret_cast<const WindowValue*>(from);
        MakeUndefined(row);
        // A row that claims to be two-dimensional itself is left undefined. That keeps the
        // recursion through ReadInto to one level.
        if (stored.type != kZvArray2D) ReadInto(stored, row);
        // The bytes are moved into the element, which then owns what `row` refers to; `row` must
        // therefore not be released here.
        std::memcpy(&ElementAt<ZvRow>(array, index), &row, sizeof(ZvRow));
      }
    }
  }
}

ZvFieldReference WindowValues::FieldAt(WindowAddress address) const {
  const OwnedValue value = Read(address);
  return value.type == kZvField ? value.field : ZvFieldReference{};
}

OwnedValue WindowValues::Read(WindowAddress address) const {
  OwnedValue value;
  const WindowValue* from = At(address);
  if (!from) return value;
  if (from->type == kZvString) {
    value.type = kZvString;
    value.string = {std::clamp<int16_t>(from->string.capacity, 0, 255), {}};
    SetValueFromText(Characters(address), value);
  } else if (from->type == kZvAlpha) {
    SetValueFromText(Characters(address), value);
  } else if (from->type == kZvField) {
    value.type = kZvField;
    value.field = {from->field.field,
                   from->field.table,
                   std::clamp<int16_t>(from->field.depth, 0, kLongestPath),
                   {}};
    // The steps begin behind type, flags and three 2-byte numbers, at offset 8. The third is at 8
    // + 2 * 2 = 12, beyond the record, so each is looked up separately, and one outside the memory
    // leaves its place at 0.
    for (int16_t i = 0; i < value.field.depth; ++i)
      if (const be16* step = fMemory.RecordAt<be16>(address + 8 + 2 * static_cast<uint32_t>(i)))
        value.field.path[i] = *step;
  } else {
    ReadInto(*from, value);
  }
  return value;
}

bool WindowValues::WriteBytes(beu32& handle, WindowAddress holder, std::string_view bytes) {
  WindowAddress kept = handle;  // where that stands may itself be memory that is changed here
  // No bytes means no block: a handle of 0 stands for an empty text, picture or blob.
  if (bytes.empty()) {
    fHandles.Dispose(kept);
    handle = 0;
    return true;
  }
  const auto size = static_cast<uint32_t>(bytes.size());
  // What moves leaves its bytes behind, so these may be those of this very handle.
  if (!fHandles.IsValid(kept)) {
    kept = fHandles.New(size, holder);
    if (kept == 0) return false;
    // The handle is stored only once there is a block, so a failure leaves the old one in place.
    handle = kept;
  } else if (!fHandles.Resize(kept, size)) {
    return false;
  }
  // Asks for the bytes again, because the block may have moved when it was resized. The source can
  // be the same block, so they may overlap.
  std::memmove(fHandles.Bytes(kept).data(), bytes.data(), size);
  return true;
}

bool WindowValues::WriteInto(WindowValue& to, WindowAddress address, const TypedValue& value) {
  // Starts from zeros, so a write that fails further on leaves an empty value of the new type. Old
  // handles are overwritten here, and Write releases them before.
  BecomeEmpty(to, value.type);
  switch (value.type) {
    case kZvReal: to.real = value.real; return true;
    case kZvDate:
      to.date = {be16(value.date.day), be16(value.date.month), be16(value.date.year)};
      return true;
    case kZvBoolean: to.boolean = value.boolean; return true;
    case kZvInteger: to.integer = value.integer; return true;
    case kZvLongint:
    case kZvTime: to.longint = value.longint; return true;
    case kZvInteger64: to.integer64 = value.integer64; return true;
    case kZvText: {
      const std::string_view text = ValueText(value);
      const bool isStored = WriteBytes(to.text.characters, address, text);
      // Set after the characters are stored, so that a text never claims characters it hasn't got.
      if (isStored) to.text.length = static_cast<int16_t>(text.size());
      return isStored;
    }
    case kZvPicture:
    case kZvBlob: {
      const std::string_view bytes = BytesOf(value.bytes.data);
      const bool isStored = WriteBytes(to.bytes.data, address, bytes);
      if (isStored) to.bytes.size = static_cast<int32_t>(bytes.size());
      return isStored;
    }
    case kZvPointer: {
      if (!value.pointer) return true;
      WindowPointer pointer{};
      // Translated into a record on the stack first, then stored in a block of its own like any
      // other bytes.
      fPointers.ToCode(*HPtr<PointerRecord>(value.pointer), pointer);
      return WriteBytes(to.pointer, address,
                        {reinterpret_cast<const char*>(&pointer), sizeof pointer});
    }
    default: break;
  }
  if (IsArrayType(value.type)) return WriteArray(to, address, value);
  to.type = kZvUndefined;
  // Keeps the declared array type, by which Assign decides later what the variable may take.
  to.declared = {value.declared.array, value.declared.kept, be16(value.declared.slotSize)};
  return true;
}

bool WindowValues::WriteArray(WindowValue& to, WindowAddress address, const TypedValue& value) {
  const int32_t count = value.array.count;
  const uint64_t size = BlockSize(value.type, count, GetStringSlotSize(value));
  const WindowAddress block =
      size < WindowMemory::kSize ? fHandles.New(static_cast<uint32_t>(size), address) : 0;
  if (block == 0) {
    // Without a block the variable is undefined but remembers its array type and slot size, as if
    // it were only declared.
    to.type = kZvUndefined;
    to.declared = {value.type, 0, be16(GetStringSlotSize(value))};
    return false;
  }
  // The current element has 16 bits here: 40000 is stored as 32767.
  to.array = {be32(count), beu32(block),
              be16(static_cast<int16_t>(std::min<int32_t>(value.array.current, INT16_MAX)))};
  return WriteElements(block, value);
}

// `first` is the place in the block where element 0 of `array` goes; WriteElement passes its index
// with an array of one. It has no effect on strings and booleans, whose ElementSize is 0, so these
// come here from WriteArray alone.
bool WindowValues::WriteElements(WindowAddress block, const TypedValue& array, int32_t first) {
  const auto elements = static_cast<size_t>(array.array.count) + 1;
  // Code may have put the block's own handle into an element, which is released on the way.
  char* const start =
      fHandles.Bytes(block).data() + static_cast<size_t>(first) * ElementSize(array.type);
  const auto element = [&](size_t index) { return start + index * ElementSize(array.type); };
  if (CopyNumbers(array.type, *array.array.elements, element(0), elements,
                  GetStringSlotSize(array)))
    return true;
  bool isStored = true;
  for (size_t i = 0; i < elements && isStored; ++i) {
    const auto index = static_cast<int32_t>(i);
    switch (array.type) {
      case kZvTextArray: {
        const std::string_view text = ArrayElementText(array, index);
        auto& made = *reinterpret_cast<beu32*>(element(i) + 2);
        // Holder 0, since what elements own is released through their array, by ReleaseElements,
        // and not by an address.
        isStored = WriteBytes(made, 0, text);
        if (isStored) *reinterpret_cast<be16*>(element(i)) = static_cast<int16_t>(text.size());
        break;
      }
      case kZvPictureArray:
      case kZvBlobArray:
        isStored = WriteBytes(*reinterpret_cast<beu32*>(element(i)), 0,
                              BytesOf(ElementAt<ZvHandle>(array, index)));
        break;
      case kZvPointerArray:
        fPointers.ToCode(ElementAt<ZvPointer>(array, index),
                         *reinterpret_cast<WindowPointer*>(element(i)));
        break;
      default:
        // Qualified because the member RowAt, which works on window addresses, would hide the
        // function for the program's arrays.
        isStored =
            WriteInto(*reinterpret_cast<WindowValue*>(element(i)), 0, zv::RowAt(array, index));
    }
  }
  return isStored;
}

bool WindowValues::Write(WindowAddress address, const TypedValue& value) {
  WindowValue* const to = At(address);
  if (!to) return false;
  ReleaseValue(*to);
  // Strings and alphas become texts, whose characters lie in a block. A record of 12 bytes has
  // room for just 7 characters of a string before the next value may begin.
  if (value.type != kZvString && value.type != kZvAlpha) return WriteInto(*to, address, value);
  BecomeEmpty(*to, kZvText);  // there is no room for more
  return SetCharacters(address, ValueText(value));
}

bool WindowValues::Assign(WindowAddress address, const TypedValue& value) {
  WindowValue* const to = At(address);
  if (!to) return false;
  // A variable declared as an array but without elements yet is held to that type as well.
  const uint8_t arrayType = to->type == kZvUndefined ? to->declared.array : to->type;
  if (IsArrayType(arrayType)) {
    if (value.type == arrayType) return Write(address, value);
    if (value.type != kZvUndefined) return false;
    if (to->type == kZvUndefined) return true;
    // Taken before the release, since the slot size stands in the block that goes. ReleaseValue
    // also zeroes the declaration, so it is written again afterwards.
    const int16_t slotSize = SlotSizeOf(*to);
    ReleaseValue(*to);
    to->declared = {arrayType, 0, be16(slotSize)};
    return true;
  }
  if (to->type == kZvString || to->type == kZvAlpha) {
    if (value.type != kZvText && value.type != kZvString && value.type != kZvAlpha) return false;
    // A text cut to the capacity still counts as assigned, so the result is ignored.
    SetCharacters(address, ValueText(value));
    return true;
  }
  if (IsArrayType(value.type)) return false;
  if (to->type == value.type || to->type == kZvUndefined) return Write(address, value);
  // The present value tells ConvertValue which type is wanted. The place is written only after the
  // conversion has succeeded.
  OwnedValue converted = Read(address);
  return ConvertValue(value, converted, BooleanNumbers::kKeptApart) && Write(address, converted);
}

int16_t WindowValues::SlotSizeOf(const WindowValue& array) const {
  const std::span<char> bytes = fHandles.Bytes(array.array.elements);
  const bool hasSlots = array.type == kZvStringArray && bytes.size() >= 2;
  return hasSlots ? int16_t{*reinterpret_cast<const be16*>(bytes.data())} : int16_t{0};
}

// Texts, pictures, blobs and pointers keep their type and become empty; arrays become undefined.
// Numbers, strings and the like own nothing and are left untouched.
void WindowValues::ReleaseValue(WindowValue& value) {
  switch (value.type) {
    case kZvText: fHandles.Dispose(value.text.characters); break;
    case kZvPicture:
    case kZvBlob: fHandles.Dispose(value.bytes.data); break;
    case kZvPointer: fHandles.Dispose(value.pointer); break;
    default:
      if (!IsArrayType(value.type)) return;
      // The handles of the elements stand in the block, so they have to be released before it.
      ReleaseElements(value);
      fHandles.Dispose(value.array.elements);
      value.type = kZvUndefined;
  }
  BecomeEmpty(value, value.type);
}

void WindowValues::ReleaseElements(const WindowValue& array) {
  const uint32_t size = ElementSize(array.type);
  // Pointers in an array lie in the block as whole records, unlike single pointer variables, and
  // so own no memory.
  const bool ownsMemory = array.type == kZvTextArray || array.type == kZvPictureArray ||
                          array.type == kZvBlobArray || array.type == kZvArray2D;
  if (!ownsMemory) return;
  const std::span<char> bytes = fHandles.Bytes(array.array.elements);
  // Goes by the size of the block, not by the count of the array, so it stays inside even if the
  // count is wrong.
  for (size_t place = 0; place + size <= bytes.size(); place += size) {
    char* const element = bytes.data() + place;
    if (array.type == kZvArray2D) {
      auto& row = *reinterpret_cast<WindowValue*>(element);
      if (row.type != kZvArray2D) ReleaseValue(row);  // rows of rows there are none
    } else {
      fHandles.Dispose(*reinterpret_cast<beu32*>(element + (array.type == kZvTextArray ? 2 : 0)));
    }
  }
}

void WindowValues::Release(WindowAddress address) {
  if (WindowValue* const value = At(address)) ReleaseValue(*value);
}

void WindowValues::Clear(WindowAddress address) {
  WindowValue* const value = At(address);
  if (!value) return;
  if (value->type == kZvString || value->type == kZvAlpha) {
    SetCharacters(address, {});
  } else if (IsArrayType(value->type)) {
    OwnedValue empty;
    // Writes an empty array of the same type; the slot size is read before Write releases the
    // block that contains it.
    if (MakeEmptyArray(empty, value->type, SlotSizeOf(*value))) Write(address, empty);
  } else if (value->type != kZvUndefined) {
    ReleaseValue(*value);
    // ReleaseValue doesn't touch numbers, so they become 0 here.
    BecomeEmpty(*value, value->type);
  }
}

bool WindowValues::HasElement(WindowAddress address, int32_t index) const {
  const WindowValue* const array = At(address);
  if (!array || !IsArrayType(array->type) || index < 0 || index > array->array.count) return false;
  if (array->type == kZvStringArray && !IsSlotSize(SlotSizeOf(*array))) return false;
  // Checks the block just as far as this element: element 3 of an integer array needs (3 + 1) * 2
  // = 8 bytes.
  return BlockSize(array->type, index, SlotSizeOf(*array)) <=
         fHandles.Bytes(array->array.elements).size();
}

WindowAddress WindowValues::RowAt(WindowAddress array, int32_t index) const {
  if (!HasElement(array, index) || At(array)->type != kZvArray2D) return 0;
  // The handle is an address at which the address of the block stands. The row's address is good
  // only until the block moves, so it isn't to be kept.
  const WindowAddress block = *fMemory.RecordAt<beu32>(At(array)->array.elements);
  return block + static_cast<uint32_t>(index) * uint32_t{sizeof(WindowValue)};
}

// An array with nothing but this element makes a value of it.
OwnedValue WindowValues::ReadElement(WindowAddress address, int32_t index, int32_t second) const {
  OwnedValue value, single;
  // A row is a value with an address, so its elements are read by the same method, with `second`
  // as their index. A negative `second` reads the whole row.
  if (const WindowAddress row = RowAt(address, index))
    return second >= 0 ? ReadElement(row, second, kNoElement) : Read(row);
  if (!HasElement(address, index)) return value;
  const WindowValue& array = *At(address);
  const std::span<const char> bytes = fHandles.Bytes(array.array.elements);
  const int16_t slotSize = SlotSizeOf(array);
  if (!MakeEmptyArray(single, array.type, slotSize)) return value;
  if (array.type == kZvBooleanArray) {
    // Bits count from the lowest: element 13 is bit 5 of byte 1.
    SetArrayBit(single, 0, bytes[static_cast<size_t>(index) / 8] >> index % 8 & 1);
  } else if (array.type == kZvStringArray) {
    CopySlots(&bytes[2 + static_cast<size_t>(index * slotSize)],
              static_cast<char*>(ElementAddress(single, 0)), 1, slotSize);
  } else {
    // The bytes start at the wanted element, and `single` has element 0 only, so exactly one is
    // read.
    ReadElements(bytes.subspan(static_cast<size_t>(index) * ElementSize(array.type)), single);
  }
  GetArrayElementValue(single, 0, kNoElement, value);
  return value;
}

bool WindowValues::WriteElement(WindowAddress address, int32_t index, int32_t second,
                                const TypedValue& value) {
  if (const WindowAddress row = RowAt(address, index))
    return second >= 0 ? WriteElement(row, second, kNoElement, value) : Write(row, value);
  if (!HasElement(address, index)) return false;
  const WindowValue& array = *At(address);
  const WindowAddress block = array.array.elements;
  const int16_t slotSize = SlotSizeOf(array);
  OwnedValue single;
  // The value is checked and converted in `single` first, so a refused one leaves the block as it
  // was.
  if (!MakeEmptyArray(single, array.type, slotSize) ||
      !SetArrayElementValue(single, 0, kNoElement, value))
    return false;
  const std::span<char> bytes = fHandles.Bytes(block);
  if (array.type == kZvBooleanArray) {
    char& byte = bytes[static_cast<size_t>(index) / 8];
    const int mask = 1 << index % 8;
    // The other seven elements share the byte and have to keep their bits.
    byte = static_cast<char>(GetArrayBit(single, 0) ? byte | mask : byte & ~mask);
    return true;
  }
  if (array.type != kZvStringArray) return WriteElements(block, single, index);
  std::memcpy(&bytes[2 + static_cast<size_t>(index * slotSize)], ElementAddress(single, 0),
              static_cast<size_t>(slotSize));
  return true;
}

void WindowValues::ReleaseHeldBetween(WindowAddress first, WindowAddress end) {
  for (const WindowHandles::Held& held : fHandles.HeldBetween(first, end)) {
    const WindowValue* const holder = At(held.holder);
    const bool isText = holder && holder->type == kZvText;
    // Asks which handle the holder has now. Pictures, blobs and arrays have theirs at the same
    // offset, behind a 4-byte number, so bytes.data serves for them all.
    const WindowAddress known = !holder                      ? 0
                                : isText                     ? holder->text.characters
                                : holder->type == kZvPointer ? holder->pointer
                                                             : holder->bytes.data;
    // When the holder still has this handle, its value is released whole, with what the elements
    // of an array own.
    if (known == held.handle) Release(held.holder);
    fHandles.Dispose(held.handle);  // of a value that has been moved elsewhere, or overwritten
  }
}

}  // namespace zv
