/*
 * Checks dialogs, alerts, help tags and notices by scripting input and reading back what the
 * toolbox reports. The fixture writes a dialog and its item list as resource bytes, opens the
 * dialog from them and disposes of it after each test. Tests queue their clicks and keys before
 * the call that consumes them, because a modal call does not return until an item is hit. Filters
 * and help callbacks are plain functions, so they leave what they saw in globals that the tests
 * read.
 */
#include "platform/ui/ui_dialogs.h"

#include <optional>

#include "platform/base/bytes.h"
#include "platform/base/memory.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_controls.h"
#include "platform/ui/ui_host.h"
#include "tests/platform/files/test_resources.h"
#include "tests/platform/ui/ui_fixture.h"

namespace zv {
namespace {

// Item numbers are places in the item list that SetUp writes, counted from 1, so the order here
// must stay that of the list.
enum Items : int16_t { kOK = 1, kCancel, kPrompt, kName, kPlace, kTick, kOwn, kDimmed };

struct Item {
  int16_t type;
  Rect bounds;
  std::string text;
};

// The list starts with its count less one, so eight items write 7; an empty vector would write
// 0xFFFF.
std::string ItemList(const std::vector<Item>& items) {
  ByteWriter out;
  out.U16(static_cast<uint16_t>(items.size() - 1));
  for (const Item& item : items) {
    out.U32(0);
    for (int16_t side : {item.bounds.top, item.bounds.left, item.bounds.bottom, item.bounds.right})
      out.U16(static_cast<uint16_t>(side));
    out.U8(static_cast<uint8_t>(item.type));
    out.PString(item.text);
    // Keeps each record even in length. The fixed part and the length byte make 14 bytes, so "Ann"
    // gives 17 and needs one more, while "Cancel" gives 20 and needs none.
    if (item.text.size() % 2) out.U8(0);
  }
  return std::string(out.View());
}

// The last number names the item list to load with the dialog: resource 200 points to list 201
// here.
std::string DialogResource(const Rect& bounds, int16_t definition, int16_t items) {
  ByteWriter out;
  for (int16_t side : {bounds.top, bounds.left, bounds.bottom, bounds.right})
    out.U16(static_cast<uint16_t>(side));
  out.U16(static_cast<uint16_t>(definition));
  out.U32(0x01000000);  // visible, no close box
  out.U32(0);
  out.U16(static_cast<uint16_t>(items));
  out.PString("Person");
  return std::string(out.View());
}

class DialogsTest : public UiTest {
 protected:
  void SetUp() override {
    UiTest::SetUp();
    fResources.emplace();
    fResources->Add("DLOG"_4, 200, DialogResource({100, 200, 280, 560}, 5, 201));
    fResources->Add(
        "DITL"_4, 201,
        ItemList({{kButtonItem, {140, 270, 160, 340}, "OK"},
                  {kButtonItem, {140, 180, 160, 250}, "Cancel"},
                  {kStaticTextItem | kItemDisabledBit, {10, 10, 30, 340}, "Who is ^0, and where?"},
                  {kEditTextItem, {40, 80, 56, 340}, "Ann"},
                  {kEditTextItem, {70, 80, 86, 340}, "Home"},
                  {kCheckBoxItem, {100, 80, 118, 200}, "Known"},
                  {kUserItem, {100, 220, 118, 340}, ""},
                  {kUserItem | kItemDisabledBit, {120, 10, 130, 60}, ""}}));
    ParamText("she"_p, nullptr, nullptr, nullptr);
    fDialog = GetNewDialog(200, nullptr, kInFrontOfAll);
    ASSERT_NE(fDialog, nullptr);
    TakeAll(EventMaskOf(kActivateEvent));
  }
  // Takes things down in the reverse order of SetUp: the dialog first, then the resources it was
  // made from, then the base fixture.
  void TearDown() override {
    DisposeDialog(fDialog);
    fResources.reset();
    UiTest::TearDown();
  }

  // The text comes back as a Pascal string, with its length in byte 0 and the characters after it.
  std::string TextOf(int16_t item) const {
    DialogItemRef content = nullptr;
    Str255 text;
    GetDialogItem(fDialog, item, nullptr, &content, nullptr);
    GetDialogItemText(content, text);
    return {reinterpret_cast<const char*>(text + 1), text[0]};
  }

