/*
 * Drives the scheduler from the main program and checks turn order, globals, waits, exclusive use,
 * sleeping and tick counts. A process runs inside Start until it first yields or waits, and its
 * later slices come from Pass or MainLoop. The process bodies here capture nothing, so they share
 * results with the test through static variables. Those keep their values between runs, which is
 * why several tests reset them first.
 */
#include "lang/interp/scheduler/scheduler.h"

#include "lang/interp/scheduler/exclusive_section.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/scheduler_settings.h"
#include "platform/draw/draw_port.h"
#include "tests/lang/interp/scheduler/scheduler_fixture.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

void YieldForEver() {
  for (;;) Yield();
}

TEST_F(SchedulerTest, ProcessesCreateOthersAndEndByThemselves) {
  static std::vector<int> order;
  static ProcessNumber inner = 0;
  // A Start made inside a process runs the new one up to its Yield, and the creator goes on in the
  // next pass. There the outer one pushes 3 and ends before the inner one pushes 4.
  const ProcessNumber outer = Start([] {
    order.push_back(1);
    inner = Start([] {
      order.push_back(2);
      Yield();
      order.push_back(4);
    });
    order.push_back(3);
  });
  EXPECT_EQ(order, std::vector({1, 2}));  // the outer one waits for its next turn
  EXPECT_TRUE(IsProcessInUse(outer));
  Pass();
  EXPECT_EQ(order, std::vector({1, 2, 3, 4}));
  EXPECT_EQ(inner, 2);
  EXPECT_EQ(GetProcessState(outer), kProcessIsFree);
  EXPECT_EQ(GetTaskUser(outer), nullptr);

  // One that ends in its first slice leaves its number behind.
  const ProcessNumber brief = Start([] {});
  EXPECT_EQ(brief, 1);
  EXPECT_EQ(GetProcessState(brief), kProcessIsFree);
  // Number 1 is given out again as soon as its process has ended, so a number kept beyond that may
  // name a different process.
  EXPECT_EQ(Start(YieldForEver), brief);
  EXPECT_EQ(GetProcessState(77), kNoProcessNumber);
}

TEST_F(SchedulerTest, EachProcessHasItsOwnGlobals) {
  const CGrafPtr port = CreateNewPort();
  const StPort ofMainProgram(port);
  // Starts as the port and not as null, so the check for null below proves that the process ran on
  // and read its own port.
  static CGrafPtr seen = port;
  static OSErr error = 0;
  Start([] {
    SetPort(nullptr);
    LastError = -7;
    Yield();
    GetPort(&seen);
    error = LastError;
  });
  EXPECT_EQ(LastError, 0);
  CGrafPtr current = nullptr;
  GetPort(&current);
  EXPECT_EQ(current, port);
  Pass();
  EXPECT_EQ(seen, nullptr);
  EXPECT_EQ(error, -7);
  SetPort(nullptr);
  DisposePort(port);
}

TEST_F(SchedulerTest, WaitsEndWhenTheirConditionHolds) {
  // Static because the functions in the table and the process body capture nothing. The word and
  // the flag are set back to 1 for each case.
  static int32_t ioWord;
  static int16_t flag;
  static int turns;
  struct {
    const char* name;
    void (*prepare)();
    void (*fulfil)();
    ProcessState state;
  } const cases[] = {
      {"io", [] { gProcesses.SetIOWaitWord(&ioWord); }, [] { ioWord = -3; }, kProcessWaitsForIO},
      {"flag", [] { SetProcessWaitWord(&flag); }, [] { CompleteProcessIOWait(1, 0, &flag); },
       kProcessWaitsForFlag},
      {"delay", [] { DelayProcess(GetCurrentProcessNumber(), 100); }, [] { TestAdvance(101); },
       kProcessIsDelayed},
      {"pause", [] { PauseProcess(GetCurrentProcessNumber()); }, [] { ResumeProcess(1); },
       kProcessIsPaused},
      {"stop", [] { gProcesses.SetIOWaitWord(&ioWord); }, [] { gProcesses.RequestStop(1); },
       kProcessWaitsForIO},
      {"quit", [] { PauseProcess(GetCurrentProcessNumber()); }, [] { SetQuitting(true); },
       kProcessIsPaused},
  };
  // The struct of the cases has no name, so its pointer type is taken from the array. The auto of
  // the next line drops the outer const, which lets running point to one case after the other.
  static const decltype(&cases[0]) noCase = nullptr;
  static auto running = noCase;
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    ioWord = 1;
    flag = 1;
    turns = 0;
    running = &test;
    // The cases name process 1 directly. That works only if the process of the case before has
    // ended and given its number back.
    ASSERT_EQ(Start([] {
                running->prepare();
                Yield();
                ++turns;
              }),
              1);
    EXPECT_EQ(GetProcessState(1), test.state);
    EXPECT_FALSE(AnyProcessReady());
    Pass(3);
    EXPECT_EQ(turns, 0);
    // For "stop" and "quit" the awaited condition stays unmet: the word remains 1 and nobody
    // resumes the process. The request alone has to wake it.
    test.fulfil();
    Pass();
    EXPECT_EQ(turns, 1);
    // Quitting concerns the whole scheduler and not one process, so it would end the waits of
    // later cases too.
    SetQuitting(false);
  }
}

