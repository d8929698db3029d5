// Values of the language in handle buffers.

#include <algorithm>
#include <cstring>
#include <vector>

#include "platform/base/bytes.h"
#include "platform/base/numbers.h"
#include "toolbox/core/byte_order.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/handle_buffer.h"

namespace zv {
namespace {

constexpr int32_t kPictureHeader = 10;  // the size and the frame, in the order of the receiver

// The flag is relative to big-endian and not to this machine: a buffer that doesn't swap holds
// big-endian numbers everywhere.
constexpr std::endian OrderOf(bool swaps) { return swaps ? std::endian::little : std::endian::big; }

// Rests on the numbering of the types: the stored arrays lie in one range, with the pointer array
// among them as the exception.
constexpr bool IsStoredArray(uint8_t type) {
  return type >= kZvRealArray && type <= kZvBooleanArray && type != kZvPointerArray;
}

// Of the arrays that aren't stored, the bytes of an element in memory. 0: no such array.
size_t UnstoredElementSize(uint8_t type) {
  switch (type) {
    case kZvArray2D: return sizeof(ZvRow);
    case kZvPointerArray: return sizeof(ZvPointer);
    case kZvInteger64Array: return sizeof(int64_t);
    case kZvBlobArray: return sizeof(ZvHandle);
    case kZvTimeArray: return sizeof(int32_t);
    default: return 0;
  }
}

// To or from the native order, which lies in memory.
void SwapNumbers(char* bytes, int64_t size, size_t width, bool swaps) {
  // On a little-endian machine it is therefore the buffer without the flag that needs swapping.
  // Swapping twice restores the numbers, so reader and writer share this.
  if (OrderOf(swaps) == std::endian::native) return;
  width == sizeof(int16_t) ? SwapShortArray(bytes, size) : SwapLongArray(bytes, size);
}

void SwapPictureHeader(char* picture, int64_t size, bool swaps) {
  // Unlike the numbers, the header is big-endian in memory on any machine, so the flag alone
  // decides. Pictures shorter than the header are left alone.
  if (swaps && size >= kPictureHeader) SwapShortArray(picture, kPictureHeader);
}

// Appends one value as its type byte and what belongs to that type. Failures are left in the
// buffer's error, which HBufPutValue looks at after the last step; the answer of Put only tells
// whether the type can be sent. ValueReader expects the same layout.
class ValueWriter {
 public:
  explicit ValueWriter(HBuf& buffer) : fBuffer(buffer) {}

  // False: the type can't be sent.
  bool Put(const TypedValue& value) {
    HBufAppendByte(fBuffer, value.type);
    if (IsStoredArray(value.type)) {
      HBufAppendLong(fBuffer, value.array.count);
      HBufAppendLong(fBuffer, value.array.current);
      // One more than the count, because element 0 is sent as well: an array of three has four in
      // the buffer.
      PutElements(value.type, value.array.elements, value.array.count + 1);
    }
    // Types without a case are complete at this point: stored arrays have been written above, and
    // of the others the type byte is all that goes out.
    switch (value.type) {
      case kZvReal: PutReals(&value.real, 1); break;
      case kZvText: PutText(value.text); break;
      case kZvDate: PutNumbers(&value.date, sizeof value.date, sizeof(int16_t)); break;
      case kZvBoolean: HBufAppendByte(fBuffer, value.boolean); break;
      case kZvLongint: HBufAppendLong(fBuffer, value.longint); break;
      case kZvTime: HBufAppendLong(fBuffer, value.time); break;
      case kZvPicture: PutBlock(value.bytes, true); break;
      case kZvBlob: PutBlock(value.bytes, false); break;
      case kZvString:
        HBufAppendWord(fBuffer, value.string.capacity);
        HBufAppendPString(fBuffer, PView(value.string.text));
        break;
      case kZvArray2D: return false;
    }
    return true;
  }

