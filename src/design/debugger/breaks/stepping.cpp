/*
 * Decides before a watched line of a running method whether its process stops for the user, and
 * with which line it goes on. InstallStepping hooks this into the interpreter: ConcernsLine tells
 * which lines are watched, and BeforeLine asks the break manager and the step state of the
 * process, then hands over to gShowStoppedLine. That state is kept by process in AllStepping.
 * Changes to a way or a chosen line must be followed by FollowSteps, since all lines are watched
 * only while somebody steps, has chosen another line or catches an expression.
 */
#include "design/debugger/breaks/stepping.h"

#include <map>

#include "data/structure/module_objects.h"
#include "data/structure/structure_prefs.h"
#include "design/common/design_process.h"
#include "design/debugger/breaks/break_manager.h"
#include "design/debugger/breaks/followed_lines.h"
#include "lang/interp/run/frame_evaluation.h"
#include "lang/interp/run/line_watch.h"
#include "lang/interp/scheduler/process_table.h"
#include "lang/interp/scheduler/scheduler.h"
#include "lang/tokens/method_line.h"
#include "net/link/database_steps.h"
#include "net/protocol/resource_types.h"
#include "platform/base/fiber.h"
#include "resources/design/debugger/debugger.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/indexed_strings.h"
#include "users/access/access_tests.h"

