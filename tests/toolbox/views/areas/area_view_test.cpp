/*
 * Drives a plug-in area inside a window by sending it the events a form would send, and checks its
 * answers, its focus and the messages that reach its dialog. The fixture makes the window, a
 * window view and the area, then initialises and opens the area; later events go through Send.
 * Text typed into a box is stored, and the dialog told, when the focus leaves, and a refusal keeps
 * the focus where it is. Since commands may destroy the area during an event, a frame reference
 * tracks whether it still exists.
 */
#include "toolbox/views/areas/area_view.h"

#include <gtest/gtest.h>

#include <random>

#include "platform/draw/draw_port.h"
#include "platform/ui/key_codes.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/controls/basic/edit_box.h"
#include "toolbox/controls/basic/push_button.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/core/startup.h"
#include "toolbox/core/value.h"
#include "toolbox/views/frames/window.h"
#include "zvservices.h"

namespace zv {
namespace {

constexpr int32_t kWidthCommand = 100, kNameCommand = 101, kCloseCommand = 102;

// Hears what reaches the dialog.
struct Dialog final : MessageTarget {
  intptr_t HandleMessage(VObject*, int32_t message, intptr_t) override {
    heard.push_back(message);
    return accepts;
  }
  VCommand* GetCommand(int32_t) override { return nullptr; }
  std::vector<int32_t> heard;
  // The answer to each message; false means that the receiver refuses it, and the area then holds
  // on to its focus.
  bool accepts = true;
};

// Two edit boxes and a button below each other, 22 high and 30 apart. In the area's own
// coordinates, Click(20, 20) hits the first and Click(20, 50) the second. The flags choose how it
// reacts to commands and keys.
class Tool final : public VPlugIn {
 public:
  Tool(const AreaPlace& place, Dialog* dialog) : VPlugIn(place, dialog) {
    for (const int32_t number : {kWidthCommand, kNameCommand, kCloseCommand})
      CreateCommand(number, VStr<15>());
    const VRect first(10, 10, 100, 22), second(10, 40, 100, 22), third(10, 70, 100, 22);
    width = new VEditBox(this, kWidthCommand, &first);
    width->SetNumberKind(NumberKind::kInteger);
    name = new VEditBox(this, kNameCommand, &second);
    close = new VPushButton(this, kCloseCommand, VStr<15>("Close"), {}, &third);
    SetActive(true);
  }

  VEditBox *width, *name;
  VPushButton* close;
  bool closesItself = false, removesSenders = false, leavesKeys = false;

 protected:
  // True leaves the key of a command that can't run to the dialog, provided the environment allows
  // it.
  bool HandleUnboundShortcut(int32_t command) override {
    return command == kNameCommand && leavesKeys;
  }
  bool HandleCommand(VObject* sender, int32_t command, intptr_t) override {
    // The count advances with each command, matching or not, and picks both moment and victim.
    // With a count of 0 only command 102 matches, the count becomes 1 and the whole area goes;
    // with 1 only 100 matches and the sender goes. Nothing of the object may be used afterwards,
    // hence the immediate return.
    if (removesSenders && command % 3 == fHeard++ % 3) {
      DestroyFrame(fHeard % 2 ? this : static_cast<VFrame*>(sender));
      return true;
    }
    // False passes the command on, which is how it gets to the dialog.
    if (command != kCloseCommand || !closesItself) return false;
    DestroyFrame(this);
    return true;
  }

 private:
  int32_t fHeard = 0;
};

class AreaViewTest : public testing::Test {
 protected:
  void SetUp() override {
    UiTestStart();
    constexpr Rect kContent{100, 100, 400, 500};
    ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &kContent, &window), 0);
    around = std::make_unique<VWindow>(nullptr, window);
    // The order is top, left, bottom, right: the area is 300 wide and 200 high, and its origin
    // lies at 20 across and 50 down in the window.
    place = {window, {50, 20, 250, 320}};
    tool = new Tool(place, &dialog);
    ShowWindow(window);
    SelectWindow(window);
    Send(kZvAreaInitialise);
    EXPECT_EQ(Send(kZvAreaOpened).message, kZvTakesFocus);
  }
  void TearDown() override {
    // The area goes before the view of its window, and the window itself last. If a command has
    // destroyed the area already, the reference is empty and nothing is left to do.
    if (view) DestroyFrame(view.get());
    around.reset();
    DisposeWindow(window);
  }