 private:
  void PutElements(uint8_t type, ZvHandle elements, int32_t n) {
    switch (type) {
      case kZvRealArray: return PutReals(HPtr<double>(elements), n);
      // Multiplied in 64 bits, so that PutBytes sees the true size and can refuse it.
      case kZvIntegerArray: return PutNumbers(*elements, n * int64_t{2}, sizeof(int16_t));
      case kZvLongintArray: return PutNumbers(*elements, n * int64_t{4}, sizeof(int32_t));
      // A date is three numbers of 16 bits, which are swapped one by one.
      case kZvDateArray: return PutNumbers(*elements, n * int64_t{6}, sizeof(int16_t));
      case kZvTextArray:
        for (const ZvText& text : std::span(HPtr<ZvText>(elements), n)) PutText(text);
        return;
      case kZvPictureArray:
        for (const ZvHandle picture : std::span(HPtr<ZvHandle>(elements), n)) {
          // An element without a picture is sent as size 0 and comes back as null.
          PutBlock({picture ? GetHandleSize(picture) : 0, picture}, true);
        }
        return;
      case kZvStringArray: {
        // The block begins with the size of a slot. It is sent as a number in the order of the
        // buffer; the slots follow unchanged, whatever stands behind each string included.
        const int16_t slot = *HPtr<int16_t>(elements);
        HBufAppendWord(fBuffer, slot);
        PutBytes(*elements + sizeof slot, int64_t{slot} * n);
        return;
      }
      // One bit for each element, rounded up to bytes: nine elements take two.
      case kZvBooleanArray: return PutBytes(*elements, (int64_t{n} + 7) / 8);
    }
  }

  void PutBytes(const void* bytes, int64_t size) {
    // The buffer counts in 32 bits; a cast would cut the size and send too little without an
    // error.
    if (size > INT32_MAX) {
      fBuffer.error = kMemoryFull;
    } else {
      HBufAppend(fBuffer, bytes, static_cast<int32_t>(size));
    }
  }

  void PutNumbers(const void* numbers, int64_t size, size_t width) {
    // An offset and not a pointer, since the block may move when it grows.
    const int32_t start = fBuffer.length;
    PutBytes(numbers, size);
    // The numbers are swapped in the buffer, so the caller's array is never changed. If nothing
    // was added there is nothing to swap.
    if (fBuffer.length > start) SwapNumbers(*fBuffer.handle + start, size, width, fBuffer.swaps);
  }

  void PutReals(const double* reals, int32_t n) {
    // Converted in portions on the stack instead of a second array in memory: 900 reals go out as
    // 400, 400 and 100.
    be80 chunk[400];
    for (std::span left(reals, n); !left.empty();) {
      const size_t now = std::min(left.size(), std::size(chunk));
      DoublesToExtendeds(left.data(), chunk, static_cast<int64_t>(now));
      PutBytes(chunk, static_cast<int64_t>(now * sizeof(be80)));
      left = left.subspan(now);
    }
  }

  void PutText(const ZvText& text) {
    // A text without characters is sent as empty, whatever its length says; otherwise the reader
    // would wait for bytes that don't follow.
    const int16_t length = text.characters && text.length > 0 ? text.length : int16_t{0};
    HBufAppendWord(fBuffer, length);
    if (length > 0) PutBytes(*text.characters, length);
  }

  void PutBlock(const ZvBytes& block, bool isPicture) {
    // The size in the value may differ from that of the handle. The smaller one is sent, so
    // nothing is read beyond the block.
    const Size size = block.data ? std::clamp(block.size, 0, GetHandleSize(block.data)) : 0;
    HBufAppendLong(fBuffer, size);
    if (size == 0) return;
    const int32_t start = fBuffer.length;
    PutBytes(*block.data, size);
    if (isPicture && fBuffer.length > start)
      SwapPictureHeader(*fBuffer.handle + start, size, fBuffer.swaps);
  }

  HBuf& fBuffer;
};

// Takes memory only for what is really there.
class ValueReader {
 public:
  // Keeps only a view: the bytes must stay where they are as long as the reader is in use.
  ValueReader(std::string_view bytes, bool swaps) : fBytes(bytes, OrderOf(swaps)), fSwaps(swaps) {}

  OSErr Error() const {
    // Lack of memory is told apart; any other failure, also a value out of range, counts as the
    // end of the buffer.
    return fBytes.Ok() ? OSErr{0} : fBytes.Error() == kMemoryFull ? OSErr{kMemoryFull} : kHBufEnd;
  }
  int32_t Position() const { return static_cast<int32_t>(fBytes.Position()); }

