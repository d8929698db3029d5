/*
 * Checks integer arithmetic at compile time, then conversions between reals, 80-bit extended
 * numbers, decimal records and text. Number texts take two steps each way: num2dec and dec2str
 * out, str2dec and dec2num back. The rounding mode is shared state, so a test that changes it goes
 * back to nearest, or later results would differ.
 */
#include "platform/base/numbers.h"

#include <gtest/gtest.h>

#include <cfenv>
#include <cmath>
#include <cstring>
#include <limits>
#include <string>

namespace zv {
namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();
constexpr double kNaN = std::numeric_limits<double>::quiet_NaN();

// Plain C++ leaves division by 0 and INT32_MIN / -1 undefined. Here they give 0 and INT32_MIN, and
// the remainder by 0 is the dividend itself.
static_assert(DivLong(7, 0) == 0 && DivLong(INT32_MIN, -1) == INT32_MIN && DivLong(-7, 2) == -3);
static_assert(ModLong(7, 0) == 7 && ModLong(INT32_MIN, -1) == 0 && ModLong(-7, 3) == -1);
static_assert(ShiftLong(1, 31) == INT32_MIN && ShiftLong(1, 32) == 0 && ShiftLong(1, 64) == 0);
// A negative count acts by its low six bits: -63 shifts by 1, and -1 by 63, which leaves nothing.
// 64 isn't folded that way, or 1 would stay 1.
static_assert(ShiftLong(1, -63) == 2 && ShiftLong(1, -1) == 0);
static_assert(ShiftLongRight(-1, 31) == 1 && ShiftLongRight(-1, 32) == 0);

TEST(Numbers, RealsBecomeIntegersWithoutLeavingTheRange) {
  EXPECT_EQ(TruncToLong(-2.9), -2);
  EXPECT_EQ(TruncToLong(1e20), INT32_MAX);
  EXPECT_EQ(TruncToLong(-kInfinity), INT32_MIN);
  EXPECT_EQ(TruncToLong(kNaN), INT32_MIN);
  // Halfway cases go to the even neighbour. The current rounding mode decides, so FE_UPWARD takes
  // 2.1 to 3.
  EXPECT_EQ(rinttol(2147483646.5), 2147483646);
  EXPECT_EQ(rinttol(2.5), 2);
  std::fesetround(FE_UPWARD);
  EXPECT_EQ(rinttol(2.1), 3);
  std::fesetround(FE_TONEAREST);
}

TEST(Numbers, ExtendedReals) {
  be80 extended;
  const double one = 1;
  dtox80(&one, &extended);
  // Sign and exponent, 0x3FFF, come first, then the mantissa with its leading 1 written out, as
  // 0x80.
  EXPECT_EQ(std::memcmp(extended.b, "\x3F\xFF\x80\0\0\0\0\0\0\0", 10), 0);
  for (double x : {0.1, -1e-310, 1.7e308, kInfinity, -0.0}) {
    dtox80(&x, &extended);
    EXPECT_EQ(x80tod(&extended), x);
    // -0.0 equals 0.0, so the sign needs its own check.
    EXPECT_EQ(std::signbit(x80tod(&extended)), std::signbit(x));
  }
  dtox80(&kNaN, &extended);
  EXPECT_TRUE(std::isnan(x80tod(&extended)));

  // 1 + 2^-63 lies between two doubles.
  const be80 between = {{0x3F, 0xFF, 0x80, 0, 0, 0, 0, 0, 0, 1}};
  EXPECT_EQ(x80tod(&between), 1);
  std::fesetround(FE_UPWARD);
  EXPECT_GT(x80tod(&between), 1);
  std::fesetround(FE_TONEAREST);
}

std::string TextOf(double x, DecimalStyle style, int16_t digits) {
  const decform form = {style, digits};
  decimal number;
  char text[256];
  num2dec(&form, x, &number);
  dec2str(&form, &number, text);
  return text;
}

TEST(Numbers, DecimalTexts) {
  // Floating texts of finite numbers begin with a space or a minus, fixed ones only with a minus.
  // 1e300 is too long for the fixed style and comes out in the floating one. Ties go to even, so
  // -1234.5 gives -1234, and a number rounded to zero loses its minus.
  const struct {
    double x;
    DecimalStyle style;
    int16_t digits;
    const char* text;
  } cases[] = {
      {0.3, kFloatingDecimal, 19, " 2.999999999999999889e-1"},
      {-1.5e20, kFloatingDecimal, 6, "-1.50000e+20"},
      {1e-300, kFloatingDecimal, 1, " 1e-300"},
      {0, kFloatingDecimal, 19, " 0.0"},
      {9.99, kFloatingDecimal, 2, " 1.0e+1"},
      {2.5, kFixedDecimal, 2, "2.50"},
      {-1234.5, kFixedDecimal, 0, "-1234"},
      {0.004, kFixedDecimal, 3, "0.004"},
      {-0.001, kFixedDecimal, 2, "0.00"},
      {1e22, kFixedDecimal, 1, "10000000000000000000000.0"},
      {1e300, kFixedDecimal, 2, " 1.00e+300"},
      {-kInfinity, kFixedDecimal, 2, "-INF"},
      {kInfinity, kFloatingDecimal, 19, "INF"},
      {kNaN, kFloatingDecimal, 19, "NAN(000)"},
  };
  for (const auto& [x, style, digits, text] : cases) EXPECT_EQ(TextOf(x, style, digits), text);
}

TEST(Numbers, TextsBecomeNumbers) {
  const std::string manyDigits = "0." + std::string(400, '3');
  // start and end are the index before and after. valid says that the text could be a number or
  // the beginning of one: "1e+" stops at 1 but is valid, while "3,5" gives 3 and is not.
  const struct {
    const char* text;
    int16_t start, end;
    bool valid;
    double x;
  } cases[] = {
      {"3.25", 0, 4, true, 3.25},
      {"1.234.5", 0, 5, false, 1.234},
      {"12.", 0, 3, true, 12},
      {"1e", 0, 1, true, 1},
      {"1e+", 0, 1, true, 1},
      {"-", 0, 0, true, 0},
      {"", 0, 0, true, 0},
      {"abc", 0, 0, false, 0},
      {".", 0, 0, true, 0},
      {"x -.5E-2 y", 1, 8, false, -0.005},
      {"3,5", 0, 1, false, 3},
      {"1e400", 0, 5, true, kInfinity},
      {"-1e99999999999", 0, 14, true, -kInfinity},
      {"1e-99999999999", 0, 14, true, 0},
      {manyDigits.c_str(), 0, 402, true, 1.0 / 3},
      {"000000000000000000000000000000000000001", 0, 39, true, 1},
  };
  for (const auto& [text, start, end, valid, x] : cases) {
    int16_t index = start;
    decimal number;
    bool isValid;
    str2dec(text, &index, &number, &isValid);
    EXPECT_EQ(index, end) << text;
    EXPECT_EQ(isValid, valid) << text;
    EXPECT_EQ(dec2num(&number), x) << text;
  }
  for (double x : {0.1, 1.0 / 3, 5e-324, 1.7976931348623157e308, -123456.789}) {
    int16_t index = 0;
    decimal number;
    bool isValid;
    // 17 significant digits are enough to get any finite double back exactly.
    str2dec(TextOf(x, kFloatingDecimal, 17).c_str(), &index, &number, &isValid);
    EXPECT_EQ(dec2num(&number), x);
  }
}

TEST(Numbers, FixedPoint) {
  EXPECT_EQ(Fix2X(X2Fix(-1.5)), -1.5);
  // 40000 is more than the 16 bits before the point can hold, so the result is pinned.
  EXPECT_EQ(X2Fix(40000), INT32_MAX);
}

TEST(Numbers, RandomRepeatsFromItsSeed) {
  SetRandomSeed(1);
  // 33614 doesn't fit into 16 bits and becomes -31922.
  EXPECT_EQ(Random(), static_cast<int16_t>(2 * 16807));
  SetRandomSeed(-5);
  const int16_t first = Random(), second = Random();
  for (int i = 0; i < 100000; ++i) ASSERT_NE(Random(), INT16_MIN);
  SetRandomSeed(-5);
  EXPECT_EQ(Random(), first);
  EXPECT_EQ(Random(), second);
  EXPECT_NE(first, second);

  unsigned char one[32] = {}, other[32] = {};
  SecureRandom(one, sizeof one);
  SecureRandom(other, sizeof other);
  EXPECT_NE(std::memcmp(one, other, sizeof one), 0);
}

}  // namespace
}  // namespace zv
