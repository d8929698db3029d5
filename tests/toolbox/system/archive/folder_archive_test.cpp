/*
 * Packs a folder tree into an archive, unpacks it and compares the disk, then feeds the reader
 * archives made by hand. MakeSource and WriteFolderArchive give real archives; WriteArchive gives
 * small ones with any paths or version, which the writer itself might never produce. Extract reads
 * either kind into the folder To, with a new reader each time. What an extraction leaves in To
 * stays for the next one within a test, and some cases build on that.
 */
#include "toolbox/system/archive/folder_archive.h"

#include <random>

#include "platform/base/bytes.h"
#include "tests/toolbox/system/files/files_fixture.h"
#include "toolbox/system/archive/compress_stream.h"
#include "toolbox/system/archive/folder_archive_writer.h"

namespace zv {
namespace {

class FolderArchiveTest : public FilesTest {
 protected:
  void MakeSource() const {
    std::filesystem::create_directories(fDisk + "/From/Client/Sub \xC3\xA9");
    std::string noise(100000, '\0');
    std::mt19937 random(2);
    // Only 50 values occur, so the noise can be compressed, but not below 30000 bytes: more than
    // one segment is needed in each case.
    for (char& byte : noise) byte = static_cast<char>(random() % 50);
    Write("From/Client/Sub \xC3\xA9/noise", noise);
    Write("From/Client/empty", "");
    Write("From/read me", "text");
    // The same file gets nine bytes in its resource fork, beside the four of its data fork.
    VFile file(Path("From:read me"));
    ASSERT_EQ(file.Open(StreamFile::kWrite, true), 0);
    file.PutData("resources", 9);
    file.Close();
  }

  int32_t Extract(const char* archive = "a.mac") {
    VFileFolderUnStream reader;
    reader.SetArchivePath(Path(archive));
    EXPECT_EQ(reader.SetDestinationFolder(Path("To")), 0);
    reader.SetProgressCallback(progress);
    return reader.Extract();
  }

  // An archive without layers, with one file of three bytes at each path.
  void WriteArchive(const std::vector<std::u16string>& paths, int32_t version = 2) {
    VFile file(Path("a.mac"));
    VFileStreamCutter segments(&file);
    VCompressStream header(&segments);
    header.DoOpenWriting();
    for (const int32_t field : {static_cast<int32_t>(kFolderArchiveTag), version})
      header.PutLong(field);
    // With this byte and the five longs around it the header has 21 bytes before the first path,
    // the kHeaderSize of a test below.
    header.PutByte(0);
    header.PutLong(0);
    header.PutLong(0);
    header.PutLong(static_cast<int32_t>(paths.size()));
    for (const std::u16string& path : paths) {
      VMacText(path).WriteToStream(header);
      // An empty path stands alone: neither the four fields nor any contents belong to it.
      if (path.empty()) continue;
      for (const int32_t field : {0, 0, 3, 0}) header.PutLong(field);
    }
    header.DoCloseWriting(true);
    // The header went through the compressing stream, the contents go straight to the segments,
    // which carry on behind it.
    segments.DoOpenWriting();
    for (const std::u16string& path : paths)
      if (!path.empty()) segments.PutData("Fileabc", 7);
    segments.DoCloseWriting(true);
  }

