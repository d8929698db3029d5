/*
 * Checks dates against the length of their month, and turns them into day numbers and back by way
 * of seconds.
 */
#include "toolbox/core/calendar.h"

#include <cmath>

#include "platform/files/date_time.h"

namespace zv {
namespace {

constexpr int32_t kSecondsPerDay = 86400;

}  // namespace

int32_t DaysInMonth(int32_t month, int32_t year) {
  constexpr int8_t kDays[] = {0, 31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  // Guards the table, whose entry 0 is only a filler.
  if (month < 1 || month > 12) return 0;
  return month == 2 && IsLeapYear(year) ? 29 : kDays[month];
}

bool IsValidDate(const DateRecord& date) {
  // Must come first: month 0 has no days, so the empty date would fail below.
  if (date == DateRecord{}) return true;
  return date.day >= 1 && date.day <= DaysInMonth(date.month, date.year) && date.year >= 0 &&
         date.year <= kLastYear;
}

double DateRecordToDays(const DateRecord& date) {
  LongDateRec record;
  record.year = date.year;
  record.month = date.month;
  record.day = date.day;
  int64_t seconds;
  LongDateToSeconds(record, &seconds);
  return static_cast<double>(seconds / kSecondsPerDay);  // midnight: no rest
}

DateRecord DaysToDateRecord(double days) {
  LongDateRec record;
  // A fraction is a time of day and gets lost: 1.5 gives 2 January 1904, like 1.
  LongSecondsToDate(std::llround(days * kSecondsPerDay), &record);
  return {record.day, record.month, record.year};
}

}  // namespace zv
