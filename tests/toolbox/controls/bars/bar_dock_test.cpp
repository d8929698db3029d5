/*
 * Works with tool bars as a user does: drags them between the sides of a dock, lets them float in
 * windows of their own, hides them and calls them back. The first tests build two bars in code,
 * the later ones load theirs from resources that the resource compiler makes from a text. Mouse
 * and keys are played, Serve handles what they cause, and the places of bars and content are then
 * compared. Many tests destroy the tool and open a new one, since places and visibility must
 * outlast it.
 */
#include "toolbox/controls/bars/bar_dock.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <random>

#include "tests/support/test_files.h"
#include "tests/toolbox/core/test_resources.h"
#include "tests/toolbox/views/frames/window_fixture.h"
#include "toolbox/controls/bars/bar_choice.h"
#include "toolbox/controls/bars/bar_window.h"
#include "toolbox/controls/bars/menu_tool_bar.h"
#include "toolbox/controls/bars/tool_bar.h"
#include "toolbox/controls/basic/push_button.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/core/startup.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/system/files/mac_resource_file.h"
#include "toolbox/views/frames/command_manager.h"
#include "toolbox/views/frames/drop_lists.h"

namespace zv {
namespace {

constexpr int32_t kCommand = 100;

// Of 400 x 300, with the commands of its bars.
class Tool final : public VBarDock {
 public:
  explicit Tool(VView* parent) : VBarDock(parent) {
    // Both buttons of both bars send this one command, so heard counts clicks on any of them.
    commands.CreateCommand(kCommand, VStr<7>("Do"));
    SetContentView(new VFrame(this));
    for (const int32_t id : {1, 2}) {
      auto* bar = new VToolBar(*this, id, VStr<7>(id == 1 ? "One" : "Two"));
      const VRect bounds(0, 0, 60, 22);
      // The parent keeps the frames made with new; they go when it is destroyed.
      for (int i = 0; i < 2; ++i) new VPushButton(bar, kCommand, VStr<7>("Do"), {}, &bounds);
      InsertToolBar(*bar);
    }
  }

  VCommand* GetCommand(int32_t number) override { return commands.GetCommand(number); }
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override {
    heard += message == kCommand;
    // The command closes its own tool, as a Close button would. After DestroyFrame no member may
    // be touched, so this returns at once and does not go on to VBarDock.
    if (message == kCommand && goesWithCommand) {
      DestroyFrame(this);
      return 1;
    }
    return message == kCommand || VBarDock::HandleMessage(sender, message, parameter);
  }

  VCommandMgr commands;
  int heard = 0;
  bool goesWithCommand = false;
};

// Gives each test a window of 400 x 300 that a Tool fills. The tool belongs to the window, and the
// pointer here changes with Reopen.
class BarDockTest : public ServedWindowTest {
 protected:
  void SetUp() override {
    ServedWindowTest::SetUp();
    OpenTestResources();
    VEngine::Refresh();
    window->SetSize(400, 300, Redraw::kLater);
    Open();
  }

  void TearDown() override {
    ServedWindowTest::TearDown();
    VEngine::Forget();
  }

  void Open() {
    tool = new Tool(window.get());
    tool->SetSize(400, 300, Redraw::kLater);
    Serve();
  }
  // The new tool knows only the numbers of its bars, so what it shows as before was stored outside
  // the old one.
  void Reopen() {
    DestroyFrame(tool);
    Open();
  }
  // Looked up anew at each call, because Reopen replaces the bars. The number must exist, or a
  // null pointer is followed.
  VToolBar& Bar(int32_t id) { return *tool->FindToolBar(id); }
  static VRect PlaceOf(VFrame& frame) {
    const FramePlace place = frame.GetPlace();
    return {place.originH, place.originV, place.width, place.height};
  }
  // In the window.
  void Drag(VToolBar& bar, int16_t h, int16_t v) {
    const VRect place = PlaceOf(bar);
    // A Point has the vertical coordinate first. The window's content starts at 100, 100 on the
    // screen, and 5 more in both directions hits the grip at the start of the bar.
    UiDrag({static_cast<int16_t>(105 + place.GetY()), static_cast<int16_t>(105 + place.GetX())},
           {static_cast<int16_t>(100 + v), static_cast<int16_t>(100 + h)});
    Serve();
  }

