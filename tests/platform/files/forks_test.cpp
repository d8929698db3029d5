/*
 * Tests reading, writing, sharing and replacing the two forks of a file. Forks runs its tests
 * twice, with false for the data fork and true for the resource fork, and Open picks the fork from
 * that parameter. SideFiles derives from it and runs for the resource fork alone, to look at the
 * "._" file that holds it: its layout, its way through renames and deletions, and its use for
 * marks on a disk without extended attributes.
 */
#include "platform/files/forks.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>

#include "platform/files/catalog.h"
#include "platform/files/whole_file.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

namespace fs = std::filesystem;

std::string Contents(const std::string& path) {
  std::ifstream file(path, std::ios::binary);
  return {std::istreambuf_iterator<char>(file), {}};
}

HFSUniStr255 ForkName(bool resource) {
  HFSUniStr255 name;
  resource ? FSGetResourceForkName(&name) : FSGetDataForkName(&name);
  return name;
}

class Forks : public testing::TestWithParam<bool> {
 protected:
  void SetUp() override {
    fs::create_directory(fFolder);
    FSRef folder;
    ASSERT_EQ(FSPathMakeRef(fFolder, &folder), 0);
    ASSERT_EQ(FSCreateFileUnicode(folder, u"file", kCatNone, nullptr, &fFile), 0);
  }
  void TearDown() override { fs::remove_all(fFolder); }

  OSErr Open(int8_t permission, int16_t* fork) {
    return FSOpenFork(fFile, ForkName(GetParam()), permission, fork);
  }

  const std::string fFolder = fs::canonical(TestHomeFolder()).string() + "/forks";
  FSRef fFile;
};

INSTANTIATE_TEST_SUITE_P(Each, Forks, testing::Bool(),
                         [](const auto& info) { return info.param ? "Resource" : "Data"; });

TEST_P(Forks, ReadWhatWasWritten) {
  int16_t fork;
  int64_t count, position;
  char buffer[16];
  ASSERT_EQ(Open(kPermReadWrite, &fork), 0);
  EXPECT_EQ(FSReadFork(fork, 1, buffer, &count), kErrEndOfFile);
  EXPECT_EQ(FSWriteFork(fork, 10, "0123456789"), 0);
  // Four bytes before the end of ten is position 6, so a read of ten gets only "6789", sets count
  // to 4 and reports the end.
  EXPECT_EQ(FSSetForkPosition(fork, kPosFromEnd, -4), 0);
  count = 10;
  EXPECT_EQ(FSRead(fork, &count, buffer), kErrEndOfFile);
  EXPECT_EQ(std::string(buffer, count), "6789");

  // Each move starts from the mark the one before left: 3, then 3 + 2 = 5. 5 - 6 falls before the
  // start, so the mark stays at 5, and kPosAtMark ignores its 99. A position past the end is an
  // error too, but it does move the mark, to the end at 10.
  const struct {
    uint16_t mode;
    int64_t offset;
    OSErr error;
    int64_t mark;
  } moves[] = {
      {kPosFromStart, 3, 0, 3},
      {kPosFromMark, 2, 0, 5},
      {kPosFromMark, -6, kErrPosition, 5},
      {kPosAtMark, 99, 0, 5},
      {kPosFromStart, -1, kErrPosition, 5},
      {kPosFromStart, 11, kErrEndOfFile, 10},
      {kPosFromStart, 10, 0, 10},
  };
  for (const auto& move : moves) {
    EXPECT_EQ(SetFPos(fork, move.mode, move.offset), move.error);
    EXPECT_EQ(GetFPos(fork, &position), 0);
    EXPECT_EQ(position, move.mark);
  }

  // Cut to 4 bytes and grown again, the fork must hold zeros in place of the old "45".
  EXPECT_EQ(SetEOF(fork, 4), 0);
  EXPECT_EQ(SetEOF(fork, 6), 0);
  std::string all;
  EXPECT_EQ(ReadWholeFork(fork, &all), 0);
  EXPECT_EQ(all, std::string("0123\0\0", 6));
  EXPECT_EQ(FSCloseFork(fork), 0);
  EXPECT_EQ(FSCloseFork(fork), kErrBadFileNumber);

  FSCatalogInfo info;
  ASSERT_EQ(FSGetCatalogInfo(fFile, kCatDataSize | kCatResourceSize, &info), 0);
  EXPECT_EQ(GetParam() ? info.rsrcLogicalSize : info.dataLogicalSize, 6);
  EXPECT_EQ(GetParam() ? info.dataLogicalSize : info.rsrcLogicalSize, 0);
}

