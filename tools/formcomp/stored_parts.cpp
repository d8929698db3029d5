/*
 * Turns the parts that stored forms share into bytes and back: frames, event masks and entry
 * rules. Each Put function has a Take function that goes through the same fields in the same order
 * and widths, so the two must change together. The limits of entry rules go through a helper pair
 * of their own.
 */
#include "tools/formcomp/stored_parts.h"

#include "toolbox/core/byte_order.h"

namespace zv {
namespace {

// Without a limit the number is written as zeros, so the record keeps its length.
void PutLimit(ByteWriter& out, const std::optional<double>& limit) {
  constexpr uint8_t kNone = 5, kReal = 1;
  be80 extended{};
  if (limit) DoublesToExtendeds(&*limit, &extended, 1);
  out.U8(limit ? kReal : kNone);
  out.U8(0);
  out.Bytes(&extended, sizeof extended);
}

std::optional<double> TakeLimit(ByteReader& chunk) {
  constexpr uint8_t kReal = 1;
  // A kind other than 1 counts as no limit, but the number is still read, so that the next field
  // is found.
  const bool isReal = chunk.U8() == kReal;
  chunk.Skip(1);
  const be80 extended = chunk.Get<be80>();
  double number = 0;
  ExtendedsToDoubles(&extended, &number, 1);
  return isReal ? std::optional(number) : std::nullopt;
}

}  // namespace

void PutFrame(ByteWriter& out, const ItemFrame& frame) {
  // Left 10, top 20, width 100 and height 16 become 20, 10, 36, 110.
  for (const int edge : {frame.top, frame.left, frame.Bottom(), frame.Right()})
    out.U16(static_cast<uint16_t>(edge));
}

ItemFrame TakeFrame(ByteReader& bytes) {
  const int top = bytes.S16(), left = bytes.S16(), bottom = bytes.S16(), right = bytes.S16();
  return {left, top, right - left, bottom - top};
}

void PutEvents(ByteWriter& out, uint64_t events) {
  out.U32(sizeof events);
  out.U32(static_cast<uint32_t>(events));
  out.U32(static_cast<uint32_t>(events >> 32));
}

uint64_t TakeEvents(ByteReader& bytes) {
  ByteReader words = bytes.Block(bytes.U32());
  const uint64_t first = words.U32();
  // The low half is read in a statement of its own because the operands of | have no fixed order.
  return first | uint64_t{words.U32()} << 32;
}

void PutEntryRules(ByteWriter& out, const ItemEntryRules& rules) {
  constexpr uint16_t kNoList = 0xFFFF;
  // List 0 means none; the byte behind the number tells the reader whether it counts.
  out.U16(rules.choiceList ? static_cast<uint16_t>(rules.choiceList) : kNoList);
  out.U8(rules.choiceList != 0);
  out.U8(0);
  out.U16(kNoList);  // of the values that are required
  out.Zeros(2);
  out.U16(kNoList);  // and of those that are refused
  PutLimit(out, rules.maximum);
  PutLimit(out, rules.minimum);
  out.U8(rules.isEnterable);
  out.U8(0);
}

ItemEntryRules TakeEntryRules(ByteReader& bytes) {
  ItemEntryRules rules;
  const int16_t list = bytes.S16();
  if (bytes.U8()) rules.choiceList = list;
  // One filler byte, the required list, two zeros and the refused list: 1 + 2 + 2 + 2.
  bytes.Skip(7);
  rules.maximum = TakeLimit(bytes);
  rules.minimum = TakeLimit(bytes);
  rules.isEnterable = bytes.U8();
  bytes.Skip(1);
  return rules;
}

}  // namespace zv
