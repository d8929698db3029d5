/*
 * Runs the catalog calls on real files in a scratch folder and compares the outcome with what
 * std::filesystem sees on disk. The fixture creates the folder, names it as the volume "Work" in
 * ZV_VOLUMES and takes its reference, and the tests start from that reference, from a colon path
 * or from a specification. Helpers turn references and folder lists into plain text, so that
 * different ways to name one item can be compared. The folder and the variable are set up anew for
 * each test.
 */
#include "platform/files/catalog.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "platform/files/volumes.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

namespace fs = std::filesystem;

class Catalog : public testing::Test {
 protected:
  void SetUp() override {
    fs::create_directory(fFolder);
    setenv("ZV_VOLUMES", ("Work=" + fFolder).c_str(), 1);
    ASSERT_EQ(FSPathMakeRef(fFolder, &fRoot), 0);
  }
  void TearDown() override { fs::remove_all(fFolder); }

  void WriteFile(const std::string& name, const std::string& text = "") {
    std::ofstream(fFolder + "/" + name) << text;
  }
  FSRef Make(std::u16string_view name) {
    FSRef ref;
    EXPECT_EQ(FSCreateFileUnicode(fRoot, name, kCatNone, nullptr, &ref), 0);
    return ref;
  }
  // An error comes back as its number in text, so a test can expect one, as with kErrNotFound
  // after a deletion, and a failed comparison shows it.
  std::string PathOf(const FSRef& ref) {
    std::string path;
    const OSErr error = FSRefMakePath(ref, &path);
    return error ? std::to_string(error) : path;
  }

  const std::string fFolder = fs::canonical(TestHomeFolder()).string() + "/work";
  FSRef fRoot;
};

std::u16string NameOf(const FSRef& ref) {
  HFSUniStr255 name;
  return FSGetCatalogInfo(ref, kCatNone, nullptr, &name) == 0
             ? std::u16string(name.unicode, name.length)
             : u"?";
}

std::vector<std::u16string> List(const FSRef& folder, int32_t atOnce) {
  FSIterator iterator;
  EXPECT_EQ(FSOpenIterator(folder, &iterator), 0);
  std::vector<std::u16string> names;
  std::vector<HFSUniStr255> found(atOnce);
  // count has no start value: the call must set it on errors too, since the loop reads it before
  // it looks at the error. Items that arrive together with kErrNoMoreItems are thus kept.
  int32_t count;
  OSErr error;
  do {
    error =
        FSGetCatalogInfoBulk(iterator, atOnce, &count, kCatNone, nullptr, nullptr, found.data());
    for (int32_t i = 0; i < count; ++i) names.emplace_back(found[i].unicode, found[i].length);
  } while (!error);
  EXPECT_EQ(error, kErrNoMoreItems);
  FSCloseIterator(iterator);
  return names;
}

TEST_F(Catalog, ColonPathsNameWhatSlashPathsName) {
  fs::create_directories(fFolder + "/a:b/Sub");
  WriteFile("a:b/Sub/file");
  FSRef ref, same;
  ASSERT_EQ(RefFromColonPath(u"Work:a/b:Sub:file", &ref), 0);
  EXPECT_EQ(PathOf(ref), fFolder + "/a:b/Sub/file");
  ASSERT_EQ(FSPathMakeRef(fFolder + "/a:b//Sub/../Sub/file", &same), 0);
  EXPECT_EQ(ref, same);
  std::u16string path;
  EXPECT_EQ(ColonPathOfRef(ref, &path), 0);
  EXPECT_EQ(path, u"Work:a/b:Sub:file");

  // Paths without a volume start from the working folder, here "a:b" on disk and "a/b" in a colon
  // path. So "::a/b" goes up to Work and down again, "::" is Work itself and ":::" would leave the
  // volume. "Sub:" fails because a name in front of the first colon is a volume. A missing last
  // part gives kErrNotFound, a missing folder before it kErrNoSuchFolder.
  ASSERT_EQ(chdir((fFolder + "/a:b").c_str()), 0);
  const struct {
    std::u16string_view path;
    OSErr error;
    std::string place;
  } cases[] = {
      {u":Sub:file", 0, "/a:b/Sub/file"},
      {u"Sub:", kErrNoSuchVolume, ""},
      {u"sUB", 0, "/a:b/Sub"},
      {u"::a/b", 0, "/a:b"},
      {u"::", 0, ""},
      {u":::", kErrNoSuchFolder, ""},
      {u"work:A/B:", 0, "/a:b"},
      {u"Work:", 0, ""},
      {u"Work:none", kErrNotFound, ""},
      {u"Work:none:file", kErrNoSuchFolder, ""},
      {u"Nowhere:file", kErrNoSuchVolume, ""},
      {u"Work:..", kErrBadName, ""},
      {u"", kErrNotFound, ""},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(RefFromColonPath(c.path, &ref), c.error) << fs::path(c.path);
    if (!c.error) {
      EXPECT_EQ(PathOf(ref), fFolder + c.place) << fs::path(c.path);
    }
  }
}

