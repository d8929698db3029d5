/*
 * Runs file transfers, closing and volume flushing against real files and checks two results for
 * each: the value returned and what is left in LastError. A test opens a fork through OpenFile,
 * positions it, and follows the bytes through writes, reads and the end of the file. The failing
 * transfer runs on the test clock, so its pause can be measured in ticks.
 */
#include "toolbox/core/last_error.h"

#include <gtest/gtest.h>

#include <fstream>
#include <string>

#include "platform/base/clock.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "platform/files/process.h"
#include "platform/files/volumes.h"
#include "tests/support/test_places.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

int16_t OpenFile(const std::string& path, int8_t permission) {
  FSRef file;
  HFSUniStr255 dataFork;
  int16_t fork = -1;
  EXPECT_EQ(FSPathMakeRef(path, &file), 0);
  FSGetDataForkName(&dataFork);
  EXPECT_EQ(FSOpenFork(file, dataFork, permission, &fork), 0);
  return fork;
}

TEST(LastErrorTest, FilesAreReadAndWritten) {
  const std::string path = TestHomeFolder() + "/file";
  std::ofstream(path) << "0123456789";
  const int16_t file = OpenFile(path, kPermReadWrite);
  char bytes[20] = {};
  EXPECT_EQ(SetFPosErr(8, file), 0);
  // Writing at 8 replaces "89" and lengthens the file to 12 bytes, 01234567abcd, so the six bytes
  // from 6 on are 67abcd and one more read meets the end.
  EXPECT_EQ(WriteFileTimed("abcd", 4, file), 0);
  EXPECT_EQ(SetFPosErr(6, file), 0);
  EXPECT_EQ(ReadFileTimed(bytes, 6, file), 0);
  EXPECT_STREQ(bytes, "67abcd");
  EXPECT_EQ(ReadFileTimed(bytes, 1, file), kErrEndOfFile);
  // An empty write succeeds but leaves LastError alone, so the end of file from the read before
  // still stands.
  EXPECT_EQ(WriteFileTimed("", 0, file), 0);
  EXPECT_EQ(LastError, kErrEndOfFile);
  EXPECT_EQ(FSCloseErr(file), 0);
  EXPECT_EQ(LastError, 0);
  EXPECT_NE(FSCloseErr(file), 0);
  EXPECT_NE(LastError, 0);
}

// Writing to the memory of address 0 fails as a broken disk does.
TEST(LastErrorTest, ABrokenTransferIsTriedOnceMoreALittleLater) {
  TestClock();
  // The pause before the second try is spent yielding, and each yield moves the test clock on,
  // which makes exactly 10 ticks predictable.
  gProcesses.Yield = [] { TestAdvance(1); };
  const int16_t file = OpenFile("/proc/self/mem", kPermReadWrite);
  const uint32_t start = TickCount();
  EXPECT_EQ(WriteFileTimed("x", 1, file), kErrInputOutput);
  EXPECT_EQ(TickCount() - start, 10u);
  EXPECT_EQ(FileRetriesThatHelped(), 0);
  FSCloseErr(file);
  // The hooks are global, so the defaults go back for later tests.
  gProcesses = Processes();
  TestClock(nullptr);
}

TEST(LastErrorTest, VolumesAreFlushedWithoutWaiting) {
  int16_t volume;
  int32_t folder;
  ASSERT_EQ(HGetVol(&volume, &folder), 0);
  EXPECT_EQ(FlushVolumeAsync(volume), 0);
  RunDeferredWork();  // ends it; the sanitizer would miss its memory
  EXPECT_NE(FlushVolumeAsync(-1), 0);
  EXPECT_NE(LastError, 0);
}

}  // namespace
}  // namespace zv
