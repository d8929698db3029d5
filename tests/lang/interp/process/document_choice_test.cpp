/*
 * Drives the choice of documents to open and to save, with files in a test folder and answers
 * queued for the dialogs. The fixture starts the toolbox and adopts an application process,
 * because the choice leaves its path in the process variable DOCUMENT. A path in the request is
 * used directly; without one the next queued answer decides. The tests then compare the returned
 * path, the error code, DOCUMENT and the disk. Later tests cover the creation of files and
 * folders, and the file types that creators look up.
 */
#include "lang/interp/process/document_choice.h"

#include <gtest/gtest.h>

#include "lang/interp/process/document_types.h"
#include "lang/interp/process/process_start.h"
#include "platform/ui/ui_test.h"
#include "tests/lang/interp/process/test_dialogs.h"
#include "tests/lang/interp/process/test_texts.h"
#include "tests/lang/values/test_values.h"
#include "tests/toolbox/system/files/files_fixture.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/startup.h"
#include "toolbox/system/files/document_path.h"
#include "toolbox/system/files/file_types.h"

namespace zv {
namespace {

class DocumentChoiceTest : public FilesTest {
 protected:
  void SetUp() override {
    FilesTest::SetUp();
    UiTestStart();
    ToolboxInit([](int16_t, HostCallBlock* block) { block->error = 0; });
    AddNumberedTexts({128}, 10);
    AdoptProcess("test", kApplicationProcess);
    gSettings.applicationCreator = "Zv+6"_4;
  }
  // UiFailure is compared here rather than in the tests, so a complaint of the dialog answers
  // fails whichever test caused it.
  void TearDown() override {
    ToolboxShutdown();
    EXPECT_EQ(UiFailure(), "");
    FilesTest::TearDown();
  }

