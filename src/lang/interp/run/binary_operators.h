// Operators between two values. Each answers 0, or the runtime error for values that don't go
// together or have no such operator.
#pragma once

#include <cmath>
#include <cstdint>

#include "lang/tokens/token_stream.h"
#include "lang/values/value_ops.h"
#include "toolbox/core/hooks.h"

namespace zv {

enum OperatorError : int16_t {
  kNoBooleanOperator = 11,
  kNoNumberOperator = 12,
  kNoTextOperator = 13,
  kNoDateOperator = 14,
  kTypesDontCombine = 15,
};

constexpr int32_t kMaxCombinedText = 32000;

// The result may not be one of the operands. An undefined left one with kMultiply stands for the
// beginning of an expression: the result is a copy of the right one.
int16_t ApplyBinaryOperator(const TypedValue& left, const TypedValue& right, uint8_t code,
                            OwnedValue& result, bool negateRight = false);

// All pointers to nothing are equal, however they were made.
bool EqualPointerValues(const ZvPointer& first, const ZvPointer& second);

// The four basic operations and comparisons, which most expressions consist of.
constexpr bool IsFrequentOperator(uint8_t code) {
  return code <= kNotEqualTo || code == kLessOrEqual || code == kGreaterOrEqual;
}
// The result owns nothing yet, and may be the value of an operand.
inline void CombineReals(double left, double right, uint8_t code, TypedValue& result) {
  const auto number = [&result](double real) {
    result.type = kZvReal;
    result.real = real;
  };
  const auto boolean = [&result](bool is) {
    result.type = kZvBoolean;
    result.boolean = is;
  };
  const double tolerance = gSettings.realTolerance;
  switch (code) {
    case kAdd: return number(left + right);
    case kSubtract: return number(left - right);
    case kMultiply: return number(left * right);
    case kDivide: return number(left / right);
    case kLessThan: return boolean(right - left > tolerance);
    case kGreaterThan: return boolean(left - right > tolerance);
    case kEqualTo: return boolean(std::fabs(right - left) <= tolerance);
    case kNotEqualTo: return boolean(!(std::fabs(right - left) <= tolerance));
    case kLessOrEqual:
      return boolean(std::fabs(right - left) <= tolerance || right - left > tolerance);
    default: return boolean(std::fabs(right - left) <= tolerance || left - right > tolerance);
  }
}

}  // namespace zv
