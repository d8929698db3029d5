#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

const std::string kNew = TestHomeFolder() + "/new.zvdb", kCopy = TestHomeFolder() + "/copy.zvdb";

void Write(const std::string& path, std::string_view text) { std::ofstream(path) << text; }

std::string CopyAfter(std::string_view newSample) {
  Write(kNew, newSample);
  const std::string command = TestSourceFolder() + "/tools/renew_sample " + kNew + " " + kCopy;
  EXPECT_EQ(std::system((command + " 2>/dev/null").c_str()), 0);
  return ReadTestFile(kCopy);
}

TEST(RenewSample, NeverTakesTheRecordsOfAUser) {
  EXPECT_EQ(CopyAfter("first"), "first");
  EXPECT_EQ(CopyAfter("second"), "second") << "nobody has worked on it";
  Write(kCopy + "-wal", "a record that the database takes over later");
  EXPECT_EQ(CopyAfter("third"), "second");
  Write(kCopy + "-wal", "");
  Write(kCopy, "work");
  EXPECT_EQ(CopyAfter("third"), "work");
}

}  // namespace
}  // namespace zv
