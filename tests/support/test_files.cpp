/*
 * Searches the folder to its end even after a hit, so that a second file of the same name is
 * noticed; none gives an empty path.
 */
#include "tests/support/test_files.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "tests/support/test_places.h"

namespace zv {

std::string FindTestFile(std::string_view name) {
  std::string found;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(TestHomeFolder())) {
    if (entry.path().filename() != name) continue;
    EXPECT_EQ(found, "") << "there is also " << entry.path();
    found = entry.path();
  }
  EXPECT_NE(found, "") << "no file is called " << name;
  return found;
}

}  // namespace zv
