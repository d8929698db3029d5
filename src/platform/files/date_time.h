#pragma once

// The calendar, and dates as text. Seconds count local time from 1 January 1904.
//
// Conversions go by the Gregorian calendar for all years from 0 to 29940. Fields out of their range
// carry over: 31 February is 2 or 3 March.

#include "platform/base/clock.h"
#include "platform/base/types.h"

namespace zv {

struct DateTimeRec {
  int16_t year = 0;
  int16_t month = 0;
  int16_t day = 0;
  int16_t hour = 0;
  int16_t minute = 0;
  int16_t second = 0;
  int16_t dayOfWeek = 0;  // 1 = Sunday; only ever an answer
  bool operator==(const DateTimeRec&) const = default;
};

struct LongDateRec : DateTimeRec {
  int16_t era = 0;
};

// The short form wraps at 32 bits, in 2040.
void DateToSeconds(const DateTimeRec& date, uint32_t* seconds);
void SecondsToDate(uint32_t seconds, DateTimeRec* date);
void LongDateToSeconds(const LongDateRec& date, int64_t* seconds);
void LongSecondsToDate(int64_t seconds, LongDateRec* date);

void GetTime(DateTimeRec* now);

enum DateForm : int8_t { kShortDate = 0, kLongDate = 1, kAbbreviatedDate = 2 };

// `intl` is the 'itl0' (short form) or 'itl1' resource to go by; null: the system's. Of a year
// above 9999 the last four digits are written.
void DateString(uint32_t seconds, DateForm form, StringPtr text, Handle intl);
void LongDateString(int64_t seconds, DateForm form, StringPtr text, Handle intl);

}  // namespace zv
