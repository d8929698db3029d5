// Reads the tokens of a line into the nodes of expressions. It refuses nothing: what makes no sense
// becomes a node that raises its error when a run comes to it.
#pragma once

#include <optional>
#include <vector>

#include "lang/interp/run/evaluator.h"
#include "lang/interp/run/references.h"
#include "lang/tokens/token_stream.h"

namespace zv {

struct WrittenArgument;
enum class PluginCallUse : bool;

// A place in the tokens of a line.
class ExprCursor {
 public:
  explicit ExprCursor(Handle stream);

  const TokenRecord& PeekToken(size_t ahead = 0) const;
  const TokenRecord& NextToken();  // stays at the end of the line
  bool TakeIf(uint8_t kind);
  int32_t Position() const { return fNext == 0 ? 0 : fTokens[fNext - 1].end; }  // in the stream

 private:
  struct Token : TokenRecord {
    int32_t end = 0;
  };
  std::vector<Token> fTokens;  // the last one ends the line
  size_t fNext = 0;
};

// An expression, and what those need to know of it who do more than evaluate it.
struct Term {
  Expression value;
  // In place of a value: the last of its operators, which a line may join with what it does.
  std::optional<BinaryOperation> operation;
  const ReferenceNode* reference = nullptr;  // null: it names no place
  // Where it is just a variable, or an element of one, or $n.
  std::optional<VariableSlot> variable;
  Expression index;
  int16_t parameter = -1;
  // The left operand of that, where it is a variable, and no other code runs for the right one.
  std::optional<VariableSlot> changed;

  Expression Value(CodeTree& tree) const {
    return operation ? OperatorExpression(tree, *operation) : value;
  }
};

class ExpressionParser : public ExprCursor {
 public:
  ExpressionParser(CodeTree& tree, Handle stream);

  // Up to its end, which is passed: a separator, a closing bracket of any kind, or the end of the
  // line.
  Term ParseTerms();
  Expression ParseExpression() { return ParseTerms().Value(fTree); }
  uint8_t EndedBy() const { return fEndedBy; }
  // Without the index of a character. None: the token begins no operand, and has been passed.
  std::optional<Term> ParseReferenceArgument();

  // Behind the token that names the command.
  Expression ParsePluginCall(PView command, PluginCallUse use);

  VariableSlot SlotOf(const TokenRecord& variable);

 private:
  class Chain;

  std::optional<Term> ParseOperand();
  std::optional<Term> ParsePrimary();
  Term ParseInner();
  Subscripts ParseSubscripts();
  Term ParseVariable(const TokenRecord& token);
  Term ParseNamedVariable();
  Term ParseParameter(int16_t number);
  Expression ParsePointer();
  Expression ParseCommandCall(int16_t command);
  WrittenArgument ParseArgument();
  Expression ParseMethodCall(PView name);
  Expression ParseByteIndex(Expression blob);
  Expression Deepened(Expression inner);

  CodeTree& fTree;
  uint8_t fEndedBy = kEndOfLine;
  int32_t fCallsOut = 0;  // rises with everything that lets other code run
  int32_t fNesting = 0, fLinks = 0;
};

constexpr bool IsVariableToken(uint8_t kind) {
  return kind == kProcessVariable || kind == kLocalVariable || kind == kInterprocessVariable;
}

}  // namespace zv
