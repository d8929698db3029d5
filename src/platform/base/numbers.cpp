/*
 * Turns reals into saturated integers, extended reals, fixed-point values and decimal texts, and
 * supplies random numbers. Texts pass through the decimal record: num2dec or str2dec fills one,
 * with SetDigits bringing its digits into normal form, and dec2str or dec2num reads it back.
 * TruncToLong, rinttol and X2Fix share one clamp and differ in how they round before it. Random
 * and SetRandomSeed work on one static seed that starts from SecureRandom, so a sequence can be
 * repeated only after SetRandomSeed.
 */
#include "platform/base/numbers.h"

#include <sys/random.h>

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <string>

#include "zvvalue.h"

namespace zv {
namespace {

// Casting a double that int32_t can't hold is undefined, so both ends and NaN are settled before
// the cast, which then cuts toward zero.
int32_t Saturated(double x) {
  if (std::isnan(x) || x <= INT32_MIN) return INT32_MIN;
  return x >= INT32_MAX ? INT32_MAX : static_cast<int32_t>(x);
}

constexpr int64_t kFixedOne = 1 << 16;

}  // namespace

int32_t TruncToLong(double x) { return Saturated(x); }

int32_t rinttol(double x) { return Saturated(std::rint(x)); }

void dtox80(const double* x, be80* extended) { ZvExtendedFromReal(extended->b, *x); }

double x80tod(const be80* extended) { return ZvRealFromExtended(extended->b); }

namespace {

constexpr int kMostDigits = 40;
// Below this a value has at most 200 digits before the point; with the point and 40 decimals that
// makes 241 characters, which the 256 of num2dec's buffer hold.
constexpr double kLargestFixed =
    1e200;  // with its decimals it still fits into the digits of a decimal

std::string_view WithoutLeadingZeros(std::string_view digits) {
  return digits.substr(std::min(digits.find_first_not_of('0'), digits.size()));
}

// Digits beyond the 255 that fit are cut, not rounded, and the exponent grows by their number: 300
// digits leave 255 and add 45. Nothing but zeros becomes "0" with exponent 0, which is what IsZero
// relies on.
void SetDigits(decimal* number, std::string_view digits, int exponent) {
  digits = WithoutLeadingZeros(digits);
  if (digits.empty()) digits = "0", exponent = 0;
  const size_t kept = std::min(digits.size(), sizeof number->digits - 1);
  exponent += static_cast<int>(digits.size() - kept);
  number->exponent = static_cast<int16_t>(std::clamp<int>(exponent, INT16_MIN, INT16_MAX));
  number->digits[digits.copy(number->digits, kept)] = 0;
}

bool IsZero(const decimal& number) { return number.digits[0] == '0'; }

std::string FloatingText(const decimal& number) {
  const std::string digits = number.digits;
  std::string text = number.negative ? "-" : " ";
  if (IsZero(number)) return text + "0.0";
  text += digits[0];
  if (digits.size() > 1) text += "." + digits.substr(1);
  // The point moves behind the first digit: "25" with exponent -2 gives -2 + 2 - 1 = -1, so "
  // 2.5e-1".
  const int exponent = number.exponent + static_cast<int>(digits.size()) - 1;
  return text + (exponent < 0 ? "e-" : "e+") + std::to_string(std::abs(exponent));
}

// `places` only pads with zeros and cuts nothing: "25" with exponent -1 and 2 places is "2.50",
// but "5" with exponent -3 is still "0.005".
std::string FixedText(const decimal& number, int places) {
  std::string digits = number.digits;
  if (number.exponent > 0) digits.append(static_cast<size_t>(number.exponent), '0');
  const auto decimals = static_cast<size_t>(std::max(0, -number.exponent));
  // Leaves at least one digit before the point: "5" with 3 decimals becomes "0005", then "0" and
  // "005".
  if (digits.size() <= decimals) digits.insert(0, decimals + 1 - digits.size(), '0');
  std::string fraction = digits.substr(digits.size() - decimals);
  digits.resize(digits.size() - decimals);
  fraction.resize(std::max(fraction.size(), static_cast<size_t>(places)), '0');
  if (!fraction.empty()) digits += "." + fraction;
  return number.negative && !IsZero(number) ? "-" + digits : digits;
}

}  // namespace

void num2dec(const decform* form, double x, decimal* result) {
  *result = {};
  // Taken from the sign bit, so that -0.0 counts as negative; the digits below are made from the
  // absolute value.
  result->negative = std::signbit(x);
  if (!std::isfinite(x)) {
    result->kind = std::isnan(x) ? decimal::kNaN : decimal::kInfinity;
    return;
  }
  const bool fixed = form->style == kFixedDecimal && std::abs(x) < kLargestFixed;
  // In floating style one of the digits stands before the point, hence one decimal less.
  const int decimals =
      std::clamp(form->digits - (form->style == kFixedDecimal ? 0 : 1), 0, kMostDigits);
  char text[sizeof result->digits];
  char* end =
      std::to_chars(text, std::end(text), std::abs(x),
                    fixed ? std::chars_format::fixed : std::chars_format::scientific, decimals)
          .ptr;
  std::string digits(text, end);
  int exponent = -decimals;
  // In scientific notation the written power is added: 0.25 with 2 decimals is "2.50e-01", so -2 -
  // 1 = -3, and "250" with exponent -3 is 0.25 again.
  if (const size_t e = digits.find('e'); e != std::string::npos) {
    exponent += std::atoi(digits.c_str() + e + 1);
    digits.resize(e);
  }
  std::erase(digits, '.');
  SetDigits(result, digits, exponent);
}

void dec2str(const decform* form, const decimal* number, char* text) {
  constexpr size_t kLongestText = 255;
  std::string result;
  if (number->kind != decimal::kNumber) {
    result = number->negative ? "-" : "";
    result += number->kind == decimal::kNaN ? "NAN(000)" : "INF";
  } else {
    // The limit on the exponent also bounds how many zeros FixedText can add.
    const bool fixed = form->style == kFixedDecimal && std::abs(number->exponent) < 255;
    if (fixed) result = FixedText(*number, std::clamp<int>(form->digits, 0, kMostDigits));
    if (!fixed || result.size() > kLongestText) result = FloatingText(*number);
  }
  text[result.copy(text, kLongestText)] = 0;
}

// `next` runs ahead over whatever could still become a number, while `end` stays behind the last
// complete one. For "1e" the index moves to 1, yet `valid` is true, since `next` has reached the
// end of the text.
void str2dec(const char* text, int16_t* index, decimal* result, bool* valid) {
  const char* next = text + *index;
  const auto isDigit = [&next] { return *next >= '0' && *next <= '9'; };
  const auto readDigits = [&](std::string& digits) {
    const char* start = next;
    while (isDigit()) ++next;
    digits.append(start, next);
    return static_cast<int>(next - start);
  };
  const auto readSign = [&next] {
    const bool negative = *next == '-';
    if (negative || *next == '+') ++next;
    return negative;
  };

  *result = {};
  while (*next == ' ' || *next == '\t') ++next;
  result->negative = readSign();
  std::string digits;
  readDigits(digits);
  int exponent = 0;
  if (*next == '.') {
    ++next;
    // The decimals are appended to the digits before the point: "12.50" gives "1250" with exponent
    // -2.
    exponent = -readDigits(digits);
  }
  // Without a digit the index stays where it was, even if blanks or a sign were passed.
  const char* end = digits.empty() ? text + *index : next;
  if (!digits.empty() && (*next == 'e' || *next == 'E')) {
    ++next;
    const bool negative = readSign();
    std::string power;
    if (readDigits(power) > 0) {
      end = next;
      const std::string_view significant = WithoutLeadingZeros(power);
      // Keeps atoi from overflowing. 99999 is already beyond an int16_t, and SetDigits clamps the
      // sum.
      const int value =
          significant.size() > 5 ? 99999 : std::atoi(std::string(significant).c_str());
      exponent += negative ? -value : value;
    }
  }
  SetDigits(result, digits, exponent);
  *valid = *next == 0;
  *index = static_cast<int16_t>(end - text);
}

double dec2num(const decimal* number) {
  double value = 0;
  if (number->kind == decimal::kNaN) {
    value = std::numeric_limits<double>::quiet_NaN();
  } else if (number->kind == decimal::kInfinity) {
    value = std::numeric_limits<double>::infinity();
  } else {
    const std::string text = number->digits + ("e" + std::to_string(number->exponent));
    const auto result = std::from_chars(text.data(), text.data() + text.size(), value);
    // On a range error from_chars leaves the value alone and doesn't tell which end was passed.
    // The place of the point does: "1" with exponent 400 gives 401, infinity; with -400 it gives
    // -399, zero.
    const int magnitude = number->exponent + static_cast<int>(std::strlen(number->digits));
    if (result.ec == std::errc::result_out_of_range)
      value = magnitude > 0 ? std::numeric_limits<double>::infinity() : 0;
  }
  return number->negative ? -value : value;
}

double Fix2X(Fixed x) { return x / static_cast<double>(kFixedOne); }
// Halves round away from zero. 1.5 becomes 98304, while 40000 would need 2621440000 and gives
// INT32_MAX.
Fixed X2Fix(double x) { return Saturated(std::round(x * kFixedOne)); }

namespace {

constexpr uint32_t kRandomModulus = 0x7FFFFFFF;

// The result lies between 1 and kRandomModulus - 1. A seed of 0 would stay 0 at each
// multiplication.
uint32_t SeedFrom(uint64_t number) {
  return static_cast<uint32_t>(number % (kRandomModulus - 1) + 1);
}

uint32_t& Seed() {
  static uint32_t seed = [] {
    uint64_t start;
    SecureRandom(&start, sizeof start);
    return SeedFrom(start);
  }();
  return seed;
}

}  // namespace

int16_t Random() {
  // The product needs 64 bits. After SetRandomSeed(0) the seed is 1, so the first number is 16807.
  Seed() = static_cast<uint32_t>(uint64_t{Seed()} * 16807 % kRandomModulus);
  const auto number = static_cast<int16_t>(Seed());
  // The low 16 bits could also be -32768; giving 0 instead keeps the range symmetric.
  return number == INT16_MIN ? 0 : number;
}

void SetRandomSeed(int32_t seed) { Seed() = SeedFrom(static_cast<uint32_t>(seed)); }

void SecureRandom(void* bytes, size_t count) {
  auto* next = static_cast<char*>(bytes);
  while (count > 0) {
    // getrandom may deliver fewer bytes than asked for or be interrupted by a signal, so the loop
    // goes on until all are there.
    const ssize_t got = getrandom(next, count, 0);
    if (got < 0 && errno == EINTR) continue;
    if (got < 0) std::abort();  // a key made of anything else would be worse
    next += got;
    count -= static_cast<size_t>(got);
  }
}

}  // namespace zv
