// Lines that do something: assignments, and calls whose result nobody uses.
#pragma once

#include "lang/interp/run/dispatcher.h"
#include "lang/interp/run/expression.h"

namespace zv {

void ExecuteStatement(const CodeLine& line, RunState& run);

// The variable, which is made when there is none, takes the value over. Arrays make a number their
// current element; variables that keep their type convert the value, or raise an error.
void AssignToVariable(VariableEntry& variable, OwnedValue value, const ExprCursor& cursor);

// Into the type that the target has. False: it can't be, which raises an error.
bool AssignValueToTyped(OwnedValue value, TypedValue& target, const ExprCursor& cursor);

enum AssignmentError : int16_t {
  kFieldTypeError = 18,
  kNotAStatementError = 37,
};

}  // namespace zv
