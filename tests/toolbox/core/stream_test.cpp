/*
 * Checks streams over a plain block of memory and over a handle: number formats, arrays, writing
 * into existing data, searching, errors and cancelling. A stream is opened for reading or writing,
 * given a pair of formats, used and closed, and the single calls report trouble through return
 * values and GetError. Reaching the end of the data can be recovered from by moving back, a
 * cancelled transfer can't.
 */
#include "toolbox/core/stream.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace zv {
namespace {

// What is written with the formats, as bytes.
template <class Write>
std::string Written(int16_t from, int16_t to, Write write) {
  VHandleStream stream;
  stream.DoOpenWriting();
  stream.SetFormat(from, to);
  write(stream);
  EXPECT_EQ(stream.DoCloseWriting(true), 0);
  // The handle is taken over after closing, and from here on OwnedHandle frees it.
  const OwnedHandle handle = stream.TakeHandle();
  return std::string(*handle, GetHandleSize(handle.get()));
}

TEST(StreamTest, NumbersTakeTheOrderOfTheirFormat) {
  const std::string bytes("\x01\x02\x03\x04", 4);
  // Bytes are swapped when the two formats differ in byte order, and the extended format counts as
  // big-endian for integers. One table serves both directions because swapping twice gives back
  // the number.
  const struct {
    int16_t from, to;
    int32_t value;
  } cases[] = {
      {kBigEndian, kBigEndian, 0x01020304},       {kBigEndian, kBigEndianExtendedReals, 0x01020304},
      {kLittleEndian, kBigEndian, 0x04030201},    {kBigEndian, kLittleEndian, 0x04030201},
      {kLittleEndian, kLittleEndian, 0x01020304},
  };
  for (const auto& [from, to, value] : cases) {
    VPtrStream stream(bytes.data(), 4);
    stream.DoOpenReading();
    stream.SetFormat(from, to);
    EXPECT_EQ(stream.GetLong(), value) << from << " to " << to;
    EXPECT_EQ(Written(from, to, [=](VStream& out) { out.PutLong(value); }), bytes);
  }
}

TEST(StreamTest, RealsTravelInThreeForms) {
  // 1.0 in ten bytes has the exponent 0x3FFF and a leading one bit that is written out; the
  // eight-byte double leaves that bit implied, and the little-endian form is the same bytes
  // reversed.
  const std::string extended("\x3F\xFF\x80\0\0\0\0\0\0\0", 10);
  const std::string big("\x3F\xF0\0\0\0\0\0\0", 8);
  const std::string little(big.rbegin(), big.rend());
  const struct {
    int16_t format;
    std::string bytes;
  } cases[] = {{kBigEndianExtendedReals, extended}, {kBigEndian, big}, {kLittleEndian, little}};
  for (const auto& [format, bytes] : cases) {
    EXPECT_EQ(Written(kBigEndian, format, [](VStream& out) { out.PutReal(1.0); }), bytes);
    VPtrStream stream(bytes.data(), static_cast<int64_t>(bytes.size()));
    stream.DoOpenReading();
    // The pair is reversed against writing: the format of the data now comes first.
    stream.SetFormat(format, kBigEndian);
    EXPECT_EQ(stream.GetReal(), 1.0);
  }
}

TEST(StreamTest, LongArraysComeBackWhole) {
  std::vector<double> reals(3000);
  std::vector<int32_t> longs(3000);
  for (int i = 0; i < 3000; ++i) reals[i] = longs[i] = i * 1000;
  for (const int16_t format : {kBigEndianExtendedReals, kBigEndian, kLittleEndian}) {
    const std::string bytes = Written(kBigEndian, format, [&](VStream& out) {
      out.PutRealArray(reals.data(), 3000);
      out.PutLongArray(longs.data(), 3000);
    });
    VPtrStream stream(bytes.data(), static_cast<int64_t>(bytes.size()));
    stream.DoOpenReading();
    stream.SetFormat(format, kBigEndian);
    std::vector<double> realsRead(3000);
    std::vector<int32_t> longsRead(4000);
    int32_t count = 3000;
    EXPECT_EQ(stream.GetRealArray(realsRead.data(), count), 0);
    EXPECT_EQ(realsRead, reals);
    // The count goes in as the number wanted and comes back as the number read: 4000 asked, 3000
    // left.
    count = 4000;
    EXPECT_EQ(stream.GetLongArray(longsRead.data(), count), kStreamEnd);
    ASSERT_EQ(count, 3000);
    longsRead.resize(count);
    EXPECT_EQ(longsRead, longs);
  }
}

TEST(StreamTest, WritingKeepsWhatItDoesNotReachAndFillsGaps) {
  OwnedHandle handle = gMemoryMgr.NewHandleFromData("0123456789", 10);
  const auto bytes = [&] { return std::string(*handle, GetHandleSize(handle.get())); };
  VHandleStream stream(handle);
  // Opening for writing doesn't empty the handle: four bytes are overwritten and the six behind
  // them remain.
  stream.DoOpenWriting();
  stream.PutData("abcd", 4);
  EXPECT_EQ(stream.DoCloseWriting(true), 0);
  EXPECT_EQ(bytes(), "abcd456789");

  stream.DoOpenWriting();
  // What was cut off must be out of reach, for the search as well as for the gap: moving to 4 and
  // writing there fills bytes 2 and 3 with zeros, not with the old cd. Two bytes in hex make four
  // characters, eight bytes in all.
  stream.SetSize(2);
  EXPECT_EQ(stream.GetSize(), 2);
  EXPECT_EQ(stream.FindByte('4'), 0);
  stream.SetPos(4);
  stream.PutHex("\x0F\xA0", 2);
  EXPECT_EQ(stream.DoCloseWriting(true), 0);
  // The literal is split because a 0 directly after \0 would be read as part of the same octal
  // escape.
  EXPECT_EQ(bytes(), std::string("ab\0\0"
                                 "0FA0",
                                 8));
}

TEST(StreamTest, EndOfDataIsSoft) {
  VPtrStream stream("12345678", 8);
  stream.DoOpenReading();
  stream.SetPos(6);
  char rest[10];
  int32_t count = 10;
  EXPECT_EQ(stream.GetData(rest, count), kStreamEnd);
  EXPECT_EQ(count, 2);
  EXPECT_EQ(stream.GetPos(), 8);
  // After the end a number reads as 0; moving back to a valid position clears the error, and
  // reading works again.
  EXPECT_EQ(stream.GetLong(), 0);
  EXPECT_EQ(stream.SetPos(0), 0);
  EXPECT_EQ(stream.GetLong(), 0x31323334);
  EXPECT_EQ(stream.SetPos(20), kStreamEnd);
}

TEST(StreamTest, FindsNumbersAtAnyOffset) {
  VPtrStream stream("\0\1\2\3\4\5\1\2", 8);
  stream.DoOpenReading();
  // Results count from one so that 0 can mean not found.
  EXPECT_EQ(stream.FindByte(0), 1);
  EXPECT_EQ(stream.FindWord(0x0102), 2);
  EXPECT_EQ(stream.FindLong(0x02030405), 3);
  EXPECT_EQ(stream.FindByte(9), 0);
  stream.SetPos(3);
  // The search starts at the position, but the result still counts from the start of the data: the
  // second pair is at offset 6, so 7.
  EXPECT_EQ(stream.FindWord(0x0102), 7);
}

TEST(StreamTest, RefusalsAreNotTakenForSuccess) {
  VPtrStream memory("1234", 4);
  EXPECT_EQ(memory.PutLong(1), kStreamNotOpen);
  EXPECT_EQ(memory.DoOpenWriting(), kStreamNotSupported);
  memory.DoOpenReading();
  EXPECT_EQ(memory.PutLong(1), kStreamNotSupported);

  OwnedHandle handle(NewHandleClear(4));
  // Both streams share one handle; while the reader has it open, the writer is locked out.
  VHandleStream reader(handle), writer(handle);
  reader.DoOpenReading();
  EXPECT_EQ(reader.DoOpenReading(), kStreamAlreadyOpen);
  EXPECT_EQ(writer.DoOpenWriting(), kStreamLocked);
  EXPECT_EQ(reader.DoCloseWriting(true), kStreamIsReading);
  EXPECT_EQ(reader.PutLong(1), kStreamIsReading);
  // Returns the error left by the refused write, yet does close: the writer can open afterwards.
  EXPECT_EQ(reader.DoCloseReading(), kStreamIsReading);
  EXPECT_EQ(writer.DoOpenWriting(), 0);
}

TEST(StreamTest, ProgressCanEndATransfer) {
  struct Cancel final : TransferProgress {
    // The two bytes of the short pass, the long goes over the limit and ends the transfer.
    bool IsCancelled(int32_t bytes) override { return bytes > 2; }
  } cancel;
  VPtrStream stream("123456", 6);
  stream.DoOpenReading();
  stream.SetProgress(&cancel);
  EXPECT_EQ(stream.GetShort(), 0x3132);
  EXPECT_EQ(stream.GetLong(), 0);
  EXPECT_EQ(stream.GetError(), kStreamCancelled);
  EXPECT_EQ(stream.SetPos(0), kStreamCancelled);
}

}  // namespace
}  // namespace zv
