/*
 * Converts 64-bit integers to and from reals, text, 32-bit numbers and 80-bit extended reals, and
 * does arithmetic on them. The functions keep no state; only FromText depends on a setting, the
 * decimal separator. Conversions from the two real formats stop at the ends of the 64-bit range.
 */
#include "toolbox/core/int64.h"

#include <bit>
#include <cmath>
#include <cstring>
#include <string>

#include "toolbox/core/settings.h"
#include "toolbox/core/typed_values.h"

namespace zv::int64 {
namespace {

constexpr int64_t kMostOfReal = int64_t{1} << 53;
constexpr int kExtendedBias = 16383, kHighestBit = 63;
constexpr uint16_t kExtendedSign = 0x8000;

}  // namespace

// The limit is 2^63 because a double can hold it exactly, unlike INT64_MAX. NaN fails both
// comparisons and gives INT64_MIN.
int64_t FromReal(double value) {
  constexpr double kLimit = 9223372036854775808.0;  // 2^63
  const double rounded = std::nearbyint(value);
  if (rounded >= kLimit) return INT64_MAX;
  return rounded >= -kLimit ? static_cast<int64_t>(rounded) : INT64_MIN;
}

// Skips what is neither digit nor sign and cuts the fraction without rounding: with '.' as decimal
// separator, "-1,234.9" gives -1234. A minus counts only while the value is still 0.
int64_t FromText(PView text) {
  int64_t value = 0;
  bool isNegative = false;
  for (const char character : WithMinus(text)) {
    if (character == gSettings.decimalSeparator) break;
    if (character == '-' && value == 0) isNegative = true;
    if (character >= '0' && character <= '9') value = value * 10 + (character - '0');
  }
  return isNegative ? -value : value;
}

double ToReal(int64_t value) { return static_cast<double>(value); }
// Up to 2^53 either way a double holds each integer exactly; beyond that there are gaps.
bool FitsReal(int64_t value) { return value <= kMostOfReal && value >= -kMostOfReal; }

// Shifts the highest set bit to bit 63 and lets the exponent make up for it. For -5 there are 61
// leading zeros, so the exponent is 16383 + 63 - 61 = 16385 and the head 0xC001.
be80 ToExtended(int64_t value) {
  if (value == 0) return {};
  // Negated as unsigned, since the size of INT64_MIN, 2^63, doesn't fit int64_t.
  const uint64_t size = value < 0 ? 0 - static_cast<uint64_t>(value) : static_cast<uint64_t>(value);
  const int zeros = std::countl_zero(size);
  const be16 head(static_cast<int16_t>((value < 0 ? kExtendedSign : 0) |
                                       (kExtendedBias + kHighestBit - zeros)));
  const be64 mantissa(static_cast<int64_t>(size << zeros));
  be80 extended;
  std::memcpy(extended.b, &head, sizeof head);
  std::memcpy(extended.b + sizeof head, &mantissa, sizeof mantissa);
  return extended;
}

int64_t FromExtended(const be80& value) {
  be16 head;
  be64 mantissa;
  std::memcpy(&head, value.b, sizeof head);
  std::memcpy(&mantissa, value.b + sizeof head, sizeof mantissa);
  const auto bits = static_cast<uint16_t>(int16_t{head});
  const bool isNegative = (bits & kExtendedSign) != 0;
  const int place = (bits & ~kExtendedSign) - kExtendedBias;  // of the highest bit
  if (place < 0) return 0;
  // Infinities and NaN have the highest exponent and end here too. Below this the shift is 1 to 63
  // and drops the fraction: 5.5 has place 2 and gives 5.
  if (place >= kHighestBit) return isNegative ? INT64_MIN : INT64_MAX;
  const auto size =
      static_cast<int64_t>(static_cast<uint64_t>(int64_t{mantissa}) >> (kHighestBit - place));
  return isNegative ? -size : size;
}

int32_t ToLong(int64_t value) { return static_cast<int32_t>(value); }
// The longest result, that of INT64_MIN, has exactly 20 characters.
PStr<20> ToText(int64_t value) { return std::to_string(value); }

int64_t Add(int64_t a, int64_t b) { return a + b; }
int64_t Subtract(int64_t a, int64_t b) { return a - b; }
int64_t Multiply(int64_t a, int64_t b) { return a * b; }

int64_t Divide(int64_t a, int64_t b) {
  if (b == 0) return 0;
  return b == -1 ? -a : a / b;  // the lowest number has no counterpart
}

// The remainder by -1 is 0 for each number, and answering it directly avoids the overflowing
// division of INT64_MIN.
int64_t Modulo(int64_t a, int64_t b) { return b == 0 || b == -1 ? 0 : a % b; }
int32_t Compare(int64_t a, int64_t b) { return a < b ? -1 : a > b ? 1 : 0; }

}  // namespace zv::int64
