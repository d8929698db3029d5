/*
 * Parses the tokens of a formula once, both as an expression and as a statement, and then runs
 * either one in a borrowed frame as often as wanted. Evaluate and Execute differ in the work they
 * hand to Run, which begins the frame, looks for an abort and for stack room, and leaves the frame
 * before the transaction may end after an error.
 */
#include "lang/interp/run/expression.h"

#include "lang/interp/run/expression_parser.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/method_transaction.h"
#include "lang/interp/run/prepared_code.h"
#include "lang/interp/run/stack_guard.h"
#include "lang/interp/run/statement_parser.h"

namespace zv {

class Formula::Prepared : public PreparedCode {
 public:
  explicit Prepared(Handle tokens) : PreparedCode(CodeTree::Locals::kOfCaller), fTokens(tokens) {
    ExpressionParser parser(fTree, tokens);
    // A control flow word in front is skipped, so the expression is what follows it. The statement
    // is parsed from the whole tokens again, with that word.
    if (IsControlFlow(parser.PeekToken().kind)) parser.NextToken();
    expression = parser.ParseExpression();
    statement = ParseStatement(fTree, tokens);
  }

  template <class Work>
  void Run(const StatementContext& context, const Work& work) {
    TaskUser* user = CurrentTaskUser();
    if (!user) return;
    const MethodTransaction transaction;  // of a method that it calls
    const BorrowedFrame frame(*this);
    frame->Begin(*user, context);
    frame->ForgetOtherVariables();  // the local ones may be those of another call
    frame->statement.line = fTokens;
    if (user->abortRequested) frame->Error() = kFormulaStopped;
    if (!frame->HasError() && HasStackFor(kExpressionStack)) work(*frame);
    frame->Leave();
    transaction.EndAfterError(context.form);
  }

  Expression expression;
  const CodeLine* statement = nullptr;  // null: it does nothing

 private:
  const Handle fTokens;
};

Formula::Formula(Handle tokens) : fPrepared(std::make_unique<Prepared>(tokens)) {}
Formula::~Formula() = default;

OwnedValue Formula::Evaluate(const StatementContext& context) const {
  OwnedValue result;
  // Where Run skips the work, nothing is moved into the result, and it stays as constructed.
  fPrepared->Run(context,
                 [&](MethodFrame& frame) { fPrepared->expression.EvalStep(frame).MoveTo(result); });
  return result;
}

void Formula::Execute(const StatementContext& context) const {
  if (const CodeLine* statement = fPrepared->statement)
    fPrepared->Run(context, [&](MethodFrame& frame) { RunFrom(*statement->first, frame); });
}

OwnedValue ExecuteFormula(Handle tokens, const StatementContext& context) {
  return tokens ? Formula(tokens).Evaluate(context) : OwnedValue();
}

}  // namespace zv
