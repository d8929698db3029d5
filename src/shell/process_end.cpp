#include <algorithm>
#include <vector>

#include "data/records/current_record.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/plugin_host.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/values/process_windows.h"
#include "net/link/unsaved_work.h"
#include "platform/draw/draw_port.h"
#include "shell/session.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

// Those whose contexts are being closed, and by whom. What is released may ask for it again.
struct Closing {
  ProcessNumber process, by;  // 0: the main program
};
std::vector<Closing> gClosing;

void RunSteps(ProcessEndStep first, ProcessEndStep end, ProcessNumber process) {
  for (int step = first; step < end; ++step) RunProcessEndSteps(step, process);
}

void ReleaseWhatItHolds(ProcessNumber process) {
  RunSteps(kEndPrintJobStep, kReleaseListsStep, process);
  CloseProcessWindowsDownTo(1);
  ReleaseTableStates();
  RunSteps(kReleaseListsStep, kProcessEndSteps, process);
}

// Of a process that nobody has asked, or who could store nothing.
void KeepItsWork(ProcessNumber process) {
  const ATaskSwitcher worksForIt(process);
  if (GetProcessKind(process) == kDesignProcess)
    KeepUnsavedWork(WorkOf::kDesigner, process);
  else if (gSession.serverIsLost)
    KeepUnsavedWork(WorkOf::kUser, process);
}

// As the process that ends: requests go over its connection.
void ReleaseContext(ProcessNumber process) {
  const ATaskSwitcher worksForIt(process);
  const TaskUser* user = CurrentTaskUser();
  const bool isCurrent = user && user->number == process;
  SetPort(nullptr);
  if (isCurrent) {
    gPluginHost.CloseWindows();
    gPluginHost.Broadcast(kProcessEndsMessage);
    gDebugger.CloseTraceWindow();
  }
  if (isCurrent) return ReleaseWhatItHolds(process);
  RunSteps(kEndPrintJobStep, kProcessEndSteps, process);
}

}  // namespace

void RenewProcessContext() {
  const ProcessNumber process = gProcesses.Current();
  ReleaseProcessClaims(process);
  SetPort(nullptr);
  ReleaseWhatItHolds(process);
  DestroyRequestValues(process);
  RestartProcess();
}

void CloseProcessContext(ProcessNumber process) {
  if (process == 0 || !GetTaskUser(process)) return;
  const ProcessNumber by = GetCurrentProcessNumber();
  const auto known = std::ranges::find(gClosing, process, &Closing::process);
  // One that was cut off while it closed its own, as when the server didn't answer, leaves the rest
  // to the main program.
  const bool isLeft = known != gClosing.end() && by == 0 && known->by != 0;
  if (known != gClosing.end() && !isLeft) return;
  if (isLeft) {
    known->by = 0;
  } else {
    gClosing.push_back({process, by});
    KeepItsWork(process);
  }
  ReleaseProcessClaims(process);
  ReleaseContext(process);
  KeepBasicTaskUser(process);
  std::erase_if(gClosing, [process](const Closing& closing) { return closing.process == process; });
}

}  // namespace zv
