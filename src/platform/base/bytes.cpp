/*
 * Does the longer reads and writes of byte blocks under a fault that sticks. Texts are taken
 * through ByteReader::Bytes and appended through ByteWriter::HasRoomFor, so their bounds are
 * tested in one place each. What a reader returns points into the caller's block, which must
 * outlive it.
 */
#include "platform/base/bytes.h"

#include <algorithm>

namespace zv {

std::string_view ByteReader::Bytes(size_t count) {
  if (count > Left()) {
    Fail();
    return {};
  }
  const std::string_view bytes = fBytes.substr(fPosition, count);
  fPosition += count;
  return bytes;
}

std::string_view ByteReader::PStringSlot(size_t width) {
  // Taking the whole slot moves past its padding, however short the text; the slot's own fault has
  // to be passed on.
  ByteReader slot = Block(width);
  const std::string_view text = slot.PString();
  if (!slot.Ok()) Fail();
  return text;
}

std::string_view ByteReader::CString() {
  const size_t end = fBytes.find('\0', fPosition);
  if (end == std::string_view::npos) {
    Fail();
    return {};
  }
  const std::string_view text = Bytes(end - fPosition);
  Skip(1);
  return text;
}

void ByteReader::Seek(size_t position) {
  if (!Ok()) return;
  if (position > fBytes.size())
    Fail();
  else
    fPosition = position;
}

bool ByteReader::Expect(int64_t count, size_t itemSize) {
  // Dividing what is left keeps a huge count from overflowing: with 10 bytes left and items of 4,
  // 2 fit and 3 don't.
  const bool fits =
      count >= 0 && (itemSize == 0 || static_cast<uint64_t>(count) <= Left() / itemSize);
  if (!fits) Fail();
  return Ok();
}

void ByteReader::Fail(int32_t error) {
  if (fError == 0) fError = error;
  // With nothing left, later reads of a byte or more fail too.
  fBytes = {};
  fPosition = 0;
}

bool ByteWriter::HasRoomFor(size_t count) {
  if (Ok() && count > fLimit - Size()) Fail();
  return Ok();
}

void ByteWriter::Bytes(const void* data, size_t count) {
  constexpr size_t kLarge = 64 * 1024, kForNumbers = 64;
  const auto* bytes = static_cast<const char*>(data);
  if (!HasRoomFor(count)) return;
  // The few numbers that follow a large block would have it copied once more.
  if (count > kLarge && count > fBytes.capacity()) fBytes.reserve(Size() + count + kForNumbers);
  fBytes.insert(fBytes.end(), bytes, bytes + count);
}

void ByteWriter::Zeros(size_t count) {
  if (HasRoomFor(count)) fBytes.resize(Size() + count);
}

void ByteWriter::PString(std::string_view text) {
  text = text.substr(0, 255);
  U8(static_cast<uint8_t>(text.size()));
  Bytes(text);
}

void ByteWriter::PStringSlot(std::string_view text, size_t width) {
  if (width == 0) return;
  // The length byte counts as part of the slot: width 4 turns "abcdef" into 3, "abc" and no zeros.
  text = text.substr(0, std::min<size_t>(width - 1, 255));
  PString(text);
  Zeros(width - 1 - text.size());
}

void ByteWriter::CString(std::string_view text) {
  Bytes(text.substr(0, text.find('\0')));
  U8(0);
}

}  // namespace zv