  FolderArchiveProgress progress;
};

TEST_F(FolderArchiveTest, UnpackWhatWasPacked) {
  MakeSource();
  for (const FolderArchiveLayers& layers :
       {FolderArchiveLayers{}, FolderArchiveLayers{true, 0, 0}, FolderArchiveLayers{true, 4, 1}}) {
    for (const uint32_t segmentSize : {0u, 30000u}) {
      // Files of the round before would hide an extraction that wrote nothing.
      std::filesystem::remove_all(fDisk + "/To");
      VFile archive(Path("a.mac"));
      ASSERT_EQ(WriteFolderArchive(VFolder(Path("From:")), archive, layers, segmentSize), 0);
      // An archive that needs several segments has its first under the numbered name.
      ASSERT_EQ(Extract(segmentSize ? "a.part001.mac" : "a.mac"), 0);
      for (const char* name : {"Client/Sub \xC3\xA9/noise", "Client/empty", "read me"}) {
        ASSERT_TRUE(IsOnDisk(("To/" + std::string(name)).c_str())) << name;
        EXPECT_TRUE(Read(("To/" + std::string(name)).c_str()) ==
                    Read(("From/" + std::string(name)).c_str()))
            << name;
      }
      VFile file(Path("To:read me"));
      EXPECT_EQ(file.GetSize(kResourceFork), 9);
    }
  }
}

TEST_F(FolderArchiveTest, ReadHeadersThatFillTheirBlocks) {
  constexpr size_t kHeaderSize = 21, kEntrySize = 25, kPathSize = 4000;
  std::vector<std::u16string> paths;
  // From 32747 bytes, eight entries take 4025 each and leave 547, so the ninth path, that of "i",
  // gets 522 characters. Header and entries then fill 32768 bytes exactly.
  for (size_t left = 32768 - kHeaderSize; left > 0;) {
    const size_t size = std::min(left, kEntrySize + kPathSize);
    paths.push_back(u"./" + std::u16string(1, char16_t(u'a' + paths.size())) + u"::");
    paths.back().resize(size - kEntrySize, u'x');
    left -= size;
  }
  for (const bool isFull : {true, false}) {
    // One character less, and the header ends one byte before the block does.
    if (!isFull) paths.back().pop_back();
    WriteArchive(paths);
    EXPECT_EQ(Extract(), 0);
    EXPECT_EQ(Read("To/i"), "abc");
  }
}

TEST_F(FolderArchiveTest, NeverWriteOutsideTheDestination) {
  for (const char16_t* path :
       {u"/tmp/x", u"x", u"./../x", u"./a/../../x", u"./a//x", u"./", u"./a/.", u"./a:b", u"."}) {
    WriteArchive({u"./fine", path});
    EXPECT_EQ(Extract(), kArchiveDamaged) << VText(path).GetLength();
    // The good path comes first and still isn't written, so all paths must be looked at before any
    // file is made.
    EXPECT_FALSE(IsOnDisk("To/fine"));
  }
  std::filesystem::create_directories(fDisk + "/Outside");
  // The path itself is harmless here; only the disk shows that it leads out of To.
  std::filesystem::create_symlink(fDisk + "/Outside", fDisk + "/To/Link");
  WriteArchive({u"./Link/x"});
  EXPECT_EQ(Extract(), kArchiveDamaged);
  EXPECT_FALSE(IsOnDisk("Outside/x"));

  Write("Outside/kept", "kept");
  // A link in the place of the file is replaced, not followed: the extraction succeeds and the
  // file it pointed to keeps its text.
  std::filesystem::create_symlink(fDisk + "/Outside/kept", fDisk + "/To/file");
  WriteArchive({u"./file"});
  EXPECT_EQ(Extract(), 0);
  EXPECT_EQ(Read("Outside/kept"), "kept");
  EXPECT_EQ(Read("To/file"), "abc");
}

// The file "a" stands in the way of the folder "a". The contents meant for x have to be skipped,
// or y would get the wrong bytes, and the error comes back only after the rest is done. What
// follows "::" is no part of the name.
TEST_F(FolderArchiveTest, GoOnWithoutAFolderAndSayIt) {
  std::filesystem::create_directories(fDisk + "/To");
  Write("To/a", "a file where a folder should be");
  WriteArchive({u"./a/x", u"", u"./b/y::remark"});
  EXPECT_EQ(Extract(), kFileNotFound);
  EXPECT_EQ(Read("To/b/y"), "abc");
}

TEST_F(FolderArchiveTest, RefuseDamagedArchives) {
  EXPECT_EQ(Extract(), kFileNotFound);
  WriteArchive({u"./a"}, 3);
  EXPECT_EQ(Extract(), kArchiveDamaged);
  WriteArchive({u"./" + std::u16string(5000, u'x')});
  EXPECT_EQ(Extract(), kArchiveDamaged);

  MakeSource();
  VFile archive(Path("a.mac"));
  ASSERT_EQ(WriteFolderArchive(VFolder(Path("From:")), archive, {true, 0, 0}), 0);
  const std::string sound = Read("a.mac");
  std::mt19937 random(9);
  for (int i = 0; i < 100; ++i) {
    std::string damaged = sound;
    // The first 12 bytes are the segment's own header, so the damage begins behind it.
    damaged[12 + random() % 300] = static_cast<char>(random());
    Write("a.mac", damaged);
    Extract();  // some bytes don't matter
  }
}

TEST_F(FolderArchiveTest, StopWhenAsked) {
  MakeSource();
  VFile archive(Path("a.mac"));
  ASSERT_EQ(WriteFolderArchive(VFolder(Path("From:")), archive), 0);
  std::string phases;
  int64_t last = 0;
  progress = [&](ExtractionPhase phase, int64_t done, int64_t total, bool& stop) {
    phases += std::to_string(phase);
    if (phase == kExtractionGoesOn) last = done;
    if (phase == kExtractionGoesOn) {
      EXPECT_EQ(total, 100004);
    }
    // The limit lies between the two reports: the first is not above 40000, the second is at 65536
    // and stops. The last phase is still reported after that, hence "0112". The total is 100000 +
    // 4, without the resource fork.
    stop = phase == kExtractionGoesOn && done > 40000;
  };
  EXPECT_EQ(Extract(), kFileCancelled);
  EXPECT_EQ(phases, "0112");
  EXPECT_EQ(last, 65536);
}

}  // namespace
}  // namespace zv
