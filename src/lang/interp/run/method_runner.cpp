#include "lang/interp/run/method_runner.h"

#include <algorithm>
#include <array>

#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/language_services.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/process/variable_ref.h"
#include "lang/interp/run/assignment.h"
#include "lang/interp/run/expression.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/number_code.h"
#include "lang/interp/run/stack_guard.h"
#include "net/link/process_status.h"
#include "platform/numbers.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

enum RunError : int16_t {
  kAborted = -1000,
  kEditAfterError = 2001,
  kNotAVariableError = 45,
  kNotABooleanError = 55,
};

// These end the methods whatever their error method says.
bool EndsAll(int16_t error) {
  constexpr std::array<int16_t, 4> kErrors = {2000, kEditAfterError, 10001, kAborted};
  return std::ranges::find(kErrors, error) != kErrors.end();
}

class MethodRun {
 public:
  MethodRun(const PreparedMethod& code, MethodFrame& frame, RunState& run)
      : fCode(code), fFrame(frame), fRun(run) {}

  void Run() {
    constexpr uint32_t kLinesBetweenYields = 32;  // asking for the time takes longer than a line
    if (!MayGoOn()) return;
    int32_t line = 0;
    for (uint32_t count = 1; line >= 0 && line < fCode.Count(); ++count) {
      if (count % kLinesBetweenYields == 0) {
        gProcesses.YieldIfSliceElapsed();
        fOtherCodeRan = true;
      }
      line = RunLine(line);
      if (fOtherCodeRan && !MayGoOn()) return;
    }
  }

 private:
  // Only what other code and other processes did can end the method, or put other variables in
  // place.
  bool MayGoOn() {
    fOtherCodeRan = false;
    if (fRun.User()->abortRequested) fRun.Error() = kAborted;
    if (fRun.HasError() && !RecoverFromError()) return false;
    fFrame.UseProcessVariables(fRun.User()->processVariables.get());
    return true;
  }

  // Before anything that can raise errors.
  void BeginLine(const CodeLine& line) {
    fRun.statement.line = line.stream;
    fOtherCodeRan = true;
  }

  // Answers the line to go on with.
  int32_t RunLine(int32_t index) {
    const CodeLine& line = fCode.Line(index);
    switch (line.role) {
      case kEndOfLine:
      case kComment:
      case kEndIf:
      case kEndCase: return line.next;
      case kIf: return Holds(line) ? line.next : line.jump;
      case kElse: return line.jump;
      case kWhile:
        if (!Holds(line)) return line.jump;
        fFrame.loops.push_back({.line = index});
        return line.next;
      case kEndWhile: return CloseLoop();
      case kRepeat: fFrame.loops.push_back({.line = line.next}); return line.next;
      case kUntil: return EndRepeat(line);
      case kFor: return BeginFor(line);
      case kEndFor: return EndFor(line);
      case kCaseOf: return Choose(line);
      case kCase: return line.caseEnd;
      default:
        if (line.numbers && line.numbers->Assign(fRun)) return line.next;
        BeginLine(line);
        ExecuteStatement(line, fRun);
        return line.next;
    }
  }

  bool Holds(const CodeLine& line, bool otherwise = false) {
    if (bool holds; line.numbers && line.numbers->Test(fRun, holds)) return holds;
    BeginLine(line);
    ExprCursor cursor(line, fRun);
    Operand condition;
    EvalStep(cursor, condition);
    if (condition->type == kZvBoolean) return condition->boolean;
    if (!LenientElementAccess()) cursor.Raise(kNotABooleanError);
    return otherwise;
  }

  int32_t Choose(const CodeLine& choice) {
    const CodeLine* line = &choice;
    while (line->nextCase >= 0) {
      line = &fCode.Line(line->nextCase);
      if (Holds(*line)) return line->next;
      if (fRun.HasError()) return line->next;
    }
    return line->jump;
  }

  // Back to the head. Without one, the method ends.
  int32_t CloseLoop() {
    if (fFrame.loops.empty()) return -1;
    const int32_t head = fFrame.loops.back().line;
    fFrame.loops.pop_back();
    return head;
  }

  int32_t EndRepeat(const CodeLine& line) {
    if (fFrame.loops.empty()) return -1;
    if (!Holds(line, true)) return fFrame.loops.back().line;
    fFrame.loops.pop_back();
    return line.next;
  }

  // (variable; from; to; step)
  int32_t BeginFor(const CodeLine& line) {
    BeginLine(line);
    ExprCursor cursor(line, fRun);
    OpenLoop loop{.line = line.next};
    if (!cursor.TakeIf(kOpenParenthesis) || !cursor.Peek().IsVariable()) {
      cursor.Raise(kNotAVariableError);
      return line.jump;
    }
    loop.counter = &cursor.Next();
    if (cursor.Peek().kind != kSeparator && cursor.Peek().kind != kCloseParenthesis) {
      cursor.Raise(kNotAVariableError);
      return line.jump;
    }
    Operand part;
    if (cursor.TakeIf(kSeparator)) {
      EvalStep(cursor, part);
      SetCounter(*loop.counter, *part);
      if (TakePart(cursor, part)) loop.end = ValueToReal(*part);
      if (TakePart(cursor, part)) loop.step = ValueToReal(*part);
    }
    fFrame.loops.push_back(loop);
    return line.jump;
  }

  static bool TakePart(ExprCursor& cursor, Operand& part) {
    if (cursor.EndedBy() != kSeparator) return false;
    EvalStep(cursor, part);
    return true;
  }

