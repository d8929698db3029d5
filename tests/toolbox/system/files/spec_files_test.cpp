/*
 * Checks that PathToFileSpec takes a path as bytes in the Mac character set and, only when told
 * to, creates the file it names.
 */
#include "toolbox/system/files/spec_files.h"

#include "tests/toolbox/system/files/files_fixture.h"

namespace zv {
namespace {

using SpecFilesTest = FilesTest;

TEST_F(SpecFilesTest, PathsLeadToPlacesThatMayBeMade) {
  // With ":New" the path is 234 bytes long even without the folders above.
  const std::string folder(230, 'f');
  ASSERT_EQ(VFolder(*fFolder, Text(folder.c_str())).Create(), 0);
  VText path = Path((folder + ":New").c_str());
  const ByteView bytes(path, kMacCharSet);

  FSSpec place;
  EXPECT_EQ(PathToFileSpec(std::string_view(bytes), place, false), kErrNotFound);
  EXPECT_EQ(PathToFileSpec(std::string_view(bytes), place, true), 0);
  FInfo info;
  ASSERT_EQ(FSpGetFInfo(place, &info), 0);
  EXPECT_EQ(info.fdType, "TEXT"_4);
  // Missing folders are not made, even with true.
  EXPECT_EQ(PathToFileSpec("Nowhere:At:All", place, true), kErrNotFound);
}

}  // namespace
}  // namespace zv