  Tool* tool = nullptr;
};

TEST_F(BarDockTest, BarsAreDraggedToOtherSidesAndStayThere) {
  // Two buttons of 60 and 14 for grip and margins make 134. The second bar follows one pixel
  // later, and the content gets the 274 below the 26 of the bars.
  EXPECT_EQ(PlaceOf(Bar(1)), VRect(0, 0, 134, 26));
  EXPECT_EQ(PlaceOf(Bar(2)), VRect(135, 0, 134, 26));
  EXPECT_EQ(PlaceOf(*tool->GetContentView()), VRect(0, 26, 400, 274));

  // Five pixels from the left edge, so the bar goes to that side. The other one stays at the top,
  // which is why the content still starts at 26 but is now 64 narrower.
  Drag(Bar(1), 5, 150);
  EXPECT_EQ(Bar(1).GetSide(), BarSide::kLeft);
  EXPECT_EQ(PlaceOf(Bar(1)).GetX(), 0);
  EXPECT_EQ(PlaceOf(Bar(2)).GetX(), 0) << "it has moved up";
  EXPECT_EQ(PlaceOf(*tool->GetContentView()), VRect(64, 26, 336, 274));
  // Five pixels above the lower edge of 300.
  Drag(Bar(2), 300, 295);
  EXPECT_EQ(Bar(2).GetSide(), BarSide::kBottom);
  const VRect first = PlaceOf(Bar(1)), second = PlaceOf(Bar(2));
  EXPECT_EQ(second.GetBottom(), 300);

  Reopen();
  EXPECT_EQ(PlaceOf(Bar(1)), first);
  EXPECT_EQ(PlaceOf(Bar(2)), second);
}

TEST_F(BarDockTest, EscapePutsADraggedBarBack) {
  const VRect first = PlaceOf(Bar(1)), second = PlaceOf(Bar(2));
  // Escape comes while the button is still down; the release after it must not drop the bar at the
  // last point.
  ASSERT_TRUE(UiRun("press @ 105 105\nmove @ 110 250\nmove @ 300 200\nkey escape\nrelease"));
  Serve();
  EXPECT_EQ(PlaceOf(Bar(1)), first);
  EXPECT_EQ(PlaceOf(Bar(2)), second);
}

TEST_F(BarDockTest, ABarFloatsBesideItsWindow) {
  // The window is 400 wide, so 480 lies outside and the bar gets a window of its own.
  Drag(Bar(1), 480, 200);
  ASSERT_TRUE(Bar(1).IsFloating());
  const WindowRef floating = Bar(1).GetWindowRef();
  ASSERT_TRUE(IsToolBarWindow(floating));
  EXPECT_EQ(PlaceOf(Bar(2)).GetX(), 0);

  // Clicks in the floating window and passes on events until three waits in a row bring none. The
  // bar is looked up only before the click, as the command may destroy it.
  const auto click = [&](Point at, int button) {
    UiClick(Bar(1).GetWindowRef(), at, 0, 1, button);
    EventRecord event;
    for (int quiet = 0; quiet < 3;) {
      quiet = WaitNextEvent(kEveryEvent, &event, 10, nullptr) ? 0 : quiet + 1;
      TakeToolBarEvent(event);
    }
  };
  click({10, 30}, 1);
  EXPECT_EQ(tool->heard, 1) << "its buttons work as before";

  Reopen();
  EXPECT_TRUE(IsToolBarWindow(Bar(1).GetWindowRef()));
  // The command docks a floating bar; the window it had is not used any more.
  Bar(1).HandleMessage(tool, kDockBarCommand, 0);
  EXPECT_EQ(Bar(1).GetSide(), BarSide::kTop);
  EXPECT_FALSE(IsToolBarWindow(Bar(1).GetWindowRef()));
  EXPECT_TRUE(Bar(1).IsVisible());

  Drag(Bar(1), 480, 200);
  // Kept here, since the bar cannot be asked for it after the click.
  const WindowRef last = Bar(1).GetWindowRef();
  tool->goesWithCommand = true;
  click({10, 30}, 1);
  EXPECT_FALSE(IsValidWindowPtr(last));
  EXPECT_EQ(window->GetChildren().size(), 0u) << "the tool is gone, and its bars with it";
}

TEST_F(BarDockTest, ButtonsOfAFloatingBarSayWhatTheyDo) {
  // Static, because the host's function captures nothing and could not reach a local string.
  static std::string tip;
  ToolboxInit([](int16_t selector, HostCallBlock* call) {
    if (selector == -305) tip = PView(call->text);
  });
  Drag(Bar(1), 480, 200);
  UiClick(window->GetWindowRef(), {150, 150});  // tips then wait again
  Serve();
  const Rect floating = GetWindowGlobalBounds(Bar(1).GetWindowRef());
  // The pointer then rests on the first button. Ten waits of up to 10 ticks give the tip time to
  // appear.
  UiMove({static_cast<int16_t>(floating.top + 10), static_cast<int16_t>(floating.left + 30)});
  for (int turn = 0; turn < 10; ++turn) {
    EventRecord event;
    WaitNextEvent(kEveryEvent, &event, 10, nullptr);
    TakeToolBarEvent(event);
  }
  EXPECT_EQ(tip, "Do");
}

TEST_F(BarDockTest, AFloatingBarHidesBehindADialog) {
  Drag(Bar(1), 480, 200);
  const WindowRef floating = Bar(1).GetWindowRef();
  ASSERT_TRUE(IsWindowVisible(floating));
  const Rect place{200, 200, 300, 300};
  // A window that the tool knows nothing about.
  WindowRef dialog = nullptr;
  ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &place, &dialog), 0);
  ShowWindow(dialog);
  SelectWindow(dialog);
  // The event itself is empty: the call alone makes the floating bar look at which window is in
  // front.
  TakeToolBarEvent({});  // in its own loop
  EXPECT_FALSE(IsWindowVisible(floating));
  DisposeWindow(dialog);
  SelectWindow(window->GetWindowRef());
  Serve();
  EXPECT_TRUE(IsWindowVisible(floating));
}