TEST_F(Catalog, ReferencesOutliveChangesByUsAndOthers) {
  FSRef folder;
  ASSERT_EQ(FSCreateDirectoryUnicode(fRoot, u"folder", kCatNone, nullptr, &folder), 0);
  const FSRef ref = Make(u"one");
  EXPECT_EQ(FSMoveAndRename(ref, folder, u"two"), 0);
  EXPECT_EQ(PathOf(ref), fFolder + "/folder/two");

  // Both the folder and the file change their names before the next lookup, so neither the old
  // path nor one corrected step leads to the file.
  fs::rename(fFolder + "/folder", fFolder + "/moved");
  fs::rename(fFolder + "/moved/two", fFolder + "/moved/three");
  EXPECT_EQ(PathOf(ref), fFolder + "/moved/three");

  // An editor writes a new file and puts it in the place of the old one.
  WriteFile("moved/three.new", "text");
  fs::rename(fFolder + "/moved/three.new", fFolder + "/moved/three");
  EXPECT_EQ(PathOf(ref), fFolder + "/moved/three");
  FSRef again;
  ASSERT_EQ(FSMakeFSRefUnicode(folder, u"three", &again), 0);
  EXPECT_EQ(again, ref);

  // Once deleted, a reference never means a later file.
  EXPECT_EQ(FSDeleteObject(ref), 0);
  EXPECT_EQ(FSDeleteObject(ref), kErrNotFound);
  // The new file has the same name in the same folder, as with the editor above, but after a
  // deletion through the catalog the old reference must stay dead.
  ASSERT_EQ(FSCreateFileUnicode(folder, u"three", kCatNone, nullptr, &again), 0);
  EXPECT_EQ(PathOf(ref), std::to_string(kErrNotFound));
  FSRef garbage;
  EXPECT_EQ(FSGetCatalogInfo(garbage, kCatAll, nullptr), kErrInvalidRef);
}

TEST_F(Catalog, NamesThatMeanTheSameItem) {
  const FSRef ref = Make(u"Re\u0301sume\u0301");  // decomposed
  EXPECT_TRUE(fs::exists(fFolder + "/R\u00e9sum\u00e9"));
  FSRef found;
  EXPECT_EQ(FSMakeFSRefUnicode(fRoot, u"r\u00e9SUM\u00c9", &found), 0);
  EXPECT_EQ(found, ref);
  EXPECT_EQ(FSCreateFileUnicode(fRoot, u"R\u00c9SUM\u00c9", kCatNone, nullptr), kErrExists);
  EXPECT_EQ(FSRenameUnicode(ref, u"R\u00c9SUM\u00c9"), 0);  // its own name in capitals
  Make(u"other");
  EXPECT_EQ(FSRenameUnicode(ref, u"Other"), kErrExists);

  // The byte E9 alone is no character in UTF-8. It shows up as U+F7E9, and that name leads back to
  // the file, so the item can still be found and deleted.
  WriteFile("caf\xe9");  // no UTF-8
  ASSERT_EQ(FSMakeFSRefUnicode(fRoot, u"caf\uf7e9", &found), 0);
  EXPECT_EQ(NameOf(found), u"caf\uf7e9");
  EXPECT_EQ(FSDeleteObject(found), 0);

  for (const char16_t* name : {u".", u"..", u"", u"a:b"}) {
    EXPECT_EQ(FSMakeFSRefUnicode(fRoot, name, &found), kErrBadName);
    EXPECT_EQ(FSCreateFileUnicode(fRoot, name, kCatNone, nullptr), kErrBadName);
  }
  // 200 characters would fit the 255 units of HFSUniStr255, but each takes two bytes in UTF-8, and
  // 400 bytes are more than the 255 that Linux allows for a name.
  EXPECT_EQ(FSCreateFileUnicode(fRoot, std::u16string(200, u'\u00e9'), kCatNone, nullptr),
            kErrBadName);
}

