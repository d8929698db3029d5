// The processes of the program: each has a stack, a queue of events, a menu bar and windows of its
// own, and runs in slices that the main loop gives it.
//
// Rooms above start processes with StartProcess of process_start.h, which gives them a language
// side too, and wait with what processes.h declares. Operations on a number that no process has do
// nothing.
#pragma once

#include <cstdint>

#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/process_host.h"
#include "toolbox/core/processes.h"

namespace zv {

// The process that opened the database, which never hides.
constexpr ProcessNumber kApplicationProcessNumber = 1;

enum ProcessState : int16_t {
  kNoProcessNumber = -100,
  kProcessIsFree = -1,
  kProcessRuns = 0,  // or will in the next pass
  kProcessIsDelayed = 1,
  kProcessWaitsForEvent = 2,
  kProcessWaitsForIO = 3,
  kProcessWaitsForFlag = 4,
  kProcessIsPaused = 5,
  kHiddenProcessWaitsForEvent = 6,
};

// The first slice runs at once. 0: there is no room for it. When `main` returns, the process ends.
ProcessNumber CreateProcess(const ProcessRequest& request);
// Of the running one; its context has been closed.
[[noreturn]] void AbortCurrentProcess();
// Ends another process at once. What its frames hold is never released.
void KillProcess(ProcessNumber process);

ProcessNumber GetCurrentProcessNumber();  // 0: the main program
ProcessNumber LastProcessSlot();          // numbers run from 1 to it
bool IsProcessInUse(ProcessNumber process);
ProcessState GetProcessState(ProcessNumber process);

// A paused process gets no slice, unless the program is quitting.
void PauseProcess(ProcessNumber process);
enum class Delays : bool { kStay, kEnd };
void ResumeProcess(ProcessNumber process, Delays delays = Delays::kEnd);
void DelayProcess(ProcessNumber process, int32_t ticks);
uint32_t GetProcessDelayStart(ProcessNumber process);  // ticks; 0: free

// Ticks that the process has used since its start, and since somebody reset the count.
struct ProcessTicks {
  uint32_t total = 0, sinceReset = 0;
};
enum class TickCounts : bool { kStay, kReset };
ProcessTicks GetProcessTicks(ProcessNumber process, TickCounts counts = TickCounts::kStay);

// Of its language side; 0: it has none.
uint32_t GetTaskUserUniqueId(ProcessNumber process);
int32_t GetProcessKind(ProcessNumber process);
void ClearProcessErrorState(ProcessNumber process);

// The bar that is shown while the process is in front. Null for a free number.
ProcessMenuBar* GetProcessMenuBar(ProcessNumber process);
void SetProcessMenuBar(ProcessNumber process, Counted<ProcessMenuBar> bar);  // none: an empty one

// The running process works, and shows the user a way to stop it: whoever plays the user doesn't wait
// until it is done.
void SetProcessMayBeStopped(bool mayBeStopped);

// The running process waits while the word is not 0; null ends that. The word must not move.
void SetProcessWaitWord(int16_t* word);
// Stores the value into the word that the process waits for. False: it waits for another word, if
// one is expected.
bool CompleteProcessIOWait(ProcessNumber process, int16_t value, const int16_t* expected = nullptr);
void ClearProcessIOWait(ProcessNumber process);

// All windows of a process. Hiding fails with LastError -9948 while it shows a dialog.
constexpr OSErr kDialogStaysVisibleError = -9948;
void HideProcess(ProcessNumber process);
void ShowProcess(ProcessNumber process);
bool IsProcessHidden(ProcessNumber process);
void BringProcessToFront(ProcessNumber process);

}  // namespace zv
