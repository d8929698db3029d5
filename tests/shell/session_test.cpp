/*
 * Checks how the end of a session stops its processes and in what order files and windows close.
 * SetUp registers two closing steps and starts an application process that runs until
 * gSession.mayProcessEnd is set; cases add a process that obeys a stop or one that doesn't. The
 * steps, and the processes that end by themselves, write to gLog, so its text gives the order.
 */
#include "shell/session.h"

#include <utility>

#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/tokens/command_enabler.h"
#include "net/link/database_steps.h"
#include "platform/base/clock.h"
#include "tests/shell/shell_fixture.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

std::string gLog;

class ShutDown : public ShellTest {
 protected:
  void SetUp() override {
    ShellTest::SetUp();
    InitScheduler();
    AtDatabaseClose(kCloseExternalWindows, [](bool) { gLog += "windows "; });
    AtDatabaseClose(kCloseStructureFiles, [](bool ends) { gLog += ends ? "end" : "again"; });
    StartProcess({.main =
                      [] {
                        while (!gSession.mayProcessEnd) gProcesses.Yield();
                        gLog += "application ";
                      },
                  .kind = kApplicationProcess});
  }

  static ProcessNumber StartObedient() {
    return StartProcess({.main = [] {
      while (!gProcesses.MustStop()) {
        // MustStop is asked only between these long delays, so a stop has to cut the delay short.
        DelayProcess(GetCurrentProcessNumber(), 10000);
        gProcesses.Yield();
      }
      gLog += "other ";
    }});
  }
  static ProcessNumber StartStubborn() {
    return StartProcess({.main = [] {
      for (;;) {
        // Never asks MustStop, but moves the clock on, so that a wait for its end can run out.
        TestAdvance(1);
        gProcesses.Yield();
      }
    }});
  }
};

TEST_F(ShutDown, EndsTheApplicationProcessLastAndForgetsWhatMethodsLeft) {
  StartObedient();
  InterprocessVariables().CreateVariable("left");
  gSettings.century = 20;
  // Keeps the tolerance from before, which the shutdown has to bring back.
  const double tolerance = std::exchange(gSettings.realTolerance, 0.001);
  GetFormulaCommandEnabler().SetTable({{PStr<255>("Delete")}});
  ReopenSession();
  ShutDownSession(true);
  EXPECT_EQ(gLog, "windows other application again");
  EXPECT_EQ(LiveProcessCount(), 0);
  EXPECT_FALSE(InterprocessVariables().FindVariableEntry("left"));
  EXPECT_EQ(gSettings.century, 0);
  EXPECT_EQ(gSettings.realTolerance, tolerance);
  EXPECT_FALSE(GetFormulaCommandEnabler().IsRoutineListed("Delete")) << "another one has the name";
}

TEST_F(ShutDown, CutsOffWhatDoesNotStopAndThenOpensNoOtherDatabase) {
  StartStubborn();
  ReopenSession();
  const uint32_t start = TickCount();
  ShutDownSession(true);
  EXPECT_GE(TickCount() - start, 780u);
  // Neither process logs its end, because both are cut off. The request to reopen is dropped as
  // well, so the files close with "end" instead of "again".
  EXPECT_EQ(gLog, "windows end");
  EXPECT_EQ(LiveProcessCount(), 0);
  EXPECT_FALSE(gSession.reopenRequested);
}

TEST_F(ShutDown, WithoutAServerOnlyClosesFiles) {
  StartObedient();
  ShutDownSession(false);
  // Without a server the step for the windows isn't run, and the processes go without their last
  // words.
  EXPECT_EQ(gLog, "end");
  EXPECT_EQ(LiveProcessCount(), 0);
}

TEST_F(ShutDown, AMethodThatEndsWithoutAnEventLoopLeavesAQuitToTheApplication) {
  const ProcessNumber method = StartProcess({.main = [] { gProcesses.Yield(); }});
  PostProcessMessage(method, kQuitMessage);
  while (IsProcessInUse(method)) MainLoop();
  // The method never took the message, so it is handed on when its process ends.
  EXPECT_TRUE(HasProcessMessage(kQuitMessage, kApplicationProcessNumber));
  ShutDownSession(true);
}

TEST_F(ShutDown, SingleProcessesStopOrAreStopped) {
  for (const ProcessNumber process : {StartObedient(), StartStubborn()}) {
    StopProcessAndWait(process);
    EXPECT_FALSE(GetTaskUser(process));
    CloseProcessContext(process);
  }
  EXPECT_EQ(gLog, "other ");
  // The one left is the application process from SetUp.
  EXPECT_EQ(LiveProcessCount(), 1);
  ShutDownSession(true);
}

}  // namespace
}  // namespace zv
