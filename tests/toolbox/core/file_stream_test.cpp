/*
 * A buffered stream is driven against a file kept in memory, which counts its transfers so that
 * the gathering can be measured. FileInMemory takes the part of the disk: it is opened,
 * positioned, read and written, and remembers the stream attached to it, through which a reader
 * gets at bytes not yet written out. The tests follow this through gaps, errors, shared use and a
 * file that was open beforehand.
 */
#include "toolbox/core/file_stream.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <string>

namespace zv {
namespace {

constexpr int32_t kDiskFull = 203;

class FileInMemory final : public StreamFile {
 public:
  std::string fBytes;
  // A write that would end beyond this many bytes is refused as a whole.
  int64_t fRoom = INT64_MAX;
  int fReads = 0, fWrites = 0;
  int16_t fPermission = 0;

  bool IsOpen() override { return fPermission != 0; }
  bool MayWrite() override { return fPermission > kRead; }
  int32_t Open(int16_t permission, bool) override {
    fPermission = permission;
    return 0;
  }
  int32_t Close() override {
    fPermission = 0;
    return 0;
  }
  int64_t GetSize() override {
    // An attached stream may hold bytes that are not in fBytes yet, so its size counts.
    return fStream ? fStream->GetSize() : static_cast<int64_t>(fBytes.size());
  }
  int32_t SetSize(int64_t size) override {
    fBytes.resize(size);
    return 0;
  }
  int32_t SetPosition(int64_t position) override {
    fPosition = position;
    return 0;
  }
  int32_t GetData(void* bytes, int32_t& count) override {
    // Buffered bytes of the attached stream have to be in fBytes before they can be read.
    if (fStream) fStream->FlushBuffer();
    ++fReads;
    const int32_t wanted = count;
    // string::copy throws when it starts behind the end, so the start is held there and the count
    // becomes 0.
    const size_t start = std::min<size_t>(fPosition, fBytes.size());
    count = static_cast<int32_t>(fBytes.copy(static_cast<char*>(bytes), wanted, start));
    return count < wanted ? 200 : 0;
  }
  int32_t PutData(const void* bytes, int32_t count) override {
    ++fWrites;
    if (fPosition + count > fRoom) return kDiskFull;
    // Fills a gap behind the old end with zeros; replace would throw there.
    fBytes.resize(std::max<size_t>(fBytes.size(), fPosition + count));
    fBytes.replace(fPosition, count, static_cast<const char*>(bytes), count);
    fPosition += count;
    return 0;
  }
  VFileStream* AttachedStream() override { return fStream; }
  int32_t AttachStream(VFileStream* stream) override {
    fStream = stream;
    return 0;
  }

 private:
  int64_t fPosition = 0;
  VFileStream* fStream = nullptr;
};

TEST(FileStreamTest, GathersSmallTransfers) {
  FileInMemory file;
  VFileStream writer(&file);
  ASSERT_EQ(writer.DoOpenWriting(), 0);
  for (int32_t i = 0; i < 50000; ++i) writer.PutLong(i);
  EXPECT_EQ(writer.DoCloseWriting(true), 0);
  EXPECT_EQ(file.fBytes.size(), 200000u);
  // At most four writes for 200000 bytes, so they carry at least 50000 on average.
  EXPECT_LT(file.fWrites, 5);
  EXPECT_FALSE(file.IsOpen());

  VFileStream reader(&file);
  ASSERT_EQ(reader.DoOpenReading(), 0);
  for (int32_t i = 0; i < 50000; ++i) ASSERT_EQ(reader.GetLong(), i);
  EXPECT_EQ(reader.GetError(), 0);
  EXPECT_LT(file.fReads, 5);
  reader.GetByte();
  EXPECT_EQ(reader.GetError(), kStreamEnd);
  reader.SetPos(4 * 1000 + 1);
  // A place found is counted from 1, so that 0 can mean not found. The search leaves the stream at
  // 4001.
  EXPECT_EQ(reader.FindLong(-1), 0);
  EXPECT_EQ(reader.FindLong(40000), 4 * 40000 + 1);
  EXPECT_EQ(reader.GetPos(), 4001);
}

TEST(FileStreamTest, WritesWhereverThePositionGoes) {
  FileInMemory file;
  file.fBytes = "0123456789";
  const std::string large(100000, 'L');
  {
    VFileStream writer(&file);
    writer.DoOpenWriting();
    // The d at 3 lands on the b written before, which leaves ad. Going to 12 in a file of 10 bytes
    // leaves two zeros between.
    writer.SetPos(2);
    writer.PutData("ab", 2);
    writer.SetPos(8);
    writer.PutData("c", 1);
    writer.SetPos(3);
    writer.PutData("d", 1);
    writer.SetPos(12);
    writer.PutData(large.data(), static_cast<int32_t>(large.size()));
    writer.PutData("z", 1);
  }  // closes by itself
  EXPECT_EQ(file.fBytes, std::string("01ad4567c9\0\0", 12) + large + "z");
  EXPECT_EQ(file.AttachedStream(), nullptr);
  EXPECT_FALSE(file.IsOpen());
}

TEST(FileStreamTest, FullDiskIsTheAnswerOfClosing) {
  FileInMemory file;
  file.fRoom = 100;
  VFileStream writer(&file);
  writer.DoOpenWriting();
  // The 400 bytes exceed the room of 100. Closing has to report it, and the refused write leaves
  // nothing behind.
  for (int i = 0; i < 100; ++i) writer.PutLong(i);
  EXPECT_EQ(writer.DoCloseWriting(true), kDiskFull);
  EXPECT_EQ(file.fBytes.size(), 0u);
}

TEST(FileStreamTest, ReadersSeeWhatIsBeingWritten) {
  FileInMemory file;
  VFileStream writer(&file), reader(&file), second(&file);
  writer.DoOpenWriting();
  writer.PutLong(7);
  EXPECT_EQ(second.DoOpenWriting(), kStreamAlreadyOpen);
  ASSERT_EQ(reader.DoOpenReading(), 0);
  EXPECT_EQ(reader.GetLong(), 7);
  writer.PutLong(8);
  EXPECT_EQ(reader.GetLong(), 8);
  reader.DoCloseReading();
  // The writer still uses the file, so closing the reader must not close it.
  EXPECT_TRUE(file.IsOpen());
  writer.DoCloseWriting(true);
}

TEST(FileStreamTest, LeavesAFileOpenThatItFoundOpen) {
  FileInMemory file;
  file.Open(StreamFile::kRead, false);
  VFileStream stream(&file);
  // The file is open for reading only, so writing is refused.
  EXPECT_EQ(stream.DoOpenWriting(), 213);
  EXPECT_EQ(stream.DoOpenReading(), 0);
  EXPECT_EQ(stream.DoCloseReading(), 0);
  EXPECT_TRUE(file.IsOpen());
}

}  // namespace
}  // namespace zv
