// Dates as records of day, month and year. All 0 is the empty date, which is valid everywhere.
#pragma once

#include <array>
#include <cstdint>

#include "toolbox/core/value.h"

namespace zv {

constexpr int16_t kLastYear = 22000;

constexpr bool IsLeapYear(int32_t year) {
  return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0);
}
int32_t DaysInMonth(int32_t month, int32_t year);  // 0 for a month that doesn't exist

constexpr bool IsDateSet(const DateRecord& date) { return date.day && date.month && date.year; }
bool IsValidDate(const DateRecord& date);

inline bool EqualDates(const DateRecord& a, const DateRecord& b) { return a == b; }
constexpr std::array<int16_t, 3> DateKey(const DateRecord& date) {
  return {date.year, date.month, date.day};
}
constexpr bool DateLess(const DateRecord& a, const DateRecord& b) {
  return DateKey(a) < DateKey(b);
}
constexpr bool DateGreater(const DateRecord& a, const DateRecord& b) { return DateLess(b, a); }
constexpr bool DateNotAfter(const DateRecord& a, const DateRecord& b) { return !DateLess(b, a); }
constexpr bool DateNotBefore(const DateRecord& a, const DateRecord& b) { return !DateLess(a, b); }

// Days since 1 January 1904, which is day 0.
double DateRecordToDays(const DateRecord& date);
DateRecord DaysToDateRecord(double days);

}  // namespace zv
