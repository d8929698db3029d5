/*
 * Clicks, drags and types on controls in a served window, then compares what their commands hold
 * with what the window's owner heard. Input goes in through the UI helpers and is worked off by
 * Serve; a control then changes the value of its command and sends the number to Owner, which
 * records it and can refuse it or destroy the sender. The tests of drop lists put a function of
 * their own into gDropLists.Run, which plays the user's choice.
 */
#include <gtest/gtest.h>

#include <random>

#include "platform/ui/ui_host.h"
#include "tests/toolbox/views/frames/window_fixture.h"
#include "toolbox/controls/basic/check_box.h"
#include "toolbox/controls/basic/choosers.h"
#include "toolbox/controls/basic/drop_down.h"
#include "toolbox/controls/basic/push_button.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/system/files/clipboard.h"
#include "toolbox/views/frames/command_manager.h"
#include "toolbox/views/frames/drop_lists.h"

namespace zv {
namespace {

enum Command : int32_t {
  kButton = 10,
  kBox,
  kText,
  kChoice,
  kColour,
  kLeft = 21,
  kRight,
  kSides = 30
};

// The window's owner, which has the commands and hears them.
struct Owner final : MessageTarget {
  // Messages of 0 and below are answered with 0 and leave no trace. The others are recorded before
  // the sender may be destroyed, so heard is complete even then.
  intptr_t HandleMessage(VObject*, int32_t message, intptr_t parameter) override {
    if (message <= 0) return 0;
    heard.emplace_back(message, parameter);
    // The exchange empties removed before the frame goes, so a message that comes in during the
    // destruction can't destroy it again.
    if (removed) DestroyFrame(std::exchange(removed, {}).get());
    return accepts;
  }
  VCommand* GetCommand(int32_t number) override { return commands.GetCommand(number); }

  VCommandMgr commands;
  std::vector<std::pair<int32_t, intptr_t>> heard;
  FrameRef removed;  // by the next command
  // the answer to each command; with false a field's new text is not kept by the command
  bool accepts = true;
};

class ControlsTest : public ServedWindowTest {
 protected:
  void SetUp() override {
    ServedWindowTest::SetUp();
    // The fixture's own window is replaced by one that has owner as its target, and the commands
    // are there before any control is added.
    window.reset();
    for (const int32_t number :
         {+kButton, +kBox, +kText, +kChoice, +kColour, +kLeft, +kRight, +kSides})
      owner.commands.CreateCommand(number, VStr<15>("Name"));
    window = std::make_unique<VWindow>(&owner, ToolboxWindow::kDocument, WindowBoxes{});
    window->SetPosition(100, 100, Redraw::kLater);
    window->SetSize(300, 200, Redraw::kLater);
    window->SetVisible(true);
    new VFrame(window.get());  // so that none of the controls fills the window
  }

  template <class Control, class... Arguments>
  Control* Add(int32_t v, Arguments&&... arguments) {
    // The window stands at 100, 100. A control with v = 10 therefore covers 110 to 132 down the
    // screen, and the screen point 118 used below lies 8 inside it.
    const VRect place(10, static_cast<int16_t>(v), 100, 22);
    return new Control(window.get(), std::forward<Arguments>(arguments)..., &place);
  }
  void Click(const VFrame& frame) {
    int32_t h, v;
    frame.GetOrigin(h, v);
    // The vertical coordinate comes first in a point, here and in the drags below.
    UiClick(window->GetWindowRef(), {static_cast<int16_t>(v + 8), static_cast<int16_t>(h + 8)});
    Serve();
  }
  int32_t ValueOf(int32_t command) { return owner.GetCommand(command)->GetLong(); }
  std::string TextOf(int32_t command) {
    VText text;
    window->GetCommandText(text, command);
    return std::string(std::string_view(ByteView(text)));
  }
  using Heard = std::vector<std::pair<int32_t, intptr_t>>;