  // A place in an item.
  void ClickItem(int16_t item) const {
    // Five points in from the top left corner still lies inside the lowest item, which is only 10
    // points high. The bounds are in the window's own coordinates, so the window is passed along
    // with the point.
    Rect bounds;
    GetDialogItem(fDialog, item, nullptr, nullptr, &bounds);
    UiClick(GetDialogWindow(fDialog),
            {static_cast<int16_t>(bounds.top + 5), static_cast<int16_t>(bounds.left + 5)});
  }

  // Returns the next item hit. The input that ends the call must already be queued, or nothing
  // would finish it.
  static int16_t Run(ModalFilterUPP filter = nullptr) {
    int16_t hit;
    ModalDialog(filter, &hit);
    return hit;
  }

  std::optional<TestResources> fResources;  // after the program's own
  DialogRef fDialog = nullptr;
};

TEST_F(DialogsTest, ClicksHitItemsThatAreNotDisabled) {
  for (int16_t item : {kTick, kOwn, kName, kCancel}) {
    // The first two clicks are on items with the disabled bit. If either counted as a hit, Run
    // would return its number before reaching the third click.
    ClickItem(kDimmed);
    ClickItem(kPrompt);
    ClickItem(item);
    EXPECT_EQ(Run(), item);
  }
  // A hidden item must not be hit either: the click where Cancel stood is passed over and the one
  // on OK is reported.
  HideDialogItem(fDialog, kCancel);
  ClickItem(kCancel);
  ClickItem(kOK);
  EXPECT_EQ(Run(), kOK);
}

TEST_F(DialogsTest, KeysGoToTheTextThatHasTheFocus) {
  // The letter is a hit on the name field, but the tab reports none: one Run gives kName, and the
  // next four give kPlace, one for each letter of "Work".
  UiType("a\t");
  UiType("Work");
  EXPECT_EQ(Run(), kName);
  for (int i = 0; i < 4; ++i) EXPECT_EQ(Run(), kPlace);
  EXPECT_EQ(TextOf(kName), "Anna");
  EXPECT_EQ(TextOf(kPlace), "Work") << "Tab selects the whole text";
  // Selects "Ann" within "Anna", so that one backspace leaves only the last letter.
  SelectDialogItemText(fDialog, kName, 0, 3);
  UiKey("backspace");
  EXPECT_EQ(Run(), kName);
  EXPECT_EQ(TextOf(kName), "a");
}

TEST_F(DialogsTest, ReturnAndEscapePressTheirButtons) {
  UiKey("return");
  EXPECT_EQ(Run(), kOK);
  SetDialogCancelItem(fDialog, kCancel);
  UiKey("escape");
  EXPECT_EQ(Run(), kCancel);

  int16_t button = 0;
  UiKey("escape");
  EXPECT_EQ(StandardAlert(kNoteAlert, "There is one button"_p, nullptr, nullptr, &button), 0);
  EXPECT_EQ(button, kAlertDefault);
}

Rect gAlertPlace;
// Runs as the alert's filter, while its window exists and can be measured. Returning false leaves
// the event to the alert, which still needs the Return key to close.
Boolean NotePlace(DialogRef dialog, EventRecord*, int16_t*) {
  GetWindowBounds(GetDialogWindow(dialog), kWindowStructureRgn, &gAlertPlace);
  return false;
}

TEST_F(DialogsTest, AlertsStandOverTheWindowThatTheyBelongTo) {
  HideWindow(GetDialogWindow(fDialog));
  const struct {
    Rect window;
    // The first alert is centred on its window: (300 + 780) / 2 = 540. Centred on 70, the second
    // would start at 70 - 220 = -150, so it is held at the left edge and its middle is 220. The
    // third window is a speck around the corner, and its alert is expected around 400 instead.
    int middle;  // of the alert, 440 wide
  } cases[] = {{{100, 300, 500, 780}, 540}, {{100, 20, 500, 120}, 220}, {{-1, -1, 1, 1}, 400}};
  for (const auto& [place, middle] : cases) {
    WindowRef window;
    ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &place, &window), 0);
    ShowWindow(window);
    SelectWindow(window);
    const AlertStdAlertParamRec options{.filterProc = NotePlace};
    int16_t button = 0;
    UiKey("return");
    StandardAlert(kNoteAlert, "Here"_p, nullptr, &options, &button);
    EXPECT_NEAR((gAlertPlace.left + gAlertPlace.right) / 2, middle, 3);
    DisposeWindow(window);
  }
}