  ZvEvent Send(const ZvEvent& event) {
    // The reference takes the area over with the first event and empties itself when the frame is
    // destroyed. The plain pointer does not, so after such an end a new Tool has to be assigned
    // before anything is sent again.
    if (!view) view = tool;
    return view ? static_cast<VPlugIn*>(view.get())->HandleAreaEvent(place, event) : event;
  }
  ZvEvent Send(uint16_t what, intptr_t message = 0) {
    return Send(ZvEvent{.what = what, .message = message});
  }
  void Type(std::string_view text) {
    for (const char character : text) Key(character);
  }
  intptr_t Key(char character, uint16_t modifiers = 0) {
    const int32_t code = character == '\t'     ? kKeyTab
                         : character == ' '    ? kKeySpace
                         : character == '\x1B' ? kKeyEscape
                                               : 0;
    // The key code stands above the low eight bits and the character in them. The cast keeps a
    // character above 127 from spreading its sign over the key code.
    return Send({.what = kZvAreaKeyDown,
                 .message = code << 8 | static_cast<uint8_t>(character),
                 .modifiers = modifiers})
        .message;
  }
  // The button is up again already.
  void Click(int16_t h, int16_t v) {
    // Takes a place in the area and adds the area's origin, for events count from the window:
    // Click(20, 50) arrives at 100 down and 40 across.
    Send({.what = kZvAreaMouseDown,
          .where = {static_cast<int16_t>(place.rect.top + v),
                    static_cast<int16_t>(place.rect.left + h)}});
  }
  std::string TextOf(int32_t command) {
    VStr<255> text;
    tool->GetCommandText(text, command);
    return std::string(std::string_view(ByteView(text)));
  }

  WindowRef window = nullptr;
  std::unique_ptr<VWindow> around;
  AreaPlace place;
  Dialog dialog;
  Tool* tool = nullptr;
  FrameRef view;
};

// The window was hidden when the area began, as windows of dialogs are.
TEST_F(AreaViewTest, ShowsWithItsWindow) {
  EXPECT_TRUE(tool->IsVisible());
  EXPECT_TRUE(tool->width->IsVisible());
  EXPECT_EQ(VPlugIn::Find(window, VStr<15>("tools")), nullptr);
  tool->SetName(VStr<15>("tools"));
  // Names are compared without regard to case.
  EXPECT_EQ(VPlugIn::Find(window, VStr<15>("Tools")), tool);
}

// Where a form is scrolled, a part lies under its bars.
TEST_F(AreaViewTest, DrawsNothingBesideWhatTheFormShows) {
  {
    const StPort port(GetWindowPort(window));
    // The clipping ends at 90. The first box reaches from 60 to 82 and shows; the second begins at
    // 50 + 40 = 90 and has nothing left. The area learns of this with the idle event, so it must
    // be sent while the clipping is in force.
    const Rect shown{50, 20, 90, 320};
    ClipRect(&shown);
    Send(kZvAreaIdle);
  }
  VRegion visible;
  tool->name->GetVisibleRegion(visible);  // from 90 on
  EXPECT_TRUE(visible.IsEmpty());
  tool->width->GetVisibleRegion(visible);
  EXPECT_FALSE(visible.IsEmpty());
}

TEST_F(AreaViewTest, StoresWhatWasTypedWhenTheTabKeyLeaves) {
  Send(kZvAreaSelect);
  Click(20, 20);
  ASSERT_TRUE(tool->width->HasFocus());
  // The box takes integers and drops the x. Until the focus leaves, the command still has its old,
  // empty text.
  Type("12x0");
  EXPECT_EQ(TextOf(kWidthCommand), "");
  EXPECT_EQ(Key('\t'), kZvKeyToNext);
  EXPECT_EQ(TextOf(kWidthCommand), "120");
  EXPECT_EQ(dialog.heard, std::vector{kWidthCommand});
  EXPECT_FALSE(tool->width->HasFocus());
  // Whoever comes back is where he was.
  Send(kZvAreaDeselect);
  Send(kZvAreaSelect);
  EXPECT_TRUE(tool->width->HasFocus());
  EXPECT_EQ(Key('\t', kShiftModifier), kZvKeyToPrevious);
}

TEST_F(AreaViewTest, KeepsTheFocusOnWhatTheReceiverRefuses) {
  Send(kZvAreaSelect);
  Click(20, 20);
  Type("7");
  dialog.accepts = false;
  // Leaving offers the text to the dialog, which refuses. The area then reports that it keeps the
  // focus, and the command's text remains as it was.
  EXPECT_EQ(Send(kZvAreaDeselect).message, kZvKeepsFocus);
  Click(20, 50);  // reaches nobody
  EXPECT_TRUE(tool->width->HasFocus());
  EXPECT_EQ(TextOf(kWidthCommand), "");
  dialog.accepts = true;
  EXPECT_EQ(Send(kZvAreaDeselect).message, 0);
  EXPECT_EQ(TextOf(kWidthCommand), "7");
}

TEST_F(AreaViewTest, UndoesInTheTextThatHasTheFocus) {
  Send(kZvAreaSelect);
  Click(20, 50);
  Type("abc");
  EXPECT_TRUE(tool->name->GetEditState() & EditBit(kEditUndo));
  Send(kZvAreaUndo);
  EXPECT_FALSE(tool->name->GetEditState() & EditBit(kEditUndo));
  EXPECT_EQ(Key('\x1B'), kZvNotDone);  // nothing is being typed: for the dialog
}

