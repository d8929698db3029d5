/*
 * Checks the conversion between dates and seconds since the start of 1904, and the text that dates
 * are written as. Conversions run in both directions and with fields out of range, texts by locale
 * and with a record made by hand. Written goes through the seconds, so a date can be given without
 * its weekday. UseLocale changes LANG for the whole process, so tests that depend on a locale set
 * their own first.
 */
#include "platform/files/date_time.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <string>

#include "platform/base/memory.h"
#include "platform/base/text_encodings.h"
#include "platform/files/intl_records.h"

namespace zv {
namespace {

std::string Written(const DateTimeRec& date, DateForm form, Handle intl = nullptr) {
  int64_t seconds;
  LongDateToSeconds({date, 0}, &seconds);
  Str255 text;
  LongDateString(seconds, form, text, intl);
  return std::string(TextOf(text));
}

// The records 0 and 1 are kept between calls, so those made for the old LANG have to go before the
// next date is written.
void UseLocale(const char* locale) {
  setenv("LANG", locale, 1);
  for (const int16_t number : {0, 1}) DisposeHandle(GetIntlResource(number));  // made again
}

TEST(DateTime, CountsFrom1904) {
  // Weekdays count from 1 for Sunday, so 1 January 1904, a Friday, has 6. The date in 2040 is the
  // last second that fits 32 bits, and -1 shows that counts before 1904 work too.
  const struct {
    DateTimeRec date;
    int64_t seconds;
  } cases[] = {
      {{1904, 1, 1, 0, 0, 0, 6}, 0},
      {{1903, 12, 31, 23, 59, 59, 5}, -1},
      {{1970, 1, 1, 0, 0, 0, 5}, kSecondsFrom1904To1970},
      {{2040, 2, 6, 6, 28, 15, 2}, 0xFFFFFFFF},
      {{2000, 2, 29, 12, 30, 45, 3}, kSecondsFrom1904To1970 + 951827445},
  };
  for (const auto& c : cases) {
    int64_t seconds;
    LongDateToSeconds({c.date, 0}, &seconds);
    EXPECT_EQ(seconds, c.seconds) << c.date.year;
    LongDateRec date;
    LongSecondsToDate(c.seconds, &date);
    EXPECT_EQ(static_cast<DateTimeRec&>(date), c.date) << c.date.year;
  }
}

TEST(DateTime, FieldsCarryOver) {
  // Fields out of range move into their neighbours: February 2004 has 29 days, so its day 31 is 2
  // March, month 14 of 2003 is February 2004, and day 0 is the last day of the month before.
  const struct {
    DateTimeRec given, expected;
  } cases[] = {
      {{1900, 2, 29}, {1900, 3, 1, 0, 0, 0, 5}},
      {{2000, 2, 29}, {2000, 2, 29, 0, 0, 0, 3}},
      {{2004, 2, 31}, {2004, 3, 2, 0, 0, 0, 3}},
      {{2003, 14, 1}, {2004, 2, 1, 0, 0, 0, 1}},
      {{2004, 0, 1}, {2003, 12, 1, 0, 0, 0, 2}},
      {{2004, 3, 0}, {2004, 2, 29, 0, 0, 0, 1}},
      {{2004, 1, 1, -1, 0, 0}, {2003, 12, 31, 23, 0, 0, 4}},
  };
  for (const auto& c : cases) {
    int64_t seconds;
    LongDateToSeconds({c.given, 0}, &seconds);
    LongDateRec date;
    LongSecondsToDate(seconds, &date);
    EXPECT_EQ(static_cast<DateTimeRec&>(date), c.expected) << c.given.year << '-' << c.given.month;
  }
}

TEST(DateTime, EveryDayOfTheCalendarComesBack) {
  int16_t dayOfWeek = 0;
  // Day -695421 is 1 January of year 0 if the Gregorian calendar is carried back. Up to day 100000
  // each day is tried, then each 37th, until almost the year 30000. Weekdays are compared only
  // while the days follow each other; 7 % 7 + 1 turns Saturday into Sunday.
  for (int64_t day = -695421; day < 10240000; day += 1 + (day > 100000 ? 36 : 0)) {
    LongDateRec date;
    LongSecondsToDate(day * 86400, &date);
    int64_t seconds;
    LongDateToSeconds(date, &seconds);
    ASSERT_EQ(seconds, day * 86400) << date.year << '-' << date.month << '-' << date.day;
    if (dayOfWeek && day <= 100000) {
      ASSERT_EQ(date.dayOfWeek, dayOfWeek % 7 + 1);
    }
    dayOfWeek = date.dayOfWeek;
  }
}

TEST(DateTime, ShortFormWraps) {
  uint32_t seconds;
  // This is one second past 0xFFFFFFFF, so the count starts again at 0.
  DateToSeconds({2040, 2, 6, 6, 28, 16}, &seconds);
  EXPECT_EQ(seconds, 0u);
}

TEST(DateTime, NowIsTheClocksTime) {
  TestClock("2024-02-29 13:05:07");
  DateTimeRec now;
  GetTime(&now);
  EXPECT_EQ(now, (DateTimeRec{2024, 2, 29, 13, 5, 7, 5}));
  TestClock("2041-05-05 23:59:58");
  GetTime(&now);
  EXPECT_EQ(now, (DateTimeRec{2041, 5, 5, 23, 59, 58, 1}));
}

TEST(DateTime, DatesAreWrittenInTheCountrysWay) {
  const DateTimeRec date{2005, 3, 7};
  // The texts are in Mac Roman, where 8A is ä and 8C is å. Abbreviations keep the first three
  // letters. For ru_RU only the short date follows the country; the names are English.
  const struct {
    const char *locale, *shortDate, *longDate, *abbreviated;
  } cases[] = {
      {"C", "3/7/05", "Monday, March 7, 2005", "Mon, Mar 7, 2005"},
      {"fr_FR.UTF-8", "07/03/2005", "lundi 7 mars 2005", "lun 7 mar 2005"},
      {"de_DE.UTF-8", "07.03.05", "Montag, 7. M\x8Arz 2005", "Mon, 7. M\x8Ar 2005"},
      {"es_ES", "7/3/05", "lunes, 7 de marzo de 2005", "lun, 7 de mar de 2005"},
      {"sv_SE", "2005-03-07", "m\x8Cndag 7 mars 2005", "m\x8Cn 7 mar 2005"},
      {"da_DK", "07.03.2005", "mandag den 7. marts 2005", "man 7. mar 2005"},
      {"fi_FI", "7.3.2005", "maanantaina 7. maaliskuuta 2005", "maa 7. maa 2005"},
      {"pl_PL", "7.03.2005", "poniedzialek, 7 marca 2005", "pon, 7 mar 2005"},
      {"ru_RU", "07.03.2005", "Monday, March 7, 2005", "Mon, Mar 7, 2005"},
  };
  for (const auto& c : cases) {
    UseLocale(c.locale);
    EXPECT_EQ(Written(date, kShortDate), c.shortDate) << c.locale;
    EXPECT_EQ(Written(date, kLongDate), c.longDate) << c.locale;
    EXPECT_EQ(Written(date, kAbbreviatedDate), c.abbreviated) << c.locale;
  }
}

TEST(DateTime, RecordsGivenAreFollowed) {
  const OwnedHandle intl(NewHandleClear(sizeof(Intl1Record)));
  auto* record = HPtr<Intl1Record>(intl.get());
  record->withoutWeekday = 255;
  record->dayLeadingZero = 255;
  record->abbreviationLength = 2;
  for (auto& month : record->months) std::memcpy(month, "\x05Month", 6);
  // The separator uses all four of its bytes without a zero behind them, so reading has to stop
  // after four.
  std::memcpy(record->separators[2], "....", 4);
  record->separators[3][0] = '-';
  EXPECT_EQ(Written({2005, 3, 7}, kLongDate, intl.get()), "07....Month-2005");
  EXPECT_EQ(Written({12345, 3, 7}, kAbbreviatedDate, intl.get()), "07....Mo-2345");

  UseLocale("en_US");
  SetHandleSize(intl.get(), 10);  // too short: the system's instead
  EXPECT_EQ(Written({2005, 3, 7}, kLongDate, intl.get()), "Monday, March 7, 2005");
}

}  // namespace
}  // namespace zv
