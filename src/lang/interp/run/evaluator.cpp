/*
 * Turns operands and operators into expressions that a method can run, choosing for an operator
 * the narrowest class that fits its code and operands. At run time an Instruction gets the last
 * operand, combines it with its own and hands the result on with GoOn, while an ExpressionNode
 * answers through EvalStep. The fast classes test their operands and fall back on the general
 * Operator. Nodes hold only what was fixed when they were built; results and errors live in the
 * MethodFrame, in temporaries numbered by the CodeTree. TakeLeftOperand has to come before
 * OperatorInstruction, which chooses by the form of the left operand.
 */
#include "lang/interp/run/evaluator.h"

#include "lang/interp/run/command_args.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/stack_guard.h"
#include "lang/interp/run/text_operators.h"
#include "lang/tokens/name_source.h"
#include "lang/values/value_kinds.h"

namespace zv {
namespace {

// A value that stands in the code, other than a real.
class Literal final : public ExpressionNode {
 public:
  explicit Literal(OwnedValue value) : fValue(std::move(value)) {}
  Operand EvalStep(MethodFrame&) const override { return Operand::Borrow(fValue); }
  // Lets MakeOperator choose TextComparison, which keeps the view: the characters belong to
  // fValue, which is const and stays as long as the node.
  std::optional<std::string_view> LiteralText() const override {
    return fValue.type == kZvText ? std::optional(ValueText(fValue)) : std::nullopt;
  }

 private:
  const OwnedValue fValue;
};

OwnedValue ValueOfLiteral(const TokenRecord& token) {
  OwnedValue value;
  value.type = token.literal;
  switch (token.literal) {
    case kZvAlpha: SetValueFromText(token.text.View(), value); break;
    case kZvDate: value.date = token.date; break;
    case kZvInteger64: value.integer64 = token.integer64; break;
    default: value.longint = token.longint;
  }
  return value;
}

// A named constant, which is looked up at each use.
class Constant final : public ExpressionNode {
 public:
  Constant(PView name, int32_t temporary) : fName(name), fTemporary(temporary) {}
  Operand EvalStep(MethodFrame& frame) const override {
    OwnedValue& value = frame.Temporary(fTemporary);
    gNameSource.ReadConstant(fName, value);
    return Operand::Temporary(value);
  }

 private:
  const PStr<31> fName;
  const int32_t fTemporary;
};

// Begins an expression: takes an operand that is at hand, and goes on with it.
template <Expression::Form kForm>
class Load final : public Instruction {
 public:
  explicit Load(const Expression& value) : fValue(value) {}

  void Run(MethodFrame& frame, Operand last) const override {
    // The form was fixed when the code was built, but what a variable holds is known only now. A
    // real goes on at once; anything else, such as a text, takes the slower way through EvalStep.
    if (!fValue.HasReal<kForm>(frame, last)) [[unlikely]]
      return LoadOther(frame);
    GoOn(frame, Operand::Real(fValue.RealOf<kForm>(frame, last)));
  }

 private:
  [[gnu::noinline]] void LoadOther(MethodFrame& frame) const {
    GoOn(frame, fValue.EvalStep(frame));
  }

  const Expression fValue;
};

// Any operator: takes what the expression has come to and a further operand, and goes on with the
// result.
class Operator : public Instruction {
 public:
  // fKept is claimed only when the right operand calls out. Otherwise it is 0 and stays unused, as
  // CombineBehind looks at the same flag before it keeps anything.
  Operator(const BinaryOperation& operation, CodeTree& tree)
      : fOperation(operation),
        fKept(operation.rightCallsOut ? tree.NewTemporary() : 0),
        fResult(tree.NewTemporary()) {}

  void Run(MethodFrame& frame, Operand last) const override {
    GoOn(frame, CombineBehind(Left(frame, last), frame));
  }

