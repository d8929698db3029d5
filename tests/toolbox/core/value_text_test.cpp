/*
 * Checks how numbers, times, dates and booleans become text and how text is read back. The forms
 * depend on shared state: the settings in gSettings, the clock and the resources of the system's
 * language. SetUp() prepares this before each test, and a test then changes the settings it is
 * about. The small helpers turn the Pascal strings that the formatters fill into std::string for
 * comparing.
 */
#include "toolbox/core/value_text.h"

#include <gtest/gtest.h>

#include <string>
#include <tuple>

#include "platform/base/clock.h"
#include "platform/files/intl_records.h"
#include "tests/toolbox/core/test_resources.h"
#include "toolbox/core/settings.h"

namespace zv {
namespace {

class ValueText : public testing::Test {
 protected:
  void SetUp() override {
    OpenTestResources();
    // With century at 0 the clock decides what two-digit years mean: in 2026 they stand for 1947
    // to 2046.
    TestClock("2026-03-05 12:00:00");
    gSettings.century = 0;
    gSettings.afternoon = "PM";
  }

  static std::string Time(int32_t seconds, int32_t format) {
    PStr<80> text;
    FormatTime(seconds, text, format);
    return std::string(text.View());
  }
  static std::string Date(const DateRecord& date, int32_t format) {
    PStr<80> text;
    FormatDate(date, text, format);
    return std::string(text.View());
  }
  static std::string Hex(uint32_t value, bool withPrefix) {
    PStr<31> text;
    LongToHexPString(value, text, withPrefix);
    return std::string(text.View());
  }
};

TEST_F(ValueText, Numbers) {
  // With a prefix the digits are filled up to four, or to eight when four don't suffice.
  EXPECT_EQ(Hex(255, true), "0x00FF");
  EXPECT_EQ(Hex(74565, true), "0x00012345");
  EXPECT_EQ(Hex(65536, true), "0x00010000");
  EXPECT_EQ(Hex(0, false), "0");
  EXPECT_EQ(PStringToHexLong("0x1F, 2"), 0x1F2);
  // A minus counts wherever it stands, and the digits around it are joined; two of them cancel
  // out, as in the next line. Numbers beyond 32 bits wrap: 4294967297 is 2^32 + 1 and gives 1.
  EXPECT_EQ(PStringToLong("1-2"), -12);
  EXPECT_EQ(PStringToLong("--5 apples"), 5);
  EXPECT_EQ(PStringToLong("\xD0 5"), -5) << "a dash, as in copied texts";
  EXPECT_EQ(PStringToLong("4294967297"), 1);
}

TEST_F(ValueText, TimesInAllForms) {
  // Hours run on past a day in form 0, so 360000 seconds are 100 hours, while form 6 drops the
  // full day from 86407 and leaves 7 seconds.
  const struct {
    int32_t seconds, format;
    const char* text;
  } cases[] = {{3661, 0, "01:01:01"},
               {3661, 2, "01:01"},
               {360000, 0, "100:00:00"},
               {-90, 0, "-00:01:30"},
               {3661, 9, "1:1:1"},
               {7325, 3, "2 hours 2 minutes 5 seconds "},
               {60, 3, "1 minute 0 second "},
               {3600, 4, "1 hour 0 minute "},
               {0, 5, "12:00 AM"},
               {43200, 5, "12:00 PM"},
               {82800 + 300, 5, "11:05 PM"},
               {86400 + 7, 6, "0000-00-00T00:00:07"}};
  for (const auto& c : cases) EXPECT_EQ(Time(c.seconds, c.format), c.text) << c.format;
}

TEST_F(ValueText, TimesAreRead) {
  // A word that merely starts with p or a, such as "Praxis" or "appointment", must not shift the
  // time. "10:75" is reported as invalid but still gives 36000 + 4500 seconds.
  const struct {
    const char* text;
    int32_t seconds;
    bool valid;
  } cases[] = {{"2:30 pm", 52200, true},     {"2:30 PM", 52200, true},
               {"12:15 am", 900, true},      {"12:15 PM", 44100, true},
               {"2:30p", 52200, true},       {"2:30\xCAp.m.", 52200, true},
               {"8:30 Praxis", 30600, true}, {"8:30 appointment", 30600, true},
               {"12:15 Saal", 44100, true},  {"12:15 \x88 Paris", 44100, true},
               {"10:75", 40500, false},      {"", 0, true},
               {"-01:30:00", -5400, true},   {"\xD0 1:30", -5400, true},
               {"1000000:00", 0, false},     {"at 7h05", 25500, true},
               {"2:30 odp.", 52200, true},   {"2004-03-05T01:02:03", 3723, true}};
  gSettings.afternoon = " odp.";
  for (const auto& c : cases) {
    // Set to -1 so that a call that leaves it unwritten is noticed, even where 0 is expected.
    int32_t seconds = -1;
    EXPECT_EQ(ParseTime(c.text, seconds), c.valid) << c.text;
    EXPECT_EQ(seconds, c.seconds) << c.text;
  }
  // Both marks begin with " da ", so comparing only their first letters would take morning for
  // afternoon and give 52200 instead of 9000.
  gSettings.morning = " da manh\x8B";
  gSettings.afternoon = " da tarde";
  int32_t seconds = 0;
  EXPECT_TRUE(ParseTime("2:30 da manh\x8B", seconds));
  EXPECT_EQ(seconds, 9000);
}

TEST_F(ValueText, DatesInAllForms) {
  const DateRecord date{5, 3, 2004};
  // A short year is written only if reading it gives the same year again: 1947 and 2046 get two
  // digits, 1946 and 2047 get four. The calendar repeats every 400 years, so 12004 has the
  // weekdays of 2004.
  const struct {
    DateRecord date;
    int32_t format;
    const char* text;
  } cases[] = {{date, 0, "03/05/04"},
               {{5, 3, 1850}, 0, "03/05/1850"},
               {{5, 3, 1947}, 0, "03/05/47"},
               {{5, 3, 2046}, 0, "03/05/46"},
               {{5, 3, 1946}, 0, "03/05/1946"},
               {{5, 3, 2047}, 0, "03/05/2047"},
               {date, 1, "3/5/04"},
               {{5, 3, 1925}, 1, "3/5/1925"},
               {date, 7, "03/05/2004"},
               {date, 8, "2004-03-05T00:00:00"},
               {{0, 0, 0}, 0, "00/00/00"},
               {date, 3, "Friday, March 5, 2004"},
               {{5, 3, 12004}, 3, "Friday, March 5, 12004"}};
  for (const auto& c : cases) EXPECT_EQ(Date(c.date, c.format), c.text) << c.format;
  gSettings.dateOrder = kYearMonthDay;
  gSettings.dateSeparator = '-';
  EXPECT_EQ(Date(date, 7), "2004-03-05");
}

TEST_F(ValueText, JuneAndJulyAreToldApart) {
  // Cut to three letters, both French months would read "jui". The Czech names leave out their
  // accented first letter, so the check doesn't depend on how it is encoded.
  for (const auto& [locale, june, july] :
       {std::tuple{"fr_FR.UTF-8", "juin", "juil"}, {"cs_CZ.UTF-8", "ervna", "ervence"}}) {
    setenv("LANG", locale, 1);
    for (const int16_t number : {0, 1}) DisposeHandle(GetIntlResource(number));  // made again
    const std::pair<int16_t, const char*> kMonths[] = {{6, june}, {7, july}};
    for (const auto& [month, name] : kMonths) {
      const std::string date = Date({5, month, 2024}, kSystemAbbreviatedDate);
      EXPECT_NE(date.find(name), date.npos) << date;
    }
  }
}

TEST_F(ValueText, DatesAreRead) {
  gSettings.dateOrder = kDayMonthYear;
  // A text that gives no valid date yields an empty record. 4294969300 is 2^32 + 2004 and would
  // pass for 2004 if it wrapped. A year written first is recognized even though the setting puts
  // the day first.
  const struct {
    const char* text;
    DateRecord date;
  } cases[] = {{"5/3/04", {5, 3, 2004}},
               {"5.3.46", {5, 3, 2046}},
               {"5.3.47", {5, 3, 1947}},
               {"5/3", {}},
               {"0/3/2004", {}},
               {"31/2/1999", {}},
               {"2004-03-05T23:00:00", {5, 3, 2004}},
               {"2004-02-31T00:00:00", {}},
               {"5/3/70000", {}},
               {"5/3/4294969300", {}},
               {"5 3 0", {5, 3, 2000}},
               {"1980-05-17", {17, 5, 1980}}};
  for (const auto& c : cases) EXPECT_EQ(ParseDate(c.text), c.date) << c.text;
  gSettings.century = 20;
  // Years below the pivot go to the century after the set one: 15 gives 2115, while 16 gives 2016.
  gSettings.centuryPivot = 16;
  EXPECT_EQ(ParseDate("7/7/15"), (DateRecord{7, 7, 2115}));
  EXPECT_EQ(ParseDate("7/7/16"), (DateRecord{7, 7, 2016}));
  gSettings.dateOrder = kYearDayMonth;
  EXPECT_EQ(ParseDate("2004 5 3"), (DateRecord{5, 3, 2004}));
}

TEST_F(ValueText, Calendar) {
  // 1900 is no leap year but 2000 is, as only centuries divisible by 400 are. The empty date
  // counts as valid.
  const struct {
    DateRecord date;
    bool valid;
  } cases[] = {{{29, 2, 1900}, false}, {{29, 2, 2000}, true}, {{31, 4, 2000}, false},
               {{1, 1, 22001}, false}, {{0, 0, 0}, true},     {{1, 13, 2000}, false}};
  for (const auto& c : cases) EXPECT_EQ(IsValidDate(c.date), c.valid);
  EXPECT_EQ(DateRecordToDays({1, 1, 1904}), 0);
  EXPECT_EQ(DateRecordToDays({31, 12, 1903}), -1);
  // 200 years of 365 days plus 49 leap days, as 2100 has none.
  EXPECT_EQ(DateRecordToDays({1, 1, 2104}), 73049);  // beyond 32 bits of seconds
  EXPECT_EQ(DaysToDateRecord(73049), (DateRecord{1, 1, 2104}));
  EXPECT_EQ(DaysToDateRecord(0), (DateRecord{1, 1, 1904}));
  EXPECT_TRUE(DateLess({31, 1, 2000}, {1, 2, 2000}));
}

TEST_F(ValueText, Booleans) {
  // The words for true and false come from this list. Reading ignores case, and a text that isn't
  // the word for true counts as false.
  AddStringList(8, {"True", "False"}, 214);
  PStr<31> text;
  BooleanToText(true, text);
  EXPECT_EQ(text, "True");
  EXPECT_TRUE(ParseBooleanText("TRUE"));
  EXPECT_FALSE(ParseBooleanText("yes"));
}

}  // namespace
}  // namespace zv
