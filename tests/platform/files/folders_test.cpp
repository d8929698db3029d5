/*
 * Checks where special folders are found and how aliases lead to their targets. The first test
 * takes the home folder through several states: a folder missing, then created, then redirected by
 * user-dirs.dirs. The alias tests build alias files from a record in the resource fork and a flag,
 * and resolve these, symbolic links and bare records, with targets that move, are missing or lie
 * deep.
 */
#include "platform/files/folders.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/base/memory.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "platform/files/res_file.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

namespace fs = std::filesystem;

std::string PathOf(const FSRef& ref) {
  std::string path;
  return FSRefMakePath(ref, &path) == 0 ? path : "?";
}

FSRef RefOf(const std::string& path) {
  FSRef ref;
  EXPECT_EQ(FSPathMakeRef(path, &ref), 0) << path;
  return ref;
}

TEST(SpecialFolders, LieWhereTheHostKeepsThem) {
  const std::string home = fs::canonical(TestHomeFolder());
  FSRef folder;
  EXPECT_EQ(FSFindFolder(kUserDomain, "docs"_4, false, &folder), kErrNotFound);
  ASSERT_EQ(FSFindFolder(kUserDomain, "docs"_4, true, &folder), 0);
  EXPECT_EQ(PathOf(folder), home + "/Documents");
  ASSERT_EQ(FSFindFolder(kOnStartUpDisk, "pref"_4, true, &folder), 0);
  EXPECT_EQ(PathOf(folder), home + "/.config");
  // The folder .config exists because the request for "pref" above created it; a stream wouldn't.
  // The file is closed at the end of the statement, so the next call can read it. From then on
  // "docs" is Papers although Documents is still there, and "down", which has no entry, stays at
  // Downloads.
  std::ofstream(home + "/.config/user-dirs.dirs")
      << "# places\nXDG_DESKTOP_DIR=\"$HOME/Schreibtisch\"\nXDG_DOCUMENTS_DIR=\"$HOME/Papers\"\n";
  ASSERT_EQ(FSFindFolder(kUserDomain, "docs"_4, true, &folder), 0);
  EXPECT_EQ(PathOf(folder), home + "/Papers");
  ASSERT_EQ(FSFindFolder(kUserDomain, "desk"_4, true, &folder), 0);
  EXPECT_EQ(PathOf(folder), home + "/Schreibtisch");
  ASSERT_EQ(FSFindFolder(kUserDomain, "down"_4, true, &folder), 0);
  EXPECT_EQ(PathOf(folder), home + "/Downloads");
  ASSERT_EQ(FSFindFolder(kOnStartUpDisk, "macs"_4, false, &folder), 0);
  EXPECT_EQ(PathOf(folder), "/");
  EXPECT_EQ(FSFindFolder(kUserDomain, "what"_4, true, &folder), kErrNotFound);

  int16_t volume;
  int32_t number;
  ASSERT_EQ(FindFolder(kLocalDomain, "empz"_4, true, &volume, &number), 0);
  // An empty name in the specification means the folder with that number itself.
  FSSpec spec = {volume, number, {}};
  ASSERT_EQ(FSpMakeFSRef(spec, &folder), 0);
  EXPECT_EQ(PathOf(folder), home);
}

class Aliases : public testing::Test {
 protected:
  void SetUp() override {
    fs::create_directories(fFolder + "/sub");
    std::ofstream(fFolder + "/sub/target") << "text";
  }
  void TearDown() override { fs::remove_all(fFolder); }

  // An alias file as the program makes it.
  FSRef MakeAliasFile(const std::string& name, const std::string& target) {
    const fs::path path = target;
    const FSRef start = RefOf(fFolder);
    Handle record;
    // The result is left unchecked: for a target that doesn't exist it is kErrNotFound, yet a
    // record is made, which the test of lost aliases needs.
    FSNewAliasUnicode(&start, RefOf(path.parent_path()), path.filename().u16string(), false,
                      &record);
    const OwnedHandle owner(record);
    ResFile resources;
    resources.resources.push_back({"alis"_4, 0, 0, "", {*record, *record + GetHandleSize(record)}});
    std::string bytes;
    EXPECT_EQ(WriteResFile(resources, bytes), 0);

    FSCatalogInfo info;
    info.finderInfo.fdFlags = kFlagAlias;
    FSRef file;
    FSSpec spec;
    int16_t fork;
    const std::u16string fileName(name.begin(), name.end());
    EXPECT_EQ(FSCreateFileUnicode(start, fileName, kCatFinderInfo, &info, &file, &spec), 0);
    EXPECT_EQ(FSpOpenRF(spec, kPermReadWrite, &fork), 0);
    EXPECT_EQ(ReplaceWholeFork(fork, bytes), 0);
    FSCloseFork(fork);
    return file;
  }

