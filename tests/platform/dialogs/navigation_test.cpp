/*
 * Runs the file dialogs as a user would and checks their replies. Keys, clicks and alert answers
 * are queued first; then Open or Save makes a dialog that works through them until it ends.
 * RunDialog turns the outcome into a text: paths relative to the documents folder, each followed
 * by a space, or an error number such as -128 for cancel. A test that needs the window earlier
 * makes fDialog itself. Dialogs remember folders, so the order of runs within a test counts.
 */
#include "platform/dialogs/navigation.h"

#include <filesystem>
#include <fstream>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_test.h"
#include "platform/files/catalog.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_windows.h"
#include "tests/platform/ui/ui_fixture.h"
#include "tests/support/test_places.h"

namespace zv {
namespace {

namespace fs = std::filesystem;

// Dialogs begin in the documents folder of a fresh home.
class Navigation : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    fs::remove_all(TestHomeFolder() + "/.config");  // may name another documents folder
    fs::create_directories(fFolder + "/Letters");
    // Tests that pick by row count on a.txt, b.txt and c.csv being the first three, with neither
    // Letters nor .hidden among them.
    for (const char* name : {"a.txt", "b.txt", "c.csv", "Letters/d.txt", ".hidden"})
      std::ofstream(fFolder + "/" + name) << "text";
  }
  void TearDown() override {
    NavDialogDispose(fDialog);
    fs::remove_all(fFolder);
    UiTest::TearDown();
  }

  // What the user got: paths below the documents folder, or the result.
  std::string RunDialog() {
    const OSStatus result = NavDialogRun(fDialog);
    NavDialogGetReply(fDialog, &fReply);
    if (result) return std::to_string(result);
    std::string chosen;
    int32_t count;
    AECountItems(fReply.selection, &count);
    for (int32_t i = 1; i <= count; ++i) {
      FSRef ref;
      std::string path;
      EXPECT_EQ(AEGetNthPtr(fReply.selection, i, "fsrf"_4, &ref, sizeof ref), 0);
      EXPECT_EQ(FSRefMakePath(ref, &path), 0);
      // Paths can be compared only when neither goes through symbolic links, hence the canonical
      // folder.
      chosen += fs::path(path).lexically_relative(fs::canonical(fFolder)).string() + ' ';
    }
    return chosen;
  }

  std::string Open(const NavDialogCreationOptions& options, std::vector<OSType> types = {}) {
    NavDialogDispose(fDialog);
    NavCreateGetFileDialog(options, types, fCallback, fFilter, this, &fDialog);
    return RunDialog();
  }
  // A save dialog selects a folder, so the text is ". " for the documents folder itself; the
  // file's name is in fReply.saveFileName.
  std::string Save(const NavDialogCreationOptions& options) {
    NavDialogDispose(fDialog);
    NavCreatePutFileDialog(options, "TEXT"_4, "****"_4, fCallback, this, &fDialog);
    return RunDialog();
  }

  const std::string fFolder = TestHomeFolder() + "/Documents";
  NavDialogRef fDialog = nullptr;
  NavReplyRecord fReply;
  NavEventUPP fCallback = nullptr;
  NavObjectFilterUPP fFilter = nullptr;
  std::string fHeard;  // by the callback
};

TEST_F(Navigation, FilesAreChosenByKeys) {
  UiType("b");
  UiKey("return");
  EXPECT_EQ(Open({}), "b.txt ");
  // Typed letters select a name in the list whatever their case: l finds Letters.
  UiType("l");
  UiKey("return");  // opens the folder
  UiIdle(5);
  UiKey("down");
  UiKey("return");
  EXPECT_EQ(Open({}), "Letters/d.txt ");
  UiKey("escape");
  EXPECT_EQ(Open({}), "-128");
  EXPECT_FALSE(fReply.validRecord);
}

TEST_F(Navigation, NothingIsDrawnInTheWindowBehind) {
  const WindowRef behind = ShowNew({50, 50, 650, 750});
  // Leaves the window behind as the current port, so a dialog that didn't set its own would draw
  // there.
  SetPortWindowPort(behind);
  const CGrafPtr port = GetWindowPort(behind);
  UiKey("escape");
  EXPECT_EQ(Open({}), "-128");
  const uint32_t background = DrawTestPixel(port, 1, 1);
  int drawn = 0;
  // The window is 600 high and 700 wide; every third pixel each way is compared with the one at
  // (1, 1).
  for (int v = 0; v < 600; v += 3)
    for (int h = 0; h < 700; h += 3) drawn += DrawTestPixel(port, h, v) != background;
  EXPECT_EQ(drawn, 0);
}

