// Numbers, dates, times and booleans as 8-bit texts, and back. Nothing here fails: what can't be
// read is skipped, what doesn't fit is cut.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

#include "toolbox/core/calendar.h"
#include "toolbox/core/pstring.h"

namespace zv {

void NumToPString(int32_t number, PBuffer text);
// As many digits as needed; with the prefix "0x" four or eight.
void LongToHexPString(uint32_t value, PBuffer text, bool withPrefix);
// All digits in a row, whatever stands between them. Each "-" turns the sign; too many digits wrap.
int32_t PStringToLong(PView text);
int32_t PStringToHexLong(PView text);
int32_t HexDigitValue(char character);  // -1: none

// Without the spaces, tabs and ends of lines around a value that comes from a file or a message.
std::string_view TrimBlanks(std::string_view text);

// Numbers of the formats stand in forms and documents.

enum TimeFormat : int32_t {
  kHoursMinutesSeconds = 0,
  kHoursMinutes = 2,
  kTimeInWords = 3,
  kTimeInWordsWithoutSeconds = 4,
  k12HourClock = 5,
  kIsoTime = 6,
};
// Any number of hours. Other forms are as the first, without leading zeros.
void FormatTime(int32_t seconds, PBuffer text, int32_t format);
// False: minutes or seconds beyond 59, or more hours than a time holds, which give 0. Understands
// 12-hour clocks, ISO timestamps and a "-" in front.
bool ParseTime(PView text, int32_t& seconds);

enum DateFormat : int32_t {
  kNumericDate = 0,  // two digits for years of the century window
  kSystemShortDate = 1,
  kSystemAbbreviatedDate = 2,
  kSystemLongDate = 3,
  kOurLongDate = 5,  // as the application's own resource says
  kOurAbbreviatedDate = 6,
  kNumericFullYear = 7,
  kIsoDate = 8,
};
void FormatDate(const DateRecord& date, PBuffer text, int32_t format);
// The empty date for what is none in the calendar.
DateRecord ParseDate(PView text);

// The date that three numbers mean in the user's order; the empty date for numbers below 1, or
// below 0 for the year.
DateRecord DateFromNumbers(const std::array<int32_t, 3>& numbers);
// Years may be written with two digits from this one on, for a hundred years: up to 20 years ahead,
// unless a method has chosen the century.
int32_t FirstYearOfTwoDigits();
int32_t YearInCenturyWindow(int32_t year);  // completes one

// "2004-03-05T00:00:07", as XML and web services write it. False: the text isn't one; date and
// seconds are then 0.
bool ParseIsoDateTime(PView text, DateRecord& date, int32_t& seconds);
void FormatIsoDateTime(const DateRecord& date, PBuffer text, int32_t seconds);

void BooleanToText(bool value, PBuffer text);
bool ParseBooleanText(PView text);

}  // namespace zv
