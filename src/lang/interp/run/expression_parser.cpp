/*
 * Turns the tokens of a line into expression nodes by recursive descent. ParseTerms lets a Chain
 * join operands and operators until a token ends the expression; operands come from ParseOperand,
 * ParseReferenceArgument and ParsePrimary, which lead back to ParseTerms for what stands in
 * brackets. A caller that wants to know how an inner expression ended must look at fEndedBy before
 * it reads another one. Comparing fCallsOut before and after a part tells whether other code can
 * run in it, and so whether a value taken earlier has to be kept.
 */
#include "lang/interp/run/expression_parser.h"

#include "lang/interp/run/command_call.h"
#include "lang/interp/run/evaluator.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/method_call.h"
#include "lang/interp/run/plugin_call.h"
#include "lang/interp/run/stack_guard.h"
#include "lang/tokens/command_syntax.h"
#include "lang/tokens/token_text.h"
#include "platform/base/fiber.h"
#include "toolbox/core/compiled_variables.h"

namespace zv {
namespace {

// Evaluating goes as deep as parentheses nest and as suffixes follow each other. So
// much of that fits into what a method may count on; beyond it the stack is looked at.
constexpr int32_t kUnguardedNesting = 6, kUnguardedLinks = 16;
// Bounds the recursion of the parser itself, however much stack is left.
constexpr int32_t kDeepestNesting = 1000;

Term TermOf(const ReferenceNode* reference) {
  return {.value = Expression(reference), .reference = reference};
}

}  // namespace

ExprCursor::ExprCursor(Handle stream) {
  const std::string_view tokens = TokensOf(stream);
  int32_t offset = 0;
  // The loop adds at least one token, and the last one ends the line. PeekToken counts on that
  // when it subtracts 1 from the size.
  do {
    Token& token = fTokens.emplace_back();
    ReadNextToken(tokens, token, offset);
    token.end = offset;
  } while (fTokens.back().kind != kEndOfLine);
}

const TokenRecord& ExprCursor::PeekToken(size_t ahead) const {
  // Looking too far ahead gives the end of the line: with 3 tokens and fNext at 2, PeekToken(1) is
  // still token 2.
  return fTokens[std::min(fNext + ahead, fTokens.size() - 1)];
}

const TokenRecord& ExprCursor::NextToken() {
  const TokenRecord& token = PeekToken();
  // Not counting the end keeps Position() at the end of the last real token, however often the end
  // is read.
  fNext += token.kind != kEndOfLine;
  return token;
}

bool ExprCursor::TakeIf(uint8_t kind) {
  if (PeekToken().kind != kind) return false;
  NextToken();
  return true;
}

// An expression while it is read: what it has come to so far, and the operator that waits. Operands
// without one between them are multiplied.
class ExpressionParser::Chain {
 public:
  explicit Chain(ExpressionParser& parser) : fParser(parser), fTree(parser.fTree) {}

  Term Read() {
    // One assignment sign in front is passed over; a later one is a fault.
    fParser.TakeIf(kAssignment);
    while (!EndsExpression(fParser.PeekToken().kind)) {
      switch (fParser.PeekToken().kind) {
        case kOperatorToken: TakeOperator(fParser.NextToken().operatorCode); break;
        case kAssignment: TakeFault(kMisplacedAssignmentError); break;
        case kUnresolvedText: TakeFault(kUnresolvedNameError); break;
        default: TakeOperand();
      }
    }
    // The token that ends the expression is consumed here, so callers must not take the closing
    // bracket themselves.
    fParser.fEndedBy = fParser.NextToken().kind;
    return IsEmpty() ? Term{UndefinedExpression(fTree)} : fSoFar;
  }

 private:
  bool IsEmpty() const { return !fSoFar.value && !fSoFar.operation; }

  // Between operands, the operator waits for the next one. Where an operand is expected, a minus
  // flips the sign: 3 - -2 negates the 2, then subtracts it, which gives 5. A multiplication there
  // changes nothing, and others are faults.
  void TakeOperator(uint8_t code) {
    if (!fExpectsOperand) {
      fOperator = code;
      fExpectsOperand = true;
    } else if (code == kSubtract) {
      fNegates = !fNegates;
    } else if (code != kMultiply) {
      Fail(kMisplacedOperatorError);
    }
  }

