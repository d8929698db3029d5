/*
 * Checks how a window draws, routes clicks, keys and mouse moves, passes the focus on, zooms, and
 * shares its WindowRef and its task. Two probe frames lie side by side in a window of 100 by 100
 * and write to one log, which the tests compare with the expected order of calls. Some tests put
 * events through the queue with Serve, others call the window directly. Drawing is checked by
 * reading single pixels from the window's port.
 */
#include "toolbox/views/frames/window.h"

#include <gtest/gtest.h>

#include "platform/draw/draw_port.h"
#include "platform/draw/draw_test.h"
#include "platform/ui/ui_windows.h"
#include "tests/toolbox/views/frames/probe_frame.h"
#include "tests/toolbox/views/frames/window_fixture.h"
#include "toolbox/system/host/task.h"
#include "toolbox/system/host/task_windows.h"

namespace zv {
namespace {

// Fill colours have red in the lowest byte, while Pixel gives it in the highest: kRed, 0x0000FF,
// reads back as 0xFF0000.
constexpr int32_t kRed = 0x0000FF, kGreen = 0x00FF00;

class WindowTest : public ServedWindowTest {
 protected:
  void SetUp() override {
    ServedWindowTest::SetUp();
    // The window is the parent of both frames. They fill its width once it has shrunk from 300 to
    // 100: left covers 0 to 49, right 50 to 99.
    left = new ProbeFrame(window.get(), 'l', log, VRect(0, 0, 50, 100));
    right = new ProbeFrame(window.get(), 'r', log, VRect(50, 0, 50, 100));
    left->color = kRed;
    window->SetSize(100, 100, Redraw::kLater);
  }

  uint32_t Pixel(int h, int v) {
    return DrawTestPixel(GetWindowPort(window->GetWindowRef()), h, v);
  }

