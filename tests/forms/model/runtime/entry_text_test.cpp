#include "forms/model/runtime/entry_text.h"

#include <gtest/gtest.h>

#include "tests/toolbox/core/test_resources.h"

namespace zv {
namespace {

// Without messages.
bool Convert(std::string_view text, TypedValue& value, const DisplayAttributes* limits = nullptr) {
  return ConvertEntryToValue(text, value, limits, EntryMessages::kNone);
}
OwnedValue Empty(uint8_t type) {
  OwnedValue value;
  value.type = type;
  return value;
}

TEST(EntryTextTest, ReadsTextsAsTheTypeOfTheValue) {
  OpenTestResources();
  OwnedValue integer = Empty(kZvInteger);
  for (const auto& [text, number] : {std::pair{"12.5", 12}, {"13.5", 14}, {"-32768", -32768}}) {
    EXPECT_TRUE(Convert(text, integer));
    EXPECT_EQ(integer.integer, number) << text;
  }
  EXPECT_FALSE(Convert("40000", integer));
  EXPECT_EQ(integer.integer, -32768);

  OwnedValue alpha = Empty(kZvAlpha), none, time = Empty(kZvTime), date = Empty(kZvDate);
  EXPECT_TRUE(Convert(std::string(100, 'x'), alpha));
  EXPECT_EQ(ValueText(alpha).size(), 80u);
  EXPECT_TRUE(Convert("new", none));
  EXPECT_EQ(none.type, kZvText);
  EXPECT_TRUE(Convert("1:30", time));
  EXPECT_EQ(time.time, 5400);
  EXPECT_FALSE(Convert("1:75", time));
  EXPECT_FALSE(Convert("13/40/2004", date));
}

TEST(EntryTextTest, HoldsNumbersToTheirLimits) {
  OpenTestResources();
  DisplayAttributes limits;
  limits.minimum = {.type = EntryLimit::kReal, .number = 1};
  limits.maximum = {.type = EntryLimit::kReal, .number = 10};
  OwnedValue real = Empty(kZvReal);
  EXPECT_TRUE(Convert("7.5", real, &limits));
  EXPECT_FALSE(Convert("11", real, &limits));
  EXPECT_FALSE(Convert("0", real, &limits));
  EXPECT_EQ(real.real, 7.5);
}

}  // namespace
}  // namespace zv
