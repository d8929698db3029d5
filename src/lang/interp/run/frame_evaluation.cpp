/*
 * Evaluates a formula inside a process that is in the middle of something else, and restores the
 * state around it. FrameExpression::Evaluate turns down what can't start, then calls
 * EvaluateFormula under one guard object, or under two if the formula isn't safe; their
 * destructors put things back. The limit is kept for each process and shared by nested
 * evaluations. IsEvaluationGivenUp checks it during the run and sets a flag, which Evaluate turns
 * into its error.
 */
#include "lang/interp/run/frame_evaluation.h"

#include <optional>

#include "data/records/kept_records.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/stack_guard.h"
#include "lang/tokens/token_check.h"
#include "net/link/process_status.h"
#include "platform/base/clock.h"
#include "platform/base/fiber.h"
#include "resources/lang/errors.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/last_error.h"

namespace zv {
namespace {

// Belongs to the outermost evaluation. Once set, isGivenUp stays until the next outermost one
// begins, so the outer levels report it too.
struct Evaluation {
  int32_t depth = 0;
  EvaluationLimit limit;
  uint32_t begin = 0;
  bool isGivenUp = false;
};
PerProcess<Evaluation> gEvaluation;

// What other code of the process finds again afterwards.
class Disturbance {
 public:
  // The initializers copy the old state before the body overwrites it; the order matters.
  explicit Disturbance(TaskUser& user)
      : fUser(user),
        fStatus(*gProcessStatus),
        fLocals(user.localVariables),
        fIsWeb(user.isWeb),
        fIsInteractive(user.isInteractive),
        fHasErrorMethod(user.hasErrorMethod),
        fInErrorMethod(user.inErrorMethod) {
    PendingRuntimeError() = 0;
    user.isWeb = true;  // nobody is there to answer dialogs
    user.isInteractive = false;
    user.hasErrorMethod = user.inErrorMethod = false;
  }
  ~Disturbance() {
    *gProcessStatus = fStatus;
    fUser.localVariables = fLocals;
    fUser.isWeb = fIsWeb;
    fUser.isInteractive = fIsInteractive;
    fUser.hasErrorMethod = fHasErrorMethod;
    fUser.inErrorMethod = fInErrorMethod;
  }
  Disturbance(const Disturbance&) = delete;
  Disturbance& operator=(const Disturbance&) = delete;

 private:
  TaskUser& fUser;
  const ProcessStatus fStatus;
  // The pointer alone is kept; the variables behind it are not copied.
  VZvVariables* const fLocals;
  const bool fIsWeb, fIsInteractive, fHasErrorMethod, fInErrorMethod;
};

// The same for what only commands and methods change.
class WiderDisturbance {
 public:
  explicit WiderDisturbance(TaskUser& user) : fErrorMethod(user.errorMethod), fUser(user) {
    // A variable that doesn't exist yet gets no copy, and the destructor then leaves it alone.
    for (size_t i = 0; i < std::size(kSystemVariables); ++i)
      if (const VariableEntry* entry = Find(i)) fValues[i] = OwnedValue::CopyOf(entry->value);
  }
  ~WiderDisturbance() {
    fUser.errorMethod = fErrorMethod;
    for (size_t i = 0; i < std::size(kSystemVariables); ++i) {
      if (VariableEntry* entry = Find(i); entry && fValues[i])
        entry->value = std::move(*fValues[i]);
    }
  }
  WiderDisturbance(const WiderDisturbance&) = delete;
  WiderDisturbance& operator=(const WiderDisturbance&) = delete;

 private:
  static constexpr const char* kSystemVariables[] = {"OK", "ERROR", "Document"};
  VariableEntry* Find(size_t i) const {
    return fUser.processVariables->FindVariableEntry(kSystemVariables[i]);
  }

  const PStr<31> fErrorMethod;
  TaskUser& fUser;
  std::optional<OwnedValue> fValues[std::size(kSystemVariables)];
  const KeptRecords fRecords;
};

int32_t EvaluateFormula(TaskUser& user, MethodFrame* frame, const Formula& formula,
                        OwnedValue& value) {
  const Disturbance disturbance(user);
  // Pushed first: the entry below keeps the variables that are the innermost ones now.
  PushExpressionDescriptor();
  if (frame) user.localVariables = &frame->locals;
  StatementContext context = frame ? frame->statement : StatementContext();
  // The context is a copy, so the frame's own statement keeps its line.
  context.line = nullptr;
  value = formula.Evaluate(context);
  PopCodeDescriptor();
  return PendingRuntimeError();
}

}  // namespace

// The formula refers to the tokens, so fTokens must be declared before fFormula: made earlier and
// destroyed later.
FrameExpression::FrameExpression(OwnedHandle tokens)
    : fTokens(std::move(tokens)),
      fFormula(fTokens.get()),
      fIsSafe(IsSafeExpression(fTokens.get())) {}

int32_t FrameExpression::Evaluate(MethodFrame* frame, OwnedValue& value,
                                  const EvaluationLimit& limit) const {
  TaskUser* const user = CurrentTaskUser();
  value = {};
  if (!user || user->abortRequested) return kFormulaStopped;
  // Asks for the stack of a whole method, since the formula may call one.
  if (FiberFreeBytes() < kMethodStack) return kMemoryLowError;
  Evaluation& evaluation = *gEvaluation;
  // Only the outermost call starts the clock. A nested one runs on the time left and its own limit
  // is ignored. The assignment replaces the whole record, hence the depth of 1 in it.
  if (evaluation.depth++ == 0)
    evaluation = {.depth = 1, .limit = limit, .begin = TickCount(), .isGivenUp = false};
  int32_t error = 0;
  if (fIsSafe) {
    error = EvaluateFormula(*user, frame, fFormula, value);
  } else {
    const WiderDisturbance disturbance(*user);
    error = EvaluateFormula(*user, frame, fFormula, value);
  }
  --evaluation.depth;
  // Comes after the run and outranks its error, if it had one.
  if (evaluation.isGivenUp) error = kEvaluationGivenUp;
  if (error) value = {};
  return error;
}

int32_t EvaluateInContext(MethodFrame* frame, Handle tokens, OwnedValue& value) {
  // FrameExpression owns its tokens, so it gets a duplicate and the caller keeps the original.
  return FrameExpression(gMemoryMgr.DuplicateHandle(tokens)).Evaluate(frame, value);
}

bool IsEvaluating() { return gEvaluation->depth > 0; }

bool IsEvaluationGivenUp() {
  Evaluation& evaluation = *gEvaluation;
  if (evaluation.depth == 0) return false;
  // The unsigned difference survives a wrap of the tick counter: from 0xFFFFFFF0 to 0x10 are 32
  // ticks. With a limit of 60, the 61st is the first that is too many.
  const bool isOver = evaluation.limit.ticks != kNoLimit &&
                      static_cast<int32_t>(TickCount() - evaluation.begin) > evaluation.limit.ticks;
  // The callback isn't asked again once the answer is yes.
  evaluation.isGivenUp = evaluation.isGivenUp || isOver || evaluation.limit.isGivenUp();
  return evaluation.isGivenUp;
}

std::string EvaluationErrorText(int32_t error) {
  if (error == kEvaluationGivenUp) return "\xC9";  // an ellipsis
  const int16_t code = static_cast<int16_t>(error);
  // A code without a text of its own is shown through ErrorCodeToText.
  const PStr<255> text = GetIndexedString(kMethodErrorTexts[code]);
  return std::string(text.IsEmpty() ? ErrorCodeToText(code).View() : text.View());
}

}  // namespace zv