TEST_F(Catalog, SpecificationsOfShortAndLongNames) {
  int16_t volume;
  ASSERT_EQ(VolumeByName("work:"_p, &volume), 0);
  FSSpec spec;
  // Though nothing is there yet, the specification is filled in, since FSpCreate needs it to make
  // the file.
  EXPECT_EQ(FSMakeFSSpec(volume, kRootID, "new"_p, &spec), kErrNotFound);
  const FSSpec wanted = {volume, kRootID, {3, 'n', 'e', 'w'}};
  EXPECT_EQ(spec, wanted);
  EXPECT_EQ(FSpCreate(spec, "ABCD"_4, "TEXT"_4), 0);
  FInfo info;
  EXPECT_EQ(FSpGetFInfo(spec, &info), 0);
  EXPECT_EQ(info.fdType, "TEXT"_4);
  EXPECT_EQ(FSMakeFSSpec(0, 0, "Work:NEW"_p, &spec), 0);
  EXPECT_EQ(spec, wanted);
  // A colon inside the name overrules the volume and folder given: "no" is looked up as a volume.
  // With a colon in front, the path starts at the folder given instead.
  EXPECT_EQ(FSMakeFSSpec(volume, kRootID, "no:new"_p, &spec), kErrNoSuchVolume);
  EXPECT_EQ(FSMakeFSSpec(volume, kRootID, ":no:new"_p, &spec), kErrNoSuchFolder);
  EXPECT_EQ(FSMakeFSSpec(-1, 1, "new"_p, &spec), kErrNoSuchVolume);
  EXPECT_EQ(FSMakeFSSpec(volume, kRootID, "a name of more than 31 characters"_p, &spec),
            kErrBadName);

  FSRef root, ref, found;
  // An empty name stands for the folder itself. For a root this gives a specification with the
  // parent kParentOfRootID, which must lead back to the root.
  EXPECT_EQ(FSMakeFSSpec(volume, kRootID, ""_p, &spec), 0);
  EXPECT_EQ(spec.parID, kParentOfRootID);
  EXPECT_EQ(FSpMakeFSRef(spec, &root), 0);
  EXPECT_EQ(root, fRoot);

  // Names that no specification can hold get a stand-in, which every call understands.
  for (const std::u16string& name :
       {std::u16string(80, u'x') + u".txt", std::u16string(u"\u0416\u0416.txt")}) {
    // The first name has 84 characters where 31 are the limit; the second is short and is there
    // for its Cyrillic letters.
    ref = Make(name);
    ASSERT_EQ(FSGetCatalogInfo(ref, kCatNone, nullptr, nullptr, &spec), 0);
    const std::string shortName(spec.name + 1, spec.name + 1 + spec.name[0]);
    EXPECT_TRUE(shortName.ends_with(".txt")) << shortName;
    EXPECT_EQ(FSpMakeFSRef(spec, &found), 0);
    EXPECT_EQ(found, ref);
    EXPECT_EQ(FSpDelete(spec), 0);
    EXPECT_EQ(FSpMakeFSRef(spec, &found), kErrNotFound);
  }
}

