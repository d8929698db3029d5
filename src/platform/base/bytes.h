// Reading and writing bytes that come from or go outside: replies, files, resources, the clipboard.
//
// Neither ever touches a byte beyond its block. The first fault sticks: from then on a reader gives
// zeros and empty texts, a writer writes nothing. So a block is read as if it were sound, and Ok is
// asked once before anything is changed or allocated for good.
#pragma once

#include <bit>
#include <cstdint>
#include <cstring>
#include <string_view>
#include <type_traits>
#include <vector>

#include "platform/base/types.h"

namespace zv {

constexpr OSErr kPastEndOfBytes = -39;

class ByteReader {
 public:
  ByteReader(const void* data, size_t size, std::endian order = std::endian::big)
      : fBytes(static_cast<const char*>(data), size), fOrder(order) {}
  explicit ByteReader(std::string_view bytes, std::endian order = std::endian::big)
      : fBytes(bytes), fOrder(order) {}

  uint8_t U8() { return Number<uint8_t>(); }
  int16_t S16() { return Number<int16_t>(); }
  uint16_t U16() { return Number<uint16_t>(); }
  int32_t S32() { return Number<int32_t>(); }
  uint32_t U32() { return Number<uint32_t>(); }
  int64_t S64() { return Number<int64_t>(); }
  uint64_t U64() { return Number<uint64_t>(); }
  double F64() { return std::bit_cast<double>(U64()); }

  // A whole record of `be` fields, as it is stored.
  template <class Record>
  Record Get() {
    static_assert(std::is_trivially_copyable_v<Record> && alignof(Record) == 1);
    Record record{};
    if (const std::string_view bytes = Bytes(sizeof record); !bytes.empty())
      std::memcpy(&record, bytes.data(), sizeof record);
    return record;
  }

  // The next bytes where they lie; all of them or none.
  std::string_view Bytes(size_t count);
  std::string_view Rest() { return Bytes(Left()); }
  // A length byte and so many characters.
  std::string_view PString() { return Bytes(U8()); }
  // A length-prefixed text in a slot of fixed width, length byte included.
  std::string_view PStringSlot(size_t width);
  // Characters up to a zero, which must be there and is skipped.
  std::string_view CString();
  // A reader of the next bytes alone. Its faults are its own.
  ByteReader Block(size_t count) { return ByteReader(Bytes(count), fOrder); }

  void Skip(size_t count) { Bytes(count); }
  void Seek(size_t position);
  size_t Position() const { return fPosition; }
  size_t Left() const { return fBytes.size() - fPosition; }

  // A fault unless so many items are still to come. Ask before making room for them.
  bool Expect(int64_t count, size_t itemSize = 1);

  bool Ok() const { return fError == 0; }
  int32_t Error() const { return fError; }
  // Reports what a caller found wrong in the values themselves.
  void Fail(int32_t error = kPastEndOfBytes);

 private:
  template <class T>
  T Number() {
    T value{};
    if (Left() < sizeof value) {
      Fail();
      return value;
    }
    std::memcpy(&value, fBytes.data() + fPosition, sizeof value);
    fPosition += sizeof value;
    return fOrder == std::endian::native ? value : ReverseBytes(value);
  }

  std::string_view fBytes;
  size_t fPosition = 0;
  std::endian fOrder;
  int32_t fError = 0;
};

class ByteWriter {
 public:
  // Grows as needed.
  explicit ByteWriter(std::endian order = std::endian::big) : fOrder(order) {}
  // Stops with a fault at `limit` bytes.
  ByteWriter(size_t limit, std::endian order) : fLimit(limit), fOrder(order) {}

  void U8(uint8_t value) { Number(value); }
  void U16(uint16_t value) { Number(value); }
  void U32(uint32_t value) { Number(value); }
  void U64(uint64_t value) { Number(value); }
  void F64(double value) { Number(std::bit_cast<uint64_t>(value)); }

  // A whole record of `be` fields, as it is stored.
  template <class Record>
  void Put(const Record& record) {
    static_assert(std::is_trivially_copyable_v<Record> && alignof(Record) == 1);
    Bytes(&record, sizeof record);
  }

  void Bytes(const void* data, size_t count);
  void Bytes(std::string_view bytes) { Bytes(bytes.data(), bytes.size()); }
  void Zeros(size_t count);
  // Texts longer than 255 characters are cut, and those longer than their slot.
  void PString(std::string_view text);
  void PStringSlot(std::string_view text, size_t width);
  void CString(std::string_view text);

  // Replace a number written before, such as a length that is known only afterwards.
  void SetU16(size_t position, uint16_t value) { SetNumber(position, value); }
  void SetU32(size_t position, uint32_t value) { SetNumber(position, value); }

  size_t Size() const { return fBytes.size(); }
  const char* Data() const { return fBytes.data(); }
  std::string_view View() const { return {fBytes.data(), fBytes.size()}; }
  std::vector<char> Take() { return std::move(fBytes); }

  bool Ok() const { return fError == 0; }
  int32_t Error() const { return fError; }

 private:
  template <class T>
  T InOrder(T value) const {
    return fOrder == std::endian::native ? value : ReverseBytes(value);
  }
  template <class T>
  void Number(T value) {
    value = InOrder(value);
    Bytes(&value, sizeof value);
  }
  template <class T>
  void SetNumber(size_t position, T value) {
    if (position > Size() || Size() - position < sizeof value) {
      Fail();
      return;
    }
    value = InOrder(value);
    std::memcpy(fBytes.data() + position, &value, sizeof value);
  }
  bool HasRoomFor(size_t count);
  void Fail() { fError = kPastEndOfBytes; }

  std::vector<char> fBytes;
  size_t fLimit = SIZE_MAX;
  std::endian fOrder;
  int32_t fError = 0;
};

}  // namespace zv
