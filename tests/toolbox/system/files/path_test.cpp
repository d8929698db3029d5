/*
 * Checks the functions that split path texts, which need no disk, and then the ways between colon
 * paths, slash paths, FSRef and FSSpec with real files. A slash in a colon path stands for a colon
 * in the name on disk, so names are compared in both forms. The later tests cover what a VFile
 * remembers, its write permission and how items are revealed.
 */
#include "toolbox/system/files/path.h"

#include "tests/toolbox/system/files/files_fixture.h"

namespace zv {
namespace {

TEST(PathTexts, AreTakenApart) {
  // Where there is no folder above, the folder part is the whole path, as for "Disk:" or ":file".
  // A colon at the end doesn't count for name and folder, but it does for the last column:
  // "Disk:Folder:Sub:" gives "Disk:Folder" and "Disk:Folder:Sub".
  const struct {
    const char *path, *name, *folder, *beforeColon;
  } kCases[] = {
      {"", "", "", ""},
      {"Disk:", "Disk", "Disk:", "Disk"},
      {"Disk:Folder:file", "file", "Disk:Folder", "Disk:Folder"},
      {"Disk:Folder:Sub:", "Sub", "Disk:Folder", "Disk:Folder:Sub"},
      {":file", "file", ":file", ""},
      {"file", "file", "file", ""},
      {"Диск:日本:ä/b", "ä/b", "Диск:日本", "Диск:日本"},
  };
  for (const auto& [path, name, folder, beforeColon] : kCases) {
    // One text takes all three results, so each call has to replace what the one before left, also
    // with an empty part.
    VText part;
    GetNamePartOfPath(Text(path), part);
    EXPECT_EQ(Utf8(part), name) << path;
    GetFolderPartOfPath(Text(path), part);
    EXPECT_EQ(Utf8(part), folder) << path;
    GetPathBeforeLastColon(Text(path), part);
    EXPECT_EQ(Utf8(part), beforeColon) << path;
  }
  VText slashes = Text("/usr/share/zv/");
  // Source and result are the same text, so the function must cope with overwriting its own input.
  GetFolderPartOfPath(slashes, slashes, kSlashPath);
  EXPECT_EQ(Utf8(slashes), "/usr/share");
}

TEST(PathTexts, HaveExtensions) {
  // Shared by all rows: after ".gz" the row without an extension has to empty it. The dot in the
  // folder name "x.y" must not count.
  VText extension;
  for (const auto& [path, expected] : {std::pair("Disk:x.y:file.txt", ".txt"),
                                       {"Disk:a.b:c.tar.gz", ".gz"},
                                       {"Disk:x.y:file", ""},
                                       {"", ""}}) {
    VFile(Text(path)).GetExtension(extension);
    EXPECT_EQ(Utf8(extension), expected) << path;
  }
  VFolder(Text("Disk:Folder.app")).GetExtension(extension);
  EXPECT_TRUE(extension.IsEmpty());
}

using Paths = FilesTest;

// Names of every script and length come back as they went, in both forms.
TEST_F(Paths, LeadToItemsAndBack) {
  const std::string longName(250, 'n');
  for (const std::string& name :
       {std::string("plain"), std::string("Ωμέγα 日本語.txt"), std::string("a:b"), longName}) {
    Write(name.c_str());
    std::string shown = name;
    std::ranges::replace(shown, ':', '/');  // what a ":" on disk looks like
    const VText path = Path(shown.c_str());
    FSRef ref;
    ASSERT_TRUE(PathToFSRef(path, &ref)) << name;
    VText found;
    EXPECT_TRUE(FSRefToHFSPath(ref, found));
    EXPECT_EQ(Utf8(found), Utf8(path));
    EXPECT_TRUE(FSRefToPosixPath(ref, found));
    EXPECT_EQ(Utf8(found), fDisk + "/" + name);
  }
  FSRef ref;
  EXPECT_FALSE(PathToFSRef(Path("missing"), &ref));
}

TEST_F(Paths, OfSpecificationsNeedOnlyTheFolder) {
  Write("file");
  FSSpec spec, missing;
  ASSERT_EQ(VFile(Path("file")).GetFSSpec(spec), 0);
  // Nothing has this name yet. A specification names a parent folder and a file in it, so the
  // folder alone has to exist.
  ASSERT_EQ(VFile(Path("new/1")).GetFSSpec(missing), 0);
  VText path;
  EXPECT_EQ(FSSpecToPath(spec, path), 0);
  EXPECT_EQ(Utf8(path), Utf8(Path("file")));
  EXPECT_EQ(FSSpecToPath(missing, path), 0);
  EXPECT_EQ(Utf8(path), Utf8(Path("new/1")));
  EXPECT_TRUE(FSSpecToPosixPath(missing, path));
  EXPECT_EQ(Utf8(path), fDisk + "/new:1");

  // With a parent number that leads to no folder, the call has to fail and also empty path, which
  // still holds the text from above.
  missing.parID = 0x7FFFFFF0;
  EXPECT_NE(FSSpecToPath(missing, path), 0);
  EXPECT_TRUE(path.IsEmpty());
  // Nothing is cut to fit a specification: it would name another file.
  EXPECT_EQ(VFile(Path("日本")).GetFSSpec(missing), kFileFailed);
  // The failed call also clears the specification, so no parts of the former one are left to be
  // used by mistake.
  EXPECT_EQ(missing, FSSpec{});
}

TEST_F(Paths, RememberWhatTheyFound) {
  const VFile file(Path("later"));
  // This first question settles the answer for this object: the file written next is seen only by
  // objects made afterwards.
  EXPECT_EQ(file.GetState(), kNothingAtPath);
  Write("later");
  EXPECT_FALSE(file.Exists());
  EXPECT_TRUE(VFile(Path("later")).Exists());
  EXPECT_TRUE(VFolder(Path("later")).ExistsAsOtherKind());
}

TEST_F(Paths, AreMadeWritableForTheOwnerAlone) {
  Write("file");
  // Readable by all and writable by nobody. Adding just the owner's write bit gives 0444 + 0200 =
  // 0644, so group and others gain nothing.
  std::filesystem::permissions(fDisk + "/file", std::filesystem::perms{0444});
  VFile file(Path("file"));
  EXPECT_FALSE(file.IsWritable());
  EXPECT_EQ(file.MakeWritable(), 0);
  EXPECT_TRUE(file.IsWritable());
  EXPECT_EQ(std::filesystem::status(fDisk + "/file").permissions(), std::filesystem::perms{0644});
  EXPECT_EQ(VFile(Path("missing")).MakeWritable(), kFileNotFound);
}

TEST_F(Paths, AreShownInTheFileManager) {
  // Each successful call leaves the folder it opened as a line in this log. Full gives its own
  // path, Empty gives the path of the folder around it, and the missing file adds no line.
  setenv("ZV_OPEN_LOG", (fDisk + "/log").c_str(), 1);
  std::filesystem::create_directories(fDisk + "/Full");
  std::filesystem::create_directories(fDisk + "/Empty/");
  Write("Full/first");
  EXPECT_TRUE(RevealInFinder(VFolder(Path("Full")), true));   // shows what is in it
  EXPECT_TRUE(RevealInFinder(VFolder(Path("Empty")), true));  // shows it in its own folder
  EXPECT_FALSE(RevealInFinder(VFile(Path("missing")), false));
  EXPECT_EQ(Read("log"), fDisk + "/Full\n" + fDisk + "\n");
  unsetenv("ZV_OPEN_LOG");
}

}  // namespace
}  // namespace zv