  void TakeFault(int16_t error) {
    // Passed first: Read would otherwise meet the same token forever.
    fParser.NextToken();
    Fail(error);
  }
  void Fail(int16_t error) {
    // What was read so far goes into the faulty node, so it still has its turn before the error.
    const Expression before = fSoFar.Value(fTree);
    fSoFar = {fParser.Deepened(FaultyExpression(fTree, before, error, fParser.Position()))};
  }

  void TakeOperand() {
    const int32_t callsBefore = fParser.fCallsOut;
    // A parenthesis straight behind a variable, with no operator between. fVariable still means
    // the operand before this one, so it must not be replaced until ArgumentOfVariable has been
    // made.
    const bool looksCalled =
        fVariable && !fExpectsOperand && fParser.PeekToken().kind == kOpenParenthesis;
    std::optional<Term> term = fParser.ParseOperand();
    // The token has been passed all the same, so Read moves on.
    if (!term) return;
    const Expression variable = term->variable && !term->index ? term->value : Expression();
    if (looksCalled)
      term = {ArgumentOfVariable(fTree, fVariable, term->Value(fTree), fParser.Position())};
    fVariable = variable;
    if (fNegates) term = {NegatedExpression(fTree, term->Value(fTree))};
    // The first operand is taken over as a whole term, with its reference and variable, so that a
    // lone variable can still be used as a place. Later ones count only as values.
    fSoFar = IsEmpty() ? *term : Combine(term->Value(fTree), fParser.fCallsOut != callsBefore);
    fOperator = kMultiply;
    fExpectsOperand = fNegates = false;
  }

  // Makes nodes of all but the last operator, which gives the order from left to right. In 2+3*4,
  // the 3 leaves 2+3 waiting as an operation; the 4 turns that into the left operand of the
  // multiplication, which gives 20. As the result has no variable, x+1 sets `changed` to x, but
  // x+1+2 doesn't.
  Term Combine(Expression right, bool callsOut) {
    Term combined;
    combined.operation = {fSoFar.Value(fTree), right, fOperator, callsOut, fParser.Position()};
    if (!fSoFar.index && !callsOut) combined.changed = fSoFar.variable;
    return combined;
  }

