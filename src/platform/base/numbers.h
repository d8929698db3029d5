// Numbers: integers that never trap, rounding, extended and fixed-point reals, decimal texts.
#pragma once

#include <cstddef>

#include "platform/base/types.h"

namespace zv {

// Integer arithmetic as the language and the stored formats expect it.
constexpr int32_t DivLong(int32_t dividend, int32_t divisor) {
  if (divisor == 0) return 0;
  return divisor == -1 ? static_cast<int32_t>(0u - static_cast<uint32_t>(dividend))
                       : dividend / divisor;
}
constexpr int32_t ModLong(int32_t dividend, int32_t divisor) {
  if (divisor == 0) return dividend;
  return divisor == -1 ? 0 : dividend % divisor;
}
// Left shift, and right shift with zeros coming in. 32 places and more give 0; a negative count
// counts modulo 64.
constexpr uint32_t ShiftPlaces(int32_t places) {
  return static_cast<uint32_t>(places < 0 ? places & 63 : places);
}
constexpr int32_t ShiftLong(int32_t value, int32_t places) {
  const uint32_t count = ShiftPlaces(places);
  return count < 32 ? static_cast<int32_t>(static_cast<uint32_t>(value) << count) : 0;
}
constexpr int32_t ShiftLongRight(int32_t value, int32_t places) {
  const uint32_t count = ShiftPlaces(places);
  return count < 32 ? static_cast<int32_t>(static_cast<uint32_t>(value) >> count) : 0;
}

// Real to integer: cut toward zero, or rounded in the current direction (fesetround). Values out of
// range give the nearest end of it, NaN the smallest integer.
int32_t TruncToLong(double x);
int32_t rinttol(double x);

// Extended reals. Widening is exact, narrowing rounds in the current direction.
void dtox80(const double* x, be80* extended);
double x80tod(const be80* extended);

enum DecimalStyle : int8_t { kFloatingDecimal = 0, kFixedDecimal = 1 };

struct decform {
  int8_t style;    // DecimalStyle
  int16_t digits;  // floating: all of them; fixed: those after the point
};

// digits × 10^exponent
struct decimal {
  enum Kind : uint8_t { kNumber, kInfinity, kNaN } kind;
  bool negative;
  int16_t exponent;
  char digits[256];  // ends with a zero byte; "0" or no zero in front
};

void num2dec(const decform* form, double x, decimal* result);
// Floating: " 2.5e-1", "-1.0e+20", " 0.0". Fixed: "2.50"; what would be longer than 255 characters
// is written as floating. The text has room for 256 bytes.
void dec2str(const decform* form, const decimal* number, char* text);
// Reads the longest number at the 0-based index and moves the index past it. The point is always
// ".". `valid`: all the rest of the text is a number or the start of one ("12.", "1e", "-").
void str2dec(const char* text, int16_t* index, decimal* result, bool* valid);
double dec2num(const decimal* number);

// Fixed point: to nearest, saturating.
double Fix2X(Fixed x);
Fixed X2Fix(double x);

// -32767 to 32767, repeatable from a seed. Never for secrets.
int16_t Random();
void SetRandomSeed(int32_t seed);

// Bytes that nobody can foretell.
void SecureRandom(void* bytes, size_t count);

}  // namespace zv