  // Only of conditions: a sum, or what a number below 0 is compared with, would mislead.
  OwnedValue AnswerOfFailure(MethodFrame& frame) const override {
    // Both sides are asked what they answer for a failure; the left one counts if it has an
    // answer, otherwise the right one. False settles kAnd and true settles kOr. If nothing is
    // settled, the other side is worked out and combined: true on the left of kAnd with false on
    // the right comes to false.
    const uint8_t code = fOperation.code;
    const bool isLogical = code == kAnd || code == kOr;
    if (!isLogical && !IsComparison(code)) return {};
    OwnedValue left = fOperation.before.AnswerOfFailure(frame);
    OwnedValue right = fOperation.right.AnswerOfFailure(frame);
    const bool isLeft = left.type != kZvUndefined;
    OwnedValue& answer = isLeft ? left : right;
    if (answer.type != kZvBoolean) return {};
    if (isLogical && answer.boolean == (code == kOr))
      return std::move(answer);  // whatever the other one is

    // It isn't worked out when that would run other code, or have done so already.
    const bool isKnown = isLeft ? !fOperation.rightCallsOut : fOperation.left.IsAtHand();
    if (!isKnown) return {};
    // With an error pending, CombineBehind and Combine would give undefined, so it is set aside
    // while the other side is evaluated and put back afterwards.
    const int16_t error = std::exchange(frame.Error(), int16_t{0});
    const Operand other = (isLeft ? fOperation.right : fOperation.left).EvalStep(frame);
    const OperandValue known(other);
    const TypedValue *first = &answer, *second = &known;
    if (!isLeft) std::swap(first, second);
    OwnedValue result;
    if (ApplyBinaryOperator(*first, *second, code, result) != 0) MakeUndefined(result);
    frame.Error() = error;
    return result;
  }

 protected:
  Operand Left(MethodFrame& frame, Operand last) const {
    return fOperation.left.GetForm() == Expression::kLast ? last : fOperation.left.EvalStep(frame);
  }

  // Takes over while the right operand is still to be evaluated. If that one calls out, the left
  // is first moved to a place of its own, because the code that runs could change what it refers
  // to. After an error on the left, the right isn't evaluated at all.
  [[gnu::noinline]] Operand CombineBehind(Operand left, MethodFrame& frame) const {
    if (frame.HasError()) return Operand::Undefined();
    if (fOperation.rightCallsOut) left = frame.Keep(left, fKept);
    return Combine(left, fOperation.right.EvalStep(frame), frame);
  }

  // Both operands have been evaluated here. The error is tested once more because the right one
  // may have raised it. Two texts are compared by their characters, without making values; the
  // rest goes through ApplyBinaryOperator, which writes to this operator's temporary.
  [[gnu::noinline]] Operand Combine(Operand left, Operand right, MethodFrame& frame) const {
    if (frame.HasError()) return Operand::Undefined();
    if (IsComparison(fOperation.code) && left.IsText() && right.IsText())
      return Operand::Boolean(
          CompareTextsBy(fOperation.code, left.Characters(), right.Characters()));
    OwnedValue& result = frame.Temporary(fResult);
    const OperandValue first(left), second(right);
    const int16_t error = ApplyBinaryOperator(first, second, fOperation.code, result);
    if (error == 0) return Operand::Temporary(result);
    if (first.type == kZvUndefined || second.type == kZvUndefined) frame.NoteMissingValue();
    return frame.Raise(error, fOperation.position);
  }

  const BinaryOperation fOperation;

 private:
  const int32_t fKept, fResult;
};

template <uint8_t kCode>
Operand CombineAsReals(double left, double right) {
  return IsComparison(kCode) ? Operand::Boolean(CompareReals(left, right, kCode))
                             : Operand::Real(CalculateReals(left, right, kCode));
}

// The same, where two numbers need no values.
template <uint8_t kCode>
class NumberOperator : public Operator {
 public:
  using Operator::Operator;

  [[gnu::noinline]] void Run(MethodFrame& frame, Operand last) const override {
    GoOn(frame, CombineNumbers(frame, last));
  }

 private:
  // Which general method takes over depends on how far this got: CombineBehind still evaluates the
  // right operand, while Combine gets the one already evaluated. CombineBehind in the second case
  // would evaluate it twice and repeat its effects.
  Operand CombineNumbers(MethodFrame& frame, Operand last) const {
    const Operand left = Left(frame, last);
    if (!left.IsNumber()) return CombineBehind(left, frame);
    const Operand right = fOperation.right.EvalStep(frame);
    if (!right.IsNumber()) return Combine(left, right, frame);

    const double a = left.Number(), b = right.Number();
    // One real makes both reals, and a division is done in reals even for two longints, so 7 / 2
    // can come to 3.5. Two longints under another operator stay whole.
    if (right.IsReal() || left.IsReal() || kCode == kDivide) return CombineAsReals<kCode>(a, b);
    const auto i = static_cast<int32_t>(a), j = static_cast<int32_t>(b);
    return IsComparison(kCode) ? Operand::Boolean(CompareExactly(i, j, kCode))
                               : Operand::Longint(CalculateLongints(i, j, kCode));
  }
};

// Where both are at hand, and most likely reals.
template <uint8_t kCode, Expression::Form kLeft, Expression::Form kRight>
class RealOperator final : public NumberOperator<kCode> {
 public:
  using NumberOperator<kCode>::NumberOperator;

