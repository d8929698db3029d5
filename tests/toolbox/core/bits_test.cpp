/*
 * Byte strings are used as sets of bits, in two numberings: forward strings and bitmap pages count
 * from the first byte, anchored strings from the lowest bit of the last. Finding, counting and
 * listing are checked against a plain list of members. Whole sets are combined, and nibble text is
 * turned back into its bytes.
 */
#include "toolbox/core/bits.h"

#include <gtest/gtest.h>

#include <array>
#include <string>
#include <vector>

namespace zv {
namespace {

TEST(BitsTest, ForwardStringsAreFoundCountedAndListed) {
  std::array<uint8_t, 20> bits{};
  const std::vector<int32_t> members = {0, 7, 8, 63, 64, 70, 159};
  for (const int32_t bit : members) SetForwardBit(bits, bit);
  EXPECT_EQ(bits[0], 0x81);

  std::vector<int32_t> walked;
  for (int32_t at = -1; (at = FindNextSetBit(bits, at + 1, 160)) >= 0;) walked.push_back(at);
  EXPECT_EQ(walked, members);
  EXPECT_EQ(FindNextSetBit(bits, 65, 70), -1);

  for (const int32_t count : {0, 1, 8, 64, 65, 159, 160}) {
    std::vector<int32_t> listed(members.size());
    listed.resize(ListSetBits(bits, count, listed.data()));
    std::vector<int32_t> below;
    for (const int32_t bit : members) {
      if (bit < count) below.push_back(bit);
    }
    EXPECT_EQ(listed, below);
    EXPECT_EQ(CountBits(bits, count), static_cast<int32_t>(below.size()));
  }
  const std::vector<uint8_t> full(600, 0xFF);
  // 599 whole bytes give 4792, and three bits of the last byte make 4795.
  EXPECT_EQ(CountBits(full, 4795), 4795);
}

TEST(BitsTest, FreeRunsGoOnFromPageToPage) {
  std::array<uint8_t, kBitmapPage> page{};
  const auto find = [&](int32_t run, int32_t wanted) {
    const int32_t start = FindFreeBitRun(page, run, wanted);
    return std::pair(start, run);
  };
  EXPECT_EQ(find(0, 10), std::pair(0, 32));
  // The run passed in is the number of clear bits that ended the page before. Start -1 means that
  // the run began there, and 5 + 32 = 37 shows that an empty page is taken 32 bits at a time.
  EXPECT_EQ(find(5, 10), std::pair(-1, 37));
  EXPECT_EQ(find(0, 5000), std::pair(0, 4096));

  page[0] = 0x10;  // bits 0 to 3 are clear, then from 5 on
  page[2] = 0x01;
  EXPECT_EQ(find(0, 4).first, 0);
  EXPECT_EQ(find(3, 7).first, -1);
  EXPECT_EQ(find(0, 11).first, 5);
  // Bits 5 to 15 are eleven, so twelve are first found behind bit 16.
  EXPECT_EQ(find(0, 12).first, 17);
  page.fill(0xFF);
  page[511] = 0x0F;
  EXPECT_EQ(find(9, 100), std::pair(4092, 4));
}

TEST(BitsTest, AnchoredStringsCountFromTheLastByte) {
  std::array<uint8_t, 2> bits{};
  SetBit(bits, 0);
  SetBit(bits, 15);
  SetBit(bits, 16);
  SetBit(bits, -1);
  EXPECT_EQ(bits, (std::array<uint8_t, 2>{0x80, 0x01}));
  EXPECT_TRUE(TestBit(bits, 15));
  EXPECT_FALSE(TestBit(bits, 16));
  ClearBit(bits, 15);
  // The arguments are the first and last bit, clipped to the string: bits 0 to 3 and 14 to 15 are
  // set.
  SetBitRun(bits, -5, 3);
  SetBitRun(bits, 14, 99);
  EXPECT_EQ(bits, (std::array<uint8_t, 2>{0xC0, 0x0F}));
}

TEST(BitsTest, SetsAreCombined) {
  const std::array<uint8_t, 1> other{0b0011};
  std::array<uint8_t, 1> both{0b0101}, either = both, first = both;
  AndBytes(both, other);
  OrBytes(either, other);
  AndNotBytes(first, other);
  EXPECT_EQ(both[0], 0b0001);
  EXPECT_EQ(either[0], 0b0111);
  EXPECT_EQ(first[0], 0b0100);
}

TEST(BitsTest, NibbleTextComesBack) {
  // The literal is split because \xFF followed directly by a would be one longer hex escape. The
  // length 5 keeps the zero byte in front.
  const std::string bytes(
      "\0\x1F\xF0\xFF"
      "a",
      5);
  std::string text(10, 0), back(5, 0);
  BytesToNibbleText(bytes, text.data());
  // The high half comes first and each half is added to '@': 0x1F gives A and O.
  EXPECT_EQ(text, "@@AOO@OOFA");
  NibbleTextToBytes(text, back.data());
  EXPECT_EQ(back, bytes);
}

}  // namespace
}  // namespace zv