TEST_F(BarDockTest, ABarThatFloatsGoesBackToItsPlace) {
  for (const bool isMoved : {false, true}) {
    // The second round leaves from the left side, the first from the top.
    if (isMoved) Drag(Bar(1), 5, 150);
    const VRect first = PlaceOf(Bar(1)), second = PlaceOf(Bar(2));
    Drag(Bar(1), 480, 200);
    ASSERT_TRUE(Bar(1).IsFloating());
    // In the first round the place to return to must also survive a new tool, which opens with the
    // bar floating.
    if (!isMoved) Reopen();
    Bar(1).HandleMessage(tool, kDockBarCommand, 0);
    EXPECT_EQ(PlaceOf(Bar(1)), first) << isMoved;
    EXPECT_EQ(PlaceOf(Bar(2)), second) << isMoved;
  }
}

TEST_F(BarDockTest, HiddenBarsComeBackByTheDialog) {
  Bar(2).HandleMessage(tool, kHideBarCommand, 0);
  EXPECT_FALSE(Bar(2).IsVisible());
  Reopen();
  EXPECT_FALSE(Bar(2).IsVisible());
  EXPECT_TRUE(Bar(1).IsVisible());

  // Takes the place of the dialog. It gets hidden bars too, ticks the last one and returns true,
  // as if the user had confirmed; exchange also checks that it was not ticked before.
  gBarChoice.Run = [](std::vector<BarChoice>& bars) {
    EXPECT_EQ(bars.size(), 2u);
    EXPECT_EQ(bars.back().name.View(), "Two");
    EXPECT_FALSE(std::exchange(bars.back().isShown, true));
    return true;
  };
  Bar(1).HandleMessage(tool, kToolBarsCommand, 0);
  EXPECT_TRUE(Bar(2).IsVisible());

  // Also when no bar is left on which the user could click.
  for (const int32_t id : {1, 2}) Bar(id).HandleMessage(tool, kHideBarCommand, 0);
  // The content passes the command on to the dock. The replaced dialog is still in place and shows
  // bar 2 again, while bar 1 stays hidden.
  tool->GetContentView()->HandleMessage(tool, kToolBarsCommand, 0);
  EXPECT_TRUE(Bar(2).IsVisible());
}