  TypedValue Get() {
    // Reading goes on after a failure without stopping at each step. The result only counts when
    // Error answers 0 afterwards.
    TypedValue value = TypedValue();
    value.type = fBytes.U8();
    if (IsStoredArray(value.type)) GetArray(value);
    if (const size_t size = UnstoredElementSize(value.type)) {
      // These arrays arrive as their type alone, so they start with no elements and one zeroed
      // block for element 0.
      OwnedHandle elements = NewBlock(static_cast<int64_t>(size));  // also an empty array has one
      if (elements) std::memset(*elements, 0, size);
      if (elements && value.type == kZvArray2D) HPtr<ZvRow>(elements.get())->type = kZvUndefined;
      value.array.elements = elements.release();
    }
    switch (value.type) {
      case kZvReal: value.real = GetReal(); break;
      case kZvText: value.text = GetText(); break;
      // The braces guarantee that the three numbers are read from left to right; as arguments of a
      // function they could come in any order.
      case kZvDate: value.date = {fBytes.S16(), fBytes.S16(), fBytes.S16()}; break;
      case kZvBoolean: value.boolean = fBytes.U8(); break;
      case kZvLongint: value.longint = fBytes.S32(); break;
      case kZvTime: value.time = fBytes.S32(); break;
      case kZvPicture:
      case kZvBlob: value.bytes = GetBlock(value.type == kZvPicture); break;
      case kZvString: GetString(value); break;
      default:
        // A type beyond the known ones becomes undefined. Stored arrays also come by here and keep
        // their type.
        if (value.type > kZvTimeArray) value.type = kZvUndefined;
    }
    return value;
  }

 private:
  OwnedHandle NewBlock(int64_t size) {
    // After a failure no more memory is taken, whatever size was asked for.
    if (!fBytes.Ok()) return nullptr;
    // A size that doesn't fit is passed on as -1. Cut to 32 bits it could give a small block, and
    // the copy would run past its end.
    OwnedHandle made = NewHandleKeepReserve(size > INT32_MAX ? -1 : static_cast<Size>(size));
    if (!made) fBytes.Fail(kMemoryFull);
    return made;
  }

  // Null when there are none.
  OwnedHandle GetBytes(int64_t size) {
    // The bytes are fetched before memory is asked for, so a false length can't cost a large
    // block.
    const std::string_view bytes = fBytes.Bytes(size);
    if (bytes.empty()) return nullptr;
    OwnedHandle made = NewBlock(size);
    if (made) std::memcpy(*made, bytes.data(), bytes.size());
    return made;
  }

  double GetReal() {
    const be80 extended = fBytes.Get<be80>();
    return x80tod(&extended);
  }

  ZvText GetText() {
    const int16_t length = fBytes.S16();
    if (length < 0) fBytes.Fail();
    // The handle now belongs to the value, here and wherever else it is released into one.
    return {length, GetBytes(length).release()};
  }

  ZvBytes GetBlock(bool isPicture) {
    const int32_t size = fBytes.S32();
    if (size < 0) fBytes.Fail();
    OwnedHandle data = GetBytes(size);
    if (isPicture && data) SwapPictureHeader(*data, size, fSwaps);
    return {size, data.release()};
  }

  void GetString(TypedValue& value) {
    value.string.capacity = fBytes.S16();
    const PView text = fBytes.PString();
    const auto length = static_cast<int16_t>(text.size());
    // The length has to fit the capacity, which a length byte limits to 255: "abc" with a capacity
    // of 2 is refused.
    if (value.string.capacity > 255 || value.string.capacity < length) fBytes.Fail();
    PBuffer(value.string.text).Assign(text);
  }

  void GetArray(TypedValue& value) {
    const int32_t count = fBytes.S32();
    const int32_t current = fBytes.S32();
    if (count < 0) fBytes.Fail();
    value.array.count = count;
    // A current element outside the array is no failure; it stays 0, which means none.
    if (current > 0 && current <= count) value.array.current = current;
    // Element 0 is added in 64 bits, since the largest count has no successor in 32.
    value.array.elements = GetElements(value.type, int64_t{count} + 1).release();
  }

  OwnedHandle GetElements(uint8_t type, int64_t n) {
    switch (type) {
      case kZvRealArray: return GetReals(n);
      case kZvIntegerArray: return GetNumbers(n * 2, sizeof(int16_t));
      case kZvLongintArray: return GetNumbers(n * 4, sizeof(int32_t));
      case kZvDateArray: return GetNumbers(n * 6, sizeof(int16_t));
      case kZvTextArray: return GetObjects<ZvText>(n, [this] { return GetText(); });
      case kZvPictureArray: return GetObjects<ZvHandle>(n, [this] { return GetBlock(true).data; });
      case kZvStringArray: return GetSlots(n);
      // Only the boolean array is left, as GetArray is called for stored arrays alone.
      default: return GetBits(n);
    }
  }

