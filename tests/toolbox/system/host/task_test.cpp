/*
 * Runs tasks without a real scheduler: each process is a fiber, and control passes between the
 * main program and the fibers by explicit switches. Starting a task reaches HostCall, which makes
 * the fiber; from then on each call of RunOthers in the main program gives every living process
 * one turn, until the process yields or ends. Tasks and hooks write what they do into gLog, and
 * the tests compare that text, so the order of the steps is checked as well. Nothing here clears
 * the log or the processes between tests, while the tests expect both to start empty, so each test
 * needs a run of the program to itself.
 */
#include "toolbox/system/host/task.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "platform/base/fiber.h"
#include "toolbox/core/startup.h"
#include "toolbox/system/host/task_windows.h"

namespace zv {

// The tests need no more of a window than its address.
class VWindow {};

namespace {

// Plays the application: processes are fibers that take turns, and each gets the events given here.
struct Process {
  // Null once the process has ended; its element stays, so the numbers of the others don't shift.
  Fiber* fiber;
  void (*main)();
  std::string name;
  bool mustStop = false;
};
std::vector<Process> gRunning;  // number n is element n - 1
// The number of the process whose turn it is, 0 for the main program.
int gCurrent;
std::deque<EventRecord> gEvents;
std::string gLog;

void YieldToMain() { FiberSwitch(FiberMain()); }

// One turn of each process.
void RunOthers() {
  // Called within a process, this gives up the turn. The loop below is for the main program alone.
  if (gCurrent != 0) return YieldToMain();
  // Goes by index because a process may start another during its turn, which can move the vector's
  // elements.
  for (size_t i = 0; i < gRunning.size(); ++i) {
    if (!gRunning[i].fiber) continue;
    gCurrent = static_cast<int>(i) + 1;
    FiberSwitch(gRunning[i].fiber);
    gCurrent = 0;
  }
}

// The first function of each fiber. Clearing the fiber before the last switch keeps RunOthers from
// resuming a process that has finished.
void RunMain() {
  gRunning[gCurrent - 1].main();
  gRunning[gCurrent - 1].fiber = nullptr;
  YieldToMain();
}

// As the scheduler does it: the frames of the process stay as they are.
void Abort(int process) {
  // No destructor on the fiber's stack runs, so what the process held is given back through its
  // claims.
  gRunning[process - 1].fiber = nullptr;
  ReleaseProcessClaims(process);
}

void HostCall(int16_t selector, HostCallBlock* call) {
  call->error = 0;
  if (selector == -158) {
    gRunning.push_back({FiberMake(100000, RunMain), reinterpret_cast<void (*)()>(call->handle),
                        std::string(PView(call->name))});
    call->long1 = std::ssize(gRunning);
  } else if (selector == -361) {
    EventRecord& event = *reinterpret_cast<EventRecord*>(call->handle);
    // A process without events gives up its turn first. If there are still none when it resumes,
    // it gets an empty event.
    if (gEvents.empty()) YieldToMain();
    event = gEvents.empty() ? EventRecord() : gEvents.front();
    if (!gEvents.empty()) gEvents.pop_front();
  } else if (selector == -360) {
    // Tells the task that the application has dealt with the event itself, here for repeated keys.
    call->long2 = reinterpret_cast<EventRecord*>(call->handle)->what == kAutoKey;
  } else if (selector == -92) {
    gLog += "window of " + std::to_string(call->long1) + " ";
  }
}

class TaskTest : public testing::Test {
 protected:
  void SetUp() override {
    gProcesses.Current = [] { return gCurrent; };
    gProcesses.Yield = gProcesses.YieldIfSliceElapsed = RunOthers;
    // The main program has number 0 and no element, hence the test before the index.
    gProcesses.MustStop = [] { return gCurrent > 0 && gRunning[gCurrent - 1].mustStop; };
    gProcesses.Delay = [](ProcessNumber process, int32_t ticks) {
      gLog += "delay " + std::to_string(process) + " by " + std::to_string(ticks) + " ";
    };
    ToolboxInit(HostCall);
  }
  void TearDown() override {
    ToolboxShutdown();
    // The hooks stay until the toolbox has shut down, as they must serve it that long.
    gProcesses = Processes();
  }
};

// Counts down by one in each step and asks for more while the result is above zero: 3 gives the
// steps 3, 2 and 1.
class CountingTask final : public VTask {
 public:
  explicit CountingTask(int steps) : VTask(nullptr, VStr<31>("Counter")), left(steps) {
    WorkInSteps();
  }
  ~CountingTask() override { gLog += "deleted "; }
  int left;

