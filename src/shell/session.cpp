#include "shell/session.h"

#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/scheduler.h"
#include "net/link/database_open.h"
#include "net/link/hooks.h"
#include "net/link/server_session.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
namespace {

constexpr int32_t kPatience = 780;  // ticks that a process has to end

bool IsAlive(ProcessNumber process) { return GetTaskUser(process) || IsProcessInUse(process); }

void AskToStop(ProcessNumber process) {
  gProcesses.RequestStop(process);
  ResumeProcess(process);
}

// Processes that are asked to stop still get their turns.
bool HasEnded(ProcessNumber process, uint32_t serial) {
  return GetTaskUserUniqueId(process) != serial;
}

// The database's own last words, in a process like any other.
void RunExitMethod(bool) {
  constexpr int16_t kMethodNames = 100, kExitMethod = 11;
  const int16_t method =
      gLanguageHost.FindProjectMethod(GetIndexedString(kMethodNames, kExitMethod));
  if (method == 0 || !gDatabaseIsOpen) return;
  const ProcessNumber process =
      StartProcess({.main = [method] { gLanguageHost.RunMethod(method, {}); }, .name = "Exit"});
  const uint32_t serial = GetTaskUserUniqueId(process);
  if (serial != 0) WaitYielding([&] { return HasEnded(process, serial); });
}

template <class Matches>
bool StopProcesses(const Matches& matches) {
  return WaitYielding(
      [&] {
        bool allEnded = true;
        for (ProcessNumber number = 1; number <= LastProcessSlot(); ++number) {
          if (!matches(number) || !IsAlive(number)) continue;
          AskToStop(number);
          allEnded = false;
        }
        return allEnded;
      },
      kPatience);
}

// The application process ends last: the others use its connection. False: some had to be cut off.
bool StopAllProcesses(bool inOrder) {
  const ProcessNumber current = GetCurrentProcessNumber();
  const auto isOther = [&](ProcessNumber process) {
    return process != current && process != kApplicationProcessNumber;
  };
  const auto isApplication = [&](ProcessNumber process) {
    return process != current && process == kApplicationProcessNumber;
  };
  SetQuitting(true);
  const bool othersEnded = inOrder && StopProcesses(isOther);
  gSession.mayProcessEnd = true;
  const bool allEnded = othersEnded && StopProcesses(isApplication);
  for (ProcessNumber number = LastProcessSlot(); number > 0; --number) KillProcess(number);
  if (current != 0) gProcessHost.CloseContext(current);
  return allEnded;
}

void WaitForShutDown() {
  if (GetCurrentProcessNumber() == 0) return;
  gProcessHost.CloseContext(GetCurrentProcessNumber());
  AbortCurrentProcess();
}

}  // namespace

void QuitSession() { gSession.quitRequested = true; }

void ReopenSession() { gSession.reopenRequested = gSession.quitRequested = true; }

void ShutDownSession(bool inOrder) {
  if (gSession.isShuttingDown) return WaitForShutDown();
  gSession.isShuttingDown = gSession.quitRequested = true;
  if (inOrder) RunDatabaseCloseSteps(kStopRegisteredClientStep, kStopProcesses, false);
  if (!StopAllProcesses(inOrder)) gSession.reopenRequested = false;
  const bool applicationEnds = !gSession.reopenRequested;
  RunDatabaseCloseSteps(kStopProcesses, kDatabaseCloseSteps, applicationEnds);
  gDatabaseIsOpen = false;
  CloseServerSession();
  SetQuitting(false);
  gSession.isShuttingDown = false;
}

void InstallSession() { AtDatabaseClose(kRunExitMethod, RunExitMethod); }

void StopProcessAndWait(ProcessNumber process) {
  if (!GetTaskUser(process)) return;
  const uint32_t serial = GetTaskUserUniqueId(process);
  AskToStop(process);
  if (!WaitYielding([&] { return HasEnded(process, serial); }, kPatience)) KillProcess(process);
}

}  // namespace zv