  ExpressionParser& fParser;
  CodeTree& fTree;
  Term fSoFar;
  Expression fVariable;  // the last operand, when it is one
  uint8_t fOperator = kMultiply;
  bool fExpectsOperand = true, fNegates = false;
};

ExpressionParser::ExpressionParser(CodeTree& tree, Handle stream)
    : ExprCursor(stream), fTree(tree) {
  tree.BeginLine();
}

Term ExpressionParser::ParseTerms() {
  // The outermost expression has nesting 0, so the seventh level is the first to be guarded.
  const bool isDeep = fNesting >= kUnguardedNesting;
  if (isDeep && (fNesting >= kDeepestNesting || FiberFreeBytes() < kExpressionStack)) {
    // With the rest of the line gone, the outer expressions and their argument loops end too,
    // instead of reading on from the middle.
    while (NextToken().kind != kEndOfLine) {
    }
    fEndedBy = kEndOfLine;
    return {GuardedExpression(fTree, {})};
  }
  ++fNesting;
  // Links are counted for each nesting level by itself; the outer count goes on afterwards.
  const int32_t outerLinks = std::exchange(fLinks, 0);
  Term term = Chain(*this).Read();
  fLinks = outerLinks;
  --fNesting;
  if (isDeep) {
    term.value = GuardedExpression(fTree, term.Value(fTree));
    // Value() prefers the operation, so leaving it would bypass the guard.
    term.operation.reset();
  }
  return term;
}

Expression ExpressionParser::Deepened(Expression inner) {
  // The 16th, 32nd and so on get a guard; the ones between rely on the reserve for unguarded
  // links.
  return ++fLinks % kUnguardedLinks == 0 ? GuardedExpression(fTree, inner) : inner;
}

std::optional<Term> ExpressionParser::ParseOperand() {
  std::optional<Term> term = ParseReferenceArgument();
  while (term && TakeIf(kOpenCharacterIndex)) {
    const int32_t callsBefore = fCallsOut;
    const Expression operand = term->Value(fTree);
    const Expression index = ParseExpression();
    // Code that runs for the index could change a text that is only borrowed, so the text gets a
    // value of its own first.
    const Expression text = fCallsOut == callsBefore ? operand : KeptExpression(fTree, operand);
    term = {Deepened(ApplyCharacterIndex(fTree, text, index, Position()))};
  }
  return term;
}

std::optional<Term> ExpressionParser::ParseReferenceArgument() {
  std::optional<Term> term = ParsePrimary();
  if (!term) return term;
  // Subscripts of a variable or field are gone by now, up to two pairs. In x{1}{2}{3} this is the
  // third, which picks a byte. ParseByteIndex takes the brace itself.
  if (PeekToken().kind == kOpenBrace) return Term{ParseByteIndex(term->Value(fTree))};
  while (TakeIf(kDereference)) {
    ++fCallsOut;  // it may lead to a field, for which the server is asked
    const Expression pointer = Deepened(term->Value(fTree));
    term = TermOf(DereferencePointerOperand(fTree, pointer, ParseSubscripts()));
  }
  return term;
}

// Passes its token in each case, even when it returns nothing. The reference to it stays good
// while more is read, as the list of tokens doesn't change after construction.
std::optional<Term> ExpressionParser::ParsePrimary() {
  const TokenRecord& token = NextToken();
  switch (token.kind) {
    case kLiteralToken: return Term{LiteralExpression(fTree, token)};
    case kConstantToken: return Term{ConstantExpression(fTree, GetConstantName(token.text))};
    case kOpenParenthesis: return ParseInner();
    case kProcessVariable:
    case kLocalVariable:
    case kInterprocessVariable: return ParseVariable(token);
    case kNamedVariable: return ParseNamedVariable();
    case kParameterToken: return ParseParameter(token.number);
    case kFieldToken:
      ++fCallsOut;
      return TermOf(FieldReference(fTree, token.field, ParseSubscripts()));
    case kDereference: return Term{ParsePointer()};
    case kCommandToken: return Term{ParseCommandCall(token.number)};
    case kMethodToken: return Term{ParseMethodCall(token.text)};
    case kPluginCommandToken: return Term{ParsePluginCall(token.text, PluginCallUse::kValue)};
    default: return std::nullopt;
  }
}

// What stands in parentheses is a value, whatever it names.
Term ExpressionParser::ParseInner() {
  const Term inner = ParseTerms();
  return {.value = inner.value, .operation = inner.operation, .changed = inner.changed};
}

// A missing pair leaves its expression empty. The position is the one behind the last pair, for
// errors of either.
Subscripts ExpressionParser::ParseSubscripts() {
  Subscripts subscripts;
  if (TakeIf(kOpenBrace)) subscripts.first = ParseExpression();
  if (TakeIf(kOpenBrace)) subscripts.second = ParseExpression();
  subscripts.position = Position();
  return subscripts;
}

VariableSlot ExpressionParser::SlotOf(const TokenRecord& variable) {
  const uint8_t scope = variable.kind == kLocalVariable          ? kLocalScope
                        : variable.kind == kInterprocessVariable ? kInterprocessScope
                                                                 : kProcessScope;
  return fTree.SlotOf(scope, PStr<31>(variable.text.View()));
}

Term ExpressionParser::ParseVariable(const TokenRecord& token) {
  const VariableSlot variable = SlotOf(token);
  // Read even if the variable turns out unreachable, so that the cursor gets past the braces.
  const Subscripts subscripts = ParseSubscripts();
  if (variable.scope == kLocalScope && gCompiledVariables.AreUsed())
    return TermOf(UnreachableReference(fTree, subscripts.position));
  Term term = TermOf(VariableReference(fTree, variable, subscripts));
  // A direct way to the value, for the whole variable only; an element needs the reference.
  if (variable.isOwn && !subscripts.first) term.value = Expression::OfOwnVariable(variable.index);
  // Term holds one index, so an element with two subscripts isn't passed off as a variable.
  if (!subscripts.second) term.variable = variable;
  term.index = subscripts.first;
  return term;
}

Term ExpressionParser::ParseNamedVariable() {
  if (!TakeIf(kOpenParenthesis)) return {UndefinedExpression(fTree)};
  const Expression name = ParseExpression();
  return TermOf(NamedVariableReference(fTree, name, ParseSubscripts()));
}

Term ExpressionParser::ParseParameter(int16_t number) {
  const bool isComputed = number == kIndexedParameter && TakeIf(kOpenBrace);
  const Expression computed = isComputed ? ParseExpression() : Expression();
  if (gCompiledVariables.AreUsed()) return TermOf(UnreachableReference(fTree, Position()));
  Term term = TermOf(ParameterReference(fTree, number, computed, Position()));
  if (number >= 0) term.value = Expression::OfParameter(number);
  term.parameter = number;
  return term;
}

Expression ExpressionParser::ParsePointer() {
  const TokenRecord& token = PeekToken();
  // These are tokens for which ParsePrimary returns a term with its reference, which the line
  // below dereferences unchecked. A token that doesn't fit stays unread.
  if (token.kind != kFieldToken && !IsVariableToken(token.kind))
    return FaultyExpression(fTree, {}, kNothingToPointAtError, Position());
  return MakePointer(fTree, *ParsePrimary()->reference);
}

Expression ExpressionParser::ParseByteIndex(Expression blob) {
  const int32_t callsBefore = fCallsOut;
  const Subscripts subscripts = ParseSubscripts();
  if (fCallsOut != callsBefore) blob = KeptExpression(fTree, blob);
  return ByteExpression(fTree, blob, subscripts);
}

// A command that takes no arguments leaves parentheses to the expression.
Expression ExpressionParser::ParseCommandCall(int16_t command) {
  WrittenCall call{command};
  call.hasParenthesis = !SyntaxOfCommand(command).empty() && TakeIf(kOpenParenthesis);
  call.position = Position();
  // An empty pair gives a command no arguments at all, unlike a method.
  if (call.hasParenthesis && !TakeIf(kCloseParenthesis)) {
    do call.arguments.push_back(ParseArgument());
    while (fEndedBy == kSeparator);
  }
  // The arguments have counted their own calls already; this adds the command itself.
  fCallsOut += !OnlyComputes(command);
  return CallCommand(fTree, std::move(call));
}

WrittenArgument ExpressionParser::ParseArgument() {
  WrittenArgument argument{.start = Position()};
  // An operator that stands alone is a mark. ParseTerms reads it as well: a lone multiplication or
  // minus comes out undefined, another operator as a fault, so the value means little beside a
  // mark.
  if (PeekToken().kind == kOperatorToken && EndsExpression(PeekToken(1).kind))
    argument.mark = PeekToken().operatorCode;
  const int32_t callsBefore = fCallsOut;
  const Term term = ParseTerms();
  argument.value = term.Value(fTree);
  argument.reference = term.reference;
  argument.end = Position();
  argument.endedBy = fEndedBy;
  argument.callsOut = fCallsOut != callsBefore;
  return argument;
}

// An empty pair of parentheses is one undefined argument.
Expression ExpressionParser::ParseMethodCall(PView name) {
  // Taken before the arguments, so errors of the call point at the method's name.
  const int32_t position = Position();
  std::vector<Expression> arguments;
  if (TakeIf(kOpenParenthesis)) {
    do arguments.push_back(ParseExpression());
    while (fEndedBy == kSeparator);
  }
  ++fCallsOut;
  return CallProjectMethod(fTree, PStr<31>(name), std::move(arguments), position);
}

Expression ExpressionParser::ParsePluginCall(PView command, PluginCallUse use) {
  const int32_t position = Position();
  // Whole terms instead of expressions, so the call can still see which arguments name a place.
  std::vector<Term> arguments;
  if (TakeIf(kOpenParenthesis)) {
    do arguments.push_back(ParseTerms());
    while (fEndedBy == kSeparator);
  }
  ++fCallsOut;
  return CallPluginCommand(fTree, command, std::move(arguments), use, position);
}

}  // namespace zv
