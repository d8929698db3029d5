/*
 * Checks named semaphores: who gets one next, what ends a wait and how names compare. SetSemaphore
 * answers false once the caller has the semaphore and true when it didn't get it in time, while
 * TestSemaphore gives the holder's number or 0. A semaphore goes when its process ends, so holders
 * stay alive in SleepUntil until the test sets a flag.
 */
#include "lang/interp/scheduler/semaphores.h"

#include "tests/lang/interp/scheduler/scheduler_fixture.h"

namespace zv {
namespace {

class SemaphoresTest : public SchedulerTest {
 protected:
  void SetUp() override {
    SchedulerTest::SetUp();
    // Set after the base class has done its setup, so that this function is the one in force when
    // processes end.
    gProcessHost.CloseContext = [](ProcessNumber process) {
      RunProcessEndSteps(kReleaseListsStep, process);
      ProcessHost::ReleaseAll(process);
    };
  }

  // Takes it, does the work, and ends with it.
  ProcessNumber Hold(PView name, const bool& until) {
    // The flag is captured by reference, so it has to outlive the process.
    return Start([name, &until] {
      EXPECT_FALSE(SetSemaphore(name));
      SleepUntil([&] { return until; });
    });
  }
  // Busy processes would keep the clock of the tests from going on.
  static void SleepUntil(const Condition& condition) {
    // MustStop lets a process that is being killed leave, even when its flag stays false for good.
    while (!condition() && !gProcesses.MustStop()) {
      DelayProcess(GetCurrentProcessNumber(), 1);
      Yield();
    }
  }
  // Differs from the answers 0 and 1, so a test can tell a call that hasn't returned from one that
  // has.
  static constexpr int kStillWaits = -1;
};

TEST_F(SemaphoresTest, GoToWhoWaitedLongest) {
  bool isReleased = false;
  std::string order;
  Start([&] {
    EXPECT_FALSE(SetSemaphore("$printer"));
    EXPECT_FALSE(SetSemaphore("$printer"));  // as often as it likes
    SleepUntil([&] { return isReleased; });
    // One clear is enough after two sets. The process then lives on until all three are served,
    // which shows that the clear and not its end passed the semaphore on.
    ClearSemaphore("$printer");
    SleepUntil([&] { return order.size() == 3; });
  });
  for (const char letter : {'a', 'b', 'c'}) {
    Start([&order, letter] {
      // Without a time to wait the call fails at once; with 600 ticks it joins the line.
      EXPECT_TRUE(SetSemaphore("$printer"));
      EXPECT_FALSE(SetSemaphore("$printer", 600));
      order += letter;
      ClearSemaphore("$printer");
    });
  }
  Pass(5);
  EXPECT_EQ(order, "");
  isReleased = true;
  EXPECT_TRUE(PassUntil([&] { return order.size() == 3; }));
  EXPECT_EQ(order, "abc");
  EXPECT_EQ(TestSemaphore("$printer"), 0);
}

TEST_F(SemaphoresTest, EndWithTheirProcess) {
  bool mayEnd = false;
  int answer = kStillWaits;
  const ProcessNumber holder = Hold("$a", mayEnd);
  EXPECT_EQ(TestSemaphore("$a"), holder);
  EXPECT_EQ(TestSemaphore("$A"), 0);
  Start([&] {
    ClearSemaphore("$a");  // it isn't this one's
    answer = SetSemaphore("$a", 6000);
  });
  Pass(5);
  EXPECT_EQ(answer, kStillWaits);
  mayEnd = true;
  EXPECT_TRUE(PassUntil([&] { return answer != kStillWaits; }));
  EXPECT_EQ(answer, 0) << "who waited has it now";
  EXPECT_EQ(TestSemaphore("$a"), 0);
}

TEST_F(SemaphoresTest, AreGivenUpWhenTheTimeIsOver) {
  const bool never = false;
  Hold("$a", never);
  int answer = kStillWaits;
  uint32_t waited = 0;
  Start([&] {
    const uint32_t start = TickCount();
    answer = SetSemaphore("$a", 60);
    waited = TickCount() - start;
  });
  EXPECT_TRUE(PassUntil([&] { return answer != kStillWaits; }));
  EXPECT_EQ(answer, 1);
  // The wait may end a little late, as the process needs a turn to notice, but not early.
  EXPECT_GE(waited, 60u);
  EXPECT_LE(waited, 70u);
}

// A process that is killed while it waits is no longer in the line.
TEST_F(SemaphoresTest, SkipWaitersThatHaveEnded) {
  bool isReleased = false, isDone = false;
  Start([&] {
    EXPECT_FALSE(SetSemaphore("$a"));
    SleepUntil([&] { return isReleased; });
    ClearSemaphore("$a");
    SleepUntil([&] { return isDone; });
  });
  // It asks before the next process and so stands first in line. If its place outlived it, the
  // semaphore would go to a dead process and isDone would stay false.
  const ProcessNumber waiter = Start([] { EXPECT_TRUE(SetSemaphore("$a", 6000)); });
  Start([&] { isDone = !SetSemaphore("$a", 6000); });
  Pass(3);
  KillProcess(waiter);
  Pass(3);
  isReleased = true;
  EXPECT_TRUE(PassUntil([&] { return isDone; }));
}

TEST_F(SemaphoresTest, KnowTheFirstCharactersOfTheirNames) {
  const bool never = false;
  const std::string name = "$" + std::string(40, 'x');
  const ProcessNumber holder = Hold(name, never);
  // The name has 41 characters, of which the first 31 count. A name of 30 is a different one.
  EXPECT_EQ(TestSemaphore(name.substr(0, 31)), holder);
  EXPECT_EQ(TestSemaphore(name.substr(0, 30)), 0);
}

}  // namespace
}  // namespace zv
