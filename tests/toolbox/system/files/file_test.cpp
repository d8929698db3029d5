/*
 * Tests the file class on real files: opening, reading, writing, creating, renaming, copying,
 * aliases, dates and replacing the contents. Most tests act through a VFile and then look at the
 * disk directly or through a fresh VFile, so that a result remembered by the first object cannot
 * hide a wrong one on disk. Some change the disk behind an object's back to see that it copes.
 * Results are the class's own codes, while the platform's errors are kept in a stack.
 */
#include "toolbox/system/files/file.h"

#include <fcntl.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/stat.h>

#include "platform/base/clock.h"
#include "platform/files/forks.h"
#include "tests/toolbox/system/files/files_fixture.h"
#include "toolbox/core/file_stream.h"
#include "toolbox/system/files/file_types.h"

namespace zv {
namespace {

TEST(FileErrors, TellThePlatformsResult) {
  VFileErrorStack errors;
  EXPECT_EQ(FileErrorFromOSError(0, &errors), kFileOk);
  // Success adds no entry. Entries are numbered from 1 in the order they came, so index 0 gives
  // null and index 11 below is the last pair, -44.
  EXPECT_EQ(errors.GetCount(), 0);
  EXPECT_EQ(errors.GetAt(0), nullptr);
  // Several platform errors share one code, and -44, which has none of its own, gives -1. Its
  // number is still kept in the entry and its message.
  const std::pair<OSErr, int32_t> kCodes[] = {
      {-34, 203}, {-39, 200},  {-43, 208},  {-1401, 208}, {-45, 204}, {-46, 204},
      {-54, 202}, {-108, 100}, {-128, 218}, {-5000, 204}, {-44, -1},
  };
  for (const auto& [result, code] : kCodes) EXPECT_EQ(FileErrorFromOSError(result, &errors), code);
  ASSERT_EQ(errors.GetCount(), std::ssize(kCodes));
  EXPECT_EQ(errors.GetAt(11)->GetOSError(), -44);
  EXPECT_EQ(Utf8(errors.GetAt(11)->GetMessage()), "OSErr =-44");
}

class Files : public FilesTest {
 protected:
  void SetUp() override {
    FilesTest::SetUp();
    Write("file", "0123456789");
  }
};

TEST_F(Files, ReadAndWriteWhereTheyAreTold) {
  VFile file(Path("file"));
  char bytes[100];
  int32_t count = 4;
  EXPECT_EQ(file.GetData(bytes, count), kFileNotOpen);
  EXPECT_EQ(file.PutData("x", 1), kFileReadOnly);
  EXPECT_EQ(file.Open(StreamFile::kRead), 0);
  EXPECT_EQ(file.Open(), kFileInUse);
  EXPECT_EQ(file.GetState(), kOpenToRead);
  EXPECT_EQ(file.GetData(bytes, count), 0);
  EXPECT_EQ(std::string(bytes, count), "0123");
  // count goes in as the room in the buffer and comes out as the bytes read: 100 are asked for, 6
  // are left, and the result is kFileAtEnd although those 6 are delivered.
  count = sizeof bytes;
  EXPECT_EQ(file.GetData(bytes, count), kFileAtEnd);
  EXPECT_EQ(std::string(bytes, count), "456789");
  // The first entry is the end of the file, so the refusals before it, such as kFileInUse, are not
  // in the stack.
  EXPECT_EQ(file.GetErrors().GetAt(1)->GetOSError(), kErrEndOfFile);
  EXPECT_EQ(file.PutDataAt("x", 1, 0), kFileReadOnly);
  EXPECT_EQ(file.Delete(), kFileInUse);
  // With true, closing a file that is not open is an error; without it, the second close is
  // accepted.
  EXPECT_EQ(file.Close(true), 0);
  EXPECT_EQ(file.Close(true), kFileNotOpen);
  EXPECT_EQ(file.Close(), 0);

  EXPECT_EQ(file.Open(5), kFileBadPermission);
  EXPECT_EQ(file.Open(), 0);
  EXPECT_EQ(file.GetState(), kOpenShared);
  // Writing "ab" at 3 turns 0123456789 into 012ab56789. Three bytes from 2 are then "2ab", and
  // cutting to 6 leaves 012ab5.
  EXPECT_EQ(file.PutDataAt("ab", 2, 3), 0);
  EXPECT_EQ(file.ReadAt(bytes, 3, 2), 0);
  EXPECT_EQ(std::string(bytes, 3), "2ab");
  EXPECT_EQ(file.SetSize(6), 0);
  EXPECT_EQ(file.GetSize(), 6);
  EXPECT_EQ(file.Close(), 0);
  EXPECT_EQ(Read("file"), "012ab5");
}

TEST_F(Files, BeyondFourGigabytesKeepTheirSize) {
  // Ten bytes past 2^32: an offset cut to 32 bits would become 10, and both the size and the read
  // position would show it.
  constexpr int64_t kFar = (int64_t{1} << 32) + 10;
  VFile file(Path("large"));
  ASSERT_EQ(file.Create(), 0);
  EXPECT_EQ(file.SetSize(kFar), 0);
  EXPECT_EQ(file.PutDataAt("end", 3, kFar), 0);
  EXPECT_EQ(file.GetSize(), kFar + 3);
  char bytes[3];
  EXPECT_EQ(file.ReadAt(bytes, 3, kFar), 0);
  EXPECT_EQ(std::string(bytes, 3), "end");
  EXPECT_EQ(file.Close(), 0);
  EXPECT_EQ(VFile(Path("large")).GetSize(), kFar + 3);
}

TEST_F(Files, AreMadeWithTheirKind) {
  // The registry is global, so it is saved here and put back at the end for the tests that follow.
  const FileTypes before = gFileTypes;
  gFileTypes.Register("DOC1"_4, 0, "docs"_4);
  VFile file(Path("Ωμέγα"), "DOC1"_4, "ZV 1"_4);
  EXPECT_EQ(file.GetSize(), -1);
  EXPECT_EQ(file.Open(), kFileNotFound);
  ASSERT_EQ(file.Create(), 0);
  EXPECT_EQ(file.GetState(), kOpenToReadWrite);
  EXPECT_EQ(file.Create(true), kFileExists);  // it is open
  EXPECT_EQ(file.PutData("new", 3), 0);
  EXPECT_EQ(file.Close(), 0);
  EXPECT_EQ(Read("Ωμέγα"), "new");

  FSRef ref;
  FSCatalogInfo info;
  ASSERT_TRUE(file.GetFSRef(ref));
  ASSERT_EQ(FSGetCatalogInfo(ref, kCatFinderInfo, &info), 0);
  // The disk holds the platform type "docs"; a fresh VFile translates it back to DOC1 through the
  // registry.
  EXPECT_EQ(info.finderInfo.fdType, "docs"_4);
  VFile found(Path("Ωμέγα"));
  EXPECT_EQ(found.GetType(), "DOC1"_4);
  EXPECT_EQ(found.GetCreator(), "ZV 1"_4);

  EXPECT_EQ(found.Create(), kFileExists);
  // With true an existing file is replaced by an empty one, provided it is not open.
  EXPECT_EQ(found.Create(true), 0);
  EXPECT_EQ(found.GetSize(), 0);
  gFileTypes = before;
}

TEST_F(Files, AreRenamedAndDeleted) {
  VFile file(Path("file"));
  EXPECT_EQ(file.Rename(Text("a:b")), kFileBadName);
  // 256 bytes is one more than a file name may have on common Linux file systems. After either
  // failure the object must keep its old name.
  EXPECT_EQ(file.Rename(Text(std::string(256, 'x').c_str())), kFileFailed);
  EXPECT_EQ(PathBelow(file), "file");
  EXPECT_EQ(file.Rename(Text("日本")), 0);
  EXPECT_EQ(PathBelow(file), "日本");
  EXPECT_EQ(Read("日本"), "0123456789");
  Write("taken");
  EXPECT_NE(file.Rename(Text("taken")), 0);
  EXPECT_EQ(Read("taken"), "text");

  EXPECT_EQ(file.Delete(), 0);
  EXPECT_FALSE(IsOnDisk("日本"));
  EXPECT_EQ(file.Delete(), kFileNotFound);
  // A deleted file's object still knows its place, so it can create the file there again.
  EXPECT_EQ(file.Create(), 0);  // in the same place
  EXPECT_TRUE(IsOnDisk("日本"));
}

TEST_F(Files, AreMadeWhereOthersChangedTheDisk) {
  VFile early(Path("New:file"));
  EXPECT_EQ(early.Create(), kFileNotFound);
  std::filesystem::create_directory(fDisk + "/New");
  // The object was made before its folder existed and has to find the folder anew instead of
  // relying on its first failure.
  EXPECT_EQ(early.Create(), 0);
  EXPECT_TRUE(IsOnDisk("New/file"));

  VFile file(Path("file"));
  std::filesystem::remove(fDisk + "/file");
  EXPECT_EQ(file.Create(), 0);
  EXPECT_TRUE(IsOnDisk("file"));
}

TEST_F(Files, AreCopiedForkByFork) {
  const std::string large(100000, 'x');
  Write("large", large);
  VFile file(Path("large")), copy(Path("copy"));
  EXPECT_EQ(file.CopyTo(copy, false), 0);
  EXPECT_FALSE(copy.IsOpen());
  EXPECT_EQ(Read("copy"), large);
  EXPECT_EQ(file.CopyTo(copy, false), kFileExists);
  // The target shrinks from 100000 bytes to 10, so nothing of the longer contents may remain.
  EXPECT_EQ(VFile(Path("file")).CopyTo(copy, true), 0);
  EXPECT_EQ(Read("copy"), "0123456789");

  // The second argument opens the resource fork, so the 4 bytes leave the data alone.
  EXPECT_EQ(file.Open(StreamFile::kReadWrite, true), 0);
  EXPECT_EQ(file.PutData("fork", 4), 0);
  EXPECT_EQ(file.Close(), 0);
  VFile target(Path("copy"));
  // The last argument limits the copy to the resource fork: the target keeps its 10 bytes of data
  // and gains 4, which makes 14 for both forks.
  EXPECT_EQ(file.CopyTo(target, true, true), 0);
  EXPECT_EQ(target.GetSize(kResourceFork), 4);
  EXPECT_EQ(target.GetSize(kBothForks), 14);

  // Onto itself nothing is touched.
  VFile same(Path("large"));
  EXPECT_EQ(file.CopyTo(same, true), kFileExists);
  EXPECT_EQ(Read("large"), large);
  EXPECT_EQ(VFile(Path("missing")).CopyTo(target, true), kFileNotFound);
}

TEST_F(Files, ServeOneWriterAndItsReaders) {
  VFile file(Path("file"));
  ASSERT_EQ(file.Open(), 0);
  VFileStream writer(&file), second(&file);
  ASSERT_EQ(writer.DoOpenWriting(), 0);
  EXPECT_EQ(second.DoOpenWriting(), kStreamAlreadyOpen);
  // The file refuses a second stream while the writer is attached; DoCloseWriting detaches the
  // writer again.
  EXPECT_EQ(file.AttachStream(&second), kFileInUse);
  writer.SetPos(10);
  writer.PutData("more", 4);
  EXPECT_EQ(file.GetSize(), 14);  // with what the stream still holds
  // The file's own position stays where its reader put it.
  char bytes[8];
  int32_t count = sizeof bytes;
  // Six bytes before the original end, so the read crosses into what the writer still holds:
  // "6789" and "more" fill the 8 bytes.
  file.SetPosition(6);
  EXPECT_EQ(file.GetData(bytes, count), 0);
  EXPECT_EQ(std::string(bytes, count), "6789more");
  EXPECT_EQ(writer.DoCloseWriting(false), 0);
  EXPECT_EQ(file.AttachedStream(), nullptr);
}

TEST_F(Files, StayClosedWhenCopied) {
  VFile file(Path("file"));
  ASSERT_EQ(file.Open(), 0);
  {
    // The copy knows the path but shares no open state. It goes away at the end of the block, and
    // the read afterwards shows that the original is still open.
    const VFile copy(file);
    EXPECT_EQ(copy.GetState(), kPathExists);
  }
  char byte;
  EXPECT_EQ(file.ReadAt(&byte, 1, 0), 0);
}

TEST_F(Files, LeadToOthersAsAliases) {
  const VFile target(Path("file"));
  VFile alias(Path("alias"));
  EXPECT_EQ(alias.MakeAlias(target), 0);
  EXPECT_TRUE(alias.IsAlias());
  auto found = VFile(Path("alias")).ResolveAlias();
  ASSERT_TRUE(found);
  EXPECT_EQ(PathBelow(*found), "file");

  VFile toFolder(Path("toFolder"));
  EXPECT_EQ(toFolder.MakeAlias(*fFolder), 0);
  FSRef ref;
  FSCatalogInfo info;
  ASSERT_TRUE(toFolder.GetFSRef(ref));
  ASSERT_EQ(FSGetCatalogInfo(ref, kCatFinderInfo, &info), 0);
  EXPECT_EQ(info.finderInfo.fdType, "fdrp"_4);
  EXPECT_EQ(info.finderInfo.fdCreator, "MACS"_4);
  found = toFolder.ResolveAlias();
  ASSERT_TRUE(found);
  EXPECT_TRUE(found->IsFolder());

  // Nothing that stands there is replaced, also when it came after the last look.
  VFile late(Path("late"));
  // This look finds nothing, so MakeAlias must check the disk again to notice the file written in
  // between.
  EXPECT_FALSE(late.Exists());
  Write("late", "kept");
  EXPECT_EQ(late.MakeAlias(target), kFileExists);
  EXPECT_EQ(Read("late"), "kept");

  EXPECT_EQ(VFile(Path("file")).Delete(), 0);
  // An alias whose target is gone resolves to null.
  EXPECT_EQ(alias.ResolveAlias(), nullptr);
}

TEST_F(Files, TellWhenTheyChanged) {
  struct timespec times[2] = {};
  times[1].tv_sec = 951830645;  // 2000-02-29 13:24:05 UTC
  ASSERT_EQ(utimensat(AT_FDCWD, (fDisk + "/file").c_str(), times, 0), 0);
  DateRecord date;
  int32_t time = 0;
  // The result counts seconds from 1904, so the offset to 1970 is added to the Unix time. The time
  // of day is in seconds: 13:24:05 is 48245.
  EXPECT_EQ(VFile(Path("file")).GetModificationDate(&date, &time),
            kSecondsFrom1904To1970 + times[1].tv_sec);
  EXPECT_EQ(date, (DateRecord{29, 2, 2000}));
  EXPECT_EQ(time, (13 * 60 + 24) * 60 + 5);
  EXPECT_EQ(VFile(Path("missing")).GetModificationDate(&date, nullptr), 0);
  // For a missing file the date is cleared, so the one from the call above does not linger.
  EXPECT_EQ(date, DateRecord{});
}

TEST_F(Files, KeepTheirDataWhenTheDiskIsFull) {
  const std::string longer(10000, 'x');
  // Writing past the limit raises SIGXFSZ, which would end the process; ignored, it lets the write
  // fail with an error instead.
  signal(SIGXFSZ, SIG_IGN);
  rlimit limit{};
  getrlimit(RLIMIT_FSIZE, &limit);
  rlimit full = limit;
  // Only the soft limit is lowered, so it can be raised again without special rights. The 10000
  // bytes then fail as on a full disk.
  full.rlim_cur = 100;
  Write("there", "old");
  for (const std::string name : {"there", "new"}) {
    const bool wasThere = name == "there";
    VFile file(Path(name.c_str()), "TEXT"_4, "abcd"_4);
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_NE(file.ReplaceData(longer), 0);
    // The limit holds for the whole process, so it is lifted before anything else is checked or
    // written.
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_EQ(Read(name.c_str()), wasThere ? "old" : "");
    // A failed replacement leaves the old contents in place and no half-written file where there
    // was none.
    EXPECT_EQ(IsOnDisk(name.c_str()), wasThere);
    EXPECT_EQ(file.ReplaceData(longer, true), 0);
    FSRef known;
    EXPECT_TRUE(file.GetFSRef(known));
    EXPECT_TRUE(Read(name.c_str()) == longer);
    EXPECT_EQ(std::filesystem::status(fDisk + "/" + name).permissions(),
              std::filesystem::perms::owner_read | std::filesystem::perms::owner_write);
    EXPECT_EQ(VFile(Path(name.c_str())).GetType(), "TEXT"_4);
  }
}

}  // namespace
}  // namespace zv
