#include "lang/commands/process_commands.h"

#include <algorithm>

#include "forms/runtime/entry/entry_calls.h"
#include "forms/runtime/entry/open_entries.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/interp/scheduler/event_router.h"
#include "lang/interp/scheduler/front_windows.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/scheduler.h"
#include "lang/interp/scheduler/semaphores.h"
#include "net/link/language_host.h"
#include "net/link/process_status.h"
#include "net/link/request_link.h"
#include "plugins/external_windows.h"
#include "plugins/resting_process.h"
#include "resources/lang/process_commands.h"
#include "shell/handler_processes.h"
#include "toolbox/core/last_error.h"
#include "web/pages/web_session.h"

namespace zv {
namespace {

constexpr int16_t kProcessNotStarted = 96, kProcessNotHidden = 101;

// --- Starting ---

// Behind the method and the stack size: a name, values, and a star anywhere.
struct StartArguments {
  PStr<30> name;
  MethodParameters parameters;
  bool isUnique = false;
};

StartArguments ReadStartArguments(const CommandParams& params) {
  StartArguments arguments;
  for (int n = 3; n <= params.Count(); ++n) {
    if (HasStar(params, n))
      arguments.isUnique = true;
    else if (n == 3)
      arguments.name = GetValueText80(ArgValue(params, n));
    else
      arguments.parameters.slots.push_back(GetArgumentValue(params, n));
  }
  return arguments;
}

void NewProcess(CommandParams& params) {
  StartArguments arguments = ReadStartArguments(params);
  SetResultNumber(params, 0);
  const bool mayRun = arguments.isUnique && !arguments.name.IsEmpty();
  if (const ProcessNumber running = mayRun ? FindProcessByName(arguments.name) : 0)
    return SetResultNumber(params, running);
  const int16_t method = gLanguageHost.FindProjectMethod(PStr<31>(ArgText(params, 1)));
  if (method == 0) return;
  LastError = 0;
  const ProcessNumber process = StartMethodProcess(
      {.method = method,
       .parameters = std::move(arguments.parameters),
       .name = arguments.name,
       .stackBytes = std::max(ArgLongint(params, 2), GetProcessStackSize(kPlainStack)),
       .around = SessionForNewProcess()});
  if (process == 0 && PendingRuntimeError() == 0) ReportError(kProcessNotStarted, kMemoryFull);
  SetResultNumber(params, process);
}

// --- Looking ---

void RunningProcess(CommandParams& params) { SetResultNumber(params, gProcesses.Current()); }
void CountOfProcesses(CommandParams& params) { SetResultNumber(params, LastProcessNumber()); }
void MustProcessStop(CommandParams& params) {
  const TaskUser* user = GetTaskUser(gProcesses.Current());
  SetResultBoolean(params, user && user->stopRequested);
}

void StateOfProcess(CommandParams& params) {
  SetResultNumber(params, GetProcessState(ArgInteger(params, 1)));
}

void DescribeProcess(CommandParams& params) {
  const ProcessNumber process = ArgInteger(params, 1);
  const TaskUserBasic* user = GetTaskUserBasic(process);
  SetVariableArgumentString(params, 2, user ? user->name.View() : PView());
  SetArgumentLongint(params, 3, user ? GetProcessState(process) : kNoProcessNumber);
  if (user) SetArgumentLongint(params, 4, static_cast<int32_t>(GetProcessTicks(process).total));
  if (HasArg(params, 5)) SetArgumentLongint(params, 5, user && !IsProcessHidden(process));
  if (HasArg(params, 6)) SetArgumentLongint(params, 6, user ? int32_t(user->serial) : 0);
  if (HasArg(params, 7)) SetArgumentLongint(params, 7, user ? GetProcessKind(process) : 0);
}

void NumberOfProcess(CommandParams& params) {
  const PStr<80> name = GetValueText80(ArgValue(params, 1));
  if (!HasArg(params, 2)) return SetResultNumber(params, FindProcessByName(PStr<30>(name)));
  const std::string_view body(reinterpret_cast<const char*>(name.bytes), name.Length() + 1u);
  const ServerReply reply = sendxrequest(req_findtask, body);
  if (const int16_t error = reply.Error()) return ReportRefusal(error);
  SetResultNumber(params, -reply.Reader().S16());
}

void ProcessOfWindow(CommandParams& params) {
  const WindowRef window = HasArg(params, 1) ? GetFrontDocumentWindow() : GetFrontVisibleWindow();
  SetResultNumber(params, GetProcessOfWindow(window));
}

// --- Turns ---

void Pause(CommandParams& params) {
  const ProcessNumber process = ArgInteger(params, 1);
  if (process <= kApplicationProcessNumber) return;
  gDebugger.CloseTraceWindow();
  PauseProcess(process);
  Yield();
}

void Resume(CommandParams& params) { ResumeProcess(ArgInteger(params, 1)); }

void Delay(CommandParams& params) {
  const ProcessNumber process = ArgInteger(params, 1);
  if (process <= kApplicationProcessNumber) return;
  gDebugger.CloseTraceWindow();
  const int32_t ticks = std::max(ArgLongint(params, 2), 0);
  // The events of a form are its own.
  if (process == GetCurrentProcessNumber() && HasExternalWindows() && !ShowsForm(process))
    return ServeWindowsWhileResting(ticks);
  DelayProcess(process, ticks);
  Yield();
}

// --- Windows ---

void Hide(CommandParams& params) {
  LastError = 0;
  HideProcess(ArgInteger(params, 1));
  if (const int16_t error = LastError) ReportError(kProcessNotHidden, error);
}
void Show(CommandParams& params) { ShowProcess(ArgInteger(params, 1)); }
void BringToFront(CommandParams& params) { BringProcessToFront(ArgInteger(params, 1)); }

void Call(CommandParams& params) {
  constexpr int16_t kAll = -1;
  const int16_t process = ArgInteger(params, 1);
  process == kAll ? RedrawAllForms() : CallFormOfProcess(process);
}

// --- Semaphores ---

// When the server can't be asked, nobody gets a semaphore, and all seem taken.
void TakeSemaphore(CommandParams& params) {
  gProcessStatus->requestError = 0;
  SetResultBoolean(params,
                   SetSemaphore(GetValueText80(ArgValue(params, 1)), ArgLongint(params, 2)));
  ReportRefusal(GetLastRequestError());
}
void GiveSemaphore(CommandParams& params) { ClearSemaphore(GetValueText80(ArgValue(params, 1))); }
void IsSemaphoreSet(CommandParams& params) {
  gProcessStatus->requestError = 0;
  const bool isSet = TestSemaphore(GetValueText80(ArgValue(params, 1))) != 0;
  SetResultBoolean(params, isSet || GetLastRequestError() != 0);
  ReportRefusal(GetLastRequestError());
}
void SeemTaken(CommandParams& params) { SetResultBoolean(params, true); }

}  // namespace

void InstallProcessCommands() {
  RegisterCommand(kNewProcessCommand, NewProcess);
  RegisterCommand(kCurrentProcessCommand, RunningProcess);
  RegisterCommand(kProcessCountCommand, CountOfProcesses);
  RegisterCommand(kProcessStateCommand, StateOfProcess);
  RegisterCommand(kProcessPropertiesCommand, DescribeProcess);
  RegisterCommand(kProcessNumberCommand, NumberOfProcess);
  RegisterCommand(kFrontProcessCommand, ProcessOfWindow);
  RegisterCommand(kPauseProcessCommand, Pause);
  RegisterCommand(kResumeProcessCommand, Resume);
  RegisterCommand(kDelayProcessCommand, Delay);
  RegisterCommand(kHideProcessCommand, Hide);
  RegisterCommand(kShowProcessCommand, Show);
  RegisterCommand(kBringProcessToFrontCommand, BringToFront);
  RegisterCommand(kCallProcessCommand, Call);
  RegisterCommand(kMustStopCommand, MustProcessStop);
  RegisterCommand(kSetSemaphoreCommand, TakeSemaphore);
  RegisterCommand(kClearSemaphoreCommand, GiveSemaphore);
  RegisterCommand(kTestSemaphoreCommand, IsSemaphoreSet);
  RegisterRefusal(kSetSemaphoreCommand, SeemTaken);
  RegisterRefusal(kTestSemaphoreCommand, SeemTaken);
}

}  // namespace zv
