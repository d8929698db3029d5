// Formulas: expressions and statements that stand outside of methods.
//
// Operators have no precedence: the language works from left to right, and only parentheses group.
#pragma once

#include <memory>

#include "lang/interp/run/method_runner.h"

namespace zv {

// One that is evaluated many times. The tokens outlive it.
class Formula {
 public:
  explicit Formula(Handle tokens);
  ~Formula();

  // Undefined after an error, which stays in PendingRuntimeError.
  OwnedValue Evaluate(const StatementContext& context) const;
  // As a line of a method, such as an assignment.
  void Execute(const StatementContext& context) const;

 private:
  class Prepared;
  const std::unique_ptr<Prepared> fPrepared;
};

OwnedValue ExecuteFormula(Handle tokens, const StatementContext& context);

}  // namespace zv