  void SetCounter(const CodeToken& counter, const TypedValue& value) {
    VZvVariables* variables = GetVariablesOfScope(counter.code);
    if (variables) variables->AssignVariable(*counter.name, value, BooleanNumbers::kKeptApart);
  }

  int32_t EndFor(const CodeLine& line) {
    if (fFrame.loops.empty()) return -1;
    OpenLoop& loop = fFrame.loops.back();
    if (!loop.counter) return CloseLoop();
    const double counter = loop.hasStarted ? StepCounter(loop) : CounterOf(loop);
    loop.hasStarted = true;
    constexpr double kTolerance = 0.000001;
    const bool goesOn =
        loop.step < 0 ? counter >= loop.end - kTolerance : counter <= loop.end + kTolerance;
    if (goesOn) return loop.line;
    fFrame.loops.pop_back();
    return line.next;
  }

  double CounterOf(const OpenLoop& loop) {
    const VariableEntry* counter = fRun.Find(*loop.counter);
    return counter ? ValueToReal(counter->value) : 0;
  }

  double StepCounter(const OpenLoop& loop) {
    VariableEntry* counter = fRun.FindOrMake(*loop.counter);
    if (!counter) return 0;
    OwnedValue& value = counter->value;
    ++counter->changeStamp;
    switch (value.type) {
      case kZvReal: return value.real += loop.step;
      case kZvLongint:
      case kZvTime: value.longint += rinttol(loop.step); break;
      case kZvInteger64:
        value.integer64 = int64::Add(value.integer64, int64::FromReal(loop.step));
        break;
      default: {
        OwnedValue stepped;
        stepped.type = kZvReal;
        stepped.real = ValueToReal(value) + loop.step;
        SetCounter(*loop.counter, stepped);
      }
    }
    return ValueToReal(counter->value);
  }

  // False: the method ends.
  bool RecoverFromError() {
    const TaskUser& user = *fRun.User();
    if (user.hasErrorMethod && !EndsAll(fRun.Error()) && !user.abortRequested) {
      const bool isStackError = fRun.Error() == kMemoryLowError;
      if (isStackError) SetStackReserveInUse(true);
      CallErrorHandlerMethod();
      if (isStackError) SetStackReserveInUse(false);
    }
    if (TakeEditAfterError()) fRun.Error() = kEditAfterError;
    return !fRun.HasError();
  }

  const PreparedMethod& fCode;
  MethodFrame& fFrame;
  RunState& fRun;
  bool fOtherCodeRan = false;
};

// What the process sees as its running method while the code runs.
class MethodScope {
 public:
  MethodScope(MethodFrame& frame, RunState& run, int16_t codeId)
      : fUser(*run.User()),
        fLocals(std::exchange(fUser.localVariables, Counted<VZvVariables>::Share(&frame.Locals()))),
        fFormEvent(run.statement.formEvent),
        fFormEventBefore(std::exchange(fUser.formEvent, &fFormEvent)),
        fTakesError(std::exchange(fUser.inErrorMethod, false)) {
    if (fTakesError) BeginErrorMethod(run);
    if (fUser.callStack) fUser.callStack->Enter(this, codeId, &frame.Locals(), fUser.formEvent);
  }
  ~MethodScope() {
    if (fTakesError && !EndsAll(PendingRuntimeError())) fUser.hasErrorMethod = true;
    if (fUser.callStack) fUser.callStack->Leave();
    fUser.formEvent = fFormEventBefore;
    fUser.localVariables = std::move(fLocals);
  }
  MethodScope(const MethodScope&) = delete;
  MethodScope& operator=(const MethodScope&) = delete;

 private:
  // An error in it doesn't call it again.
  void BeginErrorMethod(RunState& run) {
    fUser.hasErrorMethod = false;
    SetERRORVariable(run.Error());
    run.Error() = 0;
  }

  TaskUser& fUser;
  Counted<VZvVariables> fLocals;
  const int32_t fFormEvent;
  const int32_t* const fFormEventBefore;
  const bool fTakesError;
};

PreparedMethod& PreparedCodeOf(MethodCode& code) {
  if (!code.prepared) code.prepared = std::make_shared<PreparedMethod>(code);
  return *code.prepared;
}

bool MayRun(const TaskUser* user, const StatementContext& context) {
  return user && !user->abortRequested &&
         HasStackFor(context.form ? kFormMethodStack : kMethodStack);
}

void RunInFrame(MethodCode& code, MethodFrame& frame, RunState& run) {
  const MethodScope scope(frame, run, code.id);
  MethodRun(*code.prepared, frame, run).Run();
}

}  // namespace

void RunMethod(const Counted<MethodCode>& code, const StatementContext& context) {
  if (!code || !MayRun(CurrentTaskUser(), context)) return;
  const Counted<MethodCode> kept = code;  // its callers may forget it meanwhile
  PreparedMethod& prepared = PreparedCodeOf(*kept);
  std::unique_ptr<MethodFrame> frame = prepared.TakeFrame();
  {
    RunState run(context, frame.get());
    RunInFrame(*kept, *frame, run);
  }
  prepared.GiveBack(std::move(frame));
}

MethodCall::MethodCall(Counted<MethodCode> code)
    : fCode(std::move(code)), fFrame(PreparedCodeOf(*fCode).TakeFrame()) {}

MethodCall::~MethodCall() { fCode->prepared->GiveBack(std::move(fFrame)); }

std::vector<OwnedValue>& MethodCall::Parameters() { return fFrame->parameters.slots; }

void MethodCall::Run(const RunState& caller) {
  if (!MayRun(caller.User(), caller.statement)) return;
  RunState run(caller, *fFrame);
  RunInFrame(*fCode, *fFrame, run);
}

}  // namespace zv
