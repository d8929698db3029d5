#include "toolbox/core/int64.h"

#include <cmath>
#include <string>

#include "toolbox/core/settings.h"

namespace zv::int64 {

int64_t FromReal(double value) {
  constexpr double kLimit = 9223372036854775808.0;  // 2^63
  const double rounded = std::nearbyint(value);
  if (rounded >= kLimit) return INT64_MAX;
  return rounded >= -kLimit ? static_cast<int64_t>(rounded) : INT64_MIN;
}

int64_t FromText(PView text) {
  int64_t value = 0;
  bool isNegative = false;
  for (const char character : text) {
    if (character == gSettings.decimalSeparator) break;
    if (character == '-' && value == 0) isNegative = true;
    if (character >= '0' && character <= '9') value = value * 10 + (character - '0');
  }
  return isNegative ? -value : value;
}

double ToReal(int64_t value) { return static_cast<double>(value); }
int32_t ToLong(int64_t value) { return static_cast<int32_t>(value); }
PStr<20> ToText(int64_t value) { return std::to_string(value); }

int64_t Add(int64_t a, int64_t b) { return a + b; }
int64_t Subtract(int64_t a, int64_t b) { return a - b; }
int64_t Multiply(int64_t a, int64_t b) { return a * b; }

int64_t Divide(int64_t a, int64_t b) {
  if (b == 0) return 0;
  return b == -1 ? -a : a / b;  // the lowest number has no counterpart
}

int64_t Modulo(int64_t a, int64_t b) { return b == 0 || b == -1 ? 0 : a % b; }
int32_t Compare(int64_t a, int64_t b) { return a < b ? -1 : a > b ? 1 : 0; }

}  // namespace zv::int64
