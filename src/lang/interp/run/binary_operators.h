// Operators between two values. Each answers 0, or the runtime error for values that don't go
// together or have no such operator.
#pragma once

#include <bit>
#include <cmath>
#include <cstdint>

#include "lang/tokens/token_stream.h"
#include "lang/values/value_kinds.h"
#include "lang/values/value_ops.h"
#include "platform/base/numbers.h"
#include "toolbox/core/real_math.h"
#include "toolbox/core/settings.h"

namespace zv {

enum OperatorError : int16_t {
  kNoBooleanOperator = 11,
  kNoNumberOperator = 12,
  kNoTextOperator = 13,
  kNoDateOperator = 14,
  kTypesDontCombine = 15,
};

constexpr int32_t kMaxCombinedText = 32000;

// The result may not be one of the operands.
int16_t ApplyBinaryOperator(const TypedValue& left, const TypedValue& right, uint8_t code,
                            OwnedValue& result);
void NegateValue(TypedValue& value);  // what is no number stays as it is

// All pointers to nothing are equal, however they were made.
bool EqualPointerValues(const ZvPointer& first, const ZvPointer& second);

// What it does with frequent types, for those who know the operator before they know the values.

constexpr bool IsComparison(uint8_t code) {
  return (code >= kLessThan && code <= kNotEqualTo) || code == kLessOrEqual ||
         code == kGreaterOrEqual;
}
constexpr bool IsCalculation(uint8_t code) {
  return code <= kMultiply || code == kIntegerDivide || code == kModulo;
}

// As rinttol does, without a call: adding so much leaves no room for a fraction.
inline bool IsNearLongint(double x) { return std::fabs(x) < INT32_MAX; }
inline int32_t NearestLongint(double x) {
  constexpr double kNoFraction = 6755399441055744.0;
  return static_cast<int32_t>(std::bit_cast<uint64_t>(x + kNoFraction));
}
inline int32_t RoundedLongint(double x) {
  return IsNearLongint(x) ? NearestLongint(x) : rinttol(x);
}

template <class Number>
constexpr bool CompareExactly(Number left, Number right, uint8_t code) {
  switch (code) {
    case kLessThan: return left < right;
    case kGreaterThan: return left > right;
    case kEqualTo: return left == right;
    case kNotEqualTo: return left != right;
    case kLessOrEqual: return left <= right;
    default: return left >= right;
  }
}

// Nearly equal ones are equal.
inline bool CompareReals(double left, double right, uint8_t code) {
  const double tolerance = gSettings.realTolerance;
  switch (code) {
    case kLessThan: return right - left > tolerance;
    case kGreaterThan: return left - right > tolerance;
    case kEqualTo: return std::fabs(right - left) <= tolerance;
    case kNotEqualTo: return !(std::fabs(right - left) <= tolerance);
    case kLessOrEqual: return right - left >= -tolerance;
    default: return left - right >= -tolerance;
  }
}

int OrderOfTexts(std::string_view left, std::string_view right);  // to be compared with 0

constexpr bool CalculateBooleans(bool left, bool right, uint8_t code) {
  return code == kAnd ? left && right : left || right;
}

// Not for kDivide, which makes a real of them.
constexpr int32_t CalculateLongints(int32_t left, int32_t right, uint8_t code) {
  switch (code) {
    case kAdd: return left + right;
    case kSubtract: return left - right;
    case kMultiply: return left * right;
    case kModulo: return right == 0 ? 0 : ModLong(left, right);
    default: return DivLong(left, right);
  }
}

// Remainders by a whole number above 0 that is known early. A division takes longer than the rest
// of a line.
class Divisor {
 public:
  explicit constexpr Divisor(int32_t number)
      : fNumber(number),
        fInverse(UINT64_MAX / static_cast<uint64_t>(number) + 1 +
                 std::has_single_bit(static_cast<uint32_t>(number))) {}

  constexpr int32_t RemainderOf(int32_t dividend) const {
    const uint64_t fraction = fInverse * static_cast<uint64_t>(dividend);  // of 2 to the 64th
    const auto product = static_cast<unsigned __int128>(fraction) * static_cast<uint32_t>(fNumber);
    return static_cast<int32_t>(product >> 64) - ((fNumber - 1) & (dividend >> 31));
  }

 private:
  int32_t fNumber;
  uint64_t fInverse;
};

// Longer numbers than longints, as those of articles, have theirs, too.
inline double RemainderOfReals(double left, double right) {
  if (!IsNearLongint(left)) {
    const double remainder = std::fmod(std::rint(left), std::rint(right));
    if (!std::isnan(remainder)) return remainder + 0.0;  // never -0
  }
  return CalculateLongints(RoundedLongint(left), RoundedLongint(right), kModulo);
}

// 0.3\0.1 is 3, though the computer's 0.3 holds its 0.1 a trace less than three times. Those of
// whole numbers are exact.
inline double WholeQuotient(double left, double right) {
  const double quotient = left / right;
  const bool areWhole = left == std::trunc(left) && right == std::trunc(right);
  return areWhole ? std::floor(quotient) : FloorWithoutNoise(quotient);
}

inline double CalculateReals(double left, double right, uint8_t code) {
  switch (code) {
    case kAdd: return left + right;
    case kSubtract: return left - right;
    case kMultiply: return left * right;
    case kDivide: return left / right;
    case kModulo: return RemainderOfReals(left, right);
    default: return WholeQuotient(left, right);
  }
}

}  // namespace zv
