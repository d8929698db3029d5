/*
 * Checks that windows a process has opened are closed from the newest down to a given level, and
 * that the window beneath then becomes the current one. The fixture adopts the test as a process
 * with a main window at level 0 and three more windows at levels 1 to 3, and its Close hook notes
 * each window before disposing of it.
 */
#include "lang/interp/values/process_windows.h"

#include <gtest/gtest.h>

#include "lang/interp/process/process_start.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/window_host.h"

namespace zv {
namespace {

std::vector<WindowRef> gClosed;

class ProcessWindowsTest : public testing::Test {
 protected:
  ProcessWindowsTest() {
    UiTestStart();
    AdoptProcess("test", kApplicationProcess);
    gWindowHost.Close = [](WindowRef window) {
      gClosed.push_back(window);
      DisposeWindow(window);
    };
    User().windowBefore = fMain = NewWindow();
    for (int i = 0; i < 3; ++i) {
      User().currentWindow = fWindows[i] = NewWindow();
      User().windows.push_back({.window = fWindows[i]});
    }
  }

  static TaskUser& User() { return *CurrentTaskUser(); }
  static WindowRef NewWindow() {
    const Rect bounds{50, 50, 100, 100};
    WindowRef window = nullptr;
    CreateNewWindow(kDocumentWindow, 0, &bounds, &window);
    return window;
  }

  WindowRef fMain, fWindows[3];
};

TEST_F(ProcessWindowsTest, CloseDownToALevel) {
  EXPECT_EQ(FindProcessWindowIndex(fWindows[1]), 2);
  EXPECT_EQ(FindProcessWindowIndex(fMain), 0);
  // Level 3 is fWindows[2], so the level named is closed too.
  CloseProcessWindowsDownTo(3);
  EXPECT_EQ(gClosed, std::vector({fWindows[2]}));
  EXPECT_EQ(User().currentWindow, fWindows[1]);
  // A level below 1 spares the main window all the same.
  CloseProcessWindowsDownTo(-5);
  EXPECT_EQ(gClosed, std::vector({fWindows[2], fWindows[1], fWindows[0]}));
  EXPECT_EQ(User().currentWindow, fMain);
}

TEST_F(ProcessWindowsTest, StayWhileAFormUsesTheTopOne) {
  // A single lock keeps all three windows open.
  User().windowLocks = 1;
  CloseProcessWindowsDownTo(1);
  EXPECT_TRUE(gClosed.empty());
}

}  // namespace
}  // namespace zv