  // Both tests come before anything is evaluated, so the fallback can start afresh with the same
  // last. It names its class because a plain Run would be virtual and end up here again.
  void Run(MethodFrame& frame, Operand last) const override {
    const Expression &left = this->fOperation.left, &right = this->fOperation.right;
    if (!left.template HasReal<kLeft>(frame, last)) [[unlikely]]
      return NumberOperator<kCode>::Run(frame, last);
    if (!right.template HasReal<kRight>(frame, last)) [[unlikely]]
      return NumberOperator<kCode>::Run(frame, last);
    this->GoOn(frame, CombineAsReals<kCode>(left.template RealOf<kLeft>(frame, last),
                                            right.template RealOf<kRight>(frame, last)));
  }

  // LogicalOperator may skip a right side that answers true here: comparing two reals gives a
  // boolean and does nothing else. No operand has been handed over at this point, so undefined is
  // passed for last.
  bool IsSurelyBoolean(MethodFrame& frame) const override {
    const Expression &left = this->fOperation.left, &right = this->fOperation.right;
    const Operand none = Operand::Undefined();
    return IsComparison(kCode) && left.template HasReal<kLeft>(frame, none) &&
           right.template HasReal<kRight>(frame, none);
  }
};

// The remainder by a whole number above 0 that stands in the code.
template <Expression::Form kLeft>
class RemainderOperator final : public NumberOperator<kModulo> {
 public:
  using NumberOperator::NumberOperator;

  void Run(MethodFrame& frame, Operand last) const override {
    if (!fOperation.left.HasReal<kLeft>(frame, last)) [[unlikely]]
      return NumberOperator::Run(frame, last);
    // The dividend has to pass as a longint before it is rounded; otherwise the general way takes
    // it. With a divisor of 10, a dividend of 23 gives 3.
    const double dividend = fOperation.left.RealOf<kLeft>(frame, last);
    if (!IsNearLongint(dividend)) [[unlikely]]
      return NumberOperator::Run(frame, last);
    GoOn(frame, Operand::Real(fDivisor.RemainderOf(NearestLongint(dividend))));
  }

 private:
  // Worked out once, from the fOperation of the base, which is constructed earlier.
  // MakeNumberOperator makes this class only where the right operand is a constant that rounds to
  // more than 0, so ConstantReal has a value.
  const Divisor fDivisor{RoundedLongint(*fOperation.right.ConstantReal())};
};

// Where two booleans need no values. The right one is evaluated whatever the left one is, unless
// nobody would notice.
class LogicalOperator final : public Operator {
 public:
  using Operator::Operator;

  void Run(MethodFrame& frame, Operand last) const override {
    GoOn(frame, CombineLogically(frame, last));
  }

 private:
  Operand CombineLogically(MethodFrame& frame, Operand last) const {
    const Operand left = Left(frame, last);
    if (!left.IsBoolean()) return CombineBehind(left, frame);
    // True decides kOr and false decides kAnd. Even then the right side is skipped only if it is
    // surely a boolean, since evaluating it could otherwise run code or raise an error. With false
    // on the left of kAnd, a comparison of two variables that hold reals is skipped; a right side
    // that isn't sure is still evaluated.
    const bool isDecided = left.Holds() == (fOperation.code == kOr);
    if (isDecided && fOperation.right.IsSurelyBoolean(frame)) return left;
    const Operand right = fOperation.right.EvalStep(frame);
    if (!right.IsBoolean()) return Combine(left, right, frame);
    return Operand::Boolean(CalculateBooleans(left.Holds(), right.Holds(), fOperation.code));
  }
};

// Compares a text with one that stands in the code, without a value for either.
class TextComparison final : public Operator {
 public:
  TextComparison(const BinaryOperation& operation, CodeTree& tree)
      : Operator(operation, tree), fText(*operation.right.LiteralText()) {}