TEST_F(Navigation, PlacesLeadToOtherFolders) {
  NavCreateGetFileDialog({}, {}, nullptr, nullptr, nullptr, &fDialog);
  PostAppleEvent(kAECoreClass, kAEOpenDocuments);  // waits until the dialog is done
  UiClick(NavDialogGetWindow(fDialog), {26, 60});  // Home
  UiIdle(5);
  UiType("documents");
  UiKey("return");
  UiIdle(5);
  UiType("c");
  UiKey("return");
  EXPECT_EQ(RunDialog(), "c.csv ");
  // The event was posted before the click, yet the dialog left it in the queue.
  EXPECT_EQ(Next(kHighLevelEventMask).what, kHighLevelEvent);
}

TEST_F(Navigation, TheFolderAboveAndTheOneUsedLastAreNear) {
  NavDialogCreationOptions options;
  options.preferenceKey = "imp "_4;
  UiType("l");
  UiKey("return");
  UiIdle(5);
  UiKey("escape");
  // Cancelled, but the folder it stood in is still remembered under the key.
  EXPECT_EQ(Open(options), "-128");
  for (int i = 0; i < 3; ++i) UiKey("shift+tab");  // to the places
  // The last place is the folder used last, Letters, so d finds d.txt although this dialog has no
  // such key.
  UiKey("end");
  UiIdle(5);
  UiType("d");
  UiKey("return");
  EXPECT_EQ(Open({}), "Letters/d.txt ");
  // The next dialog opens in Letters by its key, so the folder above is the documents folder.
  UiKey("opt+up");
  UiIdle(5);
  UiType(".csv");  // within a name
  UiKey("return");
  EXPECT_EQ(Open(options), "c.csv ");
}

TEST_F(Navigation, SeveralFilesWhenAllowed) {
  NavDialogCreationOptions options;
  UiType("a");
  UiKey("return");
  options.optionFlags |= kNavAllowMultipleFiles;
  EXPECT_EQ(Open(options), "a.txt ");
  // Rows are 18 high; the first one is a.txt.
  NavDialogDispose(fDialog);
  NavCreateGetFileDialog(options, {}, nullptr, nullptr, nullptr, &fDialog);
  const WindowRef window = NavDialogGetWindow(fDialog);
  UiClick(window, {75, 220});
  UiIdle(40);
  // Two rows down is c.csv; with Shift the selection takes in b.txt between them.
  UiClick(window, {75 + 2 * 18, 220}, kShiftModifier);
  UiKey("return");
  EXPECT_EQ(RunDialog(), "a.txt b.txt c.csv ");
}

TEST_F(Navigation, OnlyWhatTheFiltersTakeIsListed) {
  // Folders pass whatever their name; a.txt is turned away, which makes b.txt the first row.
  fFilter = [](const AEDesc& item, const NavFileOrFolderInfo& info, void*) -> Boolean {
    FSRef ref;
    HFSUniStr255 name;
    AEGetDescData(item, "fsrf"_4, &ref, sizeof ref);
    FSGetCatalogInfo(ref, kCatNone, nullptr, &name);
    return info.isFolder || name.unicode[0] != 'a';
  };
  UiKey("down");
  UiKey("return");
  EXPECT_EQ(Open({}, {"TEXT"_4}), "b.txt ");
}

TEST_F(Navigation, SavingAsksBeforeItReplaces) {
  NavDialogCreationOptions options;
  options.saveFileName = u"new.txt";
  options.optionFlags |= kNavPreserveFileExtension;
  // Only "new" is selected at first, so a makes a.txt, which exists.
  UiType("a");
  // 2 declines to replace the file and the dialog stays open; 1, further down, accepts.
  UiAnswer("alert", "2");
  UiKey("return");
  UiIdle(5);
  UiType("/b:");  // names may have the one, not the other
  UiKey("return");
  EXPECT_EQ(Save(options), ". ");
  EXPECT_EQ(fReply.saveFileName, u"a/b.txt");
  EXPECT_FALSE(fReply.replacing);

  options.saveFileName = u"a.txt";
  UiAnswer("alert", "1");
  UiKey("return");
  EXPECT_EQ(Save(options), ". ");
  EXPECT_TRUE(fReply.replacing);
  // The dialog only reports the choice; the old file is still there for the caller to replace.
  EXPECT_TRUE(fs::exists(fFolder + "/a.txt"));

  options.saveFileName.clear();
  UiType("  ");  // nobody would see it in a list
  UiKey("return");
  UiIdle(5);
  UiKey("escape");
  EXPECT_EQ(Save(options), "-128");
}

TEST_F(Navigation, TypedPathsLeadToTheirFolder) {
  NavDialogCreationOptions options;
  options.saveFileName = u"new.txt";
  options.optionFlags |= kNavPreserveFileExtension;
  const std::string letters = fs::canonical(fFolder).string() + "/Letters";
  // Selects the whole name, extension included; the option puts .txt back, so e becomes e.txt.
  UiKey("cmd+a");
  UiType(letters + "/e");
  UiKey("return");
  EXPECT_EQ(Save(options), "Letters ");
  EXPECT_EQ(fReply.saveFileName, u"e.txt");

  UiKey("cmd+a");
  UiType(letters);  // opens it, and keeps the name
  UiKey("return");
  UiIdle(5);
  UiKey("return");
  EXPECT_EQ(Save(options), "Letters ");
  EXPECT_EQ(fReply.saveFileName, u"new.txt");

  UiKey("cmd+a");
  // There is no such folder, so all of it counts as the file's name. The dialog is in Letters
  // because the last one with these options ended there.
  UiType("/no folder/f");  // a name
  UiKey("return");
  EXPECT_EQ(Save(options), "Letters ");
  EXPECT_EQ(fReply.saveFileName, u"/no folder/f.txt");
}

