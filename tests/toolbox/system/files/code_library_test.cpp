/*
 * Checks that a shared library loads from a plain file and from a bundle, and that aliases,
 * package types and resource forks read back as expected. The fixture copies a sample library to a
 * place below the test folder. The tests then reach the same items by two spellings: slash paths
 * for std::filesystem and colon paths for the toolbox classes. Both must name the same item for a
 * check to mean anything.
 */
#include "toolbox/system/files/code_library.h"

#include "platform/files/forks.h"
#include "platform/files/resources.h"
#include "tests/toolbox/system/files/files_fixture.h"
#include "toolbox/system/files/spec_files.h"

namespace zv {
namespace {

class Libraries : public FilesTest {
 protected:
  // The parent folders are made first, because std::filesystem::copy does not create them and
  // would throw.
  void CopySample(const char* to) {
    const std::filesystem::path path = fDisk + "/" + to;
    std::filesystem::create_directories(path.parent_path());
    std::filesystem::copy(TestModuleFolder() + "/SampleLib", path);
  }
  FSSpec Spec(const char* name) {
    FSSpec spec;
    EXPECT_EQ(VFile(Path(name)).GetFSSpec(spec), 0);
    return spec;
  }
};

TEST_F(Libraries, LoadFromFilesAndBundles) {
  CopySample("Plain");
  CopySample("Sample.bundle/Contents/Linux/Sample.so");
  // The bundle is named by its folder, and the library is found inside it at
  // Contents/Linux/Sample.so.
  for (const char* name : {"Plain", "Sample.bundle:"}) {
    VLibrary library(VFolder(Path(name)));
    ASSERT_TRUE(library.IsLoaded()) << name;
    EXPECT_TRUE(library.GetFile());
    EXPECT_TRUE(library.GetProcAddress("SampleNext"));
    EXPECT_EQ(library.GetSymbol(Text("SampleCount")), nullptr);  // data
    EXPECT_EQ(library.GetSymbol(Text("missing")), nullptr);
    library.Unload();
    EXPECT_FALSE(library.IsLoaded());
    EXPECT_EQ(library.GetProcAddress("SampleNext"), nullptr);
  }
  Write("text");
  EXPECT_FALSE(VLibrary(VFile(Path("text"))).IsLoaded());
  const VLibrary missing(VFile(Path("missing")));
  EXPECT_FALSE(missing.IsLoaded());
  EXPECT_EQ(missing.GetFile(), nullptr);
}

TEST_F(Libraries, LieBehindAliasesToFolders) {
  CopySample("Folder/code");
  std::filesystem::create_directory_symlink(fDisk + "/Folder", fDisk + "/alias");
  FSSpec file;
  // The alias leads to Folder, and the file handed back is the library inside it, not the folder.
  ASSERT_TRUE(ResolveFolderAliasToFile(Spec("alias"), &file));
  VText path;
  FSSpecToHFSPath(file, path);
  EXPECT_EQ(Utf8(path), Utf8(Path("Folder:code")));
  EXPECT_FALSE(ResolveFolderAliasToFile(Spec("Folder:code"), &file));
}

TEST_F(Libraries, SayWhatTheirPackagesAre) {
  std::filesystem::create_directories(fDisk + "/Sample.bundle/Contents");
  OSType type = 1, creator = 1;
  EXPECT_TRUE(GetBundlePackageInfoOfSpec(Spec("Sample.bundle"), &type, &creator));
  EXPECT_EQ(type, "BNDL"_4);
  Write("file");
  EXPECT_FALSE(GetBundlePackageInfoOfSpec(Spec("file"), &type, nullptr));
  // type still held "BNDL" from the call above, so the failing call must have cleared it itself.
  // Passing null for the creator is allowed here.
  EXPECT_EQ(type, 0u);
}

TEST_F(Libraries, HaveResourcesInEitherFork) {
  Write("file", "data");
  EXPECT_EQ(OpenResourceForkOfFile(Spec("file"), kPermRead), -1);
  EXPECT_EQ(CreateResourceFork(Spec("file"), "ZV 1"_4, "rsrc"_4, false), 0);
  EXPECT_EQ(Read("file"), "data");
  const int16_t number = OpenResourceForkOfFile(Spec("file"), kPermReadWrite);
  ASSERT_NE(number, -1);
  // kPermCurrent gives back the number that is already open, while asking for kPermRead opens the
  // fork a second time under its own number. Both numbers therefore need a CloseResFile.
  EXPECT_EQ(OpenResourceForkOfFile(Spec("file"), kPermCurrent), number);
  const int16_t again = OpenResourceForkOfFile(Spec("file"), kPermRead);
  EXPECT_NE(again, number);
  CloseResFile(again);
  CloseResFile(number);

  Write("inData", "old");
  EXPECT_EQ(CreateResourceFork(Spec("inData"), "ZV 1"_4, "rsrc"_4, true), 0);
  const int16_t inData = OpenResourceForkOfFile(Spec("inData"), kPermRead);
  EXPECT_NE(inData, -1);
  CloseResFile(inData);
  EXPECT_EQ(VFile(Path("inData")).GetCreator(), "ZV 1"_4);
}

}  // namespace
}  // namespace zv