 private:
  void OnStart() override { gLog += "start "; }
  bool Step() override {
    gLog += std::to_string(left) + " ";
    return --left > 0;
  }
  void OnEnd() override { gLog += "end "; }
};

TEST_F(TaskTest, WorksInSteps) {
  CountingTask task(3);
  EXPECT_EQ(task.GetStackSize(), 16000);
  ASSERT_TRUE(task.Start());
  // Start returns after the first step, so its output is there already.
  EXPECT_EQ(gLog, "start 3 ");
  EXPECT_EQ(gRunning[0].name, "Counter");
  EXPECT_EQ(task.GetProcess(), 1);
  // A thousand milliseconds are 60 ticks. The Delay hook just logs them, so the task goes on at
  // its next turn.
  task.Sleep(1000);
  while (task.GetProcess()) RunOthers();
  EXPECT_EQ(gLog, "start 3 delay 1 by 60 2 1 end ");
  EXPECT_TRUE(task.IsEnding());
}

TEST_F(TaskTest, StopWaitsForTheEnd) {
  auto owned = std::make_unique<CountingTask>(1000);
  // Taken before ownership moves away. It is valid until Stop returns, as the task has been
  // deleted by then.
  CountingTask& task = *owned;
  ASSERT_TRUE(VTask::StartOwned(std::move(owned)));
  task.Stop();
  EXPECT_EQ(gLog, "start 1000 end deleted ");
}

TEST_F(TaskTest, EndsWithItsProcess) {
  CountingTask task(1000);
  ASSERT_TRUE(task.Start());
  // A process told to stop ends within one turn, and the same task can then start again in a new
  // process.
  gRunning[0].mustStop = true;
  RunOthers();
  EXPECT_EQ(task.GetProcess(), 0);

  ASSERT_TRUE(task.Start());
  EXPECT_EQ(task.GetProcess(), 2);
  Abort(2);
  EXPECT_EQ(task.GetProcess(), 0);
  // With no process left there is nothing to wait for, so this returns at once.
  task.Stop();

  auto owned = std::make_unique<CountingTask>(1000);
  ASSERT_TRUE(VTask::StartOwned(std::move(owned)));
  gLog.clear();
  // An aborted process still deletes the task it owns, but OnEnd isn't called.
  Abort(3);
  EXPECT_EQ(gLog, "deleted ");
}

TEST_F(TaskTest, CantStartWithoutRoom) {
  ToolboxShutdown();
  CountingTask task(1);
  EXPECT_FALSE(task.Start());
  EXPECT_EQ(task.GetProcess(), 0);
  // The failed start deletes the task it was given. The log has one deletion, as the other task
  // still exists.
  EXPECT_FALSE(VTask::StartOwned(std::make_unique<CountingTask>(1)));
  EXPECT_EQ(gLog, "deleted ");
}

// What a click does in the tests is to delete the task.
class ClickEvents final : public TaskEvents {
 public:
  explicit ClickEvents(VTask& task) : fTask(task) {}
  ~ClickEvents() override { gLog += "no more events "; }
  void Handle(const EventRecord& event) override {
    gLog += "event " + std::to_string(event.what) + " ";
    // From here on fTask refers to a deleted object and must not be used.
    if (event.what == kMouseDown) delete &fTask;
  }

 private:
  VTask& fTask;
};

class WindowTask final : public VTask {
 public:
  WindowTask() : VTask(nullptr, VStr<31>("Windows"), 0, true) {}
  ~WindowTask() override { gLog += "deleted "; }

 private:
  void OnStart() override { AddWindow(&fWindow); }
  void OnIdle() override { gLog += "idle "; }
  void OnEnd() override { gLog += "end "; }
  VWindow fWindow;
};

TEST_F(TaskTest, ServesItsWindows) {
  gTaskWindows.EventsOf = [](VTask& task) -> std::unique_ptr<TaskEvents> {
    return std::make_unique<ClickEvents>(task);
  };
  gEvents = {{.what = kKeyDown}, {.what = kAutoKey}, {.what = 33}, {.what = kKeyUp}};
  WindowTask task;
  ASSERT_TRUE(task.Start());
  EXPECT_EQ(gRunning[0].name, "$Windows");
  while (task.GetProcess()) RunOthers();
  // The repeated key is the application's, event 33 ends the task, and so the last event is never
  // handled.
  EXPECT_EQ(gLog, "window of 1 event 3 end no more events ");

  gLog.clear();
  gEvents = {{.what = kNullEvent}, {.what = kMouseDown}, {.what = kKeyUp}};
  auto* deleted = new WindowTask;
  ASSERT_TRUE(deleted->Start());
  RunOthers();
  // A null event calls OnIdle before it is handled. After the click the loop must not touch the
  // deleted task: there is no "end", the key isn't handled, and the event handler goes last.
  EXPECT_EQ(gLog, "window of 2 idle event 0 event 1 deleted no more events ");
  gTaskWindows = {};
}

TEST_F(TaskTest, MessagesAreAnsweredOrLost) {
  CountingTask task(1000);
  ASSERT_TRUE(task.Start());
  const auto ask = [&](int32_t code) {
    auto message = MakeCounted<VMessage>(task.GetProcess(), code, 2, 3);
    task.PostMessage(message);
    return message;
  };
  const auto first = ask(10), second = ask(11);
  // What is taken is the very message that was posted, so the reply set on it shows through first.
  // Messages come out in the order they went in.
  const Counted<VMessage> taken = task.PopMessage();
  EXPECT_EQ(taken->GetCode() + taken->GetParam1() + taken->GetParam2(), 15);
  taken->SetReply(-5);
  EXPECT_TRUE(first->WaitForReply());
  EXPECT_EQ(first->GetReply(), -5);
  EXPECT_EQ(task.PopMessage().get(), second.get());
  EXPECT_FALSE(task.PopMessage());
  // The second message was taken but never answered. The end of the process has to release whoever
  // waits for it, with false.
  Abort(1);
  EXPECT_FALSE(second->WaitForReply());
}

}  // namespace
}  // namespace zv