  // In memory they fill whole words.
  OwnedHandle GetBits(int64_t n) {
    const std::string_view bytes = fBytes.Bytes((n + 7) / 8);
    // 17 elements are three bytes in the buffer and four in memory. The block is cleared first, so
    // that the byte left over is 0.
    OwnedHandle made = NewBlock((n + 15) / 16 * 2);
    if (!made) return made;
    std::memset(*made, 0, static_cast<size_t>(GetHandleSize(made.get())));
    std::memcpy(*made, bytes.data(), bytes.size());
    return made;
  }

  OwnedHandle GetReals(int64_t n) {
    const std::string_view stored = fBytes.Bytes(n * sizeof(be80));
    // Reals grow from 80-bit extended numbers to doubles in a block of their own, so the size in
    // memory is not the size in the buffer.
    OwnedHandle made = NewBlock(n * static_cast<int64_t>(sizeof(double)));
    if (made)
      ExtendedsToDoubles(reinterpret_cast<const be80*>(stored.data()), HPtr<double>(made.get()), n);
    return made;
  }

  OwnedHandle GetNumbers(int64_t size, size_t width) {
    OwnedHandle made = GetBytes(size);
    if (made) SwapNumbers(*made, size, width, fSwaps);
    return made;
  }

  // Elements that own handles; `get` reads one.
  template <class Element, class GetElement>
  OwnedHandle GetObjects(int64_t n, GetElement get) {
    // Even an empty text takes two bytes, so this weighs the count against the buffer before the
    // first element is read.
    if (!fBytes.Expect(n, sizeof(int16_t))) return nullptr;
    // The elements are collected here first; the block for all of them is only made when every one
    // could be read.
    std::vector<Element> read;
    while (static_cast<int64_t>(read.size()) < n && fBytes.Ok()) read.push_back(get());
    OwnedHandle made = NewBlock(n * static_cast<int64_t>(sizeof(Element)));
    if (made) {
      std::ranges::copy(read, HPtr<Element>(made.get()));
    } else {
      // NewBlock also answers null when reading failed midway. What has been read by then has no
      // other owner and is released here.
      for (const Element& element : read) Release(element);
    }
    return made;
  }
  static void Release(const ZvText& text) { OwnedHandle(text.characters).reset(); }
  static void Release(ZvHandle block) { OwnedHandle(block).reset(); }

  // Length-prefixed strings in slots of one size, which stands in front of them.
  OwnedHandle GetSlots(int64_t n) {
    // The slot includes the length byte: one of 16 holds at most 15 characters.
    const int16_t slot = fBytes.S16();
    if (slot < 1) fBytes.Fail();
    const std::string_view slots = fBytes.Bytes(fBytes.Ok() ? n * slot : 0);
    for (size_t start = 0; start < slots.size(); start += slot) {
      // A length that reaches beyond its slot would later make the string run into the next one.
      if (static_cast<uint8_t>(slots[start]) >= slot) fBytes.Fail();
    }
    OwnedHandle made = NewBlock(static_cast<int64_t>(sizeof slot + slots.size()));
    // The size of the slot is kept in front of the strings, in native order, just as PutElements
    // expects it.
    if (!made) return nullptr;
    *HPtr<int16_t>(made.get()) = slot;
    std::memcpy(*made + sizeof slot, slots.data(), slots.size());
    return made;
  }