// Whatever the user does, each bar is somewhere, and the content has what they leave.
TEST_F(BarDockTest, NoBarIsLost) {
  // A fixed seed, so that a step that fails can be repeated.
  std::mt19937 random(7);
  const auto below = [&](int end) { return static_cast<int16_t>(random() % end); };
  for (int step = 0; step < 60; ++step) {
    // Fetched in every step, since the one before may have reopened the tool.
    VToolBar& bar = Bar(1 + below(2));
    switch (below(6)) {
      case 0: bar.HandleMessage(tool, kHideBarCommand, 0); break;
      case 1: bar.HandleMessage(tool, kDockBarCommand, 0); break;
      // From nothing up to larger than the window.
      case 2: tool->SetSize(below(500), below(400), Redraw::kLater); break;
      case 3: Reopen(); break;
      default:
        // Two of the six numbers end here, so a third of the steps try to drag. A floating bar is
        // left out, as Drag counts from the window of the tool.
        if (bar.IsVisible() && !bar.IsFloating()) Drag(bar, below(600), below(400));
    }
    for (const int32_t id : {1, 2}) {
      VToolBar& placed = Bar(id);
      if (!placed.IsVisible() || placed.IsFloating()) continue;
      // Holds even when the tool has shrunk to no size.
      EXPECT_FALSE(PlaceOf(placed).IsEmpty()) << step;
      VRect covered = PlaceOf(placed);
      EXPECT_TRUE(covered.Intersect(PlaceOf(*tool->GetContentView())).IsEmpty()) << step;
    }
  }
}

// --- From resources ---

constexpr char kBars[] = R"(dock 300 {
  menus 301 "Menus" top grip close { menu 100 title "File" opens 310 }
  bar 302 "Text" top grip {
    field 100 width 60 integer
    group 101 { button 102 title "Left"  button 103 title "Right" }
    gap
    list 104 width 50 texts rows 3 { "One" "Two" }
    button 999 title "Nobody"
    custom 'MINE' 3
  }
  bar 305 "Hidden" left hidden grip { colour 100 width 30  state 100 { 0 128  1 129 } }
  status 303 { text 100 width 200  text 101 width 100  right  text 104 width 80 }
})";

// Takes its bars from the dock resource 300 and remembers the last command it got.
class LoadedTool final : public VBarDock {
 public:
  explicit LoadedTool(VView* parent) : VBarDock(parent) {
    // 999 is left out on purpose: the button with that number must turn out inactive.
    for (const int32_t number : {VMenuToolBar::kCloseCommand, 100, 101, 102, 103, 104})
      commands.CreateCommand(number, VStr<7>("Do"));
    SetContentView(new VFrame(this));
    SetSize(400, 300, Redraw::kLater);
    LoadToolBars(*VEngine::GetHostResFile(), 300);
  }
  VCommand* GetCommand(int32_t number) override { return commands.GetCommand(number); }
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override {
    // What is recorded here counts as done and does not reach VBarDock, which has to see its own
    // commands, such as the one for hiding.
    if (message > 0 && message < kHideBarCommand) last = message;
    if (message >= 100) last = message;
    return last == message || VBarDock::HandleMessage(sender, message, parameter);
  }
  bool AddBarItem(VToolBar& bar, int32_t kind, int16_t id) override {
    // False tells the loader that the kind is unknown. For the known one the number sets the
    // width: 3 gives 30.
    if (kind != int32_t{"MINE"_4}) return false;
    const VRect bounds(0, 0, 10 * id, 20);
    new VFrame(&bar, &bounds);
    return true;
  }

