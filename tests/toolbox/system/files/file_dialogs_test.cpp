/*
 * Runs the open, save and folder dialogs with scripted answers and checks the files, types,
 * formats and buttons they give back. A test queues its answer with UiAnswer before it calls the
 * dialog that uses it. CountDialogs plays the host: it counts dialogs and can refuse one for lack
 * of stack.
 */
#include "toolbox/system/files/file_dialogs.h"

#include "platform/ui/ui_test.h"
#include "tests/toolbox/system/files/files_fixture.h"
#include "toolbox/core/startup.h"
#include "toolbox/system/files/file_types.h"

namespace zv {
namespace {

int gOpenDialogs, gDialogs;
int32_t gFreeStack;

void CountDialogs(int16_t selector, HostCallBlock* block) {
  block->error = 0;
  // gOpenDialogs is the balance of dialogs begun and ended, which TearDown expects to be 0;
  // gDialogs only grows and tells how many were begun.
  if (selector == -147) ++gOpenDialogs, ++gDialogs;
  if (selector == -148) --gOpenDialogs;
  // long1 is the stack space asked for; the request fails when gFreeStack is smaller.
  if (selector == -255 && gFreeStack < block->long1) block->error = -9996;
}

class FileDialogs : public FilesTest {
 protected:
  void SetUp() override {
    FilesTest::SetUp();
    UiTestStart();
    ToolboxInit(CountDialogs);
    gOpenDialogs = gDialogs = 0;
    gFreeStack = 100000;
    gFileTypes = {};
    gFileTypes.Register("DOC1"_4, "zvd "_4, "docs"_4);
    gFileTypes.Register("CSV1"_4, "csv "_4, "TEXT"_4);
    Write("a.csv");
    Write("b.zvd");
  }
  void TearDown() override {
    EXPECT_EQ(gOpenDialogs, 0);
    gFileTypes = {};
    ToolboxShutdown();
    EXPECT_EQ(UiFailure(), "");
    FilesTest::TearDown();
  }

  static void AddFormats(VFileDialogFilter& filter) {
    filter.AddFilter(std::make_unique<VFileFilter>(Text("Documents"), "DOC1"_4, "ZV 1"_4));
    filter.AddFilter(std::make_unique<VFileFilter>(Text("Values"), "CSV1"_4, "ZV 2"_4));
  }
};

TEST_F(FileDialogs, GiveTheFilesChosen) {
  VGetFileDialogFilter filter;
  filter.options.allowMultipleFiles = true;
  AddFormats(filter);
  // The answer holds one path on each line. The first becomes the returned file, and the list
  // receives both, the first included.
  UiAnswer("file", fDisk + "/a.csv\n" + fDisk + "/b.zvd");
  std::vector<std::unique_ptr<VFile>> all;
  const auto file = NavGetFile(filter, &all);
  ASSERT_TRUE(file);
  EXPECT_EQ(PathBelow(*file), "a.csv");
  EXPECT_EQ(file->GetType(), "CSV1"_4);
  ASSERT_EQ(all.size(), 2u);
  EXPECT_EQ(PathBelow(*all[1]), "b.zvd");
  EXPECT_EQ(gDialogs, 1);
}

TEST_F(FileDialogs, NameAFileInTheFormatChosen) {
  VPutFileDialogFilter filter;
  AddFormats(filter);
  UiAnswer("file", "format 2\n" + fDisk + "/Ωμέγα.csv");
  const auto file = NavPutFile(Text("Untitled"), filter);
  ASSERT_TRUE(file);
  EXPECT_EQ(PathBelow(*file), "Ωμέγα.csv");
  // The dialog only names the file and gives it the type and creator of filter 2; it comes into
  // being with Create.
  EXPECT_FALSE(file->Exists());
  EXPECT_EQ(filter.GetPickedFilter(), 2);
  EXPECT_EQ(file->GetType(), "TEXT"_4);
  EXPECT_EQ(file->GetCreator(), "ZV 2"_4);
  EXPECT_EQ(file->Create(), 0);
}

TEST_F(FileDialogs, TellWhichExtraButtonEndedThem) {
  VGetFileDialogFilter filter;
  filter.SetButtonTexts(Text(""), Text("Other\xE2\x80\xA6"));
  UiAnswer("file", "button 1");
  EXPECT_FALSE(NavGetFile(filter));
  EXPECT_EQ(filter.GetClickedButton(), 2);
  // The same filter is used again, so cancelling has to reset the button number left by the first
  // dialog.
  UiAnswer("file", "cancel");
  EXPECT_FALSE(NavGetFile(filter));
  EXPECT_EQ(filter.GetClickedButton(), 0);
}

TEST_F(FileDialogs, ChooseFolders) {
  std::filesystem::create_directory(fDisk + "/Sub");
  VGetFolderDialogFilter filter(Text("Where?"));
  UiAnswer("file", fDisk + "/Sub");
  const auto folder = NavChooseFolder(filter);
  ASSERT_TRUE(folder);
  EXPECT_EQ(PathBelow(*folder), "Sub:");
}

TEST_F(FileDialogs, NeedRoomOnTheStack) {
  // NavGetFile asks for more than 11999 bytes, so it is refused before a dialog is begun.
  gFreeStack = 11999;
  VGetFileDialogFilter filter;
  EXPECT_FALSE(NavGetFile(filter));
  EXPECT_EQ(gDialogs, 0);
}

}  // namespace
}  // namespace zv
