/*
 * Checks pictures held in handles: their size, who disposes of the data, and the way through
 * binary streams and hexadecimal text. A header of ten bytes from StoredPicture is enough for all
 * of it.
 */
#include "toolbox/graphics/pictures/image_data.h"

#include <gtest/gtest.h>

#include "platform/base/bytes.h"
#include "platform/base/memory_test.h"
#include "toolbox/core/stream.h"

namespace zv {
namespace {

// The words are the size, top, left, bottom and right, which makes 220 - 20 = 200 by 110 - 10 =
// 100.
OwnedHandle StoredPicture() {
  ByteWriter bytes;
  for (const uint16_t word : {10, 10, 20, 110, 220}) bytes.U16(word);
  return OwnedHandle(NewHandleOf(bytes.View().data(), bytes.View().size()));
}

TEST(ImageData, KnowsTheSizeOfItsPicture) {
  VPictData picture;
  EXPECT_EQ(picture.GetWidth(), 0);
  picture.SetHandle(StoredPicture());
  EXPECT_EQ(picture.GetWidth(), 200);
  EXPECT_EQ(picture.GetHeight(), 100);
  EXPECT_EQ(picture.GetDataSize(), 10);
}

TEST(ImageData, DisposesOfWhatIsItsOwn) {
  const int32_t before = TestLiveHandles();
  const OwnedHandle lent = StoredPicture();
  {
    VPictData picture(StoredPicture());
    picture.BorrowHandle(picture.GetHandle());  // its own: stays so
    const auto copy = picture.Clone();
    picture.BorrowHandle(lent.get());
    // The caller owns what it gets here, so a borrowed handle has to be copied; otherwise lent
    // would be disposed of twice.
    EXPECT_EQ(GetHandleSize(picture.DetachHandle().get()), 10);
    EXPECT_FALSE(picture.HasData());
  }
  // Only lent is still alive after the block.
  EXPECT_EQ(TestLiveHandles(), before + 1);
}

TEST(ImageData, GoesThroughStreams) {
  OwnedHandle stored;
  VPictData empty, picture(StoredPicture()), read;
  EXPECT_EQ(empty.SaveToHandle(stored, kWithValueKind), 0);
  // The length is given because the text contains zero bytes.
  EXPECT_EQ(std::string(*stored.get(), GetHandleSize(stored.get())),
            std::string("\0\0\0\x0A\0\0\0\1\0\0\0\0", 12));
  EXPECT_EQ(picture.SaveToHandle(stored), 0);
  EXPECT_EQ(read.LoadFromHandle(stored.get()), 0);
  EXPECT_EQ(read.GetWidth(), 200);

  (*stored)[0] = 0x7F;  // a gigantic picture
  EXPECT_EQ(read.LoadFromHandle(stored.get()), kStreamNoMemory);
  // The failed load leaves the earlier picture in place.
  EXPECT_EQ(read.GetWidth(), 200);
}

TEST(ImageData, RemembersTheFirstAndTheLastError) {
  VPictData picture;
  for (const int32_t code : {0, 600, 100, 0}) picture.SetErrorCode(code);
  // Zero is no error and changes neither of the two.
  EXPECT_EQ(picture.GetFirstError(), 600);
  EXPECT_EQ(picture.GetLastError(), 100);
}

TEST(ImageData, GoesThroughTextsOfDigits) {
  VPictData picture(StoredPicture()), read;
  const OwnedHandle text(NewHandle(0));
  VHandleStream stream(text.get());
  stream.DoOpenWriting();
  picture.WriteHex(stream);
  // WriteHex sets no end mark, and ReadHex needs one to stop at.
  stream.PutData("}", 1);
  stream.DoCloseWriting(true);
  EXPECT_EQ(std::string(*text.get(), 8), "000A000A");
  stream.DoOpenReading();
  read.ReadHex(stream, '}');
  EXPECT_EQ(read.GetWidth(), 200);
}

}  // namespace
}  // namespace zv