TEST_F(Catalog, InformationIsKept) {
  const FSRef ref = Make(u"file");
  FSCatalogInfo info;
  info.createDate = SecondsToUTC(3000000000);
  // Both dates count more than 2147483647 seconds, which a signed 32-bit number can't hold, and
  // 0x8001 has its lowest bit set, so rounding on the way to the disk would show.
  info.contentModDate = {0, 3100000000u, 0x8001};
  info.permissions.mode = 0444;
  info.finderInfo = {"TEXT"_4, "ABCD"_4, kFlagStationery, {3, 4}, 0};
  // With the mode set first, the file is already read-only when the dates and the Finder
  // information are written, which must work all the same.
  ASSERT_EQ(FSSetCatalogInfo(ref, kCatPermissions, info), 0);
  ASSERT_EQ(FSSetCatalogInfo(ref, kCatCreateDate | kCatContentModDate | kCatFinderInfo, info), 0);

  FSCatalogInfo read;
  ASSERT_EQ(FSGetCatalogInfo(ref, kCatAll, &read), 0);
  EXPECT_EQ(read.createDate, info.createDate);
  EXPECT_EQ(read.contentModDate, info.contentModDate);
  EXPECT_EQ(read.permissions.mode, 0444);
  EXPECT_EQ(read.finderInfo.fdType, "TEXT"_4);
  EXPECT_EQ(read.finderInfo.fdFlags, kFlagStationery);
  EXPECT_EQ(read.finderInfo.fdLocation, (Point{3, 4}));
  EXPECT_EQ(read.parentDirID, kRootID);
  EXPECT_EQ(read.nodeFlags, 0);
}

TEST_F(Catalog, LockedItemsStay) {
  const FSRef ref = Make(u"file");
  FSCatalogInfo info;
  info.nodeFlags = kNodeLocked;
  ASSERT_EQ(FSSetCatalogInfo(ref, kCatNodeFlags, info), 0);
  EXPECT_EQ(FSDeleteObject(ref), kErrFileLocked);
  EXPECT_EQ(FSRenameUnicode(ref, u"other"), kErrFileLocked);
  EXPECT_EQ(fs::status(fFolder + "/file").permissions() & fs::perms::owner_write, fs::perms::none);
  info.nodeFlags = 0;
  ASSERT_EQ(FSSetCatalogInfo(ref, kCatNodeFlags, info), 0);
  EXPECT_EQ(fs::status(fFolder + "/file").permissions() & fs::perms::owner_write,
            fs::perms::owner_write);
  chmod((fFolder + "/file").c_str(), 0444);  // read-only isn't locked
  EXPECT_EQ(FSDeleteObject(ref), 0);
}

TEST_F(Catalog, ListsAreSortedAndHideSideFiles) {
  for (const char* name : {"b", "A", "c", "._b", ".hidden"}) WriteFile(name);
  const std::vector<std::u16string> names = {u".hidden", u"A", u"b", u"c"};
  // With four items, the list ends after single steps, inside a second block, exactly at the end
  // of a block and inside the first block.
  for (const int32_t atOnce : {1, 3, 4, 128}) EXPECT_EQ(List(fRoot, atOnce), names);

  int16_t volume;
  ASSERT_EQ(VolumeByName("Work"_p, &volume), 0);
  FSSpec spec;
  FSCatalogInfo info;
  EXPECT_EQ(GetIndexedItem(volume, kRootID, 1, &spec, kCatFinderInfo, &info), 0);
  EXPECT_EQ(info.finderInfo.fdFlags, kFlagInvisible);
  EXPECT_EQ(GetIndexedItem(volume, kRootID, 4, &spec), 0);
  EXPECT_EQ(GetIndexedItem(volume, kRootID, 5, &spec), kErrNotFound);
  EXPECT_EQ(FSpDelete(spec), 0);
  EXPECT_EQ(GetIndexedItem(volume, kRootID, 4, &spec), kErrNotFound);
}

