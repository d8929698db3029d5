/*
 * Lets methods choose which method runs on an error or for events, start the process for the
 * serial port, and ask for the error method, the event method and the method now running. The
 * error method is kept with the current task user and put back after the run. The event method
 * works through a process of its own, which is started and stopped from here.
 */
#include "lang/commands/handler_commands.h"

#include "lang/interp/process/call_stack.h"
#include "lang/interp/process/compiled_host.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/command_args.h"
#include "resources/app/main_window.h"
#include "resources/lang/handler_commands.h"
#include "shell/handler_processes.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/run_state.h"

namespace zv {
namespace {

constexpr int16_t kNoEventProcess = 93, kNoSerialProcess = 94, kNotStartedError = -9958;

PStr<31> ArgMethod(const CommandParams& params) {
  return PStr<31>(GetValueText80(ArgValue(params, 1)));
}

// The second argument names the new process. Without it the name comes from the indexed strings.
PStr<30> ArgProcessName(const CommandParams& params, TextId usualName) {
  return PStr<30>(HasArg(params, 2) ? PStr<255>(GetValueText80(ArgValue(params, 2)))
                                    : GetIndexedString(usualName));
}

void SetErrorMethod(CommandParams& params) {
  TaskUser& user = *CurrentTaskUser();
  // The error method itself may call this, while there seems to be none.
  PutBackAfterRun(&user.errorMethod, [&user, before = user.errorMethod] {
    // The flag is worked out from the name and not saved with it. Inside the error method the flag
    // can be off while a name is set, and a saved flag would then leave the method switched off.
    user.errorMethod = before;
    user.hasErrorMethod = !before.IsEmpty();
  });
  // The old name has to be captured above before this line replaces it.
  user.errorMethod = ArgMethod(params);
  user.hasErrorMethod = !user.errorMethod.IsEmpty();
}

void ErrorMethod(CommandParams& params) {
  SetResultText(params, CurrentTaskUser()->errorMethod.View());
}

// A visitor has no say in what the user at the screen does.
void SetEventMethod(CommandParams& params) {
  if (gServesVisitor()) return;
  const PStr<31> method = ArgMethod(params);
  // An empty name stops the event process, and no process name is looked at then.
  if (method.IsEmpty()) return StopEventProcess();
  // A process number of 0 means that none was started.
  if (StartEventProcess(method, ArgProcessName(params, kEventProcessText)) == 0)
    ReportError(kNoEventProcess, kNotStartedError);
}

void EventMethod(CommandParams& params) { SetResultText(params, GetEventMethod().View()); }

// The process has nothing to do here, and ends at once. So there is one at most.
void SetSerialMethod(CommandParams& params) {
  if (ArgMethod(params).IsEmpty()) return;
  if (StartSerialProcess(ArgProcessName(params, kSerialPortProcessText)) == 0)
    ReportError(kNoSerialProcess, kNotStartedError);
}

void CurrentMethod(CommandParams& params) {
  AStack* stack = CurrentTaskUser()->callStack.get();
  // Entries count from 0, so of three entries the running one is number 2.
  const StackEntry* entry = stack ? stack->GetEntry(stack->GetCount() - 1) : nullptr;
  PStr<255> name;
  if (entry && entry->descriptor) name = entry->descriptor->GetName().View();
  int32_t line = 0;
  // Compiled code is asked when the call stack gives no name. The call also wants a place for a
  // line, which is of no use here.
  if (name.IsEmpty()) name = gCompiledCode.RunningMethod(line);
  SetResultText(params, name.View());
}

}  // namespace

void InstallHandlerCommands() {
  RegisterCommand(kSetErrorMethodCommand, SetErrorMethod);
  RegisterCommand(kErrorMethodCommand, ErrorMethod);
  RegisterCommand(kSetEventMethodCommand, SetEventMethod);
  RegisterCommand(kEventMethodCommand, EventMethod);
  RegisterCommand(kSetSerialMethodCommand, SetSerialMethod);
  RegisterCommand(kCurrentMethodCommand, CurrentMethod);
}

}  // namespace zv
