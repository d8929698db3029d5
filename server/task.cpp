/*
 * Switches between the loop's main fiber and the fibers of tasks, handing over the task in
 * gRunning; the fiber of an ended task goes back to a pool.
 */
#include "server/task.h"

#include <vector>

#include "platform/base/fiber.h"

namespace zv::server {
namespace {

constexpr size_t kStackBytes = 256 * 1024;

// Fibers are used again: deleting one would leave what its frames hold.
std::vector<Fiber*> gIdleFibers;
Task* gRunning = nullptr;

}  // namespace

void Task::RunTasks() {
  for (;;) {
    // Read anew in each round, since a reused fiber comes back from the switch below with another
    // task.
    Task& task = *gRunning;
    try {
      if (!task.fIsCancelled) task.fWork();
    } catch (const TaskCancelled&) {
    }
    task.fHasEnded = true;
    gIdleFibers.push_back(task.fFiber);
    FiberSwitch(FiberMain());
  }
}

void Task::Resume() {
  // An ended task still points to its fiber, which may be running another task by now.
  if (fHasEnded) return;
  if (!fFiber && gIdleFibers.empty()) {
    fFiber = FiberMake(kStackBytes, RunTasks);
    if (!fFiber) throw std::bad_alloc();
  } else if (!fFiber) {
    fFiber = gIdleFibers.back();
    gIdleFibers.pop_back();
  }
  gRunning = this;
  FiberSwitch(fFiber);
  gRunning = nullptr;
}

void Task::Cancel() {
  fIsCancelled = true;
  if (fFiber) Resume();
  fHasEnded = true;
}

void Task::Wait() {
  FiberSwitch(FiberMain());
  if (fIsCancelled) throw TaskCancelled();
}

}  // namespace zv::server
