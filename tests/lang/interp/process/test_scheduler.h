// Processes on fibers, one slice each in turn.
#pragma once

#include <vector>

#include "platform/base/fiber.h"
#include "toolbox/core/processes.h"

namespace zv {

class TestScheduler {
 public:
  static void Install() {
    gProcesses.Current = [] { return gCurrent; };
    // Processes count from 1, as 0 stands for the main program. A number is free if it lies past
    // the end of the vector or its fiber was deleted.
    gProcesses.IsFree = [](ProcessNumber number) {
      return number > 0 && (std::ssize(gFibers) <= number || !gFibers[number]);
    };
    gProcesses.Start = [](const ProcessRequest& request) {
      Fiber* fiber = FiberMake(request.stackBytes, RunMain);
      if (!fiber) return 0;
      if (std::ssize(gFibers) <= request.number) gFibers.resize(request.number + 1);
      gFibers[request.number] = fiber;
      // Has to come before the first slice, because RunMain takes the last request as its own.
      gRequests.push_back(request);
      RunSlice(request.number);
      return request.number;
    };
    // A process hands control back to the main program; the main program gives each process one
    // slice.
    gProcesses.Yield = [] { gCurrent ? FiberSwitch(FiberMain()) : RunAll(); };
  }

  static void RunAll() {
    for (ProcessNumber number = 1; number < std::ssize(gFibers); ++number) RunSlice(number);
  }
  static inline std::vector<ProcessRequest> gRequests;

 private:
  static void RunMain() {
    gRequests.back().main();
    // A fiber cannot free the stack it runs on, so it leaves a mark for RunSlice, which deletes it
    // after the switch.
    gEnded = true;
    FiberSwitch(FiberMain());
  }

  // From the main program only.
  static void RunSlice(ProcessNumber number) {
    if (!gFibers[number]) return;
    const ProcessNumber before = std::exchange(gCurrent, number);
    FiberSwitch(gFibers[number]);
    gCurrent = before;
    if (std::exchange(gEnded, false)) FiberDelete(std::exchange(gFibers[number], nullptr));
  }

  static inline std::vector<Fiber*> gFibers;
  static inline ProcessNumber gCurrent = 0;
  static inline bool gEnded = false;
};

}  // namespace zv