namespace zv {
namespace {

struct Stepping {
  StepWay way = StepWay::kNotAtAll;
  int32_t call = 0;
  PStr<255> reason;
  bool ignoresCommands = false;
  int32_t goesToLine = 0, ofCall = 0;  // the user has led the process elsewhere; 0: he hasn't
};

// By process. Others may ask for a stop before the process has run anything, so that this is no
// value of its own.
std::map<ProcessNumber, Stepping>& AllStepping() {
  static auto* all = new std::map<ProcessNumber, Stepping>;  // outlives all exits
  return *all;
}

bool gTracesNextProcess = false;
bool gAllLinesAreLinked = false;

bool SomebodyStepsOn() {
  for (const auto& [process, stepping] : AllStepping())
    if (stepping.way != StepWay::kNotAtAll || stepping.goesToLine != 0) return true;
  return BreakManager().AnyOfAllLines();
}

// Links all lines, or only the marked ones again.
void FollowSteps() {
  const bool all = SomebodyStepsOn();
  // The flag is set before the lines are linked anew, since ConcernsLine reads it.
  if (std::exchange(gAllLinesAreLinked, all) != all) RelinkLines();
}

bool IsOnStack(AStack& stack, int32_t call) {
  return stack.LocalsOfCall(call, CurrentTaskUser()->localVariables) != nullptr;
}

// While call 7 runs a line that calls 8, kNotDeeper lets 8 pass, as 7 is still on the stack but
// not on top. It stops when 7 is on top again or has returned; kOut waits until 7 has returned.
bool WantsLine(const Stepping& stepping, AStack& stack) {
  switch (stepping.way) {
    case StepWay::kNotAtAll: return false;
    case StepWay::kNextLine: return true;
    case StepWay::kNotDeeper:
      return stack.TopCall() == stepping.call || !IsOnStack(stack, stepping.call);
    case StepWay::kOut: return !IsOnStack(stack, stepping.call);
  }
  return false;
}

bool IsCode(const MethodCode& code, int32_t line) {
  if (line > std::ssize(code.lines)) return true;
  const uint8_t kind = FirstTokenKind(code.lines[line - 1].get());
  return kind != kEndOfLine && kind != kComment;
}

// Visitors of the web have no rights here, but their methods are to be looked at, too.
bool MayUserAtScreenDesign(const TaskUser& user) {
  if (!user.isWeb) return HasDesignAccess();
  const StructurePrefs* prefs = GetStructurePrefs();
  return !gRunsWithoutDesign && prefs &&
         ProcessUserBelongsToGroup(static_cast<int16_t>(prefs->designGroup),
                                   kApplicationProcessNumber);
}

// Where nothing else may run, nobody can look.
bool MayStop(const TaskUser& user, const MethodCode& code) {
  constexpr int32_t kStackOfWindow = 100000;
  // gShowStoppedLine comes first, as nobody may have filled it. It is called on the stack of the
  // stopped process, hence the test for free bytes.
  return gShowStoppedLine && !user.isTraced && !user.dialogContextEntered && !user.abortRequested &&
         !gProcesses.MustStop() && gProcesses.MaySwitch() && !SwitchingSuspended() &&
         FiberFreeBytes() >= kStackOfWindow && CanShowModuleObject(kCodeType, code.id) &&
         MayUserAtScreenDesign(user);
}

bool ConcernsLine(const MethodCode& code, int32_t line) {
  if (gCompiledVariables.AreUsed()) return false;
  return (gAllLinesAreLinked && IsCode(code, line)) || BreakManager().ConcernsLine(code, line);
}

// Where the running method is to go on, if the user has chosen that within its last line. What that
// line still calls comes first.
int32_t TakeOtherLine(const TaskUser& user) {
  const auto found = AllStepping().find(user.number);
  if (found == AllStepping().end() || found->second.goesToLine == 0) return 0;
  // With ofCall 5: while 6 runs above it, the choice waits; when 5 is on top, its line is
  // answered; when 5 is gone, the choice is dropped.
  const bool isSameCall = user.callStack->TopCall() == found->second.ofCall;
  if (!isSameCall && IsOnStack(*user.callStack, found->second.ofCall)) return 0;
  const int32_t line = std::exchange(found->second.goesToLine, 0);
  FollowSteps();
  return isSameCall ? line : 0;
}

int32_t BeforeLine(MethodFrame& frame, int32_t line) {
  TaskUser* const user = CurrentTaskUser();
  // Lines run while an expression is being evaluated pass without a stop.
  if (!user || !user->callStack || IsEvaluating()) return line;
  if (const int32_t other = TakeOtherLine(*user)) return other;
  const std::shared_ptr<ATraceDesc> reason = BreakManager().FindStop(frame, line);
  const auto found = AllStepping().find(user->number);
  const bool steps = found != AllStepping().end() && IsCode(*frame.code, line) &&
                     WantsLine(found->second, *user->callStack);
  if ((!reason && !steps) || !MayStop(*user, *frame.code)) return line;
  // A break point may stop a process that has never stepped, so the entry may have to be made
  // here.
  Stepping& stepping = AllStepping()[user->number];
  if (reason) {
    stepping.reason = reason->GetDescription();
    stepping.ignoresCommands = false;
  }
  // Taken out before the window opens, so that the text is shown for one stop and not again at the
  // next.
  const PStr<255> text = std::exchange(stepping.reason, {});
  return gShowStoppedLine(frame, line, text);
}

void RequestTraceForProcess(TraceReason reason, ProcessNumber process) {
  if (IsQuitting() || gCompiledVariables.AreUsed()) return;
  const TaskUser* user = GetTaskUser(process);
  if (!user || user->ended) return;
  Stepping& stepping = AllStepping()[process];
  // kCommand is refused while ignoresCommands is set; any other reason lifts that again.
  if (reason == TraceReason::kCommand && stepping.ignoresCommands) return;
  stepping.ignoresCommands = false;
  stepping.way = StepWay::kNextLine;
  stepping.reason = GetIndexedString(kStopReasonTexts[static_cast<int>(reason) + 1]);
  FollowSteps();
}

void ShowFailedLine(PView error) {
  TaskUser* const user = CurrentTaskUser();
  AStack* const stack = user ? user->callStack.get() : nullptr;
  const StackEntry* const entry = stack ? stack->GetEntry(stack->GetCount() - 1) : nullptr;
  auto* const frame =
      entry ? const_cast<MethodFrame*>(static_cast<const MethodFrame*>(entry->context)) : nullptr;
  if (!frame || !frame->code || IsEvaluating() || !MayStop(*user, *frame->code)) return;
  const Handle running = frame->statement.line;  // which the user may lead the arrow away from
  const int32_t line = LineOfFrame(*frame), call = stack->TopCall();
  AllStepping()[user->number].reason = {};
  const int32_t next = gShowStoppedLine(*frame, line, error);
  frame->statement.line = running;
  if (next == line) return;
  // The failed line is still being run, so the choice is kept with its call until TakeOtherLine
  // finds that call on top. The entry is looked up again, since the map may have changed while the
  // window was open.
  Stepping& stepping = AllStepping()[user->number];
  stepping.goesToLine = next;
  stepping.ofCall = call;
  FollowSteps();
}

void ProcessStarts(TaskUser& user) {
  // Processes whose kind is 0 or less leave the request standing for the next one, as the exchange
  // isn't reached.
  if (user.kind <= 0 || !std::exchange(gTracesNextProcess, false)) return;
  RequestTraceForProcess(TraceReason::kNewProcess, user.number);
}

void ProcessEnds(TaskUser& user) {
  // Otherwise a process that ended while stepping would keep all lines watched.
  if (AllStepping().erase(user.number) > 0) FollowSteps();
}

}  // namespace

void SetStepping(StepWay way, int32_t call) {
  Stepping& stepping = AllStepping()[gProcesses.Current()];
  stepping.way = way;
  stepping.call = call;
  FollowSteps();
}

void IgnoreTraceCommands() { AllStepping()[gProcesses.Current()].ignoresCommands = true; }

void TraceNextProcess(bool traces) { gTracesNextProcess = traces; }

void EndIdleStepping() {
  const TaskUser* user = CurrentTaskUser();
  if (!user || !user->callStack || user->callStack->GetCount() > 0) return;
  const auto found = AllStepping().find(user->number);
  // kNextLine stays, to stop in the next method. kNotDeeper and kOut name a call that has
  // returned, which WantsLine would take as a reason to stop there.
  if (found == AllStepping().end() || found->second.way == StepWay::kNextLine) return;
  AllStepping().erase(found);
  FollowSteps();
}

void InstallStepping() {
  gLineWatch = {.Concerns = ConcernsLine,
                .BeforeLine = BeforeLine,
                .CodeGoes = [](const MethodCode& code) { BreakManager().ForgetCode(code); }};
  gDebugger.ProcessStarts = ProcessStarts;
  gDebugger.ProcessEnds = ProcessEnds;
  gDebugger.RequestTraceForProcess = RequestTraceForProcess;
  gDebugger.ShowFailedLine = ShowFailedLine;
  AtDesignIdle([] {
    // Moves first, so that the new lines are what is saved.
    FollowChangedMethods();
    BreakManager().SaveIfChanged();
  });
  AtDatabaseOpen(kReadDatabaseSettings, [] {
    BreakManager().Load();
    FollowWithoutDesign();
    RegisterResourceListener(kCodeType, [](uint32_t, int16_t, int16_t) { FollowWithoutDesign(); });
    return true;
  });
  AtDatabaseClose(kReleaseDebugger, [](bool) {
    // Reset doesn't save, so this comes first.
    BreakManager().SaveIfChanged(true);
    BreakManager().Reset();
    ForgetFollowedMethods();
  });
}

}  // namespace zv