TEST_F(DialogsTest, WhoQuitsCancelsAndIsHeardAfterwards) {
  SetDialogCancelItem(fDialog, kCancel);
  UiRun("quit");
  // Quitting ends the modal call through the cancel item, which has to be set beforehand. The quit
  // event itself stays queued for the program's main loop.
  EXPECT_EQ(Run(), kCancel);
  EXPECT_EQ(Next(kHighLevelEventMask).message, "aevt"_4);
}

// Claims the letter f, found in the low byte of the message, and reports 99, which is no item of
// this dialog, so the result can only come from the filter.
Boolean HitOnF(DialogRef, EventRecord* event, int16_t* item) {
  if (event->what != kKeyDown || (event->message & 0xFF) != 'f') return false;
  *item = 99;
  return true;
}

TEST_F(DialogsTest, FilterSeesEventsFirst) {
  UiType("f");
  EXPECT_EQ(Run(HitOnF), 99);
  // Had the key gone on to the focused field, the text would have grown by an f.
  EXPECT_EQ(TextOf(kName), "Ann");
}

TEST_F(DialogsTest, PressesOutsideBeep) {
  const int32_t before = TestBeepCount();
  // The dialog spans 100 to 280 down and 200 to 560 across, so this press misses it. Return then
  // ends the modal call.
  UiClick({500, 700});
  UiKey("return");
  Run();
  EXPECT_EQ(TestBeepCount(), before + 1);
}

TEST_F(DialogsTest, OwnLoopSharesItsEventsWithDialogsOfKindTwo) {
  ClickItem(kOK);
  const EventRecord press = Next(EventMaskOf(kMouseDown));
  const WindowRef window = GetDialogWindow(fDialog);
  // The same press is judged twice, and only the window's kind changes in between.
  SetWindowKind(window, kApplicationKind);
  EXPECT_FALSE(IsDialogEvent(&press));
  SetWindowKind(window, kDialogKind);
  EXPECT_TRUE(IsDialogEvent(&press));
  DialogRef dialog = nullptr;
  int16_t item = 0;
  EXPECT_TRUE(DialogSelect(&press, &dialog, &item));
  EXPECT_EQ(dialog, fDialog);
  EXPECT_EQ(item, kOK);
}

TEST_F(DialogsTest, ClosingTheWindowEndsTheDialog) {
  // The DialogRef outlives its window: it can still be asked about its window and items, and
  // TearDown still hands it to DisposeDialog.
  DisposeWindow(GetDialogWindow(fDialog));
  EXPECT_EQ(GetDialogWindow(fDialog), nullptr);
  EXPECT_EQ(CountDITL(fDialog), 0);
}

TEST_F(DialogsTest, AlertOfResourcesShowsItsTextsAndButtons) {
  // The length is given because the data begins with zero bytes; without it the string would end
  // at the first one and be empty.
  fResources->Add("ALRT"_4, 300, std::string("\0\0\0\0\0\0\0\0\x01\x2D\x55\x55", 12));
  fResources->Add("DITL"_4, 301,
                  ItemList({{kButtonItem, {}, "Go on"}, {kStaticTextItem, {}, "Is it ^0?"}}));
  UiKey("return");
  EXPECT_EQ(Alert(300, nullptr), 1);
  EXPECT_EQ(Alert(999, nullptr), -1);
  UiAnswer("alert", "2");
  EXPECT_EQ(Alert(300, nullptr), 2);
}

std::string gHelpLog;
// Logs whether help is asked for or withdrawn. The hot rectangle spans 110 to 130 down and 210 to
// 230 across, and the 16 copied bytes are the length byte and 15 characters.
OSStatus GiveHelp(WindowRef, Point, int16_t request, int16_t* answer, HMHelpContentRec* content) {
  gHelpLog += request == kHelpContent ? "asked " : "gone ";
  *answer = kHelpGiven;
  content->absHotRect = {110, 210, 130, 230};
  content->minimum.contentType = "pstr"_4;
  std::copy_n("Save the record"_p, 16, content->minimum.text);
  return 0;
}

