/*
 * Turns lines that only calculate into lists of terms, and runs them with doubles that remember
 * whether they stand for a longint. NumberLine::Read takes a condition or an assignment apart
 * once, and Test or Assign then evaluates it as often as the line runs. Terms are joined strictly
 * from left to right, without precedence: 2+3*4 is 20. Whatever the terms can't handle, such as
 * other types, missing elements or longints out of range, is answered with null or false before a
 * value is stored, so that the line can still run by the general rules.
 */
#include "lang/interp/run/number_code.h"

#include <cmath>

#include "lang/interp/run/binary_operators.h"
#include "lang/interp/run/run_state.h"
#include "lang/values/array_type.h"
#include "platform/numbers.h"

namespace zv {
namespace {

constexpr bool IsComparison(uint8_t code) {
  return (code >= kLessThan && code <= kNotEqualTo) || code == kLessOrEqual ||
         code == kGreaterOrEqual;
}
// Relies on the order of the operator codes: whatever stands at or below kMultiply is taken for
// arithmetic.
constexpr bool IsArithmetic(uint8_t code) { return code <= kMultiply || code == kModulo; }
constexpr bool IsLogical(uint8_t code) { return code == kAnd || code == kOr; }

// As rinttol does, without a call where it matters: adding so much leaves no room for a fraction.
int32_t Rounded(double x) {
  // One and a half times 2 to the 52nd. Doubles of that size are 1 apart, for negative x too, so
  // the sum is rounded to a whole number, halves to the even one: 2.5 gives 2, 3.5 gives 4.
  constexpr double kNoFraction = 6755399441055744.0;
  // NaN fails this comparison as well and goes to rinttol.
  if (std::fabs(x) < INT32_MAX) return static_cast<int32_t>(x + kNoFraction - kNoFraction);
  return rinttol(x);
}

double Combine(double left, double right, uint8_t code) {
  // With a tolerance of 0.001, 1.0005 and 1 are equal, and neither is less than the other.
  // Comparisons and logical operators answer 1 or 0.
  const double tolerance = gSettings.realTolerance;
  switch (code) {
    case kAdd: return left + right;
    case kSubtract: return left - right;
    case kMultiply: return left * right;
    case kDivide: return left / right;
    case kModulo: {
      // Both sides are rounded first, so 7.6 modulo 3 is 8 modulo 3, which is 2. A divisor that
      // rounds to 0 gives 0.
      const int32_t divisor = Rounded(right);
      return divisor == 0 ? 0 : ModLong(Rounded(left), divisor);
    }
    case kLessThan: return right - left > tolerance;
    case kGreaterThan: return left - right > tolerance;
    case kEqualTo: return std::fabs(right - left) <= tolerance;
    case kNotEqualTo: return !(std::fabs(right - left) <= tolerance);
    case kLessOrEqual: return std::fabs(right - left) <= tolerance || right - left > tolerance;
    case kGreaterOrEqual: return std::fabs(right - left) <= tolerance || left - right > tolerance;
    case kAnd: return left != 0 && right != 0;
    default: return left != 0 || right != 0;
  }
}

// Two longints make a longint but for divisions. Beyond their range they wrap, which is left to the
// rules of the language.
bool IsSound(const PlainNumber& number) {
  // The lowest longint, -2147483648, is left to the rules too, as its magnitude is above
  // INT32_MAX.
  return !number.isLong || std::fabs(number.value) <= INT32_MAX;
}

void Negate(PlainNumber& number) {
  // Subtracting from 0.0 keeps a longint 0 from becoming a negative zero, which a later division
  // would show.
  number.value = number.isLong ? 0.0 - number.value : -number.value;
}

bool ReadNumber(const TypedValue& value, PlainNumber& number) {
  if (value.type == kZvReal) {
    number = {value.real, false};
    return true;
  }
  // Filled in for other types too, so the number only counts when the answer is true.
  number = {static_cast<double>(value.longint), true};
  return value.type == kZvLongint;
}

bool HasSuffix(const CodeToken* next) {
  return next->kind == kOpenBrace || next->kind == kOpenCharacterIndex ||
         next->kind == kDereference || next->kind == kOpenParenthesis;
}

bool EndsLine(const CodeToken* token) {
  return token->kind == kEndOfLine || token->kind == kComment;
}

// The array when it has the element, and its elements are reals or longints. Null: it hasn't.
const TypedValue* ArrayWith(const CodeToken& array, int32_t element, const RunState& run) {
  const VariableEntry* entry = run.Frame()->Find(array);
  const bool hasNumbers =
      entry && (entry->value.type == kZvRealArray || entry->value.type == kZvLongintArray);
  // Element 0 exists besides the counted ones: an array of 3 takes 0 to 3.
  return hasNumbers && element >= 0 && element <= entry->value.array.count ? &entry->value
                                                                           : nullptr;
}
template <class T>
T& ElementOf(const TypedValue& array, int32_t element) {
  // T has to fit the array's type: double for reals, int32_t for longints.
  return HPtr<T>(array.array.elements)[element];
}

}  // namespace

std::unique_ptr<NumberExpression> NumberExpression::Read(const CodeToken*& token, int depth) {
  constexpr int kDeepest = 16;  // stacks of processes are small
  if (depth > kDeepest) return nullptr;
  auto expression = std::make_unique<NumberExpression>();
  Term term;
  while (ReadTerm(token, depth, term)) {
    if (!expression->Add(std::move(term))) return nullptr;
    if (token->kind != kOperatorToken) return WithoutParentheses(std::move(expression));
    // The operator is kept with the term that follows it. The first term has none, and Evaluate
    // never looks at its own.
    term = {.joined = (token++)->code};
  }
  return nullptr;
}

// Around the whole expression they mean nothing.
std::unique_ptr<NumberExpression> NumberExpression::WithoutParentheses(
    std::unique_ptr<NumberExpression> expression) {
  const Term& first = expression->fTerms.front();
  // A negated one stays wrapped, or its sign would be lost.
  const bool isAllInside =
      expression->fTerms.size() == 1 && first.kind == kOpenParenthesis && !first.isNegated;
  return isAllInside ? std::move(expression->fTerms.front().inner) : std::move(expression);
}

bool NumberExpression::ReadTerm(const CodeToken*& token, int depth, Term& term) {
  // Signs before a term cancel in pairs. In a - -b the first minus has already been taken as the
  // operator, and only the second comes here.
  for (; token->kind == kOperatorToken && token->code == kSubtract; ++token)
    term.isNegated = !term.isNegated;
  term.token = token;
  term.kind = token->kind;
  const CodeToken& first = *token++;
  if (first.kind == kOpenParenthesis) {
    term.inner = Read(token, depth + 1);
    return term.inner && (token++)->kind == kCloseParenthesis && !HasSuffix(token);
  }
  if (first.IsVariable() && token->kind == kOpenBrace) {
    term.inner = Read(++token, depth + 1);
    return term.inner && !term.inner->IsBoolean() && (token++)->kind == kCloseBrace &&
           !HasSuffix(token);
  }
  if (first.kind == kLiteralToken)
    return ReadNumber(*first.literal, term.number) && !HasSuffix(token);
  const bool isParameter = first.kind == kParameterToken && first.number >= 0;
  return (first.IsVariable() || isParameter) && !HasSuffix(token);
}

bool NumberExpression::Add(Term term) {
  // Once there is a boolean, only "and" or "or" with another boolean in parentheses may follow. So
  // (a>1)&(b<2) and a+1>b are accepted, while a>1+2 is refused, since from left to right it would
  // add 2 to a boolean.
  const bool isBoolean = term.kind == kOpenParenthesis && term.inner->IsBoolean();
  if (isBoolean && term.isNegated) return false;
  if (fTerms.empty()) {
    fIsBoolean = isBoolean;
  } else if (isBoolean || fIsBoolean) {
    if (!isBoolean || !fIsBoolean || !IsLogical(term.joined)) return false;
  } else if (IsComparison(term.joined)) {
    fIsBoolean = true;
  } else if (!IsArithmetic(term.joined)) {
    return false;
  }
  fTerms.push_back(std::move(term));
  return true;
}

bool NumberExpression::ValueOfInner(const Term& term, const RunState& run, PlainNumber& number) {
  if (!term.inner->Evaluate(run, number)) return false;
  if (term.kind == kOpenParenthesis) return true;
  // An index is rounded, not cut off: 1.6 means element 2.
  const int32_t index = Rounded(number.value);
  const TypedValue* array = ArrayWith(*term.token, index, run);
  if (!array) return false;
  number = array->type == kZvRealArray
               ? PlainNumber{ElementOf<double>(*array, index), false}
               : PlainNumber{static_cast<double>(ElementOf<int32_t>(*array, index)), true};
  return true;
}

[[gnu::always_inline]] inline bool NumberExpression::ValueOf(const Term& term, const RunState& run,
                                                             PlainNumber& number) {
  if (term.kind == kLiteralToken) {
    number = term.number;
    return true;
  }
  // Must come before the plain variable below, because an element's token is a variable as well.
  if (term.inner) {
    PlainNumber inner;  // of its own, so that the other one can stay in registers
    const bool isSound = ValueOfInner(term, run, inner);
    number = inner;
    return isSound;
  }
  if (term.kind == kParameterToken) {
    const MethodParameters* parameters = run.statement.parameters;
    return parameters && term.token->number <= parameters->Count() &&
           ReadNumber(parameters->slots[term.token->number], number);
  }
  const VariableEntry* entry = run.Frame()->Find(*term.token);
  return entry && ReadNumber(entry->value, number);
}

bool NumberExpression::Evaluate(const RunState& run, PlainNumber& result) const {
  // Read never hands out an expression without terms, so there is a first one.
  const Term* term = fTerms.data();
  const Term* const end = term + fTerms.size();
  PlainNumber left, right;
  if (!ValueOf(*term, run, left)) return false;
  if (term->isNegated) Negate(left);
  while (++term != end) {
    // Each result is checked before it is used further: 2147483647+1-1 is given up at the second
    // step, although the end would fit again.
    if (!IsSound(left) || !ValueOf(*term, run, right)) return false;
    if (term->isNegated) Negate(right);
    if (!IsSound(right)) return false;
    left.value = Combine(left.value, right.value, term->joined);
    // Only a division makes a real of two longints: 6/4 is 1.5.
    left.isLong = left.isLong && right.isLong && term->joined != kDivide;
    // 0 times -5 is a negative zero in doubles, and adding 0.0 makes it a plain one.
    if (left.isLong) left.value += 0.0;  // longints have no negative zero
  }
  result = left;
  return fIsBoolean || IsSound(left);
}

void NumberExpression::Store(const PlainNumber& result, TypedValue& value) const {
  if (fIsBoolean) {
    value.type = kZvBoolean;
    value.boolean = result.value != 0;
  } else if (result.isLong) {
    value.type = kZvLongint;
    // Exact, as Evaluate lets only whole numbers within range pass as longints.
    value.longint = static_cast<int32_t>(result.value);
  } else {
    value.type = kZvReal;
    value.real = result.value;
  }
}

std::unique_ptr<NumberLine> NumberLine::Read(const CodeLine& line) {
  const CodeToken* token = line.tokens.data();
  auto read = std::make_unique<NumberLine>();
  if (IsControlFlow(token->kind)) {
    read->fValue = NumberExpression::Read(++token);
    const bool isCondition = read->fValue && read->fValue->IsBoolean() && EndsLine(token);
    return isCondition ? std::move(read) : nullptr;
  }
  if (!token->IsVariable() && !(token->kind == kParameterToken && token->number >= 0))
    return nullptr;
  // Points into the line's tokens, as the terms do, so these must stay in place as long as this
  // object is used.
  read->fTarget = token++;
  if (read->fTarget->IsVariable() && token->kind == kOpenBrace) {
    read->fIndex = NumberExpression::Read(++token);
    if (!read->fIndex || read->fIndex->IsBoolean() || (token++)->kind != kCloseBrace)
      return nullptr;
  }
  if (token->kind != kAssignment) return nullptr;
  read->fValue = NumberExpression::Read(++token);
  return read->fValue && EndsLine(token) ? std::move(read) : nullptr;
}

bool NumberLine::Test(const RunState& run, bool& holds) const {
  PlainNumber result;
  if (!fValue->Evaluate(run, result)) return false;
  holds = result.value != 0;
  return true;
}

bool NumberLine::Assign(const RunState& run) const {
  PlainNumber number;
  // Comes before the target is looked up, so that an expression that fails doesn't make a new
  // variable.
  if (!fValue->Evaluate(run, number)) return false;
  if (fIndex) return !fValue->IsBoolean() && AssignToElement(run, number);
  if (fTarget->kind == kParameterToken) {
    MethodParameters* parameters = run.statement.parameters;
    if (!parameters || fTarget->number > parameters->Count()) return false;
    OwnedValue& slot = parameters->slots[fTarget->number];
    return AssignTo(slot, slot.flags != 0, number);
  }
  VariableEntry* entry = run.FindOrMake(*fTarget);
  if (!entry) return false;
  const int64_t before = entry->value.integer64;
  const uint8_t typeBefore = entry->value.type;
  if (!AssignTo(entry->value, entry->typed, number)) return false;
  // Goes up by 1 only when the content or the type differs: storing 5 over 5 leaves it.
  entry->changeStamp += entry->value.integer64 != before || entry->value.type != typeBefore;
  return true;
}

// What a variable that keeps its type can't hold as it is, is converted by the rules.
bool NumberLine::AssignTo(TypedValue& target, bool keepsType, const PlainNumber& number) const {
  if (!IsPlainType(target.type)) return false;
  // Stored here first to learn the type of the result while the target is still untouched.
  TypedValue value;
  fValue->Store(number, value);
  if (value.type != target.type && keepsType && target.type != kZvUndefined) {
    // The one conversion done here is a real into a longint, so 3.7 is kept as 4. A longint for a
    // variable that stays real is refused.
    if (target.type != kZvLongint || value.type != kZvReal) return false;
    target.longint = Rounded(value.real);
    return true;
  }
  fValue->Store(number, target);
  return true;
}

bool NumberLine::AssignToElement(const RunState& run, const PlainNumber& number) const {
  PlainNumber index;
  // The index is worked out after the value, and both must succeed before the array is written to.
  if (!fIndex->Evaluate(run, index)) return false;
  const int32_t element = Rounded(index.value);
  const TypedValue* array = ArrayWith(*fTarget, element, run);
  if (!array) return false;
  if (array->type == kZvRealArray) {
    ElementOf<double>(*array, element) = number.value;
  } else {
    ElementOf<int32_t>(*array, element) = Rounded(number.value);
  }
  return true;
}

}  // namespace zv
