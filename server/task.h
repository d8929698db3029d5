#pragma once

// Straight code that can wait for something without holding up the loop: it runs on a fiber.

#include <functional>

namespace zv {
struct Fiber;
}

namespace zv::server {

// Thrown out of Task::Wait to unwind a task that was cancelled.
struct TaskCancelled {};

class Task {
 public:
  explicit Task(std::function<void()> work) : fWork(std::move(work)) {}
  ~Task() { Cancel(); }
  Task(const Task&) = delete;
  Task& operator=(const Task&) = delete;

  // From the loop: runs the task until it waits or ends.
  void Resume();
  // From the loop: unwinds the task. Does nothing when it has ended.
  void Cancel();
  bool HasEnded() const { return fHasEnded; }

  // From inside the task: back to the loop until the next Resume.
  void Wait();

 private:
  static void RunTasks();

  std::function<void()> fWork;
  Fiber* fFiber = nullptr;
  bool fHasEnded = false;
  bool fIsCancelled = false;
};

}  // namespace zv::server