  std::string ColonPath(const char* below) const { return Utf8(Path(below)); }
  // Tells a variable that was never made from an empty one; failed choices must leave it empty,
  // not missing.
  static std::string Document() {
    VariableEntry* entry = CurrentTaskUser()->processVariables->FindVariableEntry("DOCUMENT");
    return entry ? TextOf(entry->value) : "no variable";
  }
  static OSType TypeOf(const FSSpec& file) {
    FInfo info;
    return FSpGetFInfo(file, &info) == 0 ? info.fdType : 0;
  }
};

TEST_F(DocumentChoiceTest, TakesAPathAsItIs) {
  Write("a.txt");
  const std::string path = ColonPath("a.txt");
  const auto found = SelectDocumentToOpen({.path = path});
  ASSERT_TRUE(found);
  EXPECT_EQ(found->path, path);
  EXPECT_EQ(PView(found->file.name), "a.txt");
  EXPECT_EQ(Document(), path);

  // This name has 44 characters. The spec that comes back must still lead to the file, which the
  // conversion to an FSRef proves.
  const std::string longName = std::string(40, 'n') + ".txt";
  Write(longName.c_str());
  const auto longFile = SelectDocumentToOpen({.path = ColonPath(longName.c_str())});
  ASSERT_TRUE(longFile);
  FSRef reference;
  EXPECT_EQ(FSpMakeFSRef(longFile->file, &reference), 0);
  // No file answers to this path. DOCUMENT still holds the long path from the call before, so the
  // empty text shows that a failed choice clears it.
  EXPECT_FALSE(SelectDocumentToOpen({.path = std::string(255, 'x')}));
  EXPECT_EQ(Document(), "");
}

TEST_F(DocumentChoiceTest, AsksWithoutAPath) {
  Write("a.txt");
  UiAnswer("file", fDisk + "/a.txt");
  // DOCUMENT exists beforehand as a string of ten characters. The assignment keeps that type, so
  // only the first ten characters of the path arrive there, while found->path stays whole.
  SetVariableByName(kProcessScope, "DOCUMENT", StringValue(10));
  const auto found = SelectDocumentToOpen({.kind = "TEXT"_4});
  ASSERT_TRUE(found);
  EXPECT_EQ(found->path, ColonPath("a.txt"));
  EXPECT_EQ(Document(), ColonPath("a.txt").substr(0, 10));

  UiAnswer("file", "cancel");
  EXPECT_FALSE(SelectDocumentToOpen({.kind = "RECH"_4}));
  EXPECT_EQ(Document(), "");
  UiAnswer("file", fDisk);
  const auto folder = SelectDocumentToOpen({.folder = true, .setDocument = false});
  ASSERT_TRUE(folder);
  // The path of a chosen folder carries no colon at its end, so the last character of the expected
  // text is cut off. DOCUMENT stays empty from the cancelled choice because setDocument is false.
  EXPECT_EQ(folder->path, ColonPath("").substr(0, ColonPath("").size() - 1));
  EXPECT_EQ(Document(), "");
}

// The dialog comes again, with the name.
TEST_F(DocumentChoiceTest, SaysWhichNamesDocumentsCannotHave) {
  InstallTestDialogs();
  gTestDialogs.shown.clear();
  for (const std::string& name : {std::string("Łódź.txt"), std::string(70, 'n')}) {
    // Two answers are queued for one call: the first name is refused and the second one taken. If
    // the first were accepted, the path below would not be that of good.txt.
    UiAnswer("file", fDisk + "/" + name);
    UiAnswer("file", fDisk + "/good.txt");
    const auto document = SelectDocumentToSave({.defaultName = "untitled"});
    ASSERT_TRUE(document) << name;
    EXPECT_EQ(document->path, ColonPath("good.txt"));
  }
  // One message for each refused name: one has letters that paths lack, the other has 70
  // characters.
  EXPECT_EQ(gTestDialogs.shown.size(), 2u);
}

// As on desktops whose folders have the names of their language.
TEST_F(DocumentChoiceTest, FindsFoldersWithLettersThatPathsLackAgain) {
  const std::string folder = "Документы Łódź";
  std::filesystem::create_directories(fDisk + "/" + folder);
  UiAnswer("file", fDisk + "/" + folder + "/new.txt");
  const auto document = SelectDocumentToSave({.defaultName = "untitled"});
  ASSERT_TRUE(document);
  int16_t error = 0;
  // The path from the dialog goes back in as plain text. It has to find the same folder again,
  // although it cannot spell all letters of its name.
  SelectDocumentToSave({.path = document->path, .create = true}, &error);
  EXPECT_EQ(error, 0);
  EXPECT_TRUE(IsOnDisk((folder + "/new.txt").c_str()));

  UiAnswer("file", fDisk + "/" + folder + "/new.txt");
  const auto opened = SelectDocumentToOpen({});
  ASSERT_TRUE(opened);
  // Choosing the same file once more must give the same path, or paths kept by a program would
  // stop matching.
  EXPECT_EQ(opened->path, document->path);
}

TEST_F(DocumentChoiceTest, CreatesWhatAPathNames) {
  Write("old.txt", "old text");
  int16_t error = 0;
  const std::string path = ColonPath("old.txt");
  // With create set, a file that exists is emptied and gets the new type: "old text" becomes an
  // empty file of type ABCD.
  auto document = SelectDocumentToSave({.path = path, .type = "ABCD"_4, .create = true}, &error);
  ASSERT_TRUE(document);
  EXPECT_EQ(error, 0);
  EXPECT_EQ(Read("old.txt"), "");
  EXPECT_EQ(TypeOf(document->file), "ABCD"_4);

  SelectDocumentToSave({.path = ColonPath("missing:new.txt"), .create = true}, &error);
  EXPECT_EQ(error, kErrNotFound);

  UiAnswer("file", fDisk + "/new.txt");
  document = SelectDocumentToSave({.defaultName = "untitled"}, &error);
  ASSERT_TRUE(document);
  // This code comes together with a valid document. A caller must not take every nonzero error for
  // a failed choice.
  EXPECT_EQ(error, kDocumentToBeCreated);
  EXPECT_EQ(document->path, ColonPath("new.txt"));
}

TEST_F(DocumentChoiceTest, MakesFilesWithLongNames) {
  Write("kept.txt", "kept");
  FSSpec file;
  // Unlike the choice with create set, this call leaves the contents of an existing file alone and
  // changes just its type.
  EXPECT_EQ(CreateFileWithType(0, 0, ColonPath("kept.txt"), false, "ABCD"_4, 0, file), 0);
  EXPECT_EQ(Read("kept.txt"), "kept");
  EXPECT_EQ(TypeOf(file), "ABCD"_4);

  const std::string name(40, 'n');
  EXPECT_EQ(CreateFileWithType(0, 0, ColonPath(name.c_str()), false, "ABCD"_4, 0, file), 0);
  EXPECT_TRUE(std::filesystem::exists(fDisk + "/" + name));
  EXPECT_EQ(CreateFolderUnicode(0, 0, ColonPath("folder")), 0);
  EXPECT_TRUE(std::filesystem::is_directory(fDisk + "/folder"));
  EXPECT_EQ(CreateFolderUnicode(0, 0, ColonPath("missing:folder")), kErrNotFound);

  // Without a colon the whole text is the name and the folder is empty. With several, the last one
  // divides: "Disk:Folder:file" gives "Disk:Folder" and "file".
  const SplitPath plain = SplitPathAtLastColon("file");
  EXPECT_TRUE(plain.folder.IsEmpty());
  EXPECT_EQ(plain.name, "file");
  EXPECT_EQ(SplitPathAtLastColon("Disk:Folder:file").folder, "Disk:Folder");
}

TEST_F(DocumentChoiceTest, KnowsTypesOfResourcesAndPlugins) {
  // Each row takes 40 bytes: four for the type, three for the extension, then the description,
  // padded with zeros. The text fills 4 + 3 + 13 = 20 bytes, and resize adds the rest. A second
  // row follows whose type is zero.
  std::string table("TEXTtxtText document", 20);
  table.resize(40);
  table += std::string(4, '\0') + std::string(36, '?');
  AddResource(NewHandleOf(table.data(), table.size()), "ExtW"_4, 1, nullptr);
  ASSERT_NE(LookupFileType("TEXT"_4), nullptr);
  EXPECT_EQ(LookupFileType("TEXT"_4)->extension, "txt");
  EXPECT_EQ(LookupFileType("TEXT"_4)->description, "Text document");
  EXPECT_EQ(LookupFileType("ABCD"_4), nullptr);
  AddFileType({"ABCD"_4, "abc", "Letters"});
  // A type added twice keeps its first entry, so the extension below is still abc.
  AddFileType({"ABCD"_4, "xyz", "Others"});
  EXPECT_EQ(LookupFileType("ABCD"_4)->extension, "abc");
}

}  // namespace
}  // namespace zv
