/*
 * Finds the table entry of a process by its number and reads or changes the fields that tell the
 * scheduler when to run it, above all the pause flag, the delay and the wait word. Such a change
 * switches no process by itself: it counts when the scheduler next tests the entry. Windows are
 * found by their owner in the window table. Hiding and showing a process set its flag first and
 * then go through its windows, leaving hidden what the program itself has hidden.
 */
#include "lang/interp/scheduler/process_table.h"

#include <cstdlib>
#include <utility>

#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/process_entry.h"
#include "lang/interp/scheduler/window_table.h"
#include "net/link/process_status.h"
#include "platform/base/clock.h"
#include "platform/ui/ui_menus.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

template <class Visit>
void ForEachWindowOf(ProcessNumber process, const Visit& visit) {
  ForEachWindowEntry([&](WindowEntry& entry) {
    if (entry.owner == process) visit(entry);
    return false;
  });
}

bool ShowsDialog(ProcessNumber process) {
  bool found = false;
  ForEachWindowOf(process, [&](const WindowEntry& entry) {
    if (GetWindowKind(entry.window) == kDialogKind) found = true;
  });
  return found;
}

}  // namespace

bool IsProcessInUse(ProcessNumber process) { return FindProcess(process); }

// The order of the tests decides which state wins when several hold: a paused process with a delay
// of 30 reports 5, not 1. Being hidden shows only together with a wait for an event.
ProcessState GetProcessState(ProcessNumber process) {
  if (process < 1 || process > LastProcessSlot()) return kNoProcessNumber;
  const ProcessEntry* entry = FindProcess(process);
  if (!entry) return kProcessIsFree;
  if (entry->isPaused) return kProcessIsPaused;
  if (entry->waitsForEvent)
    return entry->isHidden ? kHiddenProcessWaitsForEvent : kProcessWaitsForEvent;
  if (entry->ioWaitWord) return kProcessWaitsForIO;
  if (entry->waitWord) return kProcessWaitsForFlag;
  return entry->delay ? kProcessIsDelayed : kProcessRuns;
}

void PauseProcess(ProcessNumber process) {
  if (ProcessEntry* entry = FindProcess(process)) entry->isPaused = true;
}

// The delay runs on during a pause, since delayStart stays. With kStay, a process delayed by 60
// ticks and paused for 100 is due as soon as it is resumed.
void ResumeProcess(ProcessNumber process, Delays delays) {
  ProcessEntry* entry = FindProcess(process);
  if (!entry) return;
  entry->isPaused = false;
  if (delays == Delays::kEnd) entry->delay = 0;
}

void DelayProcess(ProcessNumber process, int32_t ticks) {
  ProcessEntry* entry = FindProcess(process);
  if (!entry) return;
  entry->delay = ticks;
  entry->delayStart = TickCount();
}

void SetProcessMayBeStopped(bool mayBeStopped) {
  if (ProcessEntry* entry = CurrentProcess()) entry->mayBeStopped = mayBeStopped;
}

uint32_t GetProcessDelayStart(ProcessNumber process) {
  const ProcessEntry* entry = FindProcess(process);
  return entry ? entry->delayStart : 0;
}

ProcessTicks GetProcessTicks(ProcessNumber process, TickCounts counts) {
  ProcessEntry* entry = FindProcess(process);
  if (!entry) return {};
  // Copied before the reset, so the caller still gets the count that the reset ends.
  const ProcessTicks ticks{entry->totalTicks, entry->ticksSinceReset};
  if (counts == TickCounts::kReset) entry->ticksSinceReset = 0;
  return ticks;
}

uint32_t GetTaskUserUniqueId(ProcessNumber process) {
  const TaskUser* user = GetTaskUser(process);
  return user ? user->serial : 0;
}

int32_t GetProcessKind(ProcessNumber process) {
  const TaskUser* user = GetTaskUser(process);
  return user ? user->kind : 0;
}

void ClearProcessErrorState(ProcessNumber process) {
  if (ProcessEntry* entry = FindProcess(process)) entry->globals.lastError = 0;
  // Everything but `ok` goes back to its default.
  if (ProcessStatus* status = gProcessStatus.Of(process)) *status = {.ok = status->ok};
}

ProcessMenuBar* GetProcessMenuBar(ProcessNumber process) {
  const ProcessEntry* entry = FindProcess(process);
  return entry ? entry->menuBar.get() : nullptr;
}

void SetProcessMenuBar(ProcessNumber process, Counted<ProcessMenuBar> bar) {
  ProcessEntry* entry = FindProcess(process);
  if (!entry) return;
  if (!bar) bar = gProcessHost.NewMenuBar();
  // The former bar is held until the function returns, so it outlives the installation of its
  // successor.
  const Counted<ProcessMenuBar> former = std::exchange(entry->menuBar, std::move(bar));
  if (entry->menuBar && process == GetFrontProcessNumber()) entry->menuBar->Install();
}

void SetProcessWaitWord(int16_t* word) {
  if (ProcessEntry* entry = CurrentProcess()) entry->waitWord = word;
}

// Works on waitWord, not on ioWaitWord. Storing 0 ends the wait; another value lets it go on. The
// entry keeps pointing to the word either way. Without `expected`, the result is true even if the
// process waits for no word.
bool CompleteProcessIOWait(ProcessNumber process, int16_t value, const int16_t* expected) {
  ProcessEntry* entry = FindProcess(process);
  if (!entry || (expected && entry->waitWord != expected)) return false;
  if (entry->waitWord) *entry->waitWord = value;
  return true;
}

void ClearProcessIOWait(ProcessNumber process) {
  if (ProcessEntry* entry = FindProcess(process)) entry->waitWord = nullptr;
}

void HideProcess(ProcessNumber process) {
  ProcessEntry* entry = FindProcess(process);
  if (!entry || process == kApplicationProcessNumber) return;
  // A success sets LastError to 0, but a free number or process 1 leaves it as it was.
  LastError = ShowsDialog(process) ? kDialogStaysVisibleError : OSErr{0};
  if (LastError) return;
  entry->isHidden = true;
  ForEachWindowOf(process, [](const WindowEntry& window) { HideProcessWindow(window.window); });
}

void ShowProcess(ProcessNumber process) {
  PurgeWindowTable();
  ProcessEntry* entry = FindProcess(process);
  if (!entry) return;
  entry->isHidden = false;
  ForEachWindowOf(process, [](const WindowEntry& window) {
    if (!window.isHiddenByProgram) ShowProcessWindow(window.window);
  });
}

bool IsProcessHidden(ProcessNumber process) {
  const ProcessEntry* entry = FindProcess(process);
  return entry && entry->isHidden;
}

// A hidden process stays hidden and none of its windows is touched; only the highlight of the menu
// goes.
void BringProcessToFront(ProcessNumber process) {
  const ProcessEntry* entry = FindProcess(process);
  if (entry && !entry->isHidden) {
    const TaskUser* user = GetTaskUser(process);
    const WindowEntry* current = user ? FindWindowEntry(user->currentWindow) : nullptr;
    if (current && !current->isHiddenByProgram) ShowProcessWindow(current->window);
    ForEachWindowOf(process, [](const WindowEntry& window) {
      if (!window.isHiddenByProgram) SelectWindowEntry(window.window);
    });
  }
  HiliteMenu(0);
}

}  // namespace zv
