// The slots of the process table. Only the scheduler's own files see them.
#pragma once

#include <memory>

#include "lang/interp/scheduler/fiber.h"
#include "lang/interp/scheduler/process_globals.h"
#include "lang/interp/scheduler/process_host.h"
#include "toolbox/core/processes.h"
#include "toolbox/system/host/event_queue.h"

namespace zv {

struct ProcessEntry {
  ProcessNumber number = 0;
  void (*main)() = nullptr;
  std::unique_ptr<VMacFiber_longjmp> fiber;
  int32_t sliceTicks = 1;
  bool endRequested = false;  // its slot is released after the slice
  bool isPaused = false;
  bool isHidden = false;
  bool mayBeStopped = false;  // see SetProcessMayBeStopped

  // What it waits for.
  bool waitsForEvent = false;
  bool waitsBriefly = false;  // it has something to do when no event comes
  uint16_t eventMask = 0;
  int32_t delay = 0;  // ticks from `delayStart`; 0: none; kWhileIdle
  uint32_t delayStart = 0;
  const int32_t* ioWaitWord = nullptr;  // until it is 0 or less
  int16_t* waitWord = nullptr;          // until it is 0

  bool looksAround = false;  // nothing has happened that it works on

  uint32_t sliceStart = 0, totalTicks = 0, ticksSinceReset = 0;

  VZvEventQueue events;
  Counted<VZvEvent> currentEvent;
  bool lastEventWasUpdate = false;
  bool runsUpdateCallback = false;
  SharedCounter updateNesting;

  Counted<ProcessMenuBar> menuBar;
  ProcessGlobals globals;
  ProcessNumber createdProcess = 0;  // the answer to its last request
};

// Null for a number that no process has, such as 0.
ProcessEntry* FindProcess(ProcessNumber process);
ProcessEntry* CurrentProcess();

// One slice. Answers the process that was created in it, else 0.
ProcessNumber RunProcess(ProcessNumber process);

// While somebody holds the exclusive section, the others stand still, but for drawing their
// windows.
bool MayRun(ProcessNumber process);

void SwitchToScheduler();

// Whether the main program may go on with the slice, and until when.
bool IsSliceOver();

void ReleaseProcessSlot(ProcessNumber process);
void ReleaseAllProcessSlots();

}  // namespace zv