  void Run(MethodFrame& frame, Operand last) const override {
    GoOn(frame, CompareTexts(frame, last));
  }
  // IsAtHand is asked first, so that a left side which is yet to be worked out isn't evaluated for
  // this question alone.
  bool IsSurelyBoolean(MethodFrame& frame) const override {
    return fOperation.left.IsAtHand() && fOperation.left.EvalStep(frame).IsText();
  }

 private:
  Operand CompareTexts(MethodFrame& frame, Operand last) const {
    const Operand left = Left(frame, last);
    if (!left.IsText()) return CombineBehind(left, frame);
    const std::string_view text = left.Characters();
    // Identical texts need no further rules: 0 compared with 0 gives the answer, true for kEqualTo
    // and false for kLessThan. Texts whose bytes differ still go to CompareTextsBy.
    return Operand::Boolean(text == fText ? CompareExactly(0, 0, fOperation.code)
                                          : CompareTextsBy(fOperation.code, text, fText));
  }

  const std::string_view fText;
};

using Form = Expression::Form;

template <uint8_t kCode>
Instruction* MakeNumberOperator(CodeTree& tree, const BinaryOperation& operation) {
  constexpr Form kReal = Expression::kReal, kLast = Expression::kLast;
  constexpr Form kOwn = Expression::kOwnVariable, kParameter = Expression::kParameter;
  const double literal = operation.right.ConstantReal().value_or(0);
  // The forms become template arguments, first the left one, then the right. A form that isn't
  // listed gives null, and NumberOperator takes the operation. Example: an own variable % 10 gets
  // RemainderOperator<kOwn>, while % 0 gets RealOperator, as 0 isn't above 0.
  Instruction* made =
      MakeForForm<kLast, kOwn, kParameter>(operation.left.GetForm(), [&]<Form kLeft>() {
        return MakeForForm<kReal, kOwn, kParameter>(
            operation.right.GetForm(), [&]<Form kRight>() -> Instruction* {
              if constexpr (kCode == kModulo && kRight == kReal)
                if (RoundedLongint(literal) > 0)
                  return tree.Make<RemainderOperator<kLeft>>(operation, tree);
              return tree.Make<RealOperator<kCode, kLeft, kRight>>(operation, tree);
            });
      });
  return made ? made : tree.Make<NumberOperator<kCode>>(operation, tree);
}

template <uint8_t... kCodes>
Instruction* MakeOperator(CodeTree& tree, const BinaryOperation& operation) {
  if (operation.code == kAnd || operation.code == kOr)
    return tree.Make<LogicalOperator>(operation, tree);
  // Comparisons are among kCodes too, so this has to be tried before them, or a text literal would
  // get a class meant for numbers.
  if (IsComparison(operation.code) && operation.right.LiteralText())
    return tree.Make<TextComparison>(operation, tree);
  // The fold tries the codes in turn and makes an instruction only for the one that matches. A
  // code outside the list leaves made null and gets the plain Operator.
  Instruction* made = nullptr;
  ((operation.code == kCodes && (made = MakeNumberOperator<kCodes>(tree, operation))), ...);
  return made ? made : tree.Make<Operator>(operation, tree);
}

// -operand
class Negation final : public ExpressionNode {
 public:
  Negation(Expression operand, int32_t temporary) : fOperand(operand), fTemporary(temporary) {}
  Operand EvalStep(MethodFrame& frame) const override {
    const Operand operand = fOperand.EvalStep(frame);
    if (operand.IsReal()) return Operand::Real(-operand.Number());
    // NegateValue works in place, so what isn't a real is put in the temporary first.
    OwnedValue& value = frame.Temporary(fTemporary);
    operand.MoveTo(value);
    NegateValue(value);
    return Operand::Temporary(value);
  }

 private:
  const Expression fOperand;
  const int32_t fTemporary;
};

// What the operand comes to, in a place of its own: what is evaluated next may change the first
// one.
class Kept final : public ExpressionNode {
 public:
  Kept(Expression operand, int32_t temporary) : fOperand(operand), fTemporary(temporary) {}
  Operand EvalStep(MethodFrame& frame) const override {
    return frame.Keep(fOperand.EvalStep(frame), fTemporary);
  }

