/*
 * Writes values to a stream in a handle and compares the bytes, then reads them in both byte
 * orders. The header tells the reader which order it is and gives the version, here 5.
 */
#include "toolbox/containers/typed_stream.h"

#include <gtest/gtest.h>

#include <string>

namespace zv {
namespace {

TEST(TypedStreamTest, WritesBigEndianAndReadsBothOrders) {
  VHandleStreamVIT written;
  ASSERT_EQ(written.OpenWriting(), 0);
  written.PutWord(-2);
  written.PutLong(0x01020304);
  written.PutRect({1, 2, 3, 4});
  written.PutPString("hello");
  const OwnedHandle data = written.DetachHandle();
  const std::string big("\1\0\0\5\xFF\xFE\1\2\3\4\0\1\0\2\0\3\0\4\0\5hello", 25);
  ASSERT_EQ(std::string(*data, GetHandleSize(data.get())), big);

  // The same 25 bytes with each number turned round; the text stays as it is.
  const std::string little("\2\0\5\0\xFE\xFF\4\3\2\1\1\0\2\0\3\0\4\0\5\0hello", 25);
  for (const std::string& bytes : {big, little}) {
    VHandleStreamVIT stream;
    stream.SetHandle(OwnedHandle(NewHandleOf(bytes.data(), bytes.size())));
    int16_t word;
    int32_t number;
    Rect rect;
    // Only "hel" fits, but the stream must pass all five characters, or the next value would start
    // at "lo".
    PStr<3> text;
    ASSERT_EQ(stream.OpenReading(), 0);
    EXPECT_EQ(stream.GetVersion(), 5);
    stream.GetWord(word);
    stream.GetLong(number);
    stream.GetRect(rect);
    EXPECT_EQ(stream.GetPString(text), 0);
    EXPECT_EQ(word, -2);
    EXPECT_EQ(number, 0x01020304);
    EXPECT_EQ(rect, (Rect{1, 2, 3, 4}));
    EXPECT_EQ(text.View(), "hel");
    EXPECT_EQ(stream.GetWord(word), kTypedStreamEnd) << "all of the text has been passed";
    EXPECT_EQ(word, 0);
  }
}

TEST(TypedStreamTest, TransfersWhatIsThere) {
  VHandleStreamVIT stream;
  stream.Write("abcde", 5);
  // Setting the handle again starts reading at its first byte.
  stream.SetHandle(stream.DetachHandle());
  char bytes[9] = "........";
  EXPECT_EQ(stream.Read(bytes, 2), 0);
  // Three bytes are still ahead, and writing works only at the end.
  EXPECT_EQ(stream.Write("x", 1), kTypedStreamAppendsOnly);
  // The three are delivered despite the error.
  EXPECT_EQ(stream.Read(bytes, 8), kTypedStreamEnd);
  EXPECT_STREQ(bytes, "cde.....");
  TestMemoryLimit(0);
  EXPECT_EQ(stream.Write(std::string(200, 'x').data(), 200), kTypedStreamNoMemory);
  TestMemoryLimit(-1);
}

}  // namespace
}  // namespace zv