TEST_P(Forks, OneWriterUnlessShared) {
  int16_t writer, other;
  ASSERT_EQ(Open(kPermReadWrite, &writer), 0);
  EXPECT_EQ(Open(kPermWrite, &other), kErrAccessConflict);
  EXPECT_EQ(Open(5, &other), kErrParameter);
  // An open writer doesn't shut out readers, and kPermCurrent settles for reading here. Of these
  // three, only kPermSharedReadWrite can write beside it.
  for (const int8_t permission : {kPermCurrent, kPermRead, kPermSharedReadWrite}) {
    ASSERT_EQ(Open(permission, &other), 0);
    EXPECT_EQ(FSWriteFork(other, 1, "x"), permission == kPermSharedReadWrite ? 0 : kErrReadOnly);
    EXPECT_EQ(FSClose(other), 0);
  }
  FSClose(writer);
  FSCatalogInfo info;
  info.nodeFlags = kNodeLocked;
  ASSERT_EQ(FSSetCatalogInfo(fFile, kCatNodeFlags, info), 0);
  EXPECT_EQ(Open(kPermReadWrite, &writer), kErrAccessConflict);
  EXPECT_EQ(Open(kPermRead, &writer), 0);
  FSClose(writer);
}

TEST_P(Forks, AreReplacedWhole) {
  int16_t fork;
  ASSERT_EQ(Open(kPermReadWrite, &fork), 0);
  EXPECT_EQ(FSWriteFork(fork, 3, "old"), 0);
  chmod((fFolder + "/file").c_str(), 0640);
  // The fork stays open across the replacement, and the later write must reach the new content.
  // The file keeps its mode, and the count of entries, one file plus the side file for a resource
  // fork, shows that no temporary file is left.
  EXPECT_EQ(ReplaceWholeFork(fork, "brand new"), 0);
  EXPECT_EQ(FSSetForkPosition(fork, kPosFromEnd, 0), 0);
  EXPECT_EQ(FSWriteFork(fork, 1, "!"), 0);
  std::string all;
  EXPECT_EQ(ReadWholeFork(fork, &all), 0);
  EXPECT_EQ(all, "brand new!");
  FSClose(fork);
  FSCatalogInfo info;
  EXPECT_EQ(FSGetCatalogInfo(fFile, kCatPermissions, &info), 0);
  EXPECT_EQ(info.permissions.mode, 0640);
  EXPECT_EQ(std::distance(fs::directory_iterator(fFolder), {}), GetParam() ? 2 : 1);
}

class SideFiles : public Forks {};
INSTANTIATE_TEST_SUITE_P(Only, SideFiles, testing::Values(true));

TEST(WholeFiles, NeverReplaceADevice) {
  const std::string pipe = TestHomeFolder() + "/pipe";
  ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
  // O_NONBLOCK lets the pipe be opened before there is a writer, and with a reader in place,
  // opening it for writing doesn't block either.
  const int reader = open(pipe.c_str(), O_RDONLY | O_NONBLOCK);
  EXPECT_EQ(ReplaceWholeFile(pipe, "written"), 0);
  char bytes[16];
  EXPECT_EQ(read(reader, bytes, sizeof bytes), 7);
  EXPECT_TRUE(fs::is_fifo(pipe));
  close(reader);
}

TEST_P(SideFiles, HaveTheStoredLayoutAndFollowTheirFile) {
  int16_t fork;
  ASSERT_EQ(Open(kPermReadWrite, &fork), 0);
  EXPECT_FALSE(fs::exists(fFolder + "/._file"));
  EXPECT_EQ(FSWriteFork(fork, 4, "fork"), 0);
  // The fork is still open when its file gets a new name; the next write has to land in "._other".
  EXPECT_EQ(FSRenameUnicode(fFile, u"other"), 0);
  EXPECT_EQ(FSWriteFork(fork, 1, "s"), 0);
  FSClose(fork);
  const std::string side = Contents(fFolder + "/._other");
  // These are the AppleDouble signature 0x00051607 and the version 0x00020000, high byte first.
  EXPECT_EQ(side.substr(0, 8), std::string("\0\x05\x16\x07\0\2\0\0", 8));
  EXPECT_EQ(side.substr(4096), "forks");
  EXPECT_EQ(FSDeleteObject(fFile), 0);
  EXPECT_TRUE(fs::is_empty(fFolder));
}

