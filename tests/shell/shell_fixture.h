// The shell without a database, on a screen that nobody sees.
#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/scheduler.h"
#include "platform/ui/ui_test.h"
#include "shell/install_shell.h"
#include "tests/toolbox/core/test_resources.h"

namespace zv {

class ShellTest : public testing::Test {
 protected:
  void SetUp() override {
    UiTestStart();
    OpenTestResources();
    InstallTaskUsers();
    InstallScheduler();
    InstallShell();
  }
  void TearDown() override { EXPECT_EQ(UiFailure(), ""); }

  // In a process of its own, which has a menu bar and gets events.
  static void InProcess(int32_t kind, std::function<void()> work) {
    InitScheduler();
    ASSERT_NE(StartProcess({.main = std::move(work), .name = "Test", .kind = kind}), 0);
    while (LiveProcessCount() > 0) MainLoop();
  }
};

}  // namespace zv
