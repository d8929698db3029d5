/*
 * Writes messages into a real window and judges them by its pixels. SetUp opens the window, paints
 * its background and enters it for the current task; WrittenLines then marks each line of 15
 * pixels in which something differs from that background. Where the next text goes carries over
 * from one message to the next, so the steps of a test build on each other.
 */
#include "forms/look/look_drawing.h"
#include "forms/look/look_manager.h"
#include "lang/interp/scheduler/scheduler.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/draw_test.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"
#include "tests/lang/commands/commands_fixture.h"

namespace zv {
namespace {

// In a window of 200 x 100 that a method has opened.
class MessageCommandsTest : public CommandsFixture {
 protected:
  void SetUp() override {
    UiTestStart();
    InstallScheduler();
    const Rect content{100, 100, 200, 300};
    ASSERT_EQ(CreateNewWindow(kDocumentWindow, 0, &content, &fWindow), 0);
    ShowWindow(fWindow);
    SetPortWindowPort(fWindow);
    const Rect all{0, 0, 100, 200};
    CreateLookManager();
    DrawLookObject(all);
    // Must be read after the background is painted and before a message is.
    fBackground = DrawTestPixel(GetWindowPort(fWindow), 0, 0);
    CurrentTaskUser()->currentWindow = fWindow;
    CurrentTaskUser()->windows.push_back({.window = fWindow});
  }
  void TearDown() override {
    CurrentTaskUser()->windows.clear();
    EXPECT_EQ(UiFailure(), "");
  }

  // Whether there is text in each of the six lines that the window has room for.
  std::string WrittenLines() const {
    // Six lines take 90 of the 100 pixels; the rest is not looked at.
    constexpr int kLineHeight = 15;
    std::string lines(6, '.');
    for (int v = 0; v < std::ssize(lines) * kLineHeight; ++v) {
      for (int h = 0; h < 200; ++h) {
        if (DrawTestPixel(GetWindowPort(fWindow), h, v) != fBackground)
          lines[v / kLineHeight] = '#';
      }
    }
    return lines;
  }

  WindowRef fWindow = nullptr;
  uint32_t fBackground = 0;
};

TEST_F(MessageCommandsTest, WriteLineByLine) {
  // The last return only moves on to the third line, which stays empty.
  Run("Message(\"One\"+Character(13)+\"Two\"+Character(13))");
  EXPECT_EQ(WrittenLines(), "##....");
  Run("Message(\"This is so much longer than the window is wide that it goes on below\")");
  EXPECT_EQ(WrittenLines(), "#####.");
  // Writing stands in the fifth line. The first return goes to the sixth and the other four
  // scroll, so the fifth line ends up as the first.
  Run("For(i;1;5)\nMessage(Character(13))\nEnd for");  // scrolls
  EXPECT_EQ(WrittenLines(), "#.....");
  // Lines count from 0, so 2 is the third. The negative column still gives text that can be seen.
  Run("Go to position(-5;2)\nMessage(\"here\")");
  EXPECT_EQ(WrittenLines(), "#.#...");
  // A place far outside ends in the last line.
  Run("Go to position(1000;1000)\nMessage(\"x\")");
  EXPECT_EQ(WrittenLines(), "#.#..#");
}

TEST_F(MessageCommandsTest, ShowMessagesInABoxWithoutAWindowOfTheirOwn) {
  CurrentTaskUser()->windows.clear();
  Run("Message(\"One\")");
  // Whatever differs from the background counts, so the box itself marks lines and not just its
  // text.
  EXPECT_EQ(WrittenLines(), "..####");
}

}  // namespace
}  // namespace zv
