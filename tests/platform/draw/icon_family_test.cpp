/*
 * Builds an icon family with one packed pixel element and one mask, then checks that
 * GetIconFamilyData unpacks the colour planes into 32-bit pixels and reports elements that are
 * absent or cut off.
 */
#include "platform/draw/icon_family.h"

#include <gtest/gtest.h>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"

namespace zv {
namespace {

TEST(IconFamily, UnpacksPlanesAndMasks) {
  ByteWriter bytes;
  bytes.U32("icns"_4);
  // The length of the family stays 0 here, and the elements must be found all the same.
  bytes.U32(0);
  ByteWriter pixels;
  // A control byte from 0x80 up repeats the next byte, 125 times less than its value: 0xFD gives
  // 253 - 125 = 128. A lower one is followed by one more plain byte than it says.
  for (int half = 0; half < 2; ++half) pixels.Bytes("\xFD\x11", 2);  // red: 2 x 128 times 0x11
  pixels.Bytes("\1\x22\x33", 3);                                     // green: two, then 254 zeros
  for (int part = 0; part < 2; ++part) pixels.Bytes("\xFC\0", 2);
  for (int part = 0; part < 2; ++part) pixels.Bytes("\xFD\x44", 2);  // blue
  bytes.U32(kSmallPixels);
  // The length of an element includes its own header of 8 bytes.
  bytes.U32(static_cast<uint32_t>(8 + pixels.Size()));
  bytes.Bytes(pixels.View());
  bytes.U32(kSmallMask);
  bytes.U32(8 + 256);
  bytes.Zeros(256);
  const OwnedHandle family(NewHandleOf(bytes.Data(), bytes.Size())), data(NewHandle(0));

  ASSERT_EQ(GetIconFamilyData(family.get(), kSmallPixels, data.get()), 0);
  ASSERT_EQ(GetHandleSize(data.get()), 1024);
  const auto* unpacked = reinterpret_cast<const uint32_t*>(*data);
  EXPECT_EQ(unpacked[0], 0x112244u);
  EXPECT_EQ(unpacked[1], 0x113344u);
  EXPECT_EQ(unpacked[255], 0x110044u);
  EXPECT_EQ(GetIconFamilyData(family.get(), kSmallMask, data.get()), 0);
  EXPECT_EQ(GetHandleSize(data.get()), 256);
  EXPECT_EQ(GetIconFamilyData(family.get(), kLargePixels, data.get()), kIconElementMissing);
  // Leaves 4 bytes after the two headers, fewer than the element claims.
  SetHandleSize(family.get(), 20);
  EXPECT_EQ(GetIconFamilyData(family.get(), kSmallPixels, data.get()), kIconElementMissing);
}

}  // namespace
}  // namespace zv
