/*
 * Checks values that belong to a process, a request or a run, and settings put back when the run
 * that changed them ends. BeginRun and EndRun nest, and the process that gProcesses.Current
 * reports decides whose values are seen. The tests therefore switch gRunning to act as another
 * process and must switch it back before ending the first one's runs.
 */
#include "toolbox/core/run_state.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

namespace zv {
namespace {

ProcessNumber gRunning;
bool gIsVisitors;

// Replaces the two hooks with lambdas reading gRunning and gIsVisitors, so a plain assignment
// changes who is running. SetUp resets both variables because they are globals that outlive a
// test.
class RunStateTest : public testing::Test {
 protected:
  void SetUp() override {
    gRunning = 1;
    gIsVisitors = false;
    gProcesses.Current = [] { return gRunning; };
    gServesVisitor = [] { return gIsVisitors; };
  }
  void TearDown() override { gProcesses = Processes(); }
};

TEST_F(RunStateTest, WhatMethodsSetIsAsBeforeWhenTheirRunEnds) {
  PerRun<std::string> value;
  std::string setting = "of the user";
  *value = "start-up";
  ForThisRun(setting) = "start-up";  // outside of runs: it stays

  BeginRun();  // a form
  *value = "form";
  BeginRun();  // a method, while it is open
  *value = "method";
  // Two changes in one run: the end must bring back start-up, the value before the first change,
  // and not first.
  ForThisRun(setting) = "first";
  ForThisRun(setting) = "second";
  // Process 2 has no open run, so its value is outside of those of process 1 and survives their
  // ends.
  gRunning = 2;
  *value = "other process";
  gRunning = 1;
  EndRun();
  EXPECT_EQ(*value, "form");
  EXPECT_EQ(setting, "start-up");
  EndRun();
  EXPECT_EQ(*value, "start-up");
  gRunning = 2;
  EXPECT_EQ(*value, "other process");
}

TEST_F(RunStateTest, LastChangesArePutBackFirstAndAreNoChangesThemselves) {
  std::string order;
  BeginRun();
  BeginRun();
  PutBackAfterRun(nullptr, [&] { order += "1"; });
  // This action runs first and registers another during the putting back. That one must neither
  // run now nor be left to the outer run, whose end is checked for it.
  PutBackAfterRun(nullptr, [&] {
    order += "2";
    PutBackAfterRun(nullptr, [&] { order += "never"; });
  });
  EndRun();
  EXPECT_EQ(order, "21");
  EndRun();
  EXPECT_EQ(order, "21");
}

TEST_F(RunStateTest, WhatARunKeepsEndsWithTheOneAroundIt) {
  std::string both = "before", inner = "before";
  int opened = 0;
  BeginRun();
  ForThisRun(both) = "outer";
  BeginRun();
  ForThisRun(both) = ForThisRun(inner) = "inner";
  PutBackAfterRun(nullptr, [&, before = opened] { opened = before; });
  opened = 1;
  // Ends the inner run without putting anything back and hands its old values and actions to the
  // outer run, whose EndRun then restores all three variables.
  KeepRun();
  EXPECT_EQ(both + inner, "innerinner");
  ForThisRun(inner) = "later";
  EndRun();
  EXPECT_EQ(both + inner, "beforebefore");
  EXPECT_EQ(opened, 0);

  BeginRun();
  ForThisRun(both) = "start-up";
  // No run is around this one to take over the old value, so the change becomes lasting and the
  // EndRun after it finds nothing to do.
  KeepRun();
  EndRun();  // there is none
  EXPECT_EQ(both, "start-up");
}

TEST_F(RunStateTest, WhatCantBeCopiedIsDropped) {
  // A unique_ptr can't be saved by copying when the run begins to change it, so the value is empty
  // after the run.
  PerRun<std::unique_ptr<int>> value;
  BeginRun();
  *value = std::make_unique<int>(5);
  EndRun();
  EXPECT_FALSE(*value);
}

TEST_F(RunStateTest, NextVisitorFindsNothingOfTheLastOne) {
  PerProcess<int> lasting;
  PerRequest<int> ofRequest;
  PerRun<int> ofRun;
  SharedSetting<int> shared;
  shared.Change() = 1;
  gIsVisitors = true;
  *lasting = *ofRequest = *ofRun = shared.Change() = 2;
  // Process 1 serves a visitor, so its change went to a copy of its own; the common value is still
  // the 1 set before.
  EXPECT_EQ(*shared, 2);
  gRunning = 2;
  EXPECT_EQ(*shared, 1) << "others don't see what a visitor changes";
  gRunning = 1;

  // Ends what belongs to the request: its own value, the run's value and the visitor's copy of the
  // setting, which shows the common 1 again. The value per process stays.
  DestroyRequestValues(1);
  EXPECT_EQ(*lasting, 2);
  EXPECT_EQ(*ofRequest, 0);
  EXPECT_EQ(*ofRun, 0);
  EXPECT_EQ(*shared, 1);
}

}  // namespace
}  // namespace zv