 private:
  const Expression fOperand;
  const int32_t fTemporary;
};

// text[[index]]. Outside the text there is no character, and the result is empty.
class CharacterIndex final : public ExpressionNode {
 public:
  CharacterIndex(Expression text, Expression index, int32_t position, CodeTree& tree)
      : fText(text), fIndex(index), fPosition(position), fResult(tree.NewTemporary()) {}

  Operand EvalStep(MethodFrame& frame) const override {
    const Operand operand = fText.EvalStep(frame);
    if (!IsTextType(OperandValue(operand).type)) return frame.Raise(kNotATextError, fPosition);
    const int32_t index = IndexOf(fIndex.EvalStep(frame), kIndexNotNumericError, fPosition, frame);
    if (frame.HasError()) return Operand::Undefined();

    // Read from the operand again after the index was evaluated, so what the operand refers to has
    // to outlast that. KeptExpression can give it a place of its own.
    const OperandValue value(operand);
    const std::string_view text = ValueText(value);
    // The index counts from 1: in "abc", 1 gives "a" and 3 gives "c", while 0 and 4 give an empty
    // text. The test also keeps substr from a start beyond the end, where it would throw.
    const bool exists = index >= 1 && index <= std::ssize(text);
    OwnedValue& character = frame.Temporary(fResult);
    SetValueFromText(exists ? text.substr(index - 1, 1) : std::string_view(), character);
    return Operand::Temporary(character);
  }

 private:
  const Expression fText, fIndex;
  const int32_t fPosition, fResult;
};

// Evaluates what stands before a fault in the code, and raises the error there.
class Fault final : public ExpressionNode {
 public:
  Fault(Expression before, int16_t error, int32_t position)
      : fBefore(before), fError(error), fPosition(position) {}
  Operand EvalStep(MethodFrame& frame) const override {
    // Evaluated for its effects alone; the result is dropped.
    if (fBefore) fBefore.EvalStep(frame);
    SetOK(false);  // it may stand for a command that is missing
    return frame.Raise(fError, fPosition);
  }

 private:
  const Expression fBefore;
  const int16_t fError;
  const int32_t fPosition;
};

// A variable with an argument behind it. If the variable is undefined, the inner expression isn't
// evaluated and kNoSuchMethodError is raised; otherwise the inner one gives the result.
class VariableArgument final : public ExpressionNode {
 public:
  VariableArgument(Expression variable, Expression inner, int32_t position)
      : fVariable(variable), fInner(inner), fPosition(position) {}
  Operand EvalStep(MethodFrame& frame) const override {
    const bool isSet = OperandValue(fVariable.EvalStep(frame)).type != kZvUndefined;
    return isSet ? fInner.EvalStep(frame) : frame.Raise(kNoSuchMethodError, fPosition);
  }

 private:
  const Expression fVariable, fInner;
  const int32_t fPosition;
};

// An expression inside many others: evaluated while there is stack left. Code that was too deep to
// be read has no inner one, and reports that.
class StackGuard final : public ExpressionNode {
 public:
  explicit StackGuard(Expression inner) : fInner(inner) {}
  Operand EvalStep(MethodFrame& frame) const override {
    if (fInner && HasStackFor(kExpressionStack)) return fInner.EvalStep(frame);
    if (!fInner) ReportLowStack();
    return Operand::Undefined();
  }