  OSErr Resolve(FSRef* item) { return FSResolveAliasFile(item, true, &fIsFolder, &fWasAlias); }

  const std::string fFolder = fs::canonical(TestHomeFolder()).string() + "/aliases";
  Boolean fIsFolder = 0, fWasAlias = 0;
};

TEST_F(Aliases, LeadToTheirTargetThroughFilesAndLinks) {
  MakeAliasFile("first", fFolder + "/sub/target");
  fs::create_symlink("first", fFolder + "/link");
  FSRef item = RefOf(fFolder + "/link");
  // Without following chains, the link gives the alias file it points at and not that file's
  // target.
  ASSERT_EQ(FSResolveAliasFile(&item, false, &fIsFolder, &fWasAlias), 0);
  EXPECT_EQ(PathOf(item), fFolder + "/first");
  item = RefOf(fFolder + "/link");
  ASSERT_EQ(Resolve(&item), 0);
  EXPECT_EQ(PathOf(item), fFolder + "/sub/target");
  EXPECT_TRUE(fWasAlias);
  EXPECT_FALSE(fIsFolder);
  ASSERT_EQ(Resolve(&item), 0);  // no alias: stays
  EXPECT_FALSE(fWasAlias);

  // Moved together, they still find each other, even when there is something at the old place.
  fs::copy(fFolder, fFolder + " old", fs::copy_options::recursive);
  // The original moves to " new" and the copy takes its old place. The alias in " new" now has two
  // possible targets, and the one that moved along with it must win.
  fs::rename(fFolder, fFolder + " new");
  fs::rename(fFolder + " old", fFolder);
  item = RefOf(fFolder + " new/link");
  ASSERT_EQ(Resolve(&item), 0);
  EXPECT_EQ(PathOf(item), fFolder + " new/sub/target");
  fs::remove_all(fFolder + " new");
}

TEST_F(Aliases, ThatLeadNowhereStay) {
  fs::create_symlink("round", fFolder + "/round");
  fs::create_symlink("missing", fFolder + "/broken");
  MakeAliasFile("lost", fFolder + "/sub/later");
  for (const char* name : {"/round", "/broken", "/lost"}) {
    // RefOf works on all three because a link or alias file has a reference of its own, and a
    // failed search must leave that reference as it was.
    FSRef item = RefOf(fFolder + name);
    EXPECT_EQ(Resolve(&item), kErrNotFound) << name;
    EXPECT_EQ(PathOf(item), fFolder + name);
  }
  std::ofstream(fFolder + "/sub/later") << "text";
  FSRef item = RefOf(fFolder + "/lost");
  EXPECT_EQ(Resolve(&item), 0);
}

TEST_F(Aliases, ReachPathsOfAnyLength) {
  std::string path = fFolder;
  // Five names of 80 characters and their slashes add 405 characters, more than the 255 a Pascal
  // string can hold.
  for (int depth = 0; depth < 5; ++depth) path += "/" + std::string(80, 'x');
  fs::create_directories(path);
  Handle alias;
  ASSERT_EQ(FSNewAliasUnicode(nullptr, RefOf(path), u"new", false, &alias), kErrNotFound);
  FSSpec spec;
  EXPECT_EQ(ResolveAlias(nullptr, alias, &spec), kErrNotFound);
  std::ofstream(path + "/new") << "text";
  EXPECT_EQ(ResolveAlias(nullptr, alias, &spec), 0);
  EXPECT_EQ(std::string(spec.name, spec.name + 1 + spec.name[0]), "\3new");
  SetHandleSize(alias, 20);  // damaged
  EXPECT_EQ(ResolveAlias(nullptr, alias, &spec), kErrNotFound);
  DisposeHandle(alias);
}

}  // namespace
}  // namespace zv