  ByteReader fBytes;
  bool fSwaps;
};

// A name, or in its place 5, a tag and an offset.
constexpr size_t kEncodedSize = 5;
constexpr int32_t kNameSlot = 32;

// Names begin with a character of 8 or more. A lower first byte is a tag, followed by four bytes
// of offset.
bool IsEncoded(const PStr<31>& name) { return !name.IsEmpty() && name.bytes[1] < 8; }

// Encoded references go only where the offset lies inside the compiled variables.
bool MayRefer(const PStr<31>& name) {
  if (!IsEncoded(name)) return true;
  // Only a tag with its whole offset will do; a shorter one would leave the offset incomplete.
  if (name.Length() != kEncodedSize) return false;
  ByteReader encoded(name.View());
  const uint8_t tag = encoded.U8();
  return (tag == kInterprocessOffset || tag == kProcessOffset) &&
         gCompiledVariables.HaveOffset(tag, encoded.S32());
}

void SwapOffset(PStr<31>& name, bool swaps) {
  // The offset starts behind the length byte and the tag. Where compiled variables aren't in use,
  // the bytes stay as they are.
  if (swaps && IsEncoded(name) && gCompiledVariables.AreUsed())
    SwapLongArray(name.bytes + 2, sizeof(int32_t));
}

}  // namespace

OSErr HBufPutValue(HBuf& buffer, const TypedValue& value) {
  const bool isSent = ValueWriter(buffer).Put(value);
  // An error of the buffer goes first. A type that can't be sent is reported as lack of memory,
  // though the buffer itself has no error then and already holds the type byte.
  return isSent || buffer.error ? buffer.error : OSErr{kMemoryFull};
}

OSErr HBufGetValue(HBuf& buffer, TypedValue& value) {
  const uint8_t flags = value.flags;
  value = TypedValue();
  // Set before anything can fail, so that the caller finds an undefined value after an error. The
  // flags belong to the receiving variable and survive in any case.
  value.type = kZvUndefined;
  value.flags = flags;
  if (buffer.error) return buffer.error;

  const auto left = static_cast<size_t>(buffer.length - buffer.position);
  // The data is locked because the reader makes new handles, and that could move an unlocked block
  // under its view.
  ValueReader reader({HBufLockedData(buffer) + buffer.position, left}, buffer.swaps);
  const TypedValue read = reader.Get();
  buffer.error = reader.Error();
  if (buffer.error) return buffer.error;
  // The position only moves on after success; a failed value leaves it at the type byte.
  buffer.position += reader.Position();
  value = read;
  value.flags = flags;
  return 0;
}

OSErr HBufPutRecordHeader(HBuf& buffer, const VariableRef& variable, const TypedValue* value) {
  // A copy, because the next two steps rewrite the name, which the caller goes on using. The
  // offset must be relative before its bytes are swapped.
  VariableRef sent = variable;
  if (gCompiledVariables.AreUsed()) gCompiledVariables.MakeRelative(sent);
  SwapOffset(sent.name, buffer.swaps);
  // The whole slot is sent whatever the length of the name, so the header always takes 46 bytes:
  // 32 for the name, 4 and 4 for the elements, 2 for the scope and its filler, 4 for the method.
  HBufAppend(buffer, sent.name.bytes, kNameSlot);
  HBufAppendLong(buffer, sent.element);
  HBufAppendLong(buffer, sent.secondElement);
  const uint8_t scopeAndFiller[] = {sent.scope, 0};
  HBufAppend(buffer, scopeAndFiller, sizeof scopeAndFiller);
  HBufAppendLong(buffer, 0);  // the method of a local variable means nothing to others
  return value && !buffer.error ? HBufPutValue(buffer, *value) : buffer.error;
}

OSErr HBufGetRecordHeader(HBuf& buffer, VariableRef& variable, TypedValue* value) {
  // Read into a local one, so that a bad header leaves the caller's reference untouched.
  VariableRef read;
  uint8_t scopeAndFiller[2] = {};
  OSErr error;
  HBufGetBytes(buffer, read.name.bytes, kNameSlot);
  read.element = HBufGetLong(buffer, error);
  read.secondElement = HBufGetLong(buffer, error);
  HBufGetBytes(buffer, scopeAndFiller, sizeof scopeAndFiller);
  // The place of the method is read only to get past it.
  HBufGetLong(buffer, error);
  if (buffer.error) return buffer.error;

  SwapOffset(read.name, buffer.swaps);
  // Has to follow the swap, since MayRefer compares the offset with the compiled variables. A
  // length of 32 or more would reach beyond the slot, which has room for 31 characters.
  if (read.name.bytes[0] >= kNameSlot || !MayRefer(read.name)) return buffer.error = kHBufEnd;
  read.scope = scopeAndFiller[0];
  variable = read;
  // By now the reference is set, and it stays so even if the value behind it can't be read.
  return value ? HBufGetValue(buffer, *value) : OSErr{0};
}

}  // namespace zv