TEST_F(Catalog, FoldersGoOnlyWhenTheyLookEmpty) {
  FSRef folder, file, inOther;
  ASSERT_EQ(FSCreateDirectoryUnicode(fRoot, u"folder", kCatNone, nullptr, &folder), 0);
  ASSERT_EQ(FSCreateFileUnicode(folder, u"file", kCatNone, nullptr, &file), 0);
  // A side file without its file doesn't count as content. It survives the refused deletion, but
  // doesn't keep the folder alive once the last visible item is gone.
  WriteFile("folder/._lost");
  EXPECT_EQ(FSDeleteObject(folder), kErrBusy);
  EXPECT_TRUE(fs::exists(fFolder + "/folder/._lost"));
  EXPECT_EQ(FSDeleteObject(file), 0);
  EXPECT_EQ(FSDeleteObject(folder), 0);
  EXPECT_EQ(FSDeleteObject(fRoot), kErrBusy);

  FSRef outside;
  ASSERT_EQ(FSPathMakeRef("/tmp", &outside), 0);
  EXPECT_EQ(FSMoveAndRename(Make(u"file"), outside, u"file"), kErrParameter);
}

TEST_F(Catalog, LinksStandForThemselves) {
  WriteFile("target.txt", "text");
  fs::create_symlink("target.txt", fFolder + "/link");
  fs::create_directory(fFolder + "/real");
  WriteFile("real/file");
  fs::create_directory_symlink("real", fFolder + "/alias");
  FSRef link, file, sameFile;
  FSCatalogInfo info;
  ASSERT_EQ(FSMakeFSRefUnicode(fRoot, u"link", &link), 0);
  ASSERT_EQ(FSGetCatalogInfo(link, kCatFinderInfo | kCatDataSize, &info), 0);
  EXPECT_EQ(info.finderInfo.fdFlags, kFlagAlias);
  // Four bytes are the target's "text"; the link's own content, the name target.txt, would be ten.
  EXPECT_EQ(info.dataLogicalSize, 4);
  EXPECT_EQ(RefFromColonPath(u"Work:real:file", &file), 0);
  EXPECT_EQ(RefFromColonPath(u"Work:alias:file", &sameFile), 0);
  EXPECT_EQ(file, sameFile);
  EXPECT_EQ(FSDeleteObject(link), 0);
  EXPECT_TRUE(fs::exists(fFolder + "/target.txt"));
}

TEST_F(Catalog, VolumesHaveNamesNumbersAndSizes) {
  VolumeInfo info;
  ASSERT_EQ(FSGetVolumeInfo(0, 1, &info), 0);
  EXPECT_EQ(info.volume, kStartUpVolume);
  EXPECT_EQ(std::u16string(info.name.unicode, info.name.length), u"Disk");
  EXPECT_GT(info.totalBytes, info.freeBytes);
  // The loop ends with the first index that fails, and the check after it reads info again, so a
  // failed call must leave the last volume's data in place.
  int32_t count = 1;
  while (FSGetVolumeInfo(0, count + 1, &info) == 0) ++count;
  EXPECT_EQ(std::u16string(info.name.unicode, info.name.length), u"Work");
  EXPECT_EQ(FSGetVolumeInfo(-1, 0, &info), kErrNoSuchVolume);

  FSRef ref;
  EXPECT_EQ(FSPathMakeRef("/Volumes/Work", &ref), 0);
  EXPECT_EQ(ref, fRoot);
  FSRef parent;
  ASSERT_EQ(FSGetCatalogInfo(fRoot, kCatNone, nullptr, nullptr, nullptr, &parent), 0);
  EXPECT_EQ(FSGetCatalogInfo(parent, kCatAll, nullptr), kErrNotFound);
  // The change of the variable takes effect on the next call, and a reference already held loses
  // its volume.
  setenv("ZV_VOLUMES", "", 1);
  EXPECT_EQ(FSGetCatalogInfo(fRoot, kCatAll, nullptr), kErrNoSuchVolume);
}

}  // namespace
}  // namespace zv
