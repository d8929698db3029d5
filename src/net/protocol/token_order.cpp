/*
 * Turns the numbers in tokenised code from one byte order into the other, in place. SwapCodeLine
 * does the header of a line and passes the tokens behind it to SwapTokenStream, which walks them
 * one by one. Both share their position and any damage with the helpers through an OrderCursor.
 */
#include "net/protocol/token_order.h"

#include "net/protocol/order_cursor.h"

namespace zv {
namespace {

enum Token : uint8_t {
  kOperator = 0,
  kCommand = 1,
  kLiteral = 2,
  kField = 3,
  kVariable = 9,
  kNeverStored = 10,
  kMethod = 11,
  kParameter = 13,
  kPluginCommand = 22,
  kComment = 23,
  kLocalVariable = 26,
  kUnresolved = 27,
  kInterprocessVariable = 35,
  kConstant = 36,
};

enum Literal : uint8_t {
  kText = 0,
  kReal = 1,
  kDate = 4,
  kLongint = 9,
  kTime = 11,
  kLongLong = 25,
};

// A length byte and the characters, up to an even place. What comes before has an even size.
void SkipText(OrderCursor& code) {
  // With 4 characters, 5 bytes round up to 6; the length byte is read already, so 5 are skipped.
  const int64_t length = code.Byte();
  code.Skip(RoundedUpToEven(1 + length) - 1);
}

void SwapLiteral(OrderCursor& code) {
  const uint8_t type = code.Byte();
  code.Skip(1);
  switch (type) {
    case kText: return SkipText(code);
    case kReal: return code.Skip(10);
    case kDate: return code.Shorts(3);
    case kLongint:
    case kTime: return code.Longs(1);
    case kLongLong: return code.Skip(8);
    default: return code.Fail();
  }
}

void SwapField(OrderCursor& code) {
  code.Shorts(2);
  // Tells how many numbers follow, so a negative one counts as damage.
  const int16_t depth = code.Short();
  if (depth < 0) code.Fail();
  code.Shorts(depth);
}

// A name may be a reference: one byte 2, then two numbers.
void SwapNameOrReference(OrderCursor& code) {
  const std::span<const char> name = code.Rest();
  // The length byte of a reference is 5 or 7, and the 2 behind it stands where a name has its
  // first character.
  const bool isReference = name.size() >= 2 && (name[0] == 5 || name[0] == 7) && name[1] == 2;
  if (!isReference) return SkipText(code);
  // The two bytes and two numbers make 6: a length of 5 leaves nothing to skip, while 7 rounds up
  // to 8 and leaves 2.
  const int64_t size = RoundedUpToEven(1 + name[0]);
  code.Skip(2);
  code.Shorts(2);
  code.Skip(size - 6);
}

void SwapToken(OrderCursor& code) {
  const uint8_t token = code.Byte();
  code.Skip(1);
  switch (token) {
    case kOperator: return code.Skip(2);
    case kCommand:
    case kParameter: return code.Shorts(1);
    case kLiteral: return SwapLiteral(code);
    case kField: return SwapField(code);
    case kVariable:
    case kMethod:
    case kLocalVariable:
    case kInterprocessVariable: return SkipText(code);
    case kPluginCommand:
    case kConstant: return SwapNameOrReference(code);
    case kComment:
    case kUnresolved: return code.Skip(2), SkipText(code);
    case kNeverStored: return code.Fail();
    default:
      // Types up to kConstant that have no case consist of their two bytes alone; higher ones are
      // damage.
      if (token > kConstant) code.Fail();
  }
}

}  // namespace

bool SwapTokenStream(bool incoming, std::span<char> tokens) {
  OrderCursor code(tokens, incoming);
  while (code.HasMore()) SwapToken(code);
  return !code.IsDamaged();
}

bool SwapCodeLine(bool incoming, std::span<char> line) {
  OrderCursor code(line, incoming);
  code.Shorts(1);
  // Counts the bytes of the tokens alone, without the 16 of the header.
  const int16_t length = code.Short();
  code.Shorts(1);
  code.Skip(2);
  code.Shorts(4);
  const std::span<char> tokens = code.Take(length);
  return !code.IsDamaged() && SwapTokenStream(incoming, tokens);
}

}  // namespace zv
