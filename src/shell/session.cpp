#include "shell/session.h"

#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/scheduler/exclusive_section.h"
#include "lang/interp/scheduler/process_events.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/scheduler.h"
#include "lang/tokens/command_enabler.h"
#include "net/crypto/crypto_bundle.h"
#include "net/link/database_open.h"
#include "net/link/database_steps.h"
#include "net/link/server_session.h"
#include "shell/application_menus.h"
#include "shell/handler_processes.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/settings.h"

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
  const std::function<void()> method =
      gDatabaseIsOpen ? FindDatabaseMethod(DatabaseMethod::kExit) : nullptr;
  if (!method) return;
  const auto main = [method] {
    gSession.exitProcess = gProcesses.Current();
    method();
  };
  gSession.exitProcess = StartProcess({.main = main, .name = "Exit"});
  const uint32_t serial = GetTaskUserUniqueId(gSession.exitProcess);
  if (serial != 0) WaitYielding([&] { return HasEnded(gSession.exitProcess, serial); });
  gSession.exitProcess = 0;
}

// In a method that would leave half of its records stored, and not waiting for the user or a time.
bool IsAtWork(ProcessNumber process) {
  const TaskUser* user = GetTaskUser(process);
  const ProcessState state = GetProcessState(process);
  return user && (user->kind > 0 || user->kind == kApplicationProcess) &&
         (state == kProcessRuns || state == kProcessWaitsForIO);
}

template <class Matches>
bool StopProcesses(const Matches& matches) {
  const uint32_t start = TickCount();
  return WaitYielding(
      [&] {
        const bool mayWork = TickCount() - start < kPatienceForWork;
        bool allEnded = true;
        for (ProcessNumber number = 1; number <= LastProcessSlot(); ++number) {
          if (!matches(number) || !IsAlive(number)) continue;
          if (TaskUser* user = GetTaskUser(number)) user->stopRequested = true;
          if (!mayWork || !IsAtWork(number)) AskToStop(number);
          allEnded = false;
        }
        return allEnded;
      },
      kPatience);
}

// The application process ends last: the others use its connection. False: some had to be cut off.
bool StopOtherProcesses(bool inOrder) {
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

// What processes still may do comes first.
void FinishWork() {
  if (const ProcessNumber process = std::exchange(gSession.quittingProcess, 0)) AskToStop(process);
  RunDatabaseCloseSteps(kStopRegisteredClientStep, kStopProcesses, false);
  WaitYielding([] { return !gExclusiveSection.IsTaken(); }, kPatience);
}

void ReleaseApplicationObjects(bool applicationEnds) {
  RestoreAboutItem();
  RunDatabaseCloseSteps(kStopProcesses, kReleaseSemaphores, applicationEnds);
}

void CloseStructureFiles(bool applicationEnds) {
  RunDatabaseCloseSteps(kReleaseSemaphores, kUnloadNetwork, applicationEnds);
  gDatabaseIsOpen = false;
}

void ReleaseSessionServices(bool applicationEnds) {
  CloseServerSession();
  ClearSSLFilePaths();
  FlushLocalPseudoResFiles();
  RunDatabaseCloseSteps(kUnloadNetwork, kDatabaseCloseSteps, applicationEnds);
}

// A process that asks for what is under way already only ends.
void JoinShutDown() {
  if (GetCurrentProcessNumber() == 0) return;
  gProcessHost.CloseContext(GetCurrentProcessNumber());
  AbortCurrentProcess();
}

// A method that ends without looking at its messages leaves this one to the application.
void PassOnQuitRequest(ProcessNumber process) {
  if (process != kApplicationProcessNumber && HasProcessMessage(kQuitMessage, process))
    PostProcessMessage(kApplicationProcessNumber, kQuitMessage);
}

// What methods have settled for all processes is meant for their own database.
void ForgetSettingsOfMethods() {
  const Settings usual;
  gSettings.century = 0;
  gSettings.centuryPivot = usual.centuryPivot;
  gSettings.realTolerance = usual.realTolerance;
  gSettings.realNoiseDigits = usual.realNoiseDigits;
  ForgetChosenPrefs();
  GetFormulaCommandEnabler().SetTable({});
}

}  // namespace

void QuitSession() { gSession.quitRequested = true; }

void ReopenSession() { gSession.reopenRequested = gSession.quitRequested = true; }

void ShutDownSession(bool inOrder) {
  if (gSession.isShuttingDown) return JoinShutDown();
  gSession.isShuttingDown = gSession.quitRequested = true;
  if (inOrder) FinishWork();
  if (!StopOtherProcesses(inOrder) && inOrder) gSession.reopenRequested = false;
  // Also after a forced stop: files with changes are written, and none of this needs a process.
  const bool applicationEnds = !gSession.reopenRequested;
  ReleaseApplicationObjects(applicationEnds);
  CloseStructureFiles(applicationEnds);
  ReleaseSessionServices(applicationEnds);
  SetQuitting(false);
  gSession.isShuttingDown = false;
}

void InstallSession() {
  AtProcessEnd(kCloseDialogsStep, PassOnQuitRequest);
  AtDatabaseClose(kRunExitMethod, RunExitMethod);
  AtDatabaseClose(kReleaseInterprocessVariables, [](bool) {
    ReleaseInterprocessVariables();
    ForgetSettingsOfMethods();
  });
}

void StopProcessAndWait(ProcessNumber process) {
  if (!GetTaskUser(process)) return;
  const uint32_t serial = GetTaskUserUniqueId(process);
  AskToStop(process);
  if (!WaitYielding([&] { return HasEnded(process, serial); }, kPatience)) KillProcess(process);
}

}  // namespace zv
