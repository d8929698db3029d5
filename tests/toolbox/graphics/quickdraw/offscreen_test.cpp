/*
 * Draws a black dot between the begin and end of offscreen drawing and looks in the real port to
 * see when it arrives. A process number that the tests can change stands for the running process,
 * as the offscreen belongs to the process that began it. Begins and ends nest, and the dot reaches
 * the port at the outermost end.
 */
#include "toolbox/graphics/quickdraw/offscreen.h"

#include <gtest/gtest.h>

#include "platform/draw/draw_bits.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "toolbox/core/processes.h"

namespace zv {
namespace {

ProcessNumber gRunning = 0;

constexpr Rect kArea{10, 10, 40, 40}, kDot{20, 20, 22, 22};

class OffscreenTest : public testing::Test {
 protected:
  void SetUp() override {
    gProcesses.Current = [] { return gRunning; };
    const Rect bounds{0, 0, 50, 50};
    ASSERT_EQ(NewGWorld(&port, 32, &bounds, nullptr, nullptr, 0), 0);
    SetPort(port);
    SetOffscreenMode(kOffscreenOn);
  }
  void TearDown() override { DisposeGWorld(port); }

  // Reads the target port itself, so a dot that is still waiting in the offscreen counts as not
  // shown.
  bool IsShown() { return DrawTestPixel(port, kDot.left, kDot.top) == 0; }

  GWorldPtr port = nullptr;
};

TEST_F(OffscreenTest, ShowsEverythingAtTheLastEnd) {
  BeginOffscreenInPort(kArea);
  EXPECT_EQ(GetOffscreenTargetPort(GetCurrentOffscreen()), port);
  BeginOffscreenInPort(kDot);
  PaintRect(&kDot);
  EndOffscreenDrawing();
  EXPECT_FALSE(IsShown());
  EndOffscreenDrawing();
  EXPECT_TRUE(IsShown());
  EXPECT_FALSE(GetCurrentOffscreen());
  // One end more than there were begins has to pass without harm.
  EndOffscreenDrawing();
}

TEST_F(OffscreenTest, DropsWhatIsAbandoned) {
  BeginOffscreenInPort(kArea);
  PaintRect(&kDot);
  AbandonOffscreenDrawing();
  EXPECT_FALSE(IsShown());
}

TEST_F(OffscreenTest, OtherProcessesDrawDirectly) {
  BeginOffscreenInPort(kArea);
  gRunning = 1;
  // The first begin turned drawing away from the port, so the second process has to choose the
  // port again before its own begin.
  SetPort(port);
  BeginOffscreenInPort(kArea);
  EXPECT_FALSE(GetCurrentOffscreen());
  PaintRect(&kDot);
  EXPECT_TRUE(IsShown());
  EndOffscreenDrawing();

  ReleaseProcessClaims(0);  // it ended in the middle of its drawing
  // Process 1 is still running. It gets the offscreen now because the claim of process 0 is gone.
  BeginOffscreenInPort(kArea);
  EXPECT_TRUE(GetCurrentOffscreen());
  EndOffscreenDrawing();
}

TEST_F(OffscreenTest, DrawsDirectlyWhenOffOrWithoutMemory) {
  SetOffscreenMode(kOffscreenOff);
  BeginOffscreenInPort(kArea);
  EXPECT_FALSE(GetCurrentOffscreen());
  EndOffscreenDrawing();
  SetOffscreenMode(kOffscreenOn);
  DrawTestFailWorlds(1);
  BeginOffscreenInPort(kArea);
  PaintRect(&kDot);
  EXPECT_TRUE(IsShown());
  EndOffscreenDrawing();
}

}  // namespace
}  // namespace zv
