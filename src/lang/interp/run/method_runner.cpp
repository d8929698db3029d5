#include "lang/interp/run/method_runner.h"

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

// Asking for the time takes longer than a line. The count goes on through calls, so that methods
// which are short and call each other give way too.
constexpr int32_t kLinesBetweenYields = 256;
int32_t gLinesUntilYield = kLinesBetweenYields;

bool AbortsProcess(int16_t error) {
  return error == kAborted || error == kAbortedByCommand || error == kEditAfterError;
}

void RecoverFromError(MethodFrame& frame) {
  const int16_t error = frame.Error();
  if (frame.User().hasErrorMethod && !AbortsProcess(error) && error != kShownError) {
    if (error == kMemoryLowError) SetStackReserveInUse(true);
    CallErrorHandlerMethod();
    if (error == kMemoryLowError) SetStackReserveInUse(false);
  }
  if (TakeEditAfterError()) frame.Error() = kEditAfterError;
}

// False: the method ends.
[[gnu::noinline]] bool CheckInterruptRequests(MethodFrame& frame) {
  if (gLinesUntilYield <= 0) {
    gLinesUntilYield = kLinesBetweenYields;
    gProcesses.YieldIfSliceElapsed();
  }
  frame.Resume();
  if (frame.HasError()) RecoverFromError(frame);
  return !frame.HasError();
}

// What the process sees as its running method.
class MethodScope {
 public:
  MethodScope(MethodFrame& frame, int16_t codeId)
      : fFrame(frame),
        fUser(frame.User()),
        fFormEvent(frame.statement.formEvent),
        fFormEventBefore(std::exchange(fUser.formEvent, &fFormEvent)),
        fTakesError(std::exchange(fUser.inErrorMethod, false)) {
    std::swap(fUser.localVariables, fFrame.locals);
    if (fTakesError) [[unlikely]]
      BeginErrorMethod();
    if (fUser.callStack)
      fUser.callStack->Enter(&frame, codeId, fUser.localVariables.get(), fUser.formEvent);
  }
  ~MethodScope() {
    if (fTakesError && !AbortsProcess(fFrame.Error())) fUser.hasErrorMethod = true;
    if (fUser.callStack) fUser.callStack->Leave();
    fUser.formEvent = fFormEventBefore;
    std::swap(fUser.localVariables, fFrame.locals);
  }
  MethodScope(const MethodScope&) = delete;
  MethodScope& operator=(const MethodScope&) = delete;

 private:
  // An error in it doesn't call it again.
  void BeginErrorMethod() {
    fUser.hasErrorMethod = false;
    SetERRORVariable(std::exchange(fFrame.Error(), int16_t{0}));
  }

  MethodFrame& fFrame;
  TaskUser& fUser;
  const int32_t fFormEvent;
  const int32_t* const fFormEventBefore;
  const bool fTakesError;
};

}  // namespace

PreparedMethod::PreparedMethod(const MethodCode& code)
    : PreparedCode(CodeTree::Locals::kOwn), fCodeId(code.id), fFirstLine(ReadLines(fTree, code)) {}

void RunMethodLines(const PreparedMethod& method, MethodFrame& frame) {
  const MethodScope scope(frame, method.CodeId());
  if (frame.HasError() && !CheckInterruptRequests(frame)) return;
  for (const CodeLine* line = method.FirstLine(); line;) {
    frame.statement.line = line->stream;
    line = line->Run(frame);
    if (--gLinesUntilYield <= 0 || frame.HasError()) [[unlikely]] {
      if (!CheckInterruptRequests(frame)) return;
    }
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
  RunMethodLines(prepared, *frame);
  frame->Leave();
}

}  // namespace zv
