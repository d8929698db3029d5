/*
 * Checks how a list of types becomes entries of the file dialog's menu, and what the dialog hands
 * back. The menu is tested by asking each filter about sample files, the dialog by an answer that
 * is laid down before it opens.
 */
#include "lang/commands/document_dialog.h"

#include "platform/ui/ui_test.h"
#include "tests/toolbox/system/files/files_fixture.h"
#include "toolbox/core/startup.h"
#include "toolbox/system/files/file_types.h"

namespace zv {
namespace {

class DocumentDialogTest : public FilesTest {
 protected:
  void SetUp() override {
    FilesTest::SetUp();
    UiTestStart();
    // The host's answer to any call is that there was no error.
    ToolboxInit([](int16_t, HostCallBlock* block) { block->error = 0; });
    for (const char* name : {"a.txt", "b.jpg", "c.database", "plain"}) Write(name);
  }
  void TearDown() override {
    // The toolbox ends before the files it was started on are cleared away.
    ToolboxShutdown();
    FilesTest::TearDown();
  }
};

// The files that each entry of the menu shows.
std::string Shown(PView types) {
  VGetFileDialogFilter dialog;
  AddDocumentTypes(types, dialog);
  std::string shown;
  for (const auto& filter : dialog.GetFilters()) {
    shown += shown.empty() ? "" : " ";
    // A type of 0 leaves only the extension to go by, and the capital in \"c.Database\" shows that
    // its case doesn't matter.
    for (const auto& [name, type] :
         {std::pair("a.txt", "TEXT"_4), std::pair("b.jpg", OSType{0}),
          std::pair("c.Database", OSType{0}), std::pair("plain", "ABCD"_4)})
      if (filter->AcceptsFile(Text(name), type)) shown += name[0];
  }
  return shown;
}

TEST_F(DocumentDialogTest, OffersTypesAndExtensions) {
  EXPECT_EQ(Shown(""), "");
  EXPECT_EQ(Shown("TEXT;ABCD"), "a p");
  EXPECT_EQ(Shown(".jpg;.database"), "b c");
  // An empty entry is skipped, and the one for all files moves to the end.
  EXPECT_EQ(Shown("*;ABCD;;.jpg"), "p b abcp");
}

TEST_F(DocumentDialogTest, AnswersWhatWasChosen) {
  std::vector<std::unique_ptr<VFile>> chosen;
  UiAnswer("file", fDisk + "/a.txt");
  // A start folder that doesn't exist doesn't keep the dialog from answering.
  EXPECT_TRUE(SelectDocumentsDialog({.path = "nowhere:", .title = "Choose"}, chosen));
  ASSERT_EQ(chosen.size(), 1u);
  EXPECT_EQ(PathBelow(*chosen[0]), "a.txt");
  UiAnswer("file", "cancel");
  chosen.clear();
  EXPECT_FALSE(SelectDocumentsDialog({}, chosen));
}

}  // namespace
}  // namespace zv
