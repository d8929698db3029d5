// Record streams of machines with the other byte order.

#include <algorithm>

#include "server/record_stream.h"

namespace zv::server {
namespace {

// Turns a record stream from one byte order into the other by reading every number in the old
// order and writing it in the new one. InOrder looks at the first two bytes to see whether there
// is work to do. CopyRecord then walks the marker, header, entries, data block, subtables and long
// values. The data block is copied as bytes, so its numbers are reversed in place at the offsets
// that the entries give. Reader and writer move forward together, so the parts must be copied in
// stream order.
struct Entry {
  uint8_t type, hasHandle;
  uint16_t offset;
};

void ReverseNumbers(std::string& data, size_t at, size_t size, int count) {
  // The first test keeps the subtraction from wrapping. A range that passes the end leaves the
  // data untouched: three 2-byte numbers at 4 need 10 bytes.
  if (at > data.size() || data.size() - at < size * size_t(count)) return;
  for (const auto start = data.begin() + std::ptrdiff_t(at); count > 0; --count)
    std::reverse(start + std::ptrdiff_t(size) * (count - 1), start + std::ptrdiff_t(size) * count);
}

// Reals and 8-byte integers travel as they are.
void ReverseValue(std::string& data, const Entry& entry) {
  switch (entry.type) {
    // Three numbers of two bytes; reversing all six bytes at once would also swap the numbers.
    case kDateField: return ReverseNumbers(data, entry.offset, 2, 3);
    case kBooleanField:
    case kIntegerField: return ReverseNumbers(data, entry.offset, 2, 1);
    case kLongintField:
    case kTimeField: return ReverseNumbers(data, entry.offset, 4, 1);
    default: return;
  }
}

void CopyLongValue(ByteReader& in, ByteWriter& out, uint8_t type) {
  constexpr size_t kPictureHeader = 10;  // five numbers
  const uint32_t size = in.U32();
  std::string bytes(in.Bytes(size));
  if (type == kPictureField && bytes.size() > kPictureHeader) ReverseNumbers(bytes, 0, 2, 5);
  out.U32(size);
  out.Bytes(bytes);
}

// False behind the end of a list.
bool CopyRecord(ByteReader& in, ByteWriter& out, int depth) {
  const int16_t marker = in.S16();
  out.U16(uint16_t(marker));
  // The marker is already written here, so the one that ends a list is copied too.
  if (marker <= 0 || !in.Ok() || depth > kMaxSubtableDepth) return false;
  const uint16_t dataSize = in.U16(), count = in.U16();
  const bool hasLongValues = in.U8() != 0, hasSubtables = in.U8() != 0;
  out.U16(dataSize);
  out.U16(count);
  out.U8(hasLongValues);
  out.U8(hasSubtables);
  std::vector<Entry> entries;
  for (int i = 0; i < count && in.Ok(); ++i) {
    // Braces evaluate from left to right, which keeps the three reads in stream order.
    entries.push_back({in.U8(), in.U8(), in.U16()});
    out.U8(entries.back().type);
    out.U8(entries.back().hasHandle);
    out.U16(entries.back().offset);
  }
  std::string data(in.Bytes(dataSize));
  for (const Entry& entry : entries) ReverseValue(data, entry);
  out.Bytes(data);
  // One list per subtable field, in entry order. The loop is empty because each call copies a
  // record, until the end marker gives false.
  for (const Entry& entry : entries)
    if (hasSubtables && entry.type == kSubtableField)
      while (CopyRecord(in, out, depth + 1)) {
      }
  for (const Entry& entry : entries)
    if (hasLongValues && IsHandleField(entry.type) && entry.hasHandle == 1)
      CopyLongValue(in, out, entry.type);
  return in.Ok();
}

}  // namespace

std::string InOrder(std::string stream, std::endian order) {
  // The marker in front tells: it is 1.
  if (stream.size() < 2 || (order == std::endian::big) == (stream[1] == 1)) return stream;
  // A marker of 1 is 00 01 in big-endian order and 01 00 in little-endian order.
  const bool isBig = stream[1] == 1;
  ByteReader in(stream, isBig ? std::endian::big : std::endian::little);
  ByteWriter out(isBig ? std::endian::little : std::endian::big);
  // A stream that can't be walked to its end comes back as it was, so the caller still has to
  // parse it.
  return CopyRecord(in, out, 0) ? std::string(out.View()) : stream;
}

}  // namespace zv::server