TEST_F(AreaViewTest, MayLeaveKeysOfDisabledCommandsToItsDialog) {
  OpenTestResources();
  // Static, so that the callback below can read it without capturing anything.
  static int32_t environment;
  VEngine::Refresh();
  constexpr int16_t kKeys = 300;
  ByteWriter keys;
  // One entry: the command, its key and a zero byte. The key is given as a capital, but typing the
  // small letter finds it.
  keys.U16(1);
  keys.U32(kNameCommand);
  keys.U8('A');
  keys.U8(0);
  AddResource(NewHandleOf(keys.Data(), keys.Size()), "XKEY"_4, kKeys, nullptr);
  // Loading removes the commands made by the constructor, so the one that the key names has to be
  // created again.
  tool->LoadCommands(kKeys);  // in place of those that it had
  tool->CreateCommand(kNameCommand, VStr<15>());
  ToolboxInit([](int16_t selector, HostCallBlock* call) {
    if (std::abs(selector) == kZvEnvironment) call->long1 = environment;
  });
  EXPECT_EQ(Key('a'), kZvRunMethod);
  EXPECT_EQ(dialog.heard, std::vector{kNameCommand});
  tool->GetCommand(kNameCommand)->SetEnabled(false, Redraw::kLater);
  for (const bool leaves : {false, true}) {
    tool->leavesKeys = leaves;
    // Only the flag and environment 2 together hand the key back. Otherwise the area claims it
    // although the disabled command does not run, and the dialog hears nothing more.
    for (environment = 0; environment <= 2; ++environment)
      EXPECT_EQ(Key('a'), leaves && environment == 2 ? kZvNotDone : kZvRunMethod) << environment;
  }
  EXPECT_EQ(dialog.heard.size(), 1u);
  VEngine::Forget();
}

TEST_F(AreaViewTest, FocusWaitsUntilTheUserComesHere) {
  // The area isn't selected yet, so the wish is only remembered and granted with the select event.
  tool->name->RequestFocus();
  EXPECT_FALSE(tool->name->HasFocus());
  Send(kZvAreaSelect);
  EXPECT_TRUE(tool->name->HasFocus());
}

TEST_F(AreaViewTest, MayGoWhileItServesAnEvent) {
  Send(kZvAreaSelect);
  tool->closesItself = true;
  tool->close->RequestFocus();
  ASSERT_TRUE(tool->close->HasFocus());
  // The blank presses the button, whose command destroys the area before the event is answered.
  // The answer must still come out right, and tool points to nothing from here on.
  EXPECT_EQ(Key(' '), kZvRunMethod);
  EXPECT_FALSE(view);
}

// Commands take away what has sent them, or the whole area, in the middle of everything.
TEST_F(AreaViewTest, OutlivesWhateverComes) {
  constexpr uint16_t kEvents[] = {kZvAreaIdle,     kZvAreaSelect,     kZvAreaDeselect,
                                  kZvAreaUpdate,   kZvAreaUndo,       kZvAreaRedo,
                                  kZvAreaCut,      kZvAreaPaste,      kZvAreaSelectAll,
                                  kZvAreaEditMenu, kZvAreaMouseMoved, kWheelEvent};
  constexpr char kKeys[] = "1-a \t\x1B\r\b";
  // A fixed seed repeats the same course in each run, so that a failure can be found again.
  std::mt19937 random(7);
  const auto below = [&](size_t count) { return static_cast<int16_t>(random() % count); };
  for (int i = 0; i < 3000; ++i) {
    if (!view) {
      view = tool = new Tool(place, &dialog);
      // Set only here, so the first area survives its commands and those that follow it don't.
      tool->removesSenders = true;
    }
    // The dialog refuses about one message in four, which mixes kept focus with vanishing
    // controls.
    dialog.accepts = below(4) != 0;
    switch (below(3)) {
      // The controls end at 110 across and 92 down, so some clicks miss them all.
      case 0: Click(below(130), below(110)); break;
      // One less than the size, to leave out the closing zero of the string.
      case 1: Key(kKeys[below(std::size(kKeys) - 1)], below(5) == 0 ? kShiftModifier : 0); break;
      default:
        Send({.what = kEvents[below(std::size(kEvents))],
              .message = below(2),
              .where = {below(300), below(300)}});
    }
  }
}

// Windows that only an area stands in, as those of plug-ins.
TEST_F(AreaViewTest, BringsAWindowViewAlongWhereThereIsNone) {
  WindowRef other;
  constexpr Rect kContent{50, 50, 100, 100};
  ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &kContent, &other), 0);
  // Without a window view the area creates one, and takes it away again when it goes.
  auto* alone = new Tool({other, {0, 0, 50, 50}}, nullptr);
  EXPECT_NE(VWindow::GetOwnerWindow(other), nullptr);
  DestroyFrame(alone);
  EXPECT_EQ(VWindow::GetOwnerWindow(other), nullptr);
  DisposeWindow(other);
}

}  // namespace
}  // namespace zv
