// Expressions: what they evaluate to, and reading them step by step for commands that have a syntax
// of their own.
//
// Operators have no precedence: the language works from left to right, and only parentheses group.
#pragma once

#include <cstdint>
#include <span>

#include "lang/interp/run/run_state.h"

namespace zv {

// A place in a line that is being evaluated. Errors are raised here.
class ExprCursor {
 public:
  // Keywords in front of a condition are passed over.
  ExprCursor(const CodeLine& line, RunState& run)
      : fRun(&run), fLine(&line), fNext(line.tokens.data()) {
    if (IsControlFlow(fNext->kind)) ++fNext;
  }

  const CodeToken& Peek() const { return *fNext; }
  // Stays at the end of the line.
  const CodeToken& Next() {
    const CodeToken& token = *fNext;
    fNext += token.kind != kEndOfLine;
    return token;
  }
  bool TakeIf(uint8_t kind) {
    if (fNext->kind != kind) return false;
    ++fNext;
    return true;
  }
  // To one that was copied before.
  void GoBackTo(const ExprCursor& place) { fNext = place.fNext; }
  void StepBack() { --fNext; }

  // The whole expression at once, when it only works with reals.
  bool TakeNumbers(OwnedValue& result);

  // What ended the last expression.
  uint8_t EndedBy() const { return fEndedBy; }
  void SetEndedBy(uint8_t kind) { fEndedBy = kind; }

  RunState& Run() const { return *fRun; }
  const CodeLine& Line() const { return *fLine; }
  void Raise(int16_t code, std::span<const uint8_t> expected = {}) const;

 private:
  RunState* fRun;
  const CodeLine* fLine;
  const CodeToken* fNext;
  uint8_t fEndedBy = kEndOfLine;
};

// The value of a part of an expression. That of a variable or a literal is only looked at, and good
// until other code runs.
class Operand {
 public:
  Operand() = default;
  Operand(const Operand&) = delete;
  Operand& operator=(const Operand&) = delete;

  const TypedValue& operator*() const { return *fValue; }
  const TypedValue* operator->() const { return fValue; }

  void Borrow(const TypedValue& value) { fValue = &value; }
  void BorrowText(const ZvText& text) {
    fView.type = kZvText;
    auto& view = reinterpret_cast<TypedValue&>(fView);
    view.text = text;
    fValue = &view;
  }
  // To be filled. It is undefined, unless the operand has a value of its own already.
  OwnedValue& Own() {
    fValue = &fOwn;
    return fOwn;
  }
  void Clear() {
    if (fOwn.type != kZvUndefined) fOwn = {};
    fValue = &fOwn;
  }

  bool IsBorrowed() const { return fValue != &fOwn; }
  void Keep() {
    if (IsBorrowed()) DuplicateValue(*fValue, fOwn);
    fValue = &fOwn;
  }
  OwnedValue Take() {
    Keep();
    return std::move(fOwn);
  }

 private:
  OwnedValue fOwn;
  ZvRow fView;
  const TypedValue* fValue = &fOwn;
};

// Up to the end of the expression, which the cursor passes: a separator, a closing bracket of any
// kind, or the end of the line.
void EvalStep(ExprCursor& cursor, Operand& result);
// Ends also before an assignment or a dereference, where the cursor stays.
void EvalStepToTarget(ExprCursor& cursor, Operand& result);

// A number in braces or character brackets, whose closing one is passed. Other values raise the
// error.
int32_t EvalNumber(ExprCursor& cursor, int16_t error);

// A pointer to what stands at the cursor.
void MakePointer(ExprCursor& cursor, OwnedValue& result);

// A formula that is evaluated many times.
class Formula {
 public:
  explicit Formula(Handle tokens) : fTokens(tokens), fLine(tokens) {}
  // Undefined after an error, which stays in PendingRuntimeError.
  OwnedValue Evaluate(const StatementContext& context) const;
  // As a line of a method, such as an assignment.
  void Execute(const StatementContext& context) const;

 private:
  const Handle fTokens;
  const PreparedLine fLine;
};
OwnedValue ExecuteFormula(Handle tokens, const StatementContext& context);

enum ExpressionError : int16_t {
  kIndexNotNumericError = 7,
  kNotATextError = 8,
  kUndefinedPluginCommandError = 21,
  kElementNotNumericError = 46,
  kUnresolvedNameError = 48,
  kMisplacedAssignmentError = 49,
  kMisplacedOperatorError = 50,
  kNothingToPointAtError = 56,
};

}  // namespace zv
