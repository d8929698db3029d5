/*
 * Finds out from a table of opcode ranges how many bytes follow an opcode, so that a reader can
 * get past operations it does not handle.
 */
#include "platform/draw/picture_opcodes.h"

#include "platform/base/bytes.h"

namespace zv {
namespace {

// Negative, to stay apart from real byte counts: the length is stored in a word or a long, or
// can't be told.
enum : int16_t { kWordLength = -1, kLongLength = -2, kUnknown = -3 };

// Opcodes up to `last` have so many bytes, or a length in front of them.
struct DataLength {
  uint16_t last;
  int16_t bytes;
};
constexpr DataLength kLengths[] = {
    {0x0000, 0},           {0x0010, kUnknown},   {0x0011, 2},           {0x0016, kUnknown},
    {0x0019, 0},           {0x0023, kUnknown},   {0x0027, kWordLength}, {0x002C, kUnknown},
    {0x002D, 10},          {0x002E, 8},          {0x002F, kWordLength}, {0x0091, kUnknown},
    {0x0097, kWordLength}, {0x009B, kUnknown},   {0x009F, kWordLength}, {0x00A1, kUnknown},
    {0x00AF, kWordLength}, {0x00CF, 0},          {0x00FE, kLongLength}, {0x00FF, kUnknown},
    {0x01FF, 2},           {0x02FE, 4},          {0x02FF, 2},           {0x0AFF, 22},
    {0x0B00, 0},           {0x0BFF, 22},         {0x7EFF, 24},          {0x7FFF, 254},
    {0x80FF, 0},           {0xFFFF, kLongLength}};

}  // namespace

bool SkipPictureData(ByteReader& data, uint16_t opcode) {
  // The first range that reaches the opcode counts: 0x0C00 is above 0x0BFF, so it falls to 0x7EFF
  // with 24 bytes. The last entry holds the largest opcode, which ends the search.
  const DataLength* length = kLengths;
  while (length->last < opcode) ++length;
  switch (length->bytes) {
    case kUnknown: return false;
    case kWordLength: data.Skip(data.U16()); break;
    case kLongLength: data.Skip(data.U32()); break;
    default: data.Skip(length->bytes); break;
  }
  return data.Ok();
}

}  // namespace zv
