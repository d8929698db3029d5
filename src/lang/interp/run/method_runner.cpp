/*
 * Runs a method to its end, by compiled code where that is in use and through the interpreter
 * otherwise. RunMethod first turns away what can't run, then hands a waiting error to the error
 * method and puts guards around the run, which set searches and transactions right after an error.
 * Interpreted code works in a borrowed frame, and its errors reach the error handler when
 * interrupt requests are checked. Prepared methods enter a shared list when they are made and
 * leave it when they go, so that they can be relinked or found by id.
 */
#include "lang/interp/run/method_runner.h"

#include <algorithm>
#include <vector>

#include "lang/interp/process/compiled_host.h"
#include "lang/interp/process/error_method.h"
#include "lang/interp/process/language_services.h"
#include "lang/interp/process/running_code.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/run/control_flow.h"
#include "lang/interp/run/frame_evaluation.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/line_watch.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/method_searches.h"
#include "lang/interp/run/method_transaction.h"
#include "lang/interp/run/prepared_code.h"
#include "lang/interp/run/stack_guard.h"
#include "net/link/process_status.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

void RecoverFromError(MethodFrame& frame) {
  frame.ForgetFailure();
  // A copy, since the handler may change the frame's error: the stack reserve must be given back
  // by the same test that took it.
  const int16_t error = frame.Error();
  if (!EndsAllMethods(error) && error != kShownError && HasErrorMethod()) {
    if (error == kMemoryLowError) SetStackReserveInUse(true);
    CallErrorHandlerMethod();
    if (error == kMemoryLowError) SetStackReserveInUse(false);
  }
  if (TakeEditAfterError()) frame.Error() = kEditAfterError;
}

// False: the method ends.
[[gnu::noinline]] bool CheckInterruptRequests(MethodFrame& frame) {
  if (gRoundsUntilYield <= 0) {
    gRoundsUntilYield = kRoundsBetweenYields;
    gProcesses.YieldIfSliceElapsed();
    // Asked after the yield, in which another process may have stopped the code.
    if (gRunningCode.IsStopped()) frame.Error() = kAborted;
  }
  frame.Resume();
  if (IsEvaluationGivenUp()) frame.Error() = kAborted;
  if (frame.HasError()) RecoverFromError(frame);
  return !frame.HasError();
}

// An error in it doesn't call it again.
void BeginErrorMethod(TaskUser& user) {
  user.hasErrorMethod = false;
  // Emptied in the same step: the error method starts without a pending error, while ERROR still
  // tells which one it was.
  SetERRORVariable(std::exchange(PendingRuntimeError(), int16_t{0}));
}

void Interpret(TaskUser& user, MethodCode& code, const StatementContext& context) {
  PreparedMethod& prepared = PreparedCodeOf(code);
  const BorrowedFrame frame(prepared);
  frame->Begin(user, context);
  AStack* const stack = user.callStack.get();
  if (stack) stack->Enter(&*frame, prepared.CodeId(), &frame->locals);
  RunMethodLines(prepared, *frame);
  if (stack) stack->Leave();
  frame->Leave();
}

std::vector<PreparedMethod*>& LoadedMethods() {
  static auto* methods = new std::vector<PreparedMethod*>;  // outlives all exits
  return *methods;
}

}  // namespace

MethodFrame* PreparedCode::MakeFrame() {
  ++fFrameCount;
  return new MethodFrame(fTree.Layout());
}

void PreparedCode::DropFrame() {
  --fFrameCount;
  --fSpareCount;
  // The next spare is read before the first one is deleted. The list mustn't be empty here.
  delete std::exchange(fSpareFrames, fSpareFrames->nextSpare);
}

PreparedMethod::PreparedMethod(const MethodCode& code)
    : PreparedCode(CodeTree::Locals::kOwn, &code), fLines(ReadLines(fTree, code)) {
  LinkLines();
  LoadedMethods().push_back(this);
}

PreparedMethod::~PreparedMethod() {
  std::vector<PreparedMethod*>& methods = LoadedMethods();
  // Most often the one that was loaded last.
  const auto found = std::find(methods.rbegin(), methods.rend(), this);
  // A reverse iterator's base is one element further on. With A, B, C loaded and B going,
  // found.base() is at C and the next one's base at B.
  methods.erase(std::next(found).base());
  gLineWatch.CodeGoes(Code());
}

void PreparedMethod::LinkLines() { fFirstLine = fLines->Link(); }

void RelinkLines() {
  for (PreparedMethod* method : LoadedMethods()) method->LinkLines();
}

std::vector<const MethodCode*> LoadedCode(int16_t id) {
  std::vector<const MethodCode*> found;
  for (const PreparedMethod* method : LoadedMethods())
    if (method->CodeId() == id) found.push_back(&method->Code());
  return found;
}

int32_t LineOfFrame(const MethodFrame& frame) {
  if (!frame.code) return 0;
  const std::vector<OwnedHandle>& lines = frame.code->lines;
  const auto found = std::ranges::find(lines, frame.statement.line, &OwnedHandle::get);
  // Counted from 1: the third handle gives 3.
  return static_cast<int32_t>(found - lines.begin()) + 1;
}

void RunFromPause(MethodFrame& frame) {
  // The pause is forgotten before the line runs, so that one found afterwards is new and goes
  // round again. When the check ends the method, no pause is left either.
  while (const Instruction* line = std::exchange(frame.pausedAt, nullptr)) {
    if (!CheckInterruptRequests(frame)) return;
    frame.statement.line = line->line;
    RunFrom(*line, frame);
  }
}

void RunMethod(const Counted<MethodCode>& code, const StatementContext& context) {
  TaskUser* user = CurrentTaskUser();
  if (!code || !user || user->abortRequested) return;
  if (!HasStackFor(context.form ? kFormMethodStack : kMethodStack)) return;
  const Counted<MethodCode> kept = code;  // its callers may forget it meanwhile
  // The mark is taken by the first method that starts. Those that the error method calls find it
  // false and leave ERROR alone.
  const bool takesError = std::exchange(user->inErrorMethod, false);
  if (takesError) BeginErrorMethod(*user);
  const MethodTransaction transaction;
  const MethodSearches searches;
  const bool isCompiled = kept->id != 0 && gCompiledVariables.AreUsed();
  isCompiled ? gCompiledCode.RunMethod(kept->id, context) : Interpret(*user, *kept, context);
  searches.PutBackAfterError();
  transaction.EndAfterError(context.form);
  // Asked anew instead of put back, because the run may have chosen another error method or none.
  if (takesError) user->hasErrorMethod = !user->errorMethod.IsEmpty();
  if (isCompiled && !takesError) context.form ? MeetErrorOfForm() : MeetLeftError();
}

}  // namespace zv