  // Members of this class go before those of the base class, so the log would be gone before the
  // window if TearDown did not drop the window first.
  std::string log;
  ProbeFrame* left = nullptr;
  ProbeFrame* right = nullptr;
};

TEST_F(WindowTest, DrawsOnUpdateAndAtOnce) {
  Serve();
  EXPECT_EQ(Pixel(10, 10), 0xFF0000u);
  EXPECT_EQ(Pixel(60, 10), 0x000000u);

  right->color = kGreen;
  // No Serve follows, so the pixel can be green only if Refresh itself has drawn.
  right->Refresh(Redraw::kNow);
  EXPECT_EQ(Pixel(60, 10), 0x00FF00u);
  EXPECT_FALSE(IsWindowUpdatePending(window->GetWindowRef()));

  // While someone holds the painter, kNow can't draw: the old red stays and an update is left
  // pending, which Serve draws after ReleasePainter.
  ASSERT_TRUE(window->GetPainter());
  left->color = kGreen;
  left->Refresh(Redraw::kNow);  // the painter is lent out
  EXPECT_EQ(Pixel(10, 10), 0xFF0000u);
  EXPECT_TRUE(IsWindowUpdatePending(window->GetWindowRef()));
  window->ReleasePainter();
  Serve();
  EXPECT_EQ(Pixel(10, 10), 0x00FF00u);
}

// Who asks for more than the frame itself gets the rest with the next update.
TEST_F(WindowTest, DrawnAtOnceIsOnlyTheFrameItself) {
  Serve();
  right->color = kGreen;
  right->Refresh(Redraw::kLater);
  // The rectangle reaches 50 beyond the left frame, over the right one. Drawing left at once must
  // not use up the update that right still waits for.
  left->RefreshRect(0, 0, 100, 100, Redraw::kNow);
  Serve();
  EXPECT_EQ(Pixel(60, 10), 0x00FF00u);
}

TEST_F(WindowTest, ShowsWhatLiesUnderTransparentFrames) {
  Serve();
  class Dot final : public VFrame {
   public:
    using VFrame::VFrame;
    void Draw(VPainter& painter) override {
      painter.SetFillColor(kGreen);
      painter.PaintRectCoords(0, 0, 4, 4);
    }
  };
  const VRect place(10, 20, 30, 30);
  // The frame covers 10 to 39 across and 20 to 49 down but paints just 4 by 4 of it. So (11,21) is
  // its own green, (20,30) shows the parent through it, and (5,5) lies outside and keeps the old
  // red.
  auto* dot = new Dot(left, &place);
  dot->SetTransparent(true);
  left->color = 0xFF0000;
  dot->Refresh(Redraw::kNow);
  EXPECT_EQ(Pixel(11, 21), 0x00FF00u);
  EXPECT_EQ(Pixel(20, 30), 0x0000FFu);  // the parent's new colour, inside the frame alone
  EXPECT_EQ(Pixel(5, 5), 0xFF0000u);
}

TEST_F(WindowTest, GivesClicksAndKeysToItsFrames) {
  window->LoseFocus(nullptr);
  log.clear();
  // Point takes v before h, so this is 60 across and 30 down. The right frame starts at 50 and
  // sees the click as (10,30).
  UiClick(window->GetWindowRef(), Point{30, 60});
  Serve();
  EXPECT_EQ(log.find("click"), std::string::npos) << log;  // it only activates
  EXPECT_NE(log.find("r:active"), std::string::npos) << log;

  log.clear();
  UiClick(window->GetWindowRef(), Point{30, 60});
  Serve();
  EXPECT_NE(log.find("r:click(10,30)"), std::string::npos) << log;

  left->SetActive(true);
  right->SetActive(true);
  ASSERT_TRUE(left->RequestFocus());
  log.clear();
  UiKey("tab");
  Serve();
  // The focused frame is offered the tab first; as it answers kKeyNotUsed, the window moves the
  // focus on. What follows "r:take" is not compared.
  EXPECT_EQ(log.substr(0, log.find("r:take")), "l:key l:lose ") << log;
  EXPECT_TRUE(right->HasFocus());
}

TEST_F(WindowTest, KeepsTheFocusThatDoesNotResign) {
  right->SetActive(true);
  ASSERT_TRUE(right->RequestFocus());
  right->resigns = false;
  const auto press = [&](int32_t h) {
    log.clear();
    VClic click;
    click.Set(h, 5);
    click.SetPressed(true);
    window->DispatchClick(click);
    return log;
  };
  // The focus is in the right frame, which refuses to resign, so the guard holds back a click on
  // the left one. A click on the focused frame itself still arrives, and without the guard the
  // left one gets its click too.
  EXPECT_EQ(press(10), "");
  EXPECT_EQ(press(60), "r:click(10,5) ");
  window->SetClickGuard(false);
  EXPECT_EQ(press(10), "l:click(10,5) ");
}

TEST_F(WindowTest, GivesTheFocusBackWhenItIsActiveAgain) {
  left->SetActive(true);
  right->SetActive(true);
  // Left is the default, so finding the focus in right at the end shows that the window remembers
  // the last holder rather than falling back to the default.
  left->MakeDefaultFocus();
  right->RequestFocus();
  window->LoseFocus(nullptr);
  EXPECT_FALSE(right->HasFocus());
  window->TakeFocus();
  EXPECT_TRUE(right->HasFocus());
}

TEST_F(WindowTest, FollowsTheMouse) {
  const auto move = [&](int32_t h) {
    log.clear();
    VClic click;
    click.Set(h, 5);
    window->TrackMouseOver(click);
    return log;
  };
  EXPECT_EQ(move(10), "l:enter(10,5) ");
  EXPECT_EQ(move(20), "l:move(20,5) ");
  // The old frame is left before the new one is entered, and coordinates are local: 60 - 50 = 10.
  EXPECT_EQ(move(60), "l:leave r:enter(10,5) ");
  VFrame* hover = nullptr;
  // The answer comes back through the pointer passed as the number parameter.
  window->HandleMessage(window.get(), kQueryHoverFrame, reinterpret_cast<intptr_t>(&hover));
  EXPECT_EQ(hover, right);
  EXPECT_EQ(move(-1), "r:leave ");
  move(60);
  // Right is under the mouse when it goes. The next move must not send it a leave call, as the
  // window would then use a destroyed frame.
  DestroyFrame(right);
  EXPECT_EQ(move(10), "l:enter(10,5) ");
}

TEST_F(WindowTest, ZoomsAndKeepsAnOnlyChildAsBigAsItself) {
  // With right gone, left is the only child and must take the window's width: 790 - 10 = 780 when
  // zoomed.
  DestroyFrame(right);
  window->ToggleZoom();
  const FramePlace zoomed = window->GetPlace();
  Rect screen;
  GetAvailableWindowPositioningBounds(nullptr, &screen);
  EXPECT_EQ(zoomed.x, 10);
  EXPECT_EQ(zoomed.y, screen.top + 30);
  EXPECT_EQ(zoomed.x + zoomed.width, 790);
  EXPECT_EQ(zoomed.y + zoomed.height, 590);
  EXPECT_EQ(left->GetWidth(), zoomed.width);
  window->ToggleZoom();
  EXPECT_EQ(window->GetPlace().x, 100);
  EXPECT_EQ(window->GetWidth(), 100);
}

TEST_F(WindowTest, IsFoundByTheNewestOfSeveral) {
  const WindowRef reference = window->GetWindowRef();
  {
    // A second VWindow on the same WindowRef hides the first from GetOwnerWindow while it lives.
    // It does not own the window, so SetSize has no effect and its end leaves the reference valid;
    // the end of the first one disposes of it.
    VWindow around(nullptr, reference);
    EXPECT_EQ(VWindow::GetOwnerWindow(reference), &around);
    EXPECT_EQ(around.GetWidth(), 100);
    around.SetSize(500, 500, Redraw::kLater);  // not its own
    EXPECT_EQ(around.GetWidth(), 100);
  }
  EXPECT_TRUE(IsValidWindowPtr(reference));
  EXPECT_EQ(VWindow::GetOwnerWindow(reference), window.get());
  window.reset();
  EXPECT_FALSE(IsValidWindowPtr(reference));
}

TEST_F(WindowTest, IsServedByItsTask) {
  InstallWindows();
  VStr<15> name;
  VTask task(nullptr, name);
  window->SetTask(&task);
  EXPECT_TRUE(task.HasWindow(window.get()));
  VWindow other(nullptr, ToolboxWindow::kDocument);
  other.SetSize(50, 50, Redraw::kLater);
  other.SetVisible(true);
  const auto served = gTaskWindows.EventsOf(task);
  // The loop below runs until no update event is left. The update of the other window, which is
  // not given to the task, must therefore be cleared as well, or the same event would keep coming.
  EventRecord event;
  while (WaitNextEvent(EventMaskOf(kUpdateEvent), &event, 10, nullptr)) served->Handle(event);
  EXPECT_EQ(Pixel(10, 10), 0xFF0000u);
  EXPECT_FALSE(IsWindowUpdatePending(other.GetWindowRef()));  // nobody of the task draws it
  window.reset();
  EXPECT_TRUE(task.GetWindows().empty());
}

TEST_F(WindowTest, ClosesWhenItsOwnerIsAsked) {
  struct Owner final : MessageTarget {
    int32_t message = 0;
    intptr_t HandleMessage(VObject*, int32_t number, intptr_t) override {
      message = number;
      return 1;
    }
    VCommand* GetCommand(int32_t) override { return nullptr; }
  } owner;
  VWindow owned(&owner, window->GetWindowRef());
  // The window around left was made without an owner and the answer is 0, while owned passes the
  // request to its owner and returns what that answers, here 1.
  EXPECT_EQ(left->HandleMessage(left, kCloseRequest, 0), 0);
  EXPECT_EQ(owned.HandleMessage(&owned, kCloseRequest, 0), 1);
  EXPECT_EQ(owner.message, kCloseRequest);
}

}  // namespace
}  // namespace zv
