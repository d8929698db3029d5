// A headless screen, the real scheduler, and processes whose main functions the test writes.
#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/scheduler.h"
#include "lang/interp/scheduler/window_table.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"

namespace zv {

// A derived SetUp must call this one before it starts a process or shows a window.
class SchedulerTest : public testing::Test {
 protected:
  void SetUp() override {
    UiTestStart();
    InstallTaskUsers();
    InstallScheduler();
    InitScheduler();
  }
  void TearDown() override {
    // Comes before the question for failures, so that those of the disposal count too.
    DisposeProcessTables();
    EXPECT_EQ(UiFailure(), "");
  }

  static ProcessNumber Start(std::function<void()> main) {
    return StartProcess({.main = std::move(main), .name = "test"});
  }

  static void Pass(int times = 1) {
    while (times-- > 0) MainLoop();
  }
  // At most ten seconds.
  static bool PassUntil(const std::function<bool()>& condition) {
    // A tick is a sixtieth of a second.
    const uint32_t end = TickCount() + 600;
    while (!condition() && TickCount() < end) MainLoop();
    // Asked once more, since the last turn before the deadline may have fulfilled it.
    return condition();
  }

  // The content runs top, left, bottom, right, so the window is 300 wide and 200 high.
  static WindowRef ShowWindowOf(ProcessNumber process, Rect content = {100, 100, 300, 400},
                                uint32_t windowClass = kDocumentWindow) {
    WindowRef window = nullptr;
    EXPECT_EQ(CreateNewWindow(windowClass, kWindowCloseBox, &content, &window), 0);
    // The owner is registered before the window is shown, as showing it already causes events.
    RegisterWindow(window, process);
    ShowProcessWindow(window);
    return window;
  }
};

}  // namespace zv
