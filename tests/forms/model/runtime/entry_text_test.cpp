/*
 * Checks how typed text becomes a value. The type already set in the value decides how the text is
 * read, and a refused text leaves the value as it was. Number reading depends on the separators in
 * the global settings, so tests that change them put them back. Limits and filters come in through
 * optional display attributes. The last test calls the checks for dates and times directly.
 */
#include "forms/model/runtime/entry_text.h"

#include <gtest/gtest.h>

#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/scalars.h"
#include "toolbox/core/settings.h"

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
  // Halves are rounded to the even neighbour: 12.5 gives 12, 13.5 gives 14.
  OwnedValue integer = Empty(kZvInteger);
  for (const auto& [text, number] : {std::pair{"12.5", 12}, {"13.5", 14}, {"-32768", -32768}}) {
    EXPECT_TRUE(Convert(text, integer));
    EXPECT_EQ(integer.integer, number) << text;
  }
  EXPECT_FALSE(Convert("40000", integer));
  // 40000 is beyond a 16-bit integer. The value still holds the last text accepted.
  EXPECT_EQ(integer.integer, -32768);

  OwnedValue alpha = Empty(kZvAlpha), none, time = Empty(kZvTime), date = Empty(kZvDate);
  EXPECT_TRUE(Convert(std::string(100, 'x'), alpha));
  // An alpha is cut at 80 characters and still accepted, where a number out of range is refused.
  EXPECT_EQ(ValueText(alpha).size(), 80u);
  EXPECT_TRUE(Convert("new", none));
  EXPECT_EQ(none.type, kZvText);
  EXPECT_TRUE(Convert("1:30", time));
  // 1 * 3600 + 30 * 60 = 5400 seconds.
  EXPECT_EQ(time.time, 5400);
  EXPECT_FALSE(Convert("1:75", time));
  EXPECT_FALSE(Convert("13/40/2004", date));
}

