#include "toolbox/controls/bars/bar_dock.h"

#include <random>

#include "tests/toolbox/core/test_resources.h"
#include "tests/toolbox/views/frames/window_fixture.h"
#include "toolbox/controls/bars/bar_choice.h"
#include "toolbox/controls/bars/bar_window.h"
#include "toolbox/controls/bars/tool_bar.h"
#include "toolbox/controls/basic/push_button.h"
#include "toolbox/views/frames/command_manager.h"

namespace zv {
namespace {

constexpr int32_t kCommand = 100;

// Of 400 x 300, with the commands of its bars.
class Tool final : public VBarDock {
 public:
  explicit Tool(VView* parent) : VBarDock(parent) {
    commands.CreateCommand(kCommand, VStr<7>("Do"));
    SetContentView(new VFrame(this));
    for (const int32_t id : {1, 2}) {
      auto* bar = new VToolBar(*this, id, VStr<7>(id == 1 ? "One" : "Two"));
      const VRect bounds(0, 0, 60, 22);
      for (int i = 0; i < 2; ++i) new VPushButton(bar, kCommand, VStr<7>("Do"), {}, &bounds);
      InsertToolBar(*bar);
    }
  }

  VCommand* GetCommand(int32_t number) override { return commands.GetCommand(number); }
  intptr_t HandleMessage(VObject* sender, int32_t message, intptr_t parameter) override {
    heard += message == kCommand;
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

class BarDockTest : public ServedWindowTest {
 protected:
  void SetUp() override {
    OpenTestResources();
    ServedWindowTest::SetUp();
    window->SetSize(400, 300, Redraw::kLater);
    Open();
  }

  void Open() {
    tool = new Tool(window.get());
    tool->SetSize(400, 300, Redraw::kLater);
    Serve();
  }
  void Reopen() {
    DestroyFrame(tool);
    Open();
  }
  VToolBar& Bar(int32_t id) { return *tool->FindToolBar(id); }
  static VRect PlaceOf(VFrame& frame) {
    const FramePlace place = frame.GetPlace();
    return {place.originH, place.originV, place.width, place.height};
  }
  // In the window.
  void Drag(VToolBar& bar, int16_t h, int16_t v) {
    const VRect place = PlaceOf(bar);
    UiDrag({static_cast<int16_t>(105 + place.GetY()), static_cast<int16_t>(105 + place.GetX())},
           {static_cast<int16_t>(100 + v), static_cast<int16_t>(100 + h)});
    Serve();
  }

  Tool* tool = nullptr;
};

TEST_F(BarDockTest, BarsAreDraggedToOtherSidesAndStayThere) {
  EXPECT_EQ(PlaceOf(Bar(1)), VRect(0, 0, 134, 26));
  EXPECT_EQ(PlaceOf(Bar(2)), VRect(135, 0, 134, 26));
  EXPECT_EQ(PlaceOf(*tool->GetContentView()), VRect(0, 26, 400, 274));

  Drag(Bar(1), 5, 150);
  EXPECT_EQ(Bar(1).GetSide(), BarSide::kLeft);
  EXPECT_EQ(PlaceOf(Bar(1)).GetX(), 0);
  EXPECT_EQ(PlaceOf(Bar(2)).GetX(), 0) << "it has moved up";
  EXPECT_EQ(PlaceOf(*tool->GetContentView()), VRect(64, 26, 336, 274));
  Drag(Bar(2), 300, 295);
  EXPECT_EQ(Bar(2).GetSide(), BarSide::kBottom);
  const VRect first = PlaceOf(Bar(1)), second = PlaceOf(Bar(2));
  EXPECT_EQ(second.GetBottom(), 300);

  Reopen();
  EXPECT_EQ(PlaceOf(Bar(1)), first);
  EXPECT_EQ(PlaceOf(Bar(2)), second);
}

TEST_F(BarDockTest, ABarFloatsBesideItsWindow) {
  Drag(Bar(1), 480, 200);
  ASSERT_TRUE(Bar(1).IsFloating());
  const WindowRef floating = Bar(1).GetWindowRef();
  ASSERT_TRUE(IsToolBarWindow(floating));
  EXPECT_EQ(PlaceOf(Bar(2)).GetX(), 0);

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
  Bar(1).HandleMessage(tool, kDockBarCommand, 0);
  EXPECT_EQ(Bar(1).GetSide(), BarSide::kTop);
  EXPECT_FALSE(IsToolBarWindow(Bar(1).GetWindowRef()));
  EXPECT_TRUE(Bar(1).IsVisible());

  Drag(Bar(1), 480, 200);
  const WindowRef last = Bar(1).GetWindowRef();
  tool->goesWithCommand = true;
  click({10, 30}, 1);
  EXPECT_FALSE(IsValidWindowPtr(last));
  EXPECT_EQ(window->GetChildren().size(), 0u) << "the tool is gone, and its bars with it";
}

TEST_F(BarDockTest, HiddenBarsComeBackByTheDialog) {
  Bar(2).HandleMessage(tool, kHideBarCommand, 0);
  EXPECT_FALSE(Bar(2).IsVisible());
  Reopen();
  EXPECT_FALSE(Bar(2).IsVisible());
  EXPECT_TRUE(Bar(1).IsVisible());

  gBarChoice.Run = [](std::vector<BarChoice>& bars) {
    EXPECT_EQ(bars.size(), 2u);
    EXPECT_EQ(bars.back().name.View(), "Two");
    EXPECT_FALSE(std::exchange(bars.back().isShown, true));
    return true;
  };
  Bar(1).HandleMessage(tool, kToolBarsCommand, 0);
  EXPECT_TRUE(Bar(2).IsVisible());
}

// Whatever the user does, each bar is somewhere, and the content has what they leave.
TEST_F(BarDockTest, NoBarIsLost) {
  std::mt19937 random(7);
  const auto below = [&](int end) { return static_cast<int16_t>(random() % end); };
  for (int step = 0; step < 60; ++step) {
    VToolBar& bar = Bar(1 + below(2));
    switch (below(6)) {
      case 0: bar.HandleMessage(tool, kHideBarCommand, 0); break;
      case 1: bar.HandleMessage(tool, kDockBarCommand, 0); break;
      case 2: tool->SetSize(below(500), below(400), Redraw::kLater); break;
      case 3: Reopen(); break;
      default:
        if (bar.IsVisible() && !bar.IsFloating()) Drag(bar, below(600), below(400));
    }
    for (const int32_t id : {1, 2}) {
      VToolBar& placed = Bar(id);
      if (!placed.IsVisible() || placed.IsFloating()) continue;
      EXPECT_FALSE(PlaceOf(placed).IsEmpty()) << step;
      VRect covered = PlaceOf(placed);
      EXPECT_TRUE(covered.Intersect(PlaceOf(*tool->GetContentView())).IsEmpty()) << step;
    }
  }
}

}  // namespace
}  // namespace zv
