/*
 * Checks what belongs to a process: locks, shared counters and values of its own. No real
 * processes run; a test changes gRunning to act as another one, and code that waits calls Yield,
 * where the test lets the others act. Ending a process must give back its claims and destroy its
 * values without touching those of others.
 */
#include "toolbox/core/processes.h"

#include <gtest/gtest.h>

#include <chrono>
#include <string>

#include "platform/base/clock.h"

namespace zv {
namespace {

ProcessNumber gRunning;
bool gMustStop;
std::function<void()> gWhileOthersRun;

// Plays the scheduler: the test says which process runs and what the others do during a yield.
class ProcessesTest : public testing::Test {
 protected:
  void SetUp() override {
    gRunning = 1;
    gMustStop = false;
    gWhileOthersRun = [] {};
    gProcesses.Current = [] { return gRunning; };
    gProcesses.MustStop = [] { return gMustStop; };
    gProcesses.Yield = [] {
      // The others may change gRunning while they act, so the waiting process is put back before
      // it goes on.
      ProcessNumber self = gRunning;
      gWhileOthersRun();
      gRunning = self;
    };
  }
  void TearDown() override {
    gProcesses = Processes();
    TestClock(nullptr);
  }
};

TEST_F(ProcessesTest, LockWaitsForItsOwnerAndNests) {
  ProcessLock lock;
  ASSERT_TRUE(lock.Take());
  ASSERT_TRUE(lock.Take());
  // Taken twice, the lock needs two gives; after the first it still belongs to process 1.
  lock.Give();
  EXPECT_EQ(lock.Owner(), 1);

  gRunning = 2;
  lock.Give();
  EXPECT_EQ(lock.Owner(), 1) << "only the owner gives a lock back";
  // Runs inside the wait below: process 1 gives the lock back for the second time, which frees it
  // for process 2.
  gWhileOthersRun = [&] {
    gRunning = 1;
    lock.Give();
  };
  EXPECT_TRUE(lock.Take());
  EXPECT_EQ(lock.Owner(), 2);
}

TEST_F(ProcessesTest, WaitEndsAtItsLimitAndOnAStopRequest) {
  ProcessLock lock;
  ASSERT_TRUE(lock.Take());
  gRunning = 2;
  int yields = 0;
  TestClock();
  gWhileOthersRun = [&] {
    ++yields;
    TestAdvance(10);
  };
  // Each yield takes 10 ticks, so the limit of 30 is reached after three.
  EXPECT_FALSE(lock.Take(30));
  EXPECT_EQ(yields, 3);

  // This wait has no limit, so only the stop request can end it.
  gWhileOthersRun = [] { gMustStop = true; };
  EXPECT_FALSE(lock.Take());
  EXPECT_EQ(lock.Owner(), 1);
}

TEST_F(ProcessesTest, EndingProcessGivesBackOnlyItsOwnClaims) {
  ProcessLock mine, theirs;
  SharedCounter counter;
  mine.Take();
  counter.Raise();
  counter.Raise();
  gRunning = 2;
  theirs.Take();
  counter.Raise();

  // The first round takes the two raises of process 1 off the 3 and leaves 1; the second finds no
  // claims and must change nothing.
  for (int round = 0; round < 2; ++round) {
    ReleaseProcessClaims(1);
    EXPECT_EQ(mine.Owner(), ProcessLock::kFree);
    EXPECT_EQ(theirs.Owner(), 2);
    EXPECT_EQ(counter.Value(), 1);
  }
}

std::string gEnds;
template <char Name>
struct Noisy {
  int value = 0;
  // Leaves its letter behind, so gEnds shows the order of destruction.
  ~Noisy() { gEnds += Name; }
};

TEST_F(ProcessesTest, ValuesBelongToOneProcessAndEndNewestFirst) {
  gEnds.clear();
  PerProcess<Noisy<'a'>> a;
  PerProcess<Noisy<'b'>> b;
  a->value = 1;
  b->value = 2;
  gRunning = 3;
  // The first use by process 3 makes a fresh value. Of, in contrast, only looks and makes none, so
  // b has nothing for process 3.
  EXPECT_EQ(a->value, 0);
  EXPECT_EQ(a.Of(1)->value, 1);
  EXPECT_EQ(b.Of(3), nullptr);

  DestroyProcessValues(1);
  // In process 1 the value of b was made after that of a, so it ends first.
  EXPECT_EQ(gEnds, "ba");
  EXPECT_EQ(a.Of(1), nullptr);
  DestroyProcessValues(1);
  EXPECT_EQ(gEnds, "ba");
  EXPECT_NE(a.Of(3), nullptr);
}

// As those of the web server's visitors do: a process serves thousands of them.
TEST_F(ProcessesTest, EndsQuicklyWhateverHasBeenMadeAndDestroyedBefore) {
  PerProcess<int> value;
  const auto begin = std::chrono::steady_clock::now();
  // Makes and destroys 200,000 values. If destroyed ones left traces that had to be searched each
  // time, the work would grow with the square of their number and exceed the limit.
  for (int i = 0; i < 100'000; ++i) {
    for (gRunning = 1; gRunning <= 2; ++gRunning) {
      ++*value;
      value.Destroy(gRunning);
    }
  }
  for (const ProcessNumber process : {1, 2}) DestroyProcessValues(process);
  EXPECT_LT(std::chrono::steady_clock::now() - begin, std::chrono::seconds(5));
}

}  // namespace
}  // namespace zv
