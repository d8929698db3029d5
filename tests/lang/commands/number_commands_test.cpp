/*
 * Runs number commands of the language and compares their results with known values. Most tests
 * give ExpectNumbers a table of expressions and results, evaluated as source text. The random test
 * calls one command directly and checks it against a slower way through the number's text. The
 * tolerance test runs statements and reads back the variables they set.
 */
#include <cmath>
#include <random>

#include "lang/commands/number_commands.h"
#include "tests/lang/commands/commands_fixture.h"
#include "toolbox/core/number_format.h"

namespace zv {
namespace {

using NumberCommandsTest = CommandsFixture;

// Integer part goes down, so -3.2 gives -4, while Modulo keeps the sign of its first number: -7
// and 3 give -1. A divisor of zero gives the first number back.
TEST_F(NumberCommandsTest, TakeNumbersApart) {
  ExpectNumbers({
      {"Integer part(3.7)", 3},
      {"Integer part(0-3.2)", -4},
      {"Integer part((1.1-1)*30)", 3},     // 3.0000000000000026
      {"Integer part((4.35*100)/5)", 87},  // 86.99999999999999
      {"Fractional part(3.25)", 0.25},
      {"Fractional part(0-3.25)", 0.25},
      {"Fractional part(1.1)", 0.1},
      {"Absolute value(0-2.5)", 2.5},
      {"Modulo(7;3)", 1},
      {"Modulo(0-7;3)", -1},
      {"Modulo(7.6;3)", 2},
      {"Modulo(7;0)", 7},
      {"Modulo(999999999999999;1000)", 999},
  });
}

// 2.4999999 counts as a half but 2.4999998 doesn't. Adding 0.5 to 4503599627370497 and rounding
// down would give ...498, as a double has no halves there. 400 places must neither overflow nor
// change the value. Truncate goes down too: -2.5 gives -3.
TEST_F(NumberCommandsTest, RoundHalvesAwayFromZero) {
  ExpectNumbers({
      {"Round(2.5;0)", 3},
      {"Round(0-2.5;0)", -3},
      {"Round(2.4999999;0)", 3},
      {"Round(2.4999998;0)", 2},
      {"Round(1.005;2)", 1.01},
      {"Round(1234.5678;0-2)", 1200},
      {"Round(4503599627370497;0)", 4503599627370497},
      {"Round(1.5;400)", 1.5},
      {"Round(1.5;0-400)", 0},
      {"Truncate(1234.5678;2)", 1234.56},
      {"Truncate(2.999999999;0)", 3},
      {"Truncate(0-2.5;0)", -3},
      {"Truncate(4308590.06;2)", 4308590.06},  // a cent of millions
      {"Truncate(0-4308590.06;2)", -4308590.06},
      {"Truncate(4308590.069999;2)", 4308590.06},
      {"Truncate(1234567890123456;0)", 1234567890123456},
  });
}

// The text of a number decides what its whole part is; most numbers need none.
TEST_F(NumberCommandsTest, FindTheWholePartThatTheTextShows) {
  // The fixed seed gives the same values in each run, so a failure can be repeated.
  std::mt19937_64 random(7);
  // Without a point find gives npos, and substr then keeps the whole text.
  const auto wholePartOfText = [](double value) {
    PStr<80> text;
    FormatReal(value, text, true);
    const std::string digits(text.View());
    return ParseReal(digits.substr(0, digits.find('.')), true);
  };
  OwnedValue value;
  value.type = kZvReal;
  for (int i = 0; i < 50'000; ++i) {
    const double size = std::pow(10, std::uniform_real_distribution(-2.0, 13.0)(random));
    const double nearWhole = std::pow(10, -std::uniform_real_distribution(0.0, 16.0)(random));
    // Half of the values lie just below a whole number, where the text may round up: a size of
    // 41.3 and a distance of 0.001 give 41.999.
    value.real = i % 2 ? size : std::ceil(size) - nearWhole;
    // A size of 0.5 less a distance of 1 would be 0, which is left out.
    if (!(value.real > 0 && value.real < 1e13)) continue;
    CommandArgument argument;
    CopyValue(value, argument.value);
    OwnedValue result;
    // Called by its number, the command gets the exact double, which source text could change.
    CommandParams params{CommandNumber{8}, result, nullptr, {&argument, 1}};
    ExecuteCommand(params);
    ASSERT_EQ(result.real, wholePartOfText(value.real)) << std::hexfloat << value.real;
  }
}

TEST_F(NumberCommandsTest, SetHowRealsCompare) {
  // 1.002 differs from 1 by 0.002, yet they stay unequal: a tolerance of 0.01 isn't taken as it
  // stands.
  Run("Set real tolerance(0.0005)\nnear:=(1.0004=1)\nSet real tolerance(0.01)\nfar:=(1.002=1)");
  EXPECT_TRUE(Variable("near").boolean);
  EXPECT_FALSE(Variable("far").boolean);
}

// Results are rounded to the target's decimals, so 10 euros are 19363 lire and not 19362.7. The
// same currency on both sides leaves the amount unrounded, and an unknown one gives 0.
TEST_F(NumberCommandsTest, ConvertCurrencies) {
  ExpectNumbers({
      {"Convert currency(100.123;\"EUR\";\"EUR\")", 100.123},
      {"Convert currency(100;\"EUR\";\"DEM\")", 195.58},
      {"Convert currency(100;\"DEM\";\"EUR\")", 51.13},
      {"Convert currency(10;\"EUR\";\"ITL\")", 19363},
      {"Convert currency(100;\"DEM\";\"FRF\")", 335.39},
      {"Convert currency(100;\"XXX\";\"EUR\")", 0},
  });
}

}  // namespace
}  // namespace zv