TEST(EntryTextTest, ReadsTypedValuesWholeOrNotAtAll) {
  OpenTestResources();
  // The settings are global to the process, so changes must not reach other tests.
  const Settings before = gSettings;
  OwnedValue real = Empty(kZvReal), date = Empty(kZvDate), time = Empty(kZvTime);
  // Signs, currency, percent, blanks and the unfilled places of a template are allowed around a
  // number, and an empty text counts as 0.
  const struct {
    const char* text;
    double number;
  } numbers[] = {{"1,234.50", 1234.5},    {" -3 ", -3}, {"$12", 12}, {"12__", 12},
                 {"1e3", 1000},           {".5", 0.5},  {"7 %", 7},  {"", 0},
                 {"-$1,234.50", -1234.5}, {"$-5", -5}};
  for (const auto& [text, number] : numbers) {
    EXPECT_TRUE(Convert(text, real)) << text;
    EXPECT_EQ(real.real, number) << text;
  }
  // A comma is refused unless it separates proper thousands, so "1,5" isn't quietly read as 15.
  // The last literal is split because the 5 would otherwise belong to the hex escape.
  for (const char* text : {"1/2", "abc", "12abc", "1,5", "0,125", "1,2345", "1.2.3", "3-4", "--1",
                           "?", "5?", "<5", "$", "-$", "$-$5-", "\x8A",
                           "\x8A"
                           "5"})
    EXPECT_FALSE(Convert(text, real)) << text;
  gSettings.decimalSeparator = ',';
  gSettings.thousandsSeparator = '.';
  // The period now separates thousands and needs three digits after it.
  EXPECT_FALSE(Convert("1234.5", real));
  EXPECT_TRUE(Convert("1.234,5", real));
  EXPECT_EQ(real.real, 1234.5);
  gSettings = before;

  EXPECT_TRUE(
      Convert("\xD0"
              "5",
              real));
  EXPECT_EQ(real.real, -5) << "a dash for the minus, as in many texts";
  gSettings.thousandsSeparator = '\xD5';  // Swiss
  // The plain apostrophe from the keyboard is taken for the separator, although the settings hold
  // another character.
  EXPECT_TRUE(Convert("1'000", real));
  EXPECT_EQ(real.real, 1000);
  gSettings = before;

  OwnedValue large = Empty(kZvInteger64);
  // This is 2 to the power of 53 plus 1, which a double can't hold. It comes out exact only if it
  // is never read as a real.
  EXPECT_TRUE(Convert("9007199254740993", large));
  EXPECT_EQ(large.integer64, 9007199254740993);
  // One more than the largest 64-bit integer.
  EXPECT_FALSE(Convert("9223372036854775808", large));

  for (const char* text : {"31 Dec 2024", "abc", "12", "1/2/3/4", "0/5/2004", "?", "\x8E"})
    EXPECT_FALSE(Convert(text, date)) << text;
  // Without a year the current one is used.
  EXPECT_TRUE(Convert("12/31", date));
  DateRecord today;
  VDateInMem(today, true).SetToToday();
  EXPECT_EQ(date.date, (DateRecord{31, 12, today.year}));
  // A date template left blank is accepted and clears the date.
  EXPECT_TRUE(Convert("__/__/__", date));
  EXPECT_FALSE(IsDateSet(date.date));

  DisplayAttributes twoDigits;
  twoDigits.filter = "&9##/##/##";
  // Sets the century for the next line: with a filter for two-digit years, "25" keeps the 1900s of
  // the date already there. Without the filter it becomes 2025.
  EXPECT_TRUE(Convert("3/4/1925", date));
  EXPECT_TRUE(Convert("3/5/25", date, &twoDigits));
  EXPECT_EQ(date.date, (DateRecord{5, 3, 1925})) << "the field can't show the century";
  EXPECT_TRUE(Convert("3/5/25", date));
  EXPECT_EQ(date.date.year, 2025);

  EXPECT_TRUE(Convert("1:30 pm", time));
  EXPECT_EQ(time.time, 13 * 3600 + 1800);
  // 600000 hours are 2,160,000,000 seconds, more than a 32-bit time can hold.
  for (const char* text : {"noon", "1:2:3:4", "pm", "?", "600000:00"})
    EXPECT_FALSE(Convert(text, time)) << text;

  OwnedValue answer = Empty(kZvBoolean);
  EXPECT_TRUE(Convert("true", answer));
  EXPECT_FALSE(Convert("yes", answer));
  // The refused "yes" has left the earlier answer in place.
  EXPECT_TRUE(answer.boolean);
  EXPECT_TRUE(Convert("False", answer));
  EXPECT_FALSE(answer.boolean);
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
  // Neither refused number has replaced the 7.5.
  EXPECT_EQ(real.real, 7.5);
}

// The limits themselves are allowed: 3600 and 7200 pass, 3599 and 7201 don't. The dates run from
// 15 March to 2 April, so comparing days before months would find nothing between them.
TEST(EntryTextTest, HoldsDatesAndTimesToTheirLimits) {
  OpenTestResources();
  DisplayAttributes dates, times;
  dates.minimum = {.type = EntryLimit::kDate, .date = {15, 3, 2004}};
  dates.maximum = {.type = EntryLimit::kDate, .date = {2, 4, 2004}};
  times.minimum = {.type = EntryLimit::kTime, .number = 3600};
  times.maximum = {.type = EntryLimit::kTime, .number = 7200};
  const struct {
    DateRecord date;
    int32_t time;
    bool isAllowed;
  } cases[] = {{{14, 3, 2004}, 3599, false},
               {{15, 3, 2004}, 3600, true},
               {{2, 4, 2004}, 7200, true},
               {{3, 4, 2004}, 7201, false}};
  for (const auto& [date, time, isAllowed] : cases) {
    EXPECT_EQ(CheckDateEntry(date, &dates), isAllowed) << int{date.day};
    EXPECT_EQ(CheckTimeEntry(time, &times), isAllowed) << time;
  }
}

}  // namespace
}  // namespace zv
