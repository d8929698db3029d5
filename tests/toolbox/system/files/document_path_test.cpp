/*
 * Checks that a typed file is created where a colon path leads, in a named volume or a folder
 * below it, and that an unknown volume gives kErrNotFound.
 */
#include "toolbox/system/files/document_path.h"

#include "tests/toolbox/system/files/files_fixture.h"

namespace zv {
namespace {

using DocumentPathTest = FilesTest;

// Also right in a volume, whose name has no other colon behind it.
TEST_F(DocumentPathTest, CreatesDocumentsWhereThePathLeads) {
  // The variable maps a volume to a folder as name=path, so Work:sub:b.txt becomes sub/b.txt below
  // fDisk.
  setenv("ZV_VOLUMES", ("Work=" + std::filesystem::canonical(fDisk).string()).c_str(), 1);
  std::filesystem::create_directories(fDisk + "/sub");
  FSSpec file;
  for (const char* path : {"Work:a.txt", "Work:sub:b.txt"})
    EXPECT_EQ(CreateFileWithType(0, 0, path, false, "TEXT"_4, "ZvCl"_4, file), 0) << path;
  EXPECT_TRUE(std::filesystem::exists(fDisk + "/a.txt"));
  EXPECT_TRUE(std::filesystem::exists(fDisk + "/sub/b.txt"));
  EXPECT_EQ(CreateFileWithType(0, 0, "Nowhere:a.txt", false, "TEXT"_4, "ZvCl"_4, file),
            kErrNotFound);
  setenv("ZV_VOLUMES", "", 1);
}

}  // namespace
}  // namespace zv