  Owner owner;
};

TEST_F(ControlsTest, ButtonsSendTheirCommand) {
  auto* button = Add<VPushButton>(10, kButton, VStr<15>("Press"), ButtonIcons());
  Click(*button);
  EXPECT_EQ(owner.heard, (Heard{{kButton, 0}}));
  button->SetKind(VPushButton::Kind::kToggles);
  Click(*button);
  EXPECT_EQ(ValueOf(kButton), 1);
  // With its command disabled the button changes no value and sends nothing, so the count stays at
  // 2, but it still has its tip.
  owner.GetCommand(kButton)->SetEnabled(false, Redraw::kLater);
  Click(*button);
  EXPECT_EQ(ValueOf(kButton), 1);
  EXPECT_EQ(owner.heard.size(), 2u);
  VText tip;
  EXPECT_TRUE(button->GetTip(tip));
}

TEST_F(ControlsTest, NoPressIsLost) {
  auto* button = Add<VPushButton>(10, kButton, VStr<15>("Press"), ButtonIcons());
  button->SetKind(VPushButton::Kind::kToggles);
  const auto post = [](HostInputKind kind) {
    HostPostInput({.kind = kind, .where = {118, 118}, .button = 1});
  };
  post(HostInputKind::kButtonDown);
  post(HostInputKind::kButtonUp);
  post(HostInputKind::kButtonDown);  // before anybody has looked at the first one
  // The second press is still held down at this point. Once it is released, two whole clicks must
  // have come out as two commands.
  UiRun("release");
  Serve();
  EXPECT_EQ(owner.heard.size(), 2u);
  button->SetKind(VPushButton::Kind::kRepeats);
  UiDrag({118, 118}, {250, 118});  // ends beside it
  Serve();
  // How often a held button repeats depends on time, so the count is taken afresh here. The drag
  // ended at 250, far below the button, and that must not keep Space from adding exactly one
  // command.
  const size_t before = owner.heard.size();
  button->SetActive(true);
  button->RequestFocus();
  Key("space");
  EXPECT_EQ(owner.heard.size(), before + 1);
}

TEST_F(ControlsTest, OneButtonOfAGroupIsChosen) {
  auto* left = Add<VPushButton>(10, kLeft, VStr<15>("Left"), ButtonIcons());
  auto* right = Add<VPushButton>(40, kRight, VStr<15>("Right"), ButtonIcons());
  for (VPushButton* button : {left, right}) button->SetGroupCommand(kSides);
  // The group has a value before anybody clicks: the left button joined first, so kSides holds 21.
  EXPECT_EQ(ValueOf(kSides), kLeft);
  Click(*right);
  EXPECT_EQ(ValueOf(kSides), kRight);
  EXPECT_EQ(ValueOf(kRight), 1);
  EXPECT_EQ(ValueOf(kLeft), 0);
  // The owner hears the command of the group, with the number of the chosen button as the
  // parameter, and not the button's own command.
  EXPECT_EQ(owner.heard, (Heard{{kSides, kRight}}));
  Click(*right);  // is chosen already
  EXPECT_EQ(owner.heard.size(), 1u);
  // Within a group the button under the release is chosen, not the one that was pressed. The right
  // one starts at 140 down the screen, so 148 is inside it.
  UiDrag({118, 118}, {148, 118});  // pressed on the left one, and released on the right one
  Serve();
  EXPECT_EQ(ValueOf(kSides), kRight);
  UiDrag({148, 118}, {118, 118});
  Serve();
  EXPECT_EQ(ValueOf(kSides), kLeft);
  Click(*right);
  // The chosen button goes away here; the group must manage without it and still let the left one
  // be chosen.
  DestroyFrame(right);
  Click(*left);
  EXPECT_EQ(ValueOf(kSides), kLeft);
}

TEST_F(ControlsTest, BoxesStepThroughTheirStates) {
  auto* box = Add<VCheckBox>(10, kBox, VStr<15>("Bold"));
  const auto clickAll = [&](std::initializer_list<int32_t> states) {
    for (const int32_t state : states) {
      Click(*box);
      EXPECT_EQ(ValueOf(kBox), state);
    }
  };
  // Each click is one step: two states alternate, three go 1, 2 and back to 0.
  clickAll({1, 0, 1, 0});
  box->SetThreeStates(true);
  clickAll({1, 2, 0});
}

TEST_F(ControlsTest, FieldsKeepWhatIsRefused) {
  auto* field = Add<VEditBox>(10, kText);
  Click(*field);
  Type("never");
  // Escape drops the typing, so the commit behind it succeeds without giving the command a text.
  Key("escape");
  EXPECT_TRUE(field->CommitText());
  EXPECT_EQ(TextOf(kText), "") << "it had no value yet";
  Type("old");
  Key("return");
  EXPECT_EQ(TextOf(kText), "old");
  owner.accepts = false;
  Type("new");
  Key("return");
  EXPECT_EQ(TextOf(kText), "old");
  Key("escape");
  // The owner accepts again before the commit. If Escape had left "new" in the field, it would get
  // through now and show up in the command.
  owner.accepts = true;
  EXPECT_TRUE(field->CommitText());
  EXPECT_EQ(TextOf(kText), "old");
}

TEST_F(ControlsTest, NumbersTakeNoOtherTextsFromAnywhere) {
  auto* field = Add<VEditBox>(10, kText);
  field->SetNumberKind(NumberKind::kInteger);
  Click(*field);
  // Only the 5 stays, as x is no digit and a minus can't follow one. Pasting goes through the same
  // check: "abc" adds nothing, "12" makes it 512.
  Type("5x-");
  ClearClipboard();
  EXPECT_TRUE(PutClipboardText(VStr<15>("abc")));
  field->HandleMessage(nullptr, kEditPaste, 0);
  ClearClipboard();
  PutClipboardText(VStr<15>("12"));
  field->HandleMessage(nullptr, kEditPaste, 0);
  EXPECT_TRUE(field->CommitText());
  EXPECT_EQ(TextOf(kText), "512");
}

TEST_F(ControlsTest, ListsOfferTheChoicesOfTheCommand) {
  auto choices = std::make_shared<VArrayString>();
  for (const char* choice : {"Top", "Bottom"}) choices->AppendString(VStr<15>(choice));
  owner.GetCommand(kChoice)->SetChoices(choices);
  // Static, because the lambda below captures nothing and can still read it.
  static int32_t rowToChoose;
  gDropLists.Run = [](WindowRef, const Rect&, const DropListRows& rows) {
    VText text;
    EXPECT_TRUE(rows.getText(2, text));
    // Moving over row 2 is only a look. The command changes when Run returns a row, counted from
    // 1, and 0 means that none was chosen.
    rows.choiceMoves(2);
    return rowToChoose;
  };
  auto* list = Add<VTextDropDown>(10, kChoice, false);
  rowToChoose = 0;
  Click(*list);
  EXPECT_EQ(TextOf(kChoice), "");
  rowToChoose = 2;
  Click(*list);
  EXPECT_EQ(TextOf(kChoice), "Bottom");
  EXPECT_EQ(owner.heard, (Heard{{kChoice, 0}}));
}

TEST_F(ControlsTest, ALookIntoTheListKeepsWhatWasTyped) {
  auto choices = std::make_shared<VArrayString>();
  choices->AppendString(VStr<15>("Top"));
  gDropLists.Run = [](WindowRef, const Rect&, const DropListRows& rows) {
    rows.choiceMoves(1);
    // The list closes without a choice after a look at "Top", so the field must have "other" back
    // when it commits.
    return 0;
  };
  auto* list = Add<VTextDropDown>(10, kChoice, true);
  Click(*list);
  Type("other");
  Key("down");  // there is nothing to choose yet
  owner.GetCommand(kChoice)->SetChoices(choices);
  Key("down");
  EXPECT_TRUE(list->CommitText());
  EXPECT_EQ(TextOf(kChoice), "other");
}

TEST_F(ControlsTest, PatternsAreChosenByKeys) {
  auto* chooser = Add<VPatternChooser>(10, kColour);
  chooser->SetActive(true);
  chooser->RequestFocus();
  // The first arrow key only enters the patterns, at 1 as the command has no value yet. The second
  // goes to 2, and down adds a row of six: 8.
  for (const char* key : {"space", "right", "right", "down", "return"}) UiKey(key);
  Serve();
  EXPECT_EQ(ValueOf(kColour), 8);  // the second one of the second row of six
  UiKey("down");
  UiKey("escape");
  Serve();
  EXPECT_EQ(ValueOf(kColour), 8);
  // Now the first arrow lands on 8, the present value, and the second on 9. The Escape before this
  // sent nothing, so two commands are heard in all.
  for (const char* key : {"space", "right", "right", "return"}) UiKey(key);
  Serve();
  EXPECT_EQ(ValueOf(kColour), 9) << "beside the one that it had";
  EXPECT_EQ(owner.heard, (Heard{{kColour, 0}, {kColour, 0}}));
}

TEST_F(ControlsTest, ReturnTakesARowOfAnOpenList) {
  auto choices = std::make_shared<VArrayString>();
  for (const char* choice : {"Top", "Bottom"}) choices->AppendString(VStr<15>(choice));
  owner.GetCommand(kChoice)->SetChoices(choices);
  static int32_t rowAtTheEnd;
  gDropLists.Run = [](WindowRef, const Rect&, const DropListRows& rows) {
    // A row reported by rowTaken counts even if the choice moves on and the list returns 0. A row
    // that is returned in the end wins over it, as the second click shows.
    rows.rowTaken(2);
    rows.choiceMoves(1);
    return rowAtTheEnd;
  };
  auto* list = Add<VTextDropDown>(10, kChoice, false);
  Click(*list);  // then it was given up
  EXPECT_EQ(TextOf(kChoice), "Bottom");
  EXPECT_EQ(owner.heard.size(), 1u);
  rowAtTheEnd = 1;
  Click(*list);
  EXPECT_EQ(TextOf(kChoice), "Top");
}

// Whoever gets a command may take away what has sent it.
TEST_F(ControlsTest, MayGoWithTheirCommand) {
  for (int kind = 0; kind < 3; ++kind) {
    VControl* control = kind == 0   ? static_cast<VControl*>(Add<VPushButton>(
                                        10, kButton, VStr<15>("Press"), ButtonIcons()))
                        : kind == 1 ? Add<VCheckBox>(10, kButton, VStr<15>("Check"))
                                    : static_cast<VControl*>(Add<VEditBox>(10, kButton));
    // The reference turns empty when the control is destroyed, which is how the test learns of it.
    // The plain pointer must not be used after that.
    const FrameRef sender(control);
    owner.removed = sender;
    Click(*control);
    // A field sends nothing when clicked, only when changed text is confirmed; the other two are
    // gone after the click.
    if (kind == 2) {
      Type("x");
      Key("return");
    }
    EXPECT_FALSE(sender) << kind;
  }
}

}  // namespace
}  // namespace zv
