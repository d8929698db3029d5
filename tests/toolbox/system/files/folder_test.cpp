/*
 * Runs VFolder, CreateFolderPath and VFileIterator against real items under fDisk. A test puts
 * files and folders there with Write or std::filesystem, acts on them through colon paths made by
 * Path, and then checks the result codes together with what is left on disk. Steps within a test
 * build on each other, so a changed line can alter what later checks find.
 */
#include "toolbox/system/files/folder.h"

#include "tests/toolbox/system/files/files_fixture.h"
#include "toolbox/system/files/file_types.h"
#include "toolbox/system/files/folder_iterator.h"

namespace zv {
namespace {

class Folders : public FilesTest {
 protected:
  // Sub holds nothing but another folder, and the only file below it lies two levels down, so
  // deletion has to go deep to be noticed.
  void MakeTree() {
    std::filesystem::create_directories(fDisk + "/Tree/Sub/Deep");
    Write("Tree/b");
    Write("Tree/.hidden");
    Write("Tree/Sub/Deep/c");
  }

  // Puts the entries into one string in the order the iterator gives them, so that one comparison
  // checks both selection and order. Folders show by their trailing colon, as in "a Sub: ", and no
  // entries give "".
  std::string Walk(uint32_t options, OSType type = 0) {
    std::string names;
    VFileIterator entries(*fFolder, options, type);
    while (const auto entry = entries.Next()) names += PathBelow(*entry) + ' ';
    EXPECT_TRUE(entries.IsAtEnd());
    return names;
  }
};

TEST_F(Folders, AreMadeAndReplaced) {
  VFolder folder(Path("New"));
  EXPECT_EQ(PathBelow(folder), "New:");
  EXPECT_FALSE(folder.Exists());
  // The same object has just answered that nothing exists, and creating the folder must work all
  // the same.
  EXPECT_EQ(folder.Create(), 0);
  EXPECT_TRUE(IsOnDisk("New"));
  EXPECT_EQ(folder.Create(), kFileExists);
  // With true an existing folder is accepted as long as it is empty. Once a file is inside, the
  // call fails and the file keeps its text.
  EXPECT_EQ(folder.Create(true), 0);
  Write("New/file");
  EXPECT_EQ(folder.Create(true), kFileFailed);
  EXPECT_EQ(Read("New/file"), "text");

  EXPECT_EQ(VFolder(folder, Text("Inner")).Create(), 0);
  EXPECT_TRUE(IsOnDisk("New/Inner"));
  // Create makes a single level: "No" is missing, so "Where" can't be made in it.
  EXPECT_EQ(VFolder(Path("No:Where")).Create(), kFileNotFound);
  Write("file");
  // A plain file in the place counts as existing too.
  EXPECT_EQ(VFolder(Path("file")).Create(), kFileExists);
}

TEST_F(Folders, AreMadeLevelByLevel) {
  const auto folder = CreateFolderPath(Path("A:日本:C"));
  ASSERT_TRUE(folder);
  EXPECT_EQ(PathBelow(*folder), "A:日本:C:");
  EXPECT_TRUE(IsOnDisk("A/日本/C"));
  // Levels that are already there are accepted; only a file in the place of a level, as below,
  // stops the call.
  EXPECT_TRUE(CreateFolderPath(Path("A:")));
  Write("file");
  EXPECT_FALSE(CreateFolderPath(Path("file:B")));
}

TEST_F(Folders, AreDeletedWithWhatIsInThem) {
  MakeTree();
  VFolder folder(Path("Tree"));
  EXPECT_EQ(folder.DeleteEmpty(), kFileFailed);
  EXPECT_EQ(folder.DeleteContents(false), kFileFailed);  // one of the folders isn't empty
  EXPECT_TRUE(IsOnDisk("Tree/Sub/Deep/c"));
  // With true only the contents go and the folder stays; without it, as further down, the folder
  // goes too.
  EXPECT_EQ(folder.Delete(true), 0);
  EXPECT_TRUE(std::filesystem::is_empty(fDisk + "/Tree"));

  Write("Tree/._lost");  // the side file of one that is gone
  EXPECT_EQ(folder.Delete(), 0);
  EXPECT_FALSE(IsOnDisk("Tree"));
  EXPECT_EQ(folder.GetState(), kNothingAtPath);
  EXPECT_EQ(folder.Create(), 0);  // in the same place
  EXPECT_TRUE(IsOnDisk("Tree"));
}

// Links lead out of the folder: they go, what they lead to stays.
TEST_F(Folders, KeepWhatLinksInThemLeadTo) {
  MakeTree();
  std::filesystem::create_directory(fDisk + "/Other");
  // The target comes first: Other/link points to Tree. If deletion followed the link,
  // Tree/Sub/Deep/c would be gone.
  std::filesystem::create_directory_symlink(fDisk + "/Tree", fDisk + "/Other/link");
  EXPECT_EQ(VFolder(Path("Other")).Delete(), 0);
  EXPECT_FALSE(IsOnDisk("Other"));
  EXPECT_TRUE(IsOnDisk("Tree/Sub/Deep/c"));
}

TEST_F(Folders, AreFoundAnewAtAnotherPath) {
  VFolder folder(Path("Missing"));
  EXPECT_FALSE(folder.Exists());
  std::filesystem::create_directory(fDisk + "/There");
  // The object has already looked at "Missing"; a new path must make it look again instead of
  // repeating that answer.
  folder.SetPath(Path("There"));
  EXPECT_TRUE(folder.Exists());
}

TEST_F(Folders, ListTheirContents) {
  // An empty folder gives null, not an empty array, so callers have to check before they count.
  EXPECT_EQ(fFolder->GetContents(), nullptr);
  Write("b.txt");
  Write("a");
  std::filesystem::create_directory(fDisk + "/Sub");
  const auto all = fFolder->GetContents();
  ASSERT_EQ(all->GetCount(), 3);
  // Positions start at 1, and the folder comes after the files. Entries are full paths, with a
  // colon at the end of a folder's.
  EXPECT_EQ(Utf8(*all->GetAt(3)), Utf8(Path("Sub:")));
  EXPECT_EQ(fFolder->GetContents(nullptr, kFoldersOnly)->GetCount(), 1);
  VArrayLong types(1);
  types.FromLong("NONE"_4, 1);
  EXPECT_EQ(fFolder->GetContents(&types)->GetCount(), 1);
}

TEST_F(Folders, AreWalkedByKind) {
  EXPECT_EQ(Walk(kWalkFiles), "");
  Write("a");
  Write(".b");
  std::filesystem::create_directories(fDisk + "/Sub/Far");
  Write("Sub/Far/target");
  // c leads to a file two levels down. Unresolved it is listed as "c", resolved as
  // "Sub:Far:target", still in the place of c.
  std::filesystem::create_symlink(fDisk + "/Sub/Far/target", fDisk + "/c");
  std::filesystem::create_symlink(fDisk + "/nowhere", fDisk + "/d");
  Write("e");

  // Walks stay on one level: Sub is listed, Sub:Far isn't.
  EXPECT_EQ(Walk(kWalkFolders), "Sub: ");
  EXPECT_EQ(Walk(kWalkFiles), "a c d e ");
  // Files come before folders, each group in order of name, and .b shows up only because invisible
  // items are asked for.
  EXPECT_EQ(Walk(kWalkFiles | kWalkFolders | kWalkInvisible), ".b a c d e Sub: ");
  // The link that leads nowhere doesn't hide what comes after it.
  EXPECT_EQ(Walk(kWalkFiles | kWalkResolveAliases), "a Sub:Far:target d e ");
}

TEST_F(Folders, AreWalkedByType) {
  // The registry is global, so it is copied here and put back at the end; otherwise CSV1 would
  // stay registered for tests that run later.
  const FileTypes before = gFileTypes;
  gFileTypes.Register("CSV1"_4, "csv "_4, "TEXT"_4);
  Write("a.csv");  // has no type on disk
  Write("b.txt");
  VFile made(Path("c.CSV"), "CSV1"_4, "ZV 1"_4);
  EXPECT_EQ(made.Create(), 0);
  // a.csv matches through its registered extension, c.CSV has the type itself.
  EXPECT_EQ(Walk(kWalkFiles, "CSV1"_4), "a.csv c.CSV ");
  EXPECT_EQ(Walk(kWalkFiles, "FREE"_4), "a.csv b.txt c.CSV ");  // one that nobody registered
  gFileTypes = before;
}

TEST_F(Folders, StandInKnownPlaces) {
  // Made beforehand, so that the check doesn't depend on what the home folder of the tests holds.
  std::filesystem::create_directories(TestHomeFolder() + "/Documents");
  EXPECT_TRUE(VFolder(kUserDocumentsFolder).Exists());
  EXPECT_TRUE(VFolder(kLocalSharedFolder).Exists());

  int32_t number = 0;
  int16_t volume = 0;
  // The getter gives the number first, while the constructor below takes the volume first. The
  // pair has to lead back to the same path.
  ASSERT_EQ(fFolder->GetVolumeAndNodeID(&number, &volume, false), 0);
  EXPECT_EQ(Utf8(VFolder(volume, number).GetPathText()), Utf8(fFolder->GetPathText()));
  uint64_t free = 0, total = 0;
  EXPECT_EQ(fFolder->GetItem().GetVolumeSpace(&free, &total), 0);
  EXPECT_GT(total, free);
  // A folder made without a path stands nowhere, so there is no volume to ask about.
  EXPECT_EQ(VFolder().GetItem().GetVolumeSpace(&free, &total), kFileNotFound);
}

}  // namespace
}  // namespace zv
