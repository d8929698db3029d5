// The main loop: it polls the network, waits for events, gives each to the process that it is for,
// and gives every process that has something to do a slice of time.
#pragma once

#include <cstdint>

#include "toolbox/core/processes.h"

namespace zv {

// Gives the rooms below their processes: see Processes of processes.h, WindowHost and LinkHost.
void InstallScheduler();

// For each database that opens; no process runs.
void InitScheduler();
// When it has closed.
void DisposeProcessTables();

// One pass. The application repeats it until it ends.
void MainLoop(bool waitForEvents = true);

// In the main program both run a pass of the main loop.
void Yield();
void YieldIfSliceElapsed();

// From then on every process gets slices, so that it can end.
void SetQuitting(bool quitting);
bool IsQuitting();

// How long the loop sleeps, in 256ths of a tick, and how often it looks for events.
struct SchedulerSettings {
  int16_t eventInterval = 0;  // ticks, 0 to 60
  int16_t busySleep = 0;      // while some process has something to do
  int16_t maximumSleep = 256;
  bool operator==(const SchedulerSettings&) const = default;
};
void SetSchedulerSettings(const SchedulerSettings& settings);
const SchedulerSettings& GetSchedulerSettings();

// Whether some process would run in the next pass.
bool AnyProcessReady();

// The process that steps through its methods; 0: the running one.
void SetTaskUserTraceFlag(ProcessNumber process, bool traced);
bool AnyTaskUserTraced();

}  // namespace zv