 private:
  const Expression fInner;
};

}  // namespace

Expression UndefinedExpression(CodeTree& tree) {
  return Expression(tree.Make<Literal>(OwnedValue()));
}

// A real is held by the expression itself, where ConstantReal finds it and operators can be
// specialized for it. Other literals need a node.
Expression LiteralExpression(CodeTree& tree, const TokenRecord& token) {
  if (token.literal == kZvReal) return Expression::OfReal(token.real);
  return Expression(tree.Make<Literal>(ValueOfLiteral(token)));
}

Expression ConstantExpression(CodeTree& tree, PView name) {
  return Expression(tree.Make<Constant>(name, tree.NewTemporary()));
}

// Makes a chain of instructions whose result reaches the next one as last. Instructions are
// returned as they are, the three listed forms get a Load, and other nodes make their own
// instruction. A single instruction is both the first and the last of its chain.
Expression Loaded(CodeTree& tree, const Expression& value) {
  if (value.IsInstructions()) return value;
  Instruction* first =
      MakeForForm<Expression::kReal, Expression::kOwnVariable, Expression::kParameter>(
          value.GetForm(),
          [&]<Form kForm>() -> Instruction* { return tree.Make<Load<kForm>>(value); });
  if (!first) first = &value.Node().MakeInstruction(tree);
  return {*first, *first};
}

// An operand at hand stays in the operation, and the answer is empty: the operator fetches it
// itself. Anything else is loaded in front and replaced by OfLast. So is a constant, since
// MakeNumberOperator lists no left form for it: 1 + x becomes a Load of 1 and an operator that
// adds x to last.
Expression TakeLeftOperand(CodeTree& tree, BinaryOperation& operation) {
  const bool isAtHand = operation.left.IsAtHand() && !operation.left.ConstantReal();
  if (isAtHand) return {};
  operation.before = Loaded(tree, std::exchange(operation.left, Expression::OfLast()));
  return operation.before;
}

Instruction& OperatorInstruction(CodeTree& tree, const BinaryOperation& operation) {
  return *MakeOperator<kAdd, kSubtract, kMultiply, kDivide, kIntegerDivide, kModulo, kLessThan,
                       kGreaterThan, kEqualTo, kNotEqualTo, kLessOrEqual, kGreaterOrEqual>(
      tree, operation);
}

Expression OperatorExpression(CodeTree& tree, BinaryOperation operation) {
  const Expression before = TakeLeftOperand(tree, operation);
  const Expression whole = before.FollowedBy(OperatorInstruction(tree, operation));
  if (before || !operation.right.ConstantReal()) return whole;
  const bool isOwn = operation.left.GetForm() == Expression::kOwnVariable;
  const Form sum = isOwn ? Expression::kOwnSum : Expression::kParameterSum;
  const double real = *operation.right.ConstantReal();
  // Here the left operand is at hand and the right one a constant. A difference is noted as a sum:
  // x - 3 becomes x and -3. A remainder gets a form only for an own variable and a divisor that
  // rounds to more than 0, so % 10 is noted for an own variable but not for a parameter.
  switch (operation.code) {
    case kAdd: return whole.InForm(sum, operation.left, real);
    case kSubtract: return whole.InForm(sum, operation.left, -real);
    case kModulo:
      return isOwn && RoundedLongint(real) > 0
                 ? whole.InForm(Expression::kOwnRemainder, operation.left, RoundedLongint(real))
                 : whole;
    default: return whole;
  }
}

Expression NegatedExpression(CodeTree& tree, Expression operand) {
  // Folded while building, so that -5 is still a constant for the operators that look for
  // ConstantReal.
  if (const std::optional<double> real = operand.ConstantReal()) return Expression::OfReal(-*real);
  return Expression(tree.Make<Negation>(operand, tree.NewTemporary()));
}

Expression KeptExpression(CodeTree& tree, Expression operand) {
  return Expression(tree.Make<Kept>(operand, tree.NewTemporary()));
}

Expression ApplyCharacterIndex(CodeTree& tree, Expression text, Expression index,
                               int32_t position) {
  return Expression(tree.Make<CharacterIndex>(text, index, position, tree));
}

Expression FaultyExpression(CodeTree& tree, Expression before, int16_t error, int32_t position) {
  return Expression(tree.Make<Fault>(before, error, position));
}

Expression ArgumentOfVariable(CodeTree& tree, Expression variable, Expression inner,
                              int32_t position) {
  return Expression(tree.Make<VariableArgument>(variable, inner, position));
}

// The inner expression may be empty; StackGuard then reports the low stack when it is evaluated.
Expression GuardedExpression(CodeTree& tree, Expression inner) {
  return Expression(tree.Make<StackGuard>(inner));
}

// An index of another type raises the error, yet a number is still returned, so the caller has to
// look at HasError before using it.
int32_t OtherIndexOf(Operand index, int16_t error, int32_t position, const MethodFrame& frame) {
  const OperandValue value(index);
  if (!IsVariableNumber(value.type)) frame.Raise(error, position);
  return ValueToLongint(value);
}

}  // namespace zv