  VCommandMgr commands;
  int32_t last = 0;
};

ResFile CompiledBars() {
  const std::string source = TestHomeFolder() + "/bars.rtx", made = TestHomeFolder() + "/bars.rsrc";
  // The temporary stream closes at the end of the statement, so the text is on disk before the
  // compiler reads it.
  std::ofstream(source) << kBars;
  // rescomp is expected in the folder of the running test, which Linux tells by this link.
  const std::string tools = std::filesystem::read_symlink("/proc/self/exe").parent_path();
  ResFile file;
  EXPECT_EQ(std::system(("'" + tools + "/rescomp' -o " + made + " " + source).c_str()), 0);
  EXPECT_EQ(ReadResFile(ReadTestFile(made), file), 0);
  return file;
}

// Each cut at the length, or whole.
void AddBarResources(const ResFile& file, size_t length = SIZE_MAX) {
  for (const Resource& resource : file.resources) {
    // Tests add the same types and numbers again and again; the old one must go first, or it could
    // be found instead of the new.
    if (const Handle old = GetResource(resource.type, resource.id)) RemoveResource(old);
    const std::string data = resource.data.substr(0, length);
    AddResource(NewHandleOf(data.data(), data.size()), resource.type, resource.id, nullptr);
  }
}

TEST_F(BarDockTest, ResourcesDescribeBars) {
  // The tool from SetUp fills the same window and would be in the way of the clicks.
  DestroyFrame(tool);
  AddBarResources(CompiledBars());
  auto* loaded = new LoadedTool(window.get());
  Serve();
  VToolBar &menus = *loaded->FindToolBar(301), &text = *loaded->FindToolBar(302);
  EXPECT_EQ(PlaceOf(menus).GetWidth(), 400);
  EXPECT_EQ(PlaceOf(text).GetY(), PlaceOf(menus).GetBottom());
  EXPECT_FALSE(loaded->FindToolBar(305)->IsVisible());
  // In order: grip, field, the two buttons of the group, gap, list, the button 999 and the custom
  // frame. The indexes below follow from this.
  ASSERT_EQ(text.GetChildren().size(), 8u) << "with the grip";
  EXPECT_EQ(text.GetChildren().back()->GetWidth(), 30);
  EXPECT_FALSE(text.GetChildren()[6]->IsActive()) << "nobody does its command";

  const auto click = [&](VFrame& frame) {
    const VRect place = PlaceOf(frame);
    UiClick(window->GetWindowRef(),
            {static_cast<int16_t>(place.GetY() + 5), static_cast<int16_t>(place.GetX() + 5)});
    Serve();
  };
  click(*text.GetChildren()[3]);
  EXPECT_EQ(loaded->last, 101);
  // A group sends its own number, 101, and the value of that command is the button chosen, "Right"
  // with 103.
  EXPECT_EQ(loaded->GetCommand(101)->GetLong(), 103);
  click(*menus.GetChildren().back());
  EXPECT_EQ(loaded->last, VMenuToolBar::kCloseCommand);
  EXPECT_EQ(PlaceOf(*menus.GetChildren().back()).GetRight(), 396);

  VText shown;
  loaded->GetCommand(104)->GetValueInto(shown);
  EXPECT_EQ(shown.CompareNoWildcard(VStr<7>("One"), true), 0) << "the first choice";

  static int32_t rowsOfList;
  // Takes the place of the open list, so the test sees how many rows were asked for and nothing
  // waits for a choice.
  gDropLists.Run = [](WindowRef, const Rect&, const DropListRows& rows) {
    rowsOfList = rows.shown;
    return 0;
  };
  click(*text.GetChildren()[5]);
  EXPECT_EQ(rowsOfList, 3);
  rowsOfList = 0;
  const VRect list = PlaceOf(*text.GetChildren()[5]);
  UiClick(window->GetWindowRef(),
          {static_cast<int16_t>(list.GetY() + 5), static_cast<int16_t>(list.GetX() + 5)}, 0, 1, 2);
  Serve();
  EXPECT_EQ(rowsOfList, 0) << "the other button is for the menu of the bar";

  const VRect content = PlaceOf(*loaded->GetContentView());
  EXPECT_EQ(content.GetBottom(), 300 - 23) << "the status bar";
  // Of 250, the text at the right takes 80 and ends 4 before the edge, so it starts at 166. The
  // first text needs 200 and is not shown.
  loaded->SetSize(250, 300, Redraw::kLater);
  const std::vector<VFrame*> all = loaded->GetChildren();
  const auto status = std::ranges::find(all, 303, &VFrame::GetID);
  ASSERT_NE(status, all.end());
  const std::vector<VFrame*>& texts = static_cast<VView*>(*status)->GetChildren();
  EXPECT_FALSE(texts[0]->IsShown()) << "there is no room";
  EXPECT_EQ(PlaceOf(*texts[2]).GetRight(), 246);
}

