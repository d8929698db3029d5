// Expressions that somebody looks at while a method stands still: the user of the debugger, and the
// conditions of his break points.
#pragma once

#include <cstdint>
#include <string>

#include "lang/interp/run/expression.h"
#include "lang/interp/run/method_frame.h"

namespace zv {

constexpr int32_t kUsualEvaluationTicks = 60;

// How long an evaluation may take that doesn't end by itself.
struct EvaluationLimit {
  int32_t ticks = kUsualEvaluationTicks;       // kNoLimit: any time
  bool (*isGivenUp)() = [] { return false; };  // asked from time to time
};

// One that is evaluated many times, in the place of the method that a frame runs: it sees the local
// variables and parameters there. Null: in no method.
//
// Nobody notices. Nothing is shown, dialogs inside count as cancelled, and errors, system variables
// and, if it may change them, current records and selections are as before.
class FrameExpression {
 public:
  explicit FrameExpression(OwnedHandle tokens);

  Handle Tokens() const { return fTokens.get(); }
  // It calls no methods, and only commands that change nothing.
  bool IsSafe() const { return fIsSafe; }

  // 0 or the error; then the value is undefined.
  int32_t Evaluate(MethodFrame* frame, OwnedValue& value, const EvaluationLimit& limit = {}) const;

 private:
  const OwnedHandle fTokens;
  const Formula fFormula;
  const bool fIsSafe;
};

int32_t EvaluateInContext(MethodFrame* frame, Handle tokens, OwnedValue& value);

// An evaluation that has taken too long, or that the user gave up.
constexpr int32_t kEvaluationGivenUp = 32001;

bool IsEvaluating();  // the running process; nobody stops its methods then
// For the interpreter, now and then: the running methods are to end.
bool IsEvaluationGivenUp();

// Why an evaluation has no value, for users.
std::string EvaluationErrorText(int32_t error);

}  // namespace zv
