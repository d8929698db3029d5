#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>

#include "tests/support/test_files.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

class RenewSample : public testing::Test {
 protected:
  std::string CopyAfter(std::string_view newSample) const {
    Write(fNew, newSample);
    const std::string command = TestSourceFolder() + "/tools/renew_sample " + fNew + " " + fCopy;
    EXPECT_EQ(std::system((command + " 2>/dev/null").c_str()), 0);
    return ReadTestFile(fCopy);
  }
  static void Write(const std::string& path, std::string_view text) { std::ofstream(path) << text; }

  const std::string fNew = TestHomeFolder() + "/new.zvdb", fCopy = TestHomeFolder() + "/copy.zvdb";
};

TEST_F(RenewSample, NeverTakesTheRecordsOfAUser) {
  EXPECT_EQ(CopyAfter("first"), "first");
  EXPECT_EQ(CopyAfter("second"), "second") << "nobody has worked on it";
  Write(fCopy + "-wal", "a record that the database takes over later");
  EXPECT_EQ(CopyAfter("third"), "second");
  Write(fCopy + "-wal", "");
  Write(fCopy, "work");
  EXPECT_EQ(CopyAfter("third"), "work");
}

}  // namespace
}  // namespace zv
