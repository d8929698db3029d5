/*
 * Lays big-endian types without alignment over raw bytes, and stores pointers in four-byte slots.
 * A low address is kept as its own number; others, such as those on the stack, get a number that
 * leads back to them, the same one each time. Static assertions fix the layout, the tests check
 * values.
 */
#include "platform/base/types.h"

#include <gtest/gtest.h>

#include <cstring>

namespace zv {
namespace {

struct Stored {
  uint8_t kind;
  be32 count;  // at an odd offset
  beu16 flags;
  beRect frame;
  beF64 amount;
  Ref32<Handle> text;
  Ref32<int*> object;
  Ref32<int (*)(int)> action;
  Ref32<void*> marker;
};
// 1 + 4 + 2 + 8 + 8 + 4 * 4 = 39: there is no padding, so a record can lie at any address.
static_assert(sizeof(Stored) == 39 && alignof(Stored) == 1);
static_assert(offsetof(Stored, count) == 1);

static_assert("PICT"_4 == 0x50494354 && "ISO "_4 == 0x49534F20);
static_assert(be32(-2).b == std::array<unsigned char, 4>{0xFF, 0xFF, 0xFF, 0xFE});
static_assert(le16(0x1234).b == std::array<unsigned char, 2>{0x34, 0x12});

int Twice(int n) { return 2 * n; }

TEST(Types, RecordLiesOverItsBytes) {
  // The record begins at bytes + 1, an odd address; count is then at bytes + 2 and flags at bytes
  // + 6.
  alignas(8) unsigned char bytes[1 + sizeof(Stored)] = {
      0, 7, 0x00, 0x01, 0x02, 0x03, 0x80, 0x01, 0xFF, 0xFF, 0, 1, 0, 2, 0, 3, 0x3F, 0xF8};
  auto* record = reinterpret_cast<Stored*>(bytes + 1);
  EXPECT_EQ(record->count, 0x00010203);
  EXPECT_EQ(record->flags, 0x8001);
  EXPECT_EQ(static_cast<Rect>(record->frame), (Rect{-1, 1, 2, 3}));
  EXPECT_EQ(record->amount, 1.5);

  // 0x00010203 - 0x00010204 is -1, stored as four bytes of 0xFF.
  record->count += -0x00010204;
  EXPECT_EQ(std::memcmp(bytes + 2, "\xFF\xFF\xFF\xFF", 4), 0);
  record->flags &= 0x7FFF;
  record->flags |= 2;
  EXPECT_EQ(std::memcmp(bytes + 6, "\x00\x03", 2), 0);
  EXPECT_EQ(record->kind == 7 ? record->count : 0, -1);
}

TEST(Types, StoredSlotsHoldAddresses) {
  Stored record{};
  EXPECT_EQ(record.text, nullptr);

  int number = 5;
  const auto handle = reinterpret_cast<Handle>(0x40000010);
  record.text = handle;
  record.object = &number;
  record.action = Twice;
  record.marker.setRaw(-1);

  EXPECT_EQ(record.text.raw(), 0x40000010);
  EXPECT_EQ(record.text, handle);
  EXPECT_EQ(*record.object, 5);
  EXPECT_EQ(record.action(21), 42);
  EXPECT_EQ(record.marker.raw(), -1);
  EXPECT_EQ(record.marker, reinterpret_cast<void*>(-1));

  EXPECT_GT(record.object.raw(), 0);
  EXPECT_EQ(record.object.raw() % 2, 0);
  EXPECT_EQ(AddrToRef(&number), record.object.raw());
  EXPECT_NE(AddrToRef(&number), record.action.raw());
}

TEST(Types, NumbersThatStandForNothingGiveNull) {
  const int32_t known = AddrToRef(__func__);
  // Numbers given out are even, so the odd neighbour of a known one can't be in use.
  for (int32_t ref : {known + 1, 0x3FFFFFFC, 0x10000000, 0x7F000000, INT32_MIN})
    EXPECT_EQ(RefToAddr(ref), nullptr) << ref;
}

TEST(Types, PascalLiteralHasItsLengthInFront) {
  static constexpr ConstStr255Param text = "caf\x8E"_p;
  // The \4 is the length; the c ends the octal escape.
  EXPECT_EQ(std::memcmp(text, "\4caf\x8E", 5), 0);
  EXPECT_EQ(""_p[0], 0);
}

}  // namespace
}  // namespace zv
