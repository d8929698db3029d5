#include "lang/interp/run/method_runner.h"

#include "lang/interp/process/error_method.h"
#include "lang/interp/process/language_services.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/run/control_flow.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/prepared_code.h"
#include "lang/interp/run/stack_guard.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

bool AbortsProcess(int16_t error) {
  return error == kAborted || error == kAbortedByCommand || error == kEditAfterError;
}

void RecoverFromError(MethodFrame& frame) {
  const int16_t error = frame.Error();
  if (!AbortsProcess(error) && error != kShownError && HasErrorMethod()) {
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
  }
  frame.Resume();
  if (frame.HasError()) RecoverFromError(frame);
  return !frame.HasError();
}

// An error in it doesn't call it again.
void BeginErrorMethod(MethodFrame& frame) {
  frame.User().hasErrorMethod = false;
  SetERRORVariable(std::exchange(frame.Error(), int16_t{0}));
}

}  // namespace

MethodFrame* PreparedCode::MakeFrame() {
  ++fFrameCount;
  return new MethodFrame(fTree.Layout());
}

void PreparedCode::DropFrame() {
  --fFrameCount;
  --fSpareCount;
  delete std::exchange(fSpareFrames, fSpareFrames->nextSpare);
}

PreparedMethod::PreparedMethod(const MethodCode& code)
    : PreparedCode(CodeTree::Locals::kOwn, code.id), fFirstLine(ReadLines(fTree, code)) {}

void RunFromPause(MethodFrame& frame) {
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
  PreparedMethod& prepared = PreparedCodeOf(*kept);
  const BorrowedFrame frame(prepared);
  frame->Begin(*user, context);
  const bool takesError = std::exchange(user->inErrorMethod, false);
  if (takesError) BeginErrorMethod(*frame);
  AStack* const stack = user->callStack.get();
  if (stack) stack->Enter(&*frame, prepared.CodeId(), &frame->locals);
  RunMethodLines(prepared, *frame);
  if (stack) stack->Leave();
  if (takesError) user->hasErrorMethod = !user->errorMethod.IsEmpty();
  frame->Leave();
}

}  // namespace zv
