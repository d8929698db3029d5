// The nodes of expressions that only have a value. Positions are those of their errors in the line.
#pragma once

#include "lang/interp/run/binary_operators.h"
#include "lang/interp/run/code_tree.h"
#include "lang/tokens/token_stream.h"

namespace zv {

Expression UndefinedExpression(CodeTree& tree);
Expression LiteralExpression(CodeTree& tree, const TokenRecord& token);
Expression ConstantExpression(CodeTree& tree, PView name);

// The same as instructions, which others can follow.
Expression Loaded(CodeTree& tree, const Expression& value);

struct BinaryOperation {
  Expression left, right;
  uint8_t code = kMultiply;    // OperatorCode
  bool rightCallsOut = false;  // other code can run meanwhile, and change what the left one borrows
  int32_t position = 0;
  Expression before = {};  // what comes to the left one, where that isn't at hand
};
Expression OperatorExpression(CodeTree& tree, BinaryOperation operation);
// The same in two steps: the instructions that work out the left operand, if it isn't at hand, and
// the one for the operator, which follows them.
Expression TakeLeftOperand(CodeTree& tree, BinaryOperation& operation);
Instruction& OperatorInstruction(CodeTree& tree, const BinaryOperation& operation);
Expression NegatedExpression(CodeTree& tree, Expression operand);
// A value of its own, which other code can't change.
Expression KeptExpression(CodeTree& tree, Expression operand);

// text[[index]]
Expression ApplyCharacterIndex(CodeTree& tree, Expression text, Expression index, int32_t position);

// What makes no sense. It is an error when its turn comes, behind `before`, if there is one.
Expression FaultyExpression(CodeTree& tree, Expression before, int16_t error, int32_t position);
// What stands in parentheses behind a variable. One that nobody has set is a misspelled method.
Expression ArgumentOfVariable(CodeTree& tree, Expression variable, Expression inner,
                              int32_t position);
// Looks first whether the process has room on its stack. None: there was no room to read it.
Expression GuardedExpression(CodeTree& tree, Expression inner);

// The number in braces or character brackets. Other values raise the error.
int32_t OtherIndexOf(Operand index, int16_t error, int32_t position, const MethodFrame& frame);
inline int32_t IndexOf(Operand index, int16_t error, int32_t position, const MethodFrame& frame) {
  return index.IsNumber() ? RoundedLongint(index.Number())
                          : OtherIndexOf(index, error, position, frame);
}

}  // namespace zv