TEST_F(DialogsTest, HelpTagComesWhenTheMouseRests) {
  HMInstallWindowContentCallback(GetDialogWindow(fDialog), GiveHelp);
  // Scripts give across before down, so the mouse is at {120, 220}, inside the hot rectangle. A
  // rest of 20 is too short for help; the further 30 brings it, and a move within the rectangle
  // does not ask again.
  UiRun("move @ 220 120\nidle 20");
  UiFinish();
  EXPECT_EQ(gHelpLog, "");
  UiRun("idle 30\nmove @ 225 125\nidle 10");
  UiFinish();
  EXPECT_EQ(gHelpLog, "asked ");
  EXPECT_TRUE(HostPointsAtOwnLayer({140, 220}));
  UiRun("move @ 300 125\nidle 10");
  UiFinish();
  EXPECT_EQ(gHelpLog, "asked gone ");
  EXPECT_FALSE(HostPointsAtOwnLayer({140, 220}));
}

TEST_F(DialogsTest, HelpTagGoesWithTheQuickestClickAndStaysAway) {
  gHelpLog.clear();
  HMInstallWindowContentCallback(GetDialogWindow(fDialog), GiveHelp);
  // After the click the mouse rests for 60, longer than the 50 that brought the tag, and yet help
  // is not asked for again.
  UiRun("move @ 225 125\nidle 50\nclick @ 225 125\nidle 60");
  UiFinish();
  EXPECT_EQ(gHelpLog, "asked gone ");
  EXPECT_FALSE(HostPointsAtOwnLayer({140, 220}));
}

TEST_F(DialogsTest, HelpTagOfTheCaretStaysWhereverTheMouseIs) {
  HMInstallWindowContentCallback(GetDialogWindow(fDialog), GiveHelp);
  // Puts the mouse far from the hot rectangle, where an ordinary tag would go. This one is still
  // there after 100 and gone after 300 more.
  UiRun("move @ 500 400\nidle 10");
  HMHelpContentRec content{.absHotRect = {110, 210, 130, 230}, .staysWithoutMouse = true};
  content.minimum.contentType = "pstr"_4;
  std::copy_n("Lower case"_p, 11, content.minimum.text);
  HMDisplayTag(&content);
  UiRun("idle 100");
  UiFinish();
  EXPECT_TRUE(HostPointsAtOwnLayer({140, 220}));
  UiRun("idle 300");
  UiFinish();
  EXPECT_FALSE(HostPointsAtOwnLayer({140, 220}));
}

TEST_F(DialogsTest, NoticeStaysUntilItIsClickedOrItsResponseRemovesIt) {
  // Static, so that the lambda can count without a capture and still convert to a plain function
  // pointer.
  static int seen;
  seen = 0;
  NMRec stays{.nmStr = "The server stops soon."_p, .nmResp = [](NMRec*) { ++seen; }};
  NMRec goes{.nmStr = "A reconnection occured."_p, .nmResp = [](NMRec* self) { NMRemove(self); }};
  NMInstall(&stays);
  NMInstall(&goes);
  UiIdle(100);
  UiFinish();
  EXPECT_EQ(seen, 0);
  UiIdle(300);
  UiFinish();
  EXPECT_EQ(seen, 1);
  // An error here shows that the response had already taken the second notice out.
  EXPECT_NE(NMRemove(&goes), 0);
  EXPECT_TRUE(HostPointsAtOwnLayer({40, 700}));
  UiClick({40, 700});
  EXPECT_EQ(Next(EventMaskOf(kMouseDown)).what, kNullEvent) << "the press was for the notice";
  EXPECT_FALSE(HostPointsAtOwnLayer({40, 700}));
}

TEST_F(DialogsTest, AQuestionThatNobodyCouldSeeIsNotAgreedTo) {
  AlertStdAlertParamRec options;
  options.cancelText = "Cancel"_p;
  options.cancelButton = kAlertCancel;
  // Starts as the agreeing answer, so a call that failed without setting the button would be
  // caught.
  int16_t button = kAlertDefault;
  TestMemoryLimit(1);
  const OSErr error = StandardAlert(kCautionAlert, "Replace it?"_p, nullptr, &options, &button);
  TestMemoryLimit(-1);
  EXPECT_NE(error, 0);
  EXPECT_EQ(button, kAlertCancel);
}

}  // namespace
}  // namespace zv