// Its editor belongs to the window that the bar leaves.
TEST_F(BarDockTest, ABarMayMoveWhileAFieldInItIsEdited) {
  DestroyFrame(tool);
  AddBarResources(CompiledBars());
  auto* loaded = new LoadedTool(window.get());
  Serve();
  VToolBar& text = *loaded->FindToolBar(302);
  auto* field = static_cast<VView*>(text.GetChildren()[1]);
  // Out of the window and back into it, because the editor has to be closed in both directions.
  for (const BarSide side : {BarSide::kFloating, BarSide::kTop}) {
    field->RequestFocus();
    EXPECT_EQ(field->GetChildren().size(), 1u) << "the editor";
    loaded->MoveToolBar(text, {side, true, 480, 200});
    EXPECT_EQ(field->GetChildren().size(), 0u);
    Serve();
  }
}

TEST_F(BarDockTest, CutResourcesLeaveTheSoundPart) {
  DestroyFrame(tool);
  const ResFile bars = CompiledBars();
  // Every resource is cut to the same length, from nothing on. From 42 bytes on, bar 302 must be
  // there, though perhaps without its items; a shorter cut must leave it out.
  for (size_t length = 0; length < 120; ++length) {
    AddBarResources(bars, length);
    auto* loaded = new LoadedTool(window.get());
    EXPECT_EQ(loaded->FindToolBar(302) != nullptr, length >= 42) << length;
    // The remains must also stand being laid out and destroyed, not only loaded.
    Serve();
    DestroyFrame(loaded);
  }
}

TEST_F(BarDockTest, DamagedResourcesHarmNobody) {
  DestroyFrame(tool);
  const ResFile bars = CompiledBars();
  std::mt19937 random(3);
  for (int step = 0; step < 100; ++step) {
    // A fresh copy, so that damage does not pile up. Up to three bytes in each resource become 0,
    // 0x7F, 0x80 or 0xFF, the values at which signed and unsigned counts and sizes tip over.
    ResFile damaged = bars;
    for (Resource& resource : damaged.resources)
      for (int bytes = static_cast<int>(random() % 4); bytes > 0; --bytes)
        resource.data[random() % resource.data.size()] =
            std::array{'\0', '\x7F', '\x80', '\xFF'}[random() % 4];
    AddBarResources(damaged);
    // Nothing is compared, since damaged bars may look like anything; the test is passed when
    // loading, serving and destroying come to an end without a crash.
    auto* loaded = new LoadedTool(window.get());
    Serve();
    DestroyFrame(loaded);
  }
}

}  // namespace
}  // namespace zv
