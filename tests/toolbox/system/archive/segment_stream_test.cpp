/*
 * Splits a stream over numbered files of limited size and joins them again. WriteSegments and
 * ReadSegments each use a new cutter, so whatever the reader knows comes from the files and their
 * names. With a limit of 20 and a header of 12, each file has room for 8 bytes of text, and the
 * texts are chosen around that number. When a segment is missing or wrong, the bytes before it
 * still arrive, together with an error.
 */
#include "toolbox/system/archive/segment_stream.h"

#include "platform/ui/ui_test.h"
#include "tests/toolbox/system/files/files_fixture.h"

namespace zv {
namespace {

class SegmentStreamTest : public FilesTest {
 protected:
  // With a header of 12 bytes in each file.
  void WriteSegments(const std::string& text, uint32_t size) {
    VFile file(Path("a.mac"));
    VFileStreamCutter segments(&file, size);
    ASSERT_EQ(segments.DoOpenWriting(), 0);
    EXPECT_EQ(segments.PutData(text.data(), static_cast<int32_t>(text.size())), 0);
    EXPECT_EQ(segments.DoCloseWriting(true), 0);
  }

  std::string ReadSegments(const char* first, int32_t count, int16_t* error = nullptr) {
    VFile file(Path(first));
    VFileStreamCutter segments(&file);
    EXPECT_EQ(segments.DoOpenReading(), 0);
    std::string text(static_cast<size_t>(count), '\0');
    // count goes in as what is wanted and comes back as what was there, and the text is cut to it.
    segments.GetData(text.data(), count);
    text.resize(static_cast<size_t>(count));
    if (error) *error = segments.GetError();
    segments.DoCloseReading();
    return text;
  }
};

TEST_F(SegmentStreamTest, IsOneFileWhileThereIsRoom) {
  WriteSegments("0123456", 20);
  // Seven bytes leave one free, so the file keeps its plain name.
  EXPECT_EQ(Read("a.mac").size(), 19u);
  EXPECT_EQ(Read("a.mac").substr(0, 4), "VFSC");
  // The last four bytes of the header are the segment's number, from 1, with the high byte first.
  EXPECT_EQ(Read("a.mac").substr(8), std::string("\0\0\0\1", 4) + "0123456");
  EXPECT_EQ(ReadSegments("a.mac", 7), "0123456");
}

TEST_F(SegmentStreamTest, FillsOneFileAfterTheOther) {
  Write("a.part001.mac", "old");
  WriteSegments("0123456789abcdefghij", 20);
  // The plain name is gone once a second file is needed, and the old file under the first number
  // has been replaced.
  EXPECT_FALSE(IsOnDisk("a.mac"));
  EXPECT_EQ(Read("a.part001.mac").substr(12), "01234567");
  EXPECT_EQ(Read("a.part002.mac").substr(12), "89abcdef");
  EXPECT_EQ(Read("a.part003.mac").substr(8), std::string("\0\0\0\3", 4) + "ghij");
  EXPECT_EQ(ReadSegments("a.part001.mac", 20), "0123456789abcdefghij");

  // The second name differs from the first in more than its number, so it has to be found without
  // regard to case. 16 bytes need only these two files.
  std::filesystem::rename(fDisk + "/a.part001.mac", fDisk + "/A.PART001.mac");
  std::filesystem::rename(fDisk + "/a.part002.mac", fDisk + "/A.part002.mac");
  EXPECT_EQ(ReadSegments("A.PART001.mac", 16), "0123456789abcdef");
}

TEST_F(SegmentStreamTest, BeginsTheNextFileWhenOneIsFull) {
  WriteSegments("01234567", 20);
  EXPECT_EQ(Read("a.part001.mac").size(), 20u);
  EXPECT_TRUE(IsOnDisk("a.part002.mac"));
  // The next file exists as soon as the one before is full, but gets its header only with its
  // first byte.
  EXPECT_EQ(Read("a.part002.mac"), "");
}

TEST_F(SegmentStreamTest, GoesOnWhereItWasClosed) {
  VFile file(Path("a.mac"));
  VFileStreamCutter writer(&file, 20);
  // Closing keeps the place: the second part fills the first file with "567" and goes on with "89"
  // in the next.
  for (const char* part : {"01234", "56789", "abc"}) {
    ASSERT_EQ(writer.DoOpenWriting(), 0);
    writer.PutData(part, static_cast<int32_t>(std::strlen(part)));
    ASSERT_EQ(writer.DoCloseWriting(true), 0);
  }
  VFile first(Path("a.part001.mac"));
  VFileStreamCutter reader(&first);
  std::string text;
  // The reader keeps its place in the same way, and its third read begins in the second file.
  for (int i = 0; i < 3; ++i) {
    ASSERT_EQ(reader.DoOpenReading(), 0);
    char bytes[4];
    int32_t count = sizeof bytes;
    reader.GetData(bytes, count);
    text.append(bytes, static_cast<size_t>(count));
    reader.DoCloseReading();
  }
  EXPECT_EQ(text, "0123456789ab");
}

TEST_F(SegmentStreamTest, RefusesSegmentsOfOthers) {
  WriteSegments("0123456789", 20);
  const std::string second = Read("a.part002.mac");
  for (const size_t place : {0, 7, 11}) {  // tag, archive, segment
    std::string other = second;
    other[place] ^= 1;
    Write("a.part002.mac", other);
    int16_t error = 0;
    // The first segment is in order, so its 8 bytes are delivered before the error.
    EXPECT_EQ(ReadSegments("a.part001.mac", 10, &error), "01234567");
    EXPECT_EQ(error, kArchiveDamaged);
  }
}

TEST_F(SegmentStreamTest, AsksForSegmentsThatAreElsewhere) {
  UiTestStart();
  WriteSegments("0123456789", 20);
  std::filesystem::rename(fDisk + "/a.part002.mac", fDisk + "/elsewhere");
  UiAnswer("file", fDisk + "/elsewhere");
  EXPECT_EQ(ReadSegments("a.part001.mac", 10), "0123456789");
  // Each reading starts with a new cutter, so the file chosen before isn't remembered and the
  // question comes again.
  UiAnswer("file", "cancel");
  int16_t error = 0;
  EXPECT_EQ(ReadSegments("a.part001.mac", 10, &error), "01234567");
  EXPECT_EQ(error, kFileNotFound);
}

}  // namespace
}  // namespace zv
