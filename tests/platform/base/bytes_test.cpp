/*
 * Checks that the byte writer and reader agree in both byte orders and that faults stay contained.
 * A fault sticks: after the first one a reader gives zeros and a writer takes nothing more, so
 * callers can do many steps and ask once at the end.
 */
#include "platform/base/bytes.h"

#include <gtest/gtest.h>

namespace zv {
namespace {

using namespace std::string_view_literals;

struct Stored {
  be16 id;
  uint8_t kind;
  be32 size;
};

TEST(Bytes, WhatIsWrittenIsRead) {
  for (std::endian order : {std::endian::big, std::endian::little}) {
    ByteWriter writer(order);
    writer.U8(200);
    writer.U16(0xFFFE);
    writer.U32(0);
    writer.F64(-1.5);
    writer.PString("caf\x8E");
    // The slot's 6 bytes include the length byte, so 5 characters fit and "longe" is read back.
    writer.PStringSlot("longer than its slot", 6);
    writer.CString("end");
    writer.Put(Stored{be16(7), 1, be32(9)});
    // Offset 3 follows the U8 and the U16, so this fills in the zero written as a placeholder
    // above.
    writer.SetU32(3, 123456789);
    ASSERT_TRUE(writer.Ok());

    ByteReader reader(writer.View(), order);
    EXPECT_EQ(reader.U8(), 200);
    EXPECT_EQ(reader.S16(), -2);
    EXPECT_EQ(reader.S32(), 123456789);
    EXPECT_EQ(reader.F64(), -1.5);
    EXPECT_EQ(reader.PString(), "caf\x8E");
    EXPECT_EQ(reader.PStringSlot(6), "longe");
    EXPECT_EQ(reader.CString(), "end");
    EXPECT_EQ(reader.Get<Stored>().size, 9) << "records have their own order";
    EXPECT_EQ(reader.Left(), 0u);
    EXPECT_TRUE(reader.Ok());
  }
}

TEST(Bytes, NothingIsReadPastTheEnd) {
  // Eight bytes, of which Skip(2) leaves six: a 9 and "short". U64 needs 8, Stored at least 7, and
  // CString finds no zero. Both Pascal strings fail because the 9 promises more characters than
  // the 5 that follow.
  const std::string_view bytes = "\x00\x05\x09short"sv;
  const auto fails = [&](auto read) {
    ByteReader reader(bytes);
    reader.Skip(2);
    read(reader);
    EXPECT_EQ(reader.Error(), kPastEndOfBytes);
    EXPECT_EQ(reader.U8(), 0) << "zeros after a fault, also where bytes are left";
    EXPECT_EQ(reader.Left(), 0u);
  };
  fails([](ByteReader& r) { EXPECT_EQ(r.U64(), 0u); });
  fails([](ByteReader& r) { EXPECT_EQ(r.PString(), ""); });
  fails([](ByteReader& r) { EXPECT_EQ(r.PStringSlot(6), ""); });
  fails([](ByteReader& r) { EXPECT_EQ(r.CString(), ""); });
  fails([](ByteReader& r) { EXPECT_EQ(r.Get<Stored>().id, 0); });
  fails([](ByteReader& r) { r.Skip(static_cast<size_t>(-1)); });
  fails([](ByteReader& r) { r.Seek(9); });
  fails([](ByteReader& r) { EXPECT_FALSE(r.Expect(4, 2)); });
  fails([](ByteReader& r) { EXPECT_FALSE(r.Expect(-1)); });
  // Multiplied plainly, the count and the size would overflow and might seem to fit.
  fails([](ByteReader& r) { EXPECT_FALSE(r.Expect(INT64_MAX, 1 << 20)); });

  ByteReader reader(bytes);
  // From the start, 4 items of 2 bytes fit the 8 exactly.
  EXPECT_TRUE(reader.Expect(4, 2));
  reader.Fail(-9800);
  reader.Skip(100);
  EXPECT_EQ(reader.Error(), -9800) << "the first fault counts";
}

TEST(Bytes, BlockEndsBeforeTheRest) {
  ByteReader reader("\x01\x02\x03\x04"sv);
  ByteReader block = reader.Block(2);
  // The fault stays in the block. The outer reader has already moved past both of its bytes and
  // goes on with the third.
  EXPECT_EQ(block.U32(), 0u);
  EXPECT_FALSE(block.Ok());
  EXPECT_EQ(reader.U16(), 0x0304);
  EXPECT_TRUE(reader.Ok());
}

TEST(Bytes, WriterStopsAtItsLimit) {
  ByteWriter writer(5, std::endian::big);
  writer.U32(1);
  // Would end at byte 6, beyond the limit of 5. The single byte after it would fit, but is refused
  // because the writer has already failed.
  writer.U16(2);
  writer.U8(3);
  EXPECT_EQ(writer.Error(), kPastEndOfBytes);
  EXPECT_EQ(writer.View(), "\0\0\0\1"sv);
  ByteWriter patched;
  patched.U16(0);
  // Patching cannot lengthen what is written: 4 bytes do not fit into 2.
  patched.SetU32(0, 1);
  EXPECT_FALSE(patched.Ok());
}

}  // namespace
}  // namespace zv