std::string Record(uint32_t id, uint32_t offset, uint32_t length) {
  std::string record;
  for (const uint32_t number : {id, offset, length})
    for (int shift = 24; shift >= 0; shift -= 8) record += static_cast<char>(number >> shift);
  return record;
}

TEST_P(SideFiles, OfOtherSystemsAreReadAndKept) {
  // The fork first, then a comment, which must survive when the fork grows over it.
  std::string side("\0\x05\x16\x07\0\2\0\0................\0\3", 26);
  // The header has 26 bytes and the three entries 12 each, so the fork starts at 62 and the
  // comment at 66. The entry at 9999 lies past the end of the file and mustn't spoil the others.
  // Nine more bytes would take the fork to 75, over the comment.
  side += Record(4, 66, 7) + Record(2, 62, 4) + Record(9, 9999, 32) + "forkcomment";
  std::ofstream(fFolder + "/._file", std::ios::binary) << side;
  int16_t fork;
  std::string all;
  ASSERT_EQ(Open(kPermReadWrite, &fork), 0);
  EXPECT_EQ(ReadWholeFork(fork, &all), 0);
  EXPECT_EQ(all, "fork");
  EXPECT_EQ(FSSetForkPosition(fork, kPosFromEnd, 0), 0);
  EXPECT_EQ(FSWriteFork(fork, 9, " and more"), 0);
  EXPECT_EQ(ReadWholeFork(fork, &all), 0);
  EXPECT_EQ(all, "fork and more");
  FSClose(fork);
  EXPECT_NE(Contents(fFolder + "/._file").find("comment"), std::string::npos);

  // 40 bytes leave the header, one entry and 2 bytes of the fork's own entry, so the fork reads as
  // empty.
  std::ofstream(fFolder + "/._file", std::ios::binary) << side.substr(0, 40);  // damaged
  ASSERT_EQ(Open(kPermRead, &fork), 0);
  EXPECT_EQ(ReadWholeFork(fork, &all), 0);
  EXPECT_EQ(all, "");
  FSClose(fork);
}

// What the marks become on a disk that knows no extended attributes.
int MarksOnPlainDisk(const std::string& folder) {
  // The process gets its own view of the mounts, and making them private keeps the ramfs from
  // spreading to the rest of the system.
  if (unshare(CLONE_NEWNS) != 0 ||
      mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
      mount("ramfs", folder.c_str(), "ramfs", 0, nullptr) != 0)
    return 77;
  FSRef root, file;
  FSCatalogInfo info, read;
  info.nodeFlags = kNodeLocked;
  info.createDate = SecondsToUTC(3500000000);
  info.finderInfo.fdType = "ABCD"_4;
  const uint32_t fields = kCatNodeFlags | kCatCreateDate | kCatFinderInfo;
  const bool kept = FSPathMakeRef(folder, &root) == 0 &&
                    FSCreateFileUnicode(root, u"file", fields, &info, &file) == 0 &&
                    fs::exists(folder + "/._file") && FSGetCatalogInfo(file, fields, &read) == 0 &&
                    read.nodeFlags == info.nodeFlags && read.createDate == info.createDate &&
                    read.finderInfo.fdType == "ABCD"_4 && FSDeleteObject(file) == kErrFileLocked;
  info.nodeFlags = 0;
  const bool unlocked =
      FSSetCatalogInfo(file, kCatNodeFlags, info) == 0 && FSDeleteObject(file) == 0;
  return kept && unlocked ? 0 : 1;
}

TEST_P(SideFiles, KeepTheMarksWhereAttributesAreRefused) {
  int status = 0;
  // The mounts change for a whole process, so a child does it, and _exit keeps that child from
  // running the test program's own cleanup. It answers 77 if it isn't allowed to mount.
  if (const pid_t child = fork()) {
    waitpid(child, &status, 0);
  } else {
    _exit(MarksOnPlainDisk(fFolder));
  }
  if (WEXITSTATUS(status) == 77) GTEST_SKIP() << "needs the right to mount";
  EXPECT_EQ(status, 0);
}

}  // namespace
}  // namespace zv
