/*
 * Texts are parsed as values of a given type and formatted again, or reported as refused. The
 * separators and the date order are global settings, so the test fixes them before the first case.
 */
#include "lang/interp/run/value_display.h"

#include <gtest/gtest.h>

#include "toolbox/core/settings.h"

namespace zv {
namespace {

std::string Typed(uint8_t type, std::string_view text) {
  OwnedValue value;
  value.type = type;
  // Zeroed in full, so that a type narrower than 64 bits leaves no random bits beside it.
  value.integer64 = 0;
  return ParseValueText(text, value) ? FormatValueKindForDisplay(value) : "refused";
}

// What is none would be 0 or no date, and the method would go on with that.
TEST(ValueDisplay, TakesOnlyWhatIsAValueOfTheType) {
  gSettings.decimalSeparator = '.';
  gSettings.thousandsSeparator = ',';
  gSettings.dateOrder = kMonthDayYear;
  gSettings.dateSeparator = '/';
  // The large numbers sit at limits: 3000000000 exceeds 32 bits with a sign, 70000 exceeds 16, and
  // 9007199254740993 is 2^53+1, which a double can't hold. An empty text counts as 0 and isn't
  // refused.
  const struct {
    uint8_t type;
    std::string_view text, shown;
  } kCases[] = {
      {kZvLongint, "-12", "-12"},
      {kZvLongint, "0x1F", "31"},
      {kZvLongint, "abc", "refused"},
      {kZvLongint, "0xyz", "refused"},
      {kZvLongint, "3000000000", "refused"},
      {kZvInteger, "-5", "-5"},
      {kZvInteger, "70000", "refused"},
      {kZvInteger64, "9007199254740993", "9007199254740993"},
      {kZvInteger64, "x", "refused"},
      {kZvReal, "1.5", "1.5"},
      {kZvReal, "1,5", "refused"},
      {kZvDate, "12/31/2024", "12/31/2024"},
      {kZvDate, "31.12.2024", "refused"},
      {kZvTime, "soon", "refused"},
      {kZvLongint, "", "0"},
  };
  for (const auto& [type, text, shown] : kCases) EXPECT_EQ(Typed(type, text), shown) << text;
}

}  // namespace
}  // namespace zv
