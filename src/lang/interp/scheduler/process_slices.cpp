// Creating processes, running their slices and releasing what they leave.
#include <cstdlib>
#include <utility>
#include <vector>

#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/activity_profile.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_entry.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/window_table.h"
#include "platform/base/clock.h"
#include "platform/files/resources.h"

namespace zv {
namespace {

constexpr int32_t kStackForTheSystem = 0x20000;  // beside what is asked for

// Slot 0 stays empty, as 0 means no process. The entries lie on the heap, so a pointer to one
// stays valid when the table grows during CreateNow.
std::vector<std::unique_ptr<ProcessEntry>> gTable;  // by number
// 0 while the main program runs.
ProcessNumber gRunning = 0;
uint64_t gSliceEnd = 0;
// Only the main program creates processes: it does so for the one whose slice has just ended.
const ProcessRequest* gCreationRequest = nullptr;

void RunMainFunction() {
  CurrentProcess()->main();
  gProcessHost.CloseContext(gRunning);
  // A fiber's main function must not return, so it leaves through a last switch. RunProcess then
  // releases the slot from the main program's stack.
  AbortCurrentProcess();
}

void TakeAwaitedEvent(ProcessEntry& process) {
  process.waitsForEvent = false;
  if (process.runsUpdateCallback) return;  // the event is for who called it
  process.currentEvent = TakeProcessEvent(process.number, process.eventMask);
}

void RunSlice(ProcessEntry& process) {
  const ProcessGlobals ofMainProgram = SaveProcessGlobals();
  if (!process.ioWaitWord) process.delay = 0;  // else others want it to wait after its answer
  process.sliceStart = TickCount();
  // A tick is 1/60 of a second, and the division drops the rest: 1 tick gives 16 ms, 3 ticks give
  // 50.
  gSliceEnd = AddDurationToAbsolute(process.sliceTicks * 1000 / 60, UpTime());
  gRunning = process.number;
  RestoreProcessGlobals(process.globals);
  ProfileLeave(kProfileProcess);
  {
    // The inner scope ends as soon as the fiber switches back, so the main program goes on with
    // its own settings.
    const StSettingsOfProcess settings(process.number);
    process.fiber->Run();
  }
  // Must precede the restore below, which overwrites what the process has left in the globals.
  process.globals = SaveProcessGlobals();
  gRunning = 0;
  RestoreProcessGlobals(ofMainProgram);
  const uint32_t ticks = TickCount() - process.sliceStart;
  process.totalTicks += ticks;
  process.ticksSinceReset += ticks;
}

ProcessNumber FirstFreeNumber() {
  ProcessNumber number = 1;
  while (FindProcess(number)) ++number;
  return number;
}

ProcessNumber CreateNow(const ProcessRequest& request, const ProcessGlobals& ofStarter) {
  const ProcessNumber number = request.number ? request.number : FirstFreeNumber();
  // 0 is the answer for a number in use, and below for a stack that could not be had.
  if (FindProcess(number)) return 0;
  auto process = std::make_unique<ProcessEntry>();
  process->fiber =
      std::make_unique<VMacFiber_longjmp>(request.stackBytes + kStackForTheSystem, RunMainFunction);
  if (!process->fiber->HasStack()) return 0;
  process->fiber->NameProcess(number);
  process->number = number;
  process->main = request.main;
  process->sliceTicks = request.sliceTicks;
  process->menuBar = gProcessHost.NewMenuBar();
  process->globals = ofStarter;
  // RunSlice has put the main program's globals back, so this is its resource file and not the
  // starter's.
  if (!request.keepsResourceFile) process->globals.resourceFile = CurResFile();

  if (std::ssize(gTable) <= number) gTable.resize(number + 1);
  gTable[number] = std::move(process);
  // The new process gets its first slice at once. It may have ended and lost its slot by the time
  // its number is returned.
  RunProcess(number);
  return number;
}

}  // namespace

ProcessEntry* FindProcess(ProcessNumber process) {
  return process > 0 && process < std::ssize(gTable) ? gTable[process].get() : nullptr;
}

ProcessEntry* CurrentProcess() { return FindProcess(gRunning); }
ProcessNumber GetCurrentProcessNumber() { return gRunning; }
ProcessNumber LastProcessSlot() { return std::max(static_cast<int>(std::ssize(gTable)) - 1, 0); }

ProcessNumber CreateProcess(const ProcessRequest& request) {
  if (SwitchingSuspended()) return 0;
  ProcessEntry* const starter = CurrentProcess();
  if (!starter) return CreateNow(request, SaveProcessGlobals());
  // The request may lie on the starter's stack. That is no problem, since the starter stands still
  // until RunProcess has served the request and stored the answer in createdProcess.
  gCreationRequest = &request;
  SwitchToScheduler();
  return starter->createdProcess;
}

ProcessNumber RunProcess(ProcessNumber number) {
  ProcessEntry* const process = FindProcess(number);
  if (!process) return 0;
  if (process->waitsForEvent) TakeAwaitedEvent(*process);
  RunSlice(*process);
  ProcessNumber created = 0;
  // Emptied before CreateNow, which calls RunProcess for the new process; that inner call would
  // otherwise find the same request again.
  if (const ProcessRequest* request = std::exchange(gCreationRequest, nullptr)) {
    created = process->createdProcess = CreateNow(*request, process->globals);
  }
  // Only now, with the fiber left and its request served, may the entry be freed.
  if (process->endRequested) ReleaseProcessSlot(number);
  return created;
}

void SwitchToScheduler() {
  ProfileEnter();
  VMacFiber_longjmp::SwitchToMain();
}

bool IsSliceOver() { return UpTime() >= gSliceEnd; }

void AbortCurrentProcess() {
  if (ProcessEntry* process = CurrentProcess()) process->endRequested = true;
  SwitchToScheduler();
  std::abort();  // the main program can't end so
}

void KillProcess(ProcessNumber process) {
  // The running process stands on the stack that the release would free, so it is left alone; it
  // ends through AbortCurrentProcess.
  if (process != gRunning) ReleaseProcessSlot(process);
}

void ReleaseProcessSlot(ProcessNumber number) {
  ProcessEntry* const process = FindProcess(number);
  if (!process) return;
  process->endRequested = true;  // it gets no turn while its windows close
  ForgetEventProcess(number);
  // A process that was aborted or killed has not passed the CloseContext call in RunMainFunction,
  // so what it holds is released here.
  if (GetTaskUser(number)) gProcessHost.CloseContext(number);
  CloseProcessWindows(number);
  ReleaseProcessClaims(number);
  // Windows and claims go first, while FindProcess still knows the number. This frees the entry
  // with its fiber and queued events, and the per-process values follow last.
  gTable[number].reset();
  DestroyProcessValues(number);
}

void ReleaseAllProcessSlots() {
  for (ProcessNumber number = LastProcessSlot(); number > 0; --number) ReleaseProcessSlot(number);
  gTable.clear();
}

void ProcessHost::ReleaseAll(ProcessNumber process) {
  ReleaseProcessClaims(process);
  KeepBasicTaskUser(process);
}

}  // namespace zv