TEST_F(Navigation, FoldersAreMadeAndChosen) {
  NavCreateChooseFolderDialog({}, nullptr, nullptr, nullptr, &fDialog);
  const WindowRef window = NavDialogGetWindow(fDialog);
  UiClick(window, {390, 60});  // New Folder
  UiIdle(5);
  UiType("Made");
  UiKey("return");
  UiIdle(5);
  UiKey("return");
  EXPECT_EQ(RunDialog(), "Made ");
}

// The callback adds a button that ends the dialog, and starts in another folder.
void Callback(NavCallbackMessage message, NavCBRec* record, void* userData) {
  auto& heard = *static_cast<std::string*>(userData);
  // Made in kNavCBStart and needed by later calls, hence static.
  static ControlRef button;
  switch (message) {
    case kNavCBCustomize: record->customRect = {0, 0, 44, 236}; break;
    case kNavCBStart: {
      // By now the rectangle says where the area of 44 by 236 lies in the window; the button is 20
      // high and 100 wide, set in by 12.
      const Rect& area = record->customRect;
      const Rect bounds = {int16_t(area.top + 12), int16_t(area.left + 12), int16_t(area.top + 32),
                           int16_t(area.left + 112)};
      button = NewControl(record->window, &bounds, "Extra"_p, true, 0, 0, 0, kPushButtonProc, 0);
      EXPECT_EQ(NavCustomControl(record->context, kNavCtlAddControl, button), 0);
      break;
    }
    case kNavCBEvent: {
      if (record->event->what != kMouseDown) return;
      CGrafPtr port;
      GetPort(&port);
      // GlobalToLocal works in the current port, so the dialog's is set for it and the old one put
      // back.
      SetPortWindowPort(record->window);
      Point local = record->event->where;
      GlobalToLocal(&local);
      SetPort(port);
      heard += TrackControl(button, local, nullptr) ? "pressed " : "missed ";
      NavCustomControl(record->context, kNavCtlCancel);
      return;
    }
    // No space follows the type: the second format has type 1 and the message is 5, which gives
    // "15 ".
    case kNavCBPopupMenuSelect: heard += std::to_string(record->menuItem->type); break;
    default: break;
  }
  heard += std::to_string(message) + ' ';
}

TEST_F(Navigation, TellsItsCallback) {
  NavDialogCreationOptions options;
  options.popupExtension = {u"Text", u"Tables"};
  for (const bool isPrepared : {false, true}) {
    std::string heard;
    NavDialogDispose(fDialog);
    NavCreateGetFileDialog(options, {}, Callback, nullptr, &heard, &fDialog);
    // The prepared answer takes the second format and presses the added button. As that button
    // cancels, the path / is not returned.
    if (isPrepared)
      UiAnswer("file", "format 2\nbutton 1\n/");
    else
      UiClick(NavDialogGetWindow(fDialog), {342, 80});
    EXPECT_EQ(RunDialog(), "-128");
    EXPECT_EQ(heard, isPrepared ? "1 2 15 pressed 3 " : "1 2 pressed 3 ");
  }
}

TEST_F(Navigation, PreparedAnswersShowNoWindow) {
  UiAnswer("file", fFolder + "/a.txt\n" + fFolder + "/c.csv");
  EXPECT_EQ(Open({}), "a.txt c.csv ");
  // Colon and slash trade places between the disk and the dialog: new:1.txt is named new/1.txt.
  UiAnswer("file", fFolder + "/Letters/new:1.txt");
  EXPECT_EQ(Save({}), "Letters ");
  EXPECT_EQ(fReply.saveFileName, u"new/1.txt");
  UiAnswer("file", "");
  EXPECT_EQ(Save({}), "-128");
}

TEST_F(Navigation, RemembersItsFolderByKey) {
  NavDialogCreationOptions options;
  options.preferenceKey = "imp "_4;
  UiType("l");
  UiKey("return");
  UiIdle(5);
  UiKey("escape");
  EXPECT_EQ(Open(options), "-128");
  UiKey("down");
  UiKey("return");
  EXPECT_EQ(Open(options), "Letters/d.txt ");
  UiKey("down");
  UiKey("return");
  // What was remembered under the key doesn't count without it: the first row is a.txt again, not
  // d.txt.
  EXPECT_EQ(Open({}), "a.txt ");
}

}  // namespace
}  // namespace zv
