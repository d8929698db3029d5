/*
 * Packs a small bundle, unpacks the archive with the toolbox's own extraction class and compares
 * the size of the one file in it. Then it checks that a missing bundle throws and leaves no
 * archive behind.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/files/catalog.h"
#include "tests/support/test_places.h"
#include "toolbox/system/archive/folder_archive.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"
#include "tools/zvpack/pack.h"

namespace zv {
namespace {

namespace fs = std::filesystem;

TEST(Zvpack, PacksABundleUnderItsName) {
  const fs::path home = TestHomeFolder(), bundle = home / "Some.bundle";
  fs::create_directories(bundle / "Contents/Linux");
  std::ofstream(bundle / "Contents/Linux/Some") << std::string(100000, 'x') << "end";
  // The slash at the end leaves the path without a last name, yet the archive must hold the folder
  // as Some.bundle.
  PackBundle(bundle.string() + "/", home / "archive");

  FSRef archive;
  ASSERT_EQ(FSPathMakeRef((home / "archive").string(), &archive), 0);
  VFile file(archive);
  VFileFolderUnStream unpacking;
  fs::create_directory(home / "to");
  FSRef to;
  ASSERT_EQ(FSPathMakeRef((home / "to").string(), &to), 0);
  EXPECT_EQ(unpacking.SetArchiveFile(&file), 0);
  EXPECT_EQ(unpacking.SetDestinationFolder(VFolder(to).GetPathText()), 0);
  EXPECT_EQ(unpacking.Extract(), 0);
  // 100000 times x and the three letters of "end".
  EXPECT_EQ(fs::file_size(home / "to/Some.bundle/Contents/Linux/Some"), 100003u);

  EXPECT_ANY_THROW(PackBundle((home / "nothing").string(), home / "other"));
  EXPECT_FALSE(fs::exists(home / "other"));
}

}  // namespace
}  // namespace zv
