/*
 * Turns the tokens of one line into a node that can run: an assignment, or a call whose result is
 * dropped. StatementParser passes over tokens until one can begin a statement, has
 * ExpressionParser read the target or the call, and decides by what follows it. A line that it
 * can't accept still yields a node: a Call around a faulty expression that carries the error and
 * its position.
 */
#include "lang/interp/run/statement_parser.h"

#include "lang/interp/run/assignment.h"
#include "lang/interp/run/evaluator.h"
#include "lang/interp/run/expression_parser.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/plugin_call.h"

namespace zv {
namespace {

// A line that is only a call: evaluates it, forgets the result, and leads to the next line.
class Call final : public CodeLine {
 public:
  explicit Call(Expression expression) : fExpression(expression) {}
  void Run(MethodFrame& frame, Operand) const override {
    fExpression.EvalStep(frame);
    GoToUnlessError(next, frame);
  }

 private:
  const Expression fExpression;
};

// Unresolved text stops the search as the end of the line does, so that it is refused and not
// passed over.
bool EndsStatement(uint8_t kind) {
  return kind == kEndOfLine || kind == kComment || kind == kUnresolvedText;
}

bool BeginsStatement(uint8_t kind) {
  return IsVariableToken(kind) || kind == kNamedVariable || kind == kParameterToken ||
         kind == kFieldToken || kind == kOpenParenthesis || kind == kCommandToken ||
         kind == kMethodToken || kind == kPluginCommandToken;
}

class StatementParser {
 public:
  StatementParser(CodeTree& tree, Handle stream) : fTree(tree), fParser(tree, stream) {}

  // What stands in front of the statement, and behind a call, is passed over.
  CodeLine* Parse() {
    while (!EndsStatement(NextKind()) && !BeginsStatement(NextKind())) fParser.NextToken();
    if (EndsStatement(NextKind())) return NextKind() == kUnresolvedText ? Refuse() : nullptr;
    if (NextKind() == kPluginCommandToken) {
      const PView command = fParser.NextToken().text;
      return fTree.Make<Call>(fParser.ParsePluginCall(command, PluginCallUse::kStatement));
    }

    Assignment assignment{.target = *fParser.ParseReferenceArgument()};
    // What has no reference, such as the result of a call, is a value without a place to store
    // into, so an assignment sign behind it is refused.
    if (!assignment.target.reference) {
      if (NextKind() == kAssignment) return Refuse();
      return fTree.Make<Call>(assignment.target.Value(fTree));
    }
    if (fParser.TakeIf(kOpenCharacterIndex)) assignment.character = fParser.ParseExpression();
    // A variable or field that stands alone, with nothing assigned to it, ends here as an error.
    if (!fParser.TakeIf(kAssignment)) return Refuse();
    assignment.value = fParser.ParseTerms();
    assignment.position = fParser.Position();
    return AssignmentLine(fTree, assignment);
  }

 private:
  uint8_t NextKind() const { return fParser.PeekToken().kind; }

  CodeLine* Refuse() {
    // The token is taken before the position is read below, so the order of these two statements
    // matters.
    const int16_t error =
        fParser.NextToken().kind == kUnresolvedText ? kUnresolvedNameError : kNotAStatementError;
    return fTree.Make<Call>(FaultyExpression(fTree, {}, error, fParser.Position()));
  }

  CodeTree& fTree;
  ExpressionParser fParser;
};

}  // namespace

CodeLine* ParseStatement(CodeTree& tree, Handle stream) {
  return StatementParser(tree, stream).Parse();
}

}  // namespace zv
