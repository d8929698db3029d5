#include "lang/interp/run/number_code.h"

#include <cmath>
#include <utility>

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
constexpr bool IsArithmetic(uint8_t code) { return code <= kMultiply || code == kModulo; }
constexpr bool IsLogical(uint8_t code) { return code == kAnd || code == kOr; }

// As rinttol does, without a call where it matters: adding so much leaves no room for a fraction.
int32_t Rounded(double x) {
  constexpr double kNoFraction = 6755399441055744.0;
  if (std::fabs(x) < INT32_MAX) return static_cast<int32_t>(x + kNoFraction - kNoFraction);
  return rinttol(x);
}

double Combine(double left, double right, uint8_t code) {
  const double tolerance = gSettings.realTolerance;
  switch (code) {
    case kAdd: return left + right;
    case kSubtract: return left - right;
    case kMultiply: return left * right;
    case kDivide: return left / right;
    case kModulo: {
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

bool HasSuffix(const CodeToken* next) {
  return next->kind == kOpenBrace || next->kind == kOpenCharacterIndex ||
         next->kind == kDereference || next->kind == kOpenParenthesis;
}

bool EndsLine(const CodeToken* token) {
  return token->kind == kEndOfLine || token->kind == kComment;
}

// The element that the index means. Null: there is none, or the array holds something else.
double* ElementOf(const CodeToken& array, double index, const RunState& run) {
  const VariableEntry* entry = run.Frame()->Find(array);
  const int32_t element = Rounded(index);
  if (!entry || entry->value.type != kZvRealArray || element < 0 ||
      element > entry->value.array.count)
    return nullptr;
  return HPtr<double>(entry->value.array.elements) + element;
}

// Answers whether the value changes.
bool Store(TypedValue& value, uint8_t type, double number) {
  const uint8_t before = std::exchange(value.type, type);
  if (type == kZvReal) return std::exchange(value.real, number) != number || before != type;
  const uint8_t boolean = number != 0;
  return std::exchange(value.boolean, boolean) != boolean || before != type;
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
    term = {.joined = (token++)->code};
  }
  return nullptr;
}

// Around the whole expression they mean nothing.
std::unique_ptr<NumberExpression> NumberExpression::WithoutParentheses(
    std::unique_ptr<NumberExpression> expression) {
  const Term& first = expression->fTerms.front();
  const bool isAllInside =
      expression->fTerms.size() == 1 && first.kind == kOpenParenthesis && !first.isNegated;
  return isAllInside ? std::move(expression->fTerms.front().inner) : std::move(expression);
}

bool NumberExpression::ReadTerm(const CodeToken*& token, int depth, Term& term) {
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
  if (first.kind == kLiteralToken && first.literal->type == kZvReal) {
    term.number = first.literal->real;
    return !HasSuffix(token);
  }
  const bool isParameter = first.kind == kParameterToken && first.number >= 0;
  return (first.IsVariable() || isParameter) && !HasSuffix(token);
}

bool NumberExpression::Add(Term term) {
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

bool NumberExpression::ValueOfInner(const Term& term, const RunState& run, double& value) const {
  if (!term.inner->Evaluate(run, value)) return false;
  if (term.kind == kOpenParenthesis) return true;
  const double* element = ElementOf(*term.token, value, run);
  if (element) value = *element;
  return element;
}

inline bool NumberExpression::ValueOf(const Term& term, const RunState& run, double& value) const {
  if (term.kind == kLiteralToken) {
    value = term.number;
    return true;
  }
  if (term.inner) return ValueOfInner(term, run, value);
  const TypedValue* held = nullptr;
  if (term.kind == kParameterToken) {
    const MethodParameters* parameters = run.statement.parameters;
    if (!parameters || term.token->number > parameters->Count()) return false;
    held = &parameters->slots[term.token->number];
  } else if (const VariableEntry* entry = run.Frame()->Find(*term.token)) {
    held = &entry->value;
  }
  if (!held || held->type != kZvReal) return false;
  value = held->real;
  return true;
}

bool NumberExpression::Evaluate(const RunState& run, double& result) const {
  const Term* term = fTerms.data();
  const Term* const end = term + fTerms.size();
  double left, right;
  if (!ValueOf(*term, run, left)) return false;
  if (term->isNegated) left = -left;
  while (++term != end) {
    if (!ValueOf(*term, run, right)) return false;
    left = Combine(left, term->isNegated ? -right : right, term->joined);
  }
  result = left;
  return true;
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
  double value;
  if (!fValue->Evaluate(run, value)) return false;
  holds = value != 0;
  return true;
}

bool NumberLine::Assign(const RunState& run) const {
  double number;
  if (!fValue->Evaluate(run, number)) return false;
  const uint8_t type = fValue->IsBoolean() ? kZvBoolean : kZvReal;
  if (fIndex) return type == kZvReal && AssignToElement(run, number);
  if (fTarget->kind == kParameterToken) {
    MethodParameters* parameters = run.statement.parameters;
    if (!parameters || fTarget->number > parameters->Count()) return false;
    OwnedValue& slot = parameters->slots[fTarget->number];
    if (slot.type != type && (slot.type != kZvUndefined || slot.flags != 0)) return false;
    Store(slot, type, number);
    return true;
  }
  VariableEntry* entry = run.FindOrMake(*fTarget);
  if (!entry || (entry->value.type != type && entry->value.type != kZvUndefined)) return false;
  entry->changeStamp += Store(entry->value, type, number);
  return true;
}

bool NumberLine::AssignToElement(const RunState& run, double number) const {
  double index;
  if (!fIndex->Evaluate(run, index)) return false;
  double* element = ElementOf(*fTarget, index, run);
  if (element) *element = number;
  return element;
}

}  // namespace zv
