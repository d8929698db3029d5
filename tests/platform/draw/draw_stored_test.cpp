/*
 * Checks how colour icons, pixel maps and colour tables are read from stored big-endian bytes.
 * StoredIcon composes one good icon, and the icon tests put its bytes into a handle, whole, cut
 * short or altered, for DrawReadCIcon. Two tests compare the count of live handles before and
 * after, so a read that fails halfway has to free what it took.
 */
#include "platform/draw/draw_stored.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/draw/draw_icon.h"

namespace zv {
namespace {

constexpr Rect kIconBounds{0, 0, 2, 9};

// 9 x 2 pixels of 8 bits; the mask has all, the icon bits none.
ByteWriter StoredIcon() {
  StoredCIcon icon{};
  // The high bit marks a pixel map, the rest is the row length: 9 one-byte pixels padded to 10.
  icon.pixMap.rowBytes = static_cast<int16_t>(0x8000 | 10);
  icon.pixMap.bounds = icon.mask.bounds = icon.bitMap.bounds = kIconBounds;
  icon.pixMap.pixelSize = 8;
  icon.mask.rowBytes = icon.bitMap.rowBytes = 2;
  ByteWriter bytes;
  bytes.Put(icon);
  bytes.Bytes("\xFF\x80\xFF\x80\0\0\0\0", 8);
  // The count is stored as the index of the last entry, so the final 1 means two.
  bytes.Bytes("\0\0\0\7\0\0\0\1", 8);  // seed 7, two entries
  bytes.Bytes("\0\0\xFF\xFF\xFF\xFF\xFF\xFF", 8);
  bytes.Bytes("\0\1\x12\x34\0\0\0\0", 8);
  bytes.Bytes("abcdefghi\0ABCDEFGHI\0", 20);
  return bytes;
}

Handle HandleOf(std::string_view bytes) { return NewHandleOf(bytes.data(), bytes.size()); }

TEST(DrawStored, ReadsColorIcons) {
  const int32_t before = TestLiveHandles();
  OwnedHandle resource(HandleOf(StoredIcon().View()));
  CIconHandle icon = DrawReadCIcon(resource.get());
  ASSERT_TRUE(icon);
  EXPECT_EQ((*icon)->pixMap.bounds, kIconBounds);
  EXPECT_EQ(std::memcmp(*icon + 1, "\xFF\x80\xFF\x80\0\0\0\0", 8), 0);
  EXPECT_EQ(std::string((*(*icon)->data), 20), std::string("abcdefghi\0ABCDEFGHI\0", 20));
  const ColorTable& colors = **(*icon)->pixMap.table;
  EXPECT_EQ(colors.seed, 7);
  EXPECT_EQ(colors.size, 1);
  EXPECT_EQ(colors.table[1].rgb.red, 0x1234);
  DisposeCIcon(icon);
  resource.reset();
  EXPECT_EQ(TestLiveHandles(), before);
}

TEST(DrawStored, RefusesBrokenColorIcons) {
  const int32_t before = TestLiveHandles();
  const std::string whole(StoredIcon().View());
  // Ends one byte short of the whole, so even a missing last pad byte has to be refused.
  for (size_t size = 0; size < whole.size(); ++size) {
    OwnedHandle cut(HandleOf(whole.substr(0, size)));
    EXPECT_FALSE(DrawReadCIcon(cut.get())) << size;
  }
  // Each row overwrites one 16-bit field at a byte offset. The mask row of 1 byte holds 8 of 9
  // pixels. Adding 8 + 6 skips the mask and icon bits and lands on the table's last index, where
  // -1 leaves no entries. At 32 bits, 9 pixels need 36 bytes, but a row has 10.
  struct {
    const char* fault;
    size_t at;
    int16_t value;
  } faults[] = {
      {"upside-down pixel map", offsetof(StoredPixMap, bounds) + 4, -1},
      {"rows too short for the mask", offsetof(StoredCIcon, mask) + 4, 1},
      {"pixels of no depth", offsetof(StoredPixMap, pixelSize), 3},
      {"a table larger than the resource", sizeof(StoredCIcon) + 8 + 6, 0x7FFF},
      {"a table without entries", sizeof(StoredCIcon) + 8 + 6, -1},
      {"pixels wider than their rows", offsetof(StoredPixMap, pixelSize), 32},
  };
  for (const auto& fault : faults) {
    OwnedHandle broken(HandleOf(whole));
    reinterpret_cast<be16&>((*broken)[fault.at]) = fault.value;
    EXPECT_FALSE(DrawReadCIcon(broken.get())) << fault.fault;
  }
  EXPECT_EQ(TestLiveHandles(), before);
}

// A mask that calls itself a pixel map would be read as a longer record.
TEST(DrawStored, KnowsTheMapsOfColorIconsByTheirPlace) {
  OwnedHandle resource(HandleOf(StoredIcon().View()));
  auto& icon = *HPtr<StoredCIcon>(resource.get());
  // Swaps the flags of the two maps; the result must have them right again.
  icon.mask.rowBytes = static_cast<int16_t>(icon.mask.rowBytes | kPixMapFlag);
  icon.pixMap.rowBytes = icon.pixMap.rowBytes & kRowBytesMask;
  const CIconHandle read = DrawReadCIcon(resource.get());
  ASSERT_TRUE(read);
  EXPECT_FALSE((*read)->mask.rowBytes & kPixMapFlag);
  EXPECT_TRUE((*read)->pixMap.rowBytes & kPixMapFlag);
  DisposeCIcon(read);
}

TEST(DrawStored, WritesWhatItReads) {
  StoredPixMap stored{};
  // Fills bytes with their own offsets, so a misplaced field shows: the pixel size at offset 32
  // reads as 0x2021. The bytes left at zero must come back as zero.
  for (size_t i = 4; i < offsetof(StoredPixMap, planeBytes); ++i)
    reinterpret_cast<char*>(&stored)[i] = static_cast<char>(i);
  PixMap map;
  ASSERT_TRUE(DrawReadPixMap(&stored, sizeof stored, &map));
  EXPECT_EQ(map.pixelSize, 0x2021);
  StoredPixMap written;
  DrawWritePixMap(map, &written);
  EXPECT_EQ(std::memcmp(&stored, &written, sizeof stored), 0);
  EXPECT_FALSE(DrawReadPixMap(&stored, sizeof stored - 1, &map));

  const char table[] = "\0\0\0\x09\x80\0\0\1\0\5\1\2\3\4\5\6\0\6\x07\x08\x09\x0A\x0B\x0C";
  CTabHandle colors = DrawReadColorTable(table, sizeof table - 1);
  ASSERT_TRUE(colors);
  // The table holds no blank (0x20), so a byte left unwritten would show.
  std::string bytes(DrawColorTableBytes(colors), ' ');
  DrawWriteColorTable(colors, bytes.data());
  EXPECT_EQ(bytes, std::string(table, sizeof table - 1));
  DisposeHandle(reinterpret_cast<Handle>(colors));
}

}  // namespace
}  // namespace zv