TEST_F(SchedulerTest, ResumingCanLeaveTheDelay) {
  Start(YieldForEver);
  DelayProcess(1, 1000);
  PauseProcess(1);
  // With kStay only the pause ends and the 1000 ticks still count. The plain call below ends the
  // delay as well.
  ResumeProcess(1, Delays::kStay);
  EXPECT_EQ(GetProcessState(1), kProcessIsDelayed);
  ResumeProcess(1);
  EXPECT_EQ(GetProcessState(1), kProcessRuns);
}

TEST_F(SchedulerTest, DelaysHoldBehindTheAnswerOfTheServer) {
  static int32_t ioWord;
  static int turns;
  ioWord = 1;
  turns = 0;
  Start([] {
    gProcesses.SetIOWaitWord(&ioWord);
    Yield();
    gProcesses.SetIOWaitWord(nullptr);
    for (;; ++turns) Yield();
  });
  DelayProcess(1, 100);
  // A word of 0 ends the wait for I/O, but the delay of 100 ticks is a second condition. Three
  // passes change nothing until the clock has gone on by 101.
  ioWord = 0;
  Pass(3);
  EXPECT_EQ(turns, 0);
  TestAdvance(101);
  Pass();
  EXPECT_EQ(turns, 1);
}

// The holder may die without giving the section back.
TEST_F(SchedulerTest, AnExclusiveProcessRunsAloneForFifteenSeconds) {
  static int turns;
  turns = 0;
  Start([] {
    for (;; Yield()) ++turns;
  });
  const ProcessNumber holder = Start([] {
    gProcesses.SetExclusive(true);
    YieldForEver();
  });
  // Both calls of Start may have let the counter move, so it is cleared once the holder has the
  // section.
  turns = 0;
  Pass(3);
  EXPECT_EQ(turns, 0);
  // At 60 ticks a second, fifteen seconds are 900 ticks, so 901 is just past the limit.
  TestAdvance(901);
  Pass(2);
  EXPECT_GT(turns, 0);
  KillProcess(holder);
  EXPECT_FALSE(gExclusiveSection.IsTaken());
}

// An idle client must leave the processor to others.
TEST_F(SchedulerTest, SleepsWhileAllWaitForEvents) {
  static int turns;
  turns = 0;
  for (int i = 0; i < 3; ++i) {
    Start([] {
      for (EventRecord event;; ++turns) WaitProcessEvent(kEveryEvent, event);
    });
  }
  EXPECT_FALSE(AnyProcessReady());
  const uint32_t start = TickCount();
  int passes = 0;
  // A main loop that didn't sleep would make far more passes than the 60 ticks that go by. The
  // limit of 70 leaves room for a few passes without sleep.
  for (; TickCount() - start < 60; ++passes) MainLoop();
  EXPECT_LE(passes, 70);
  EXPECT_GE(turns, 3 * 50);  // each gets a turn once a tick
  EXPECT_LE(turns, 3 * 62);

  PostProcessMessage(2, "TEST"_4);
  EXPECT_TRUE(AnyProcessReady());
}

TEST_F(SchedulerTest, LoopsLookAroundLessWhileAllIsQuiet) {
  static int turns;
  Start([] {
    for (EventRecord event;; ++turns) ProcGetNextEvent(kEveryEvent, event, kWhileIdle);
  });
  const auto turnsIn = [](uint32_t ticks) {
    turns = 0;
    for (const uint32_t start = TickCount(); TickCount() - start < ticks;) MainLoop();
    return turns;
  };
  // The result is dropped: these 70 ticks only let the quiet begin before anything is counted.
  turnsIn(70);
  const int whileQuiet = turnsIn(170);
  // Between 8 and 11 turns in 170 ticks mean one look about every 15 to 21 ticks. After the mouse
  // moves, 4 turns in 30 ticks mean one at least every 8 or so.
  EXPECT_GE(whileQuiet, 8);
  EXPECT_LE(whileQuiet, 11);
  UiMove({10, 20});
  EXPECT_GE(turnsIn(30), 4) << "the mouse moves";
}

TEST_F(SchedulerTest, NeverRestsWhileAProcessHasWork) {
  Start(YieldForEver);
  Pass();
  const uint32_t start = TickCount();
  for (int pass = 0; pass < 500; ++pass) MainLoop();
  // With a process that is always ready, 500 passes have to fit into a single tick, so one sleep
  // of a few ticks would already show.
  EXPECT_LE(TickCount() - start, 1u);
}

TEST_F(SchedulerTest, CountsTheTicksOfProcesses) {
  Start([] {
    for (;; Yield()) TestAdvance(5);
  });
  EXPECT_EQ(GetProcessTicks(1).total, 5u);
  // The first slice ran inside Start and took 5 ticks. The reset gives the count from before it
  // and leaves the total alone, so one more turn makes 5 since the reset and 10 in all.
  EXPECT_EQ(GetProcessTicks(1, TickCounts::kReset).sinceReset, 5u);
  Pass();
  EXPECT_EQ(GetProcessTicks(1).sinceReset, 5u);
  EXPECT_EQ(GetProcessTicks(1).total, 10u);
}

TEST(SchedulerSettingsTest, RecognisesPresets) {
  for (int16_t preset = 0; preset < 3; ++preset)
    EXPECT_EQ(MatchSchedulerPreset(SchedulerPresetTicks(preset)), preset);
  EXPECT_EQ(MatchSchedulerPreset({1, 2, 3}), kOwnSchedulerPreset);
}

}  // namespace
}  // namespace zv
