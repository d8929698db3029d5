/*
 * Converts between dates and day numbers by arithmetic on four-year cycles of 1461 days, each
 * beginning with its leap year. Days and weeks are added to the number itself, while months and
 * years need the date taken apart first. Nothing here keeps state, and results of adding are held
 * between day 1 and kLastDay.
 */
#include "chart/drawing/plot/chart_calendar.h"

#include <algorithm>
#include <array>

#include "chart/drawing/chart_settings.h"

namespace zv {
namespace {

constexpr int32_t kDaysInFourYears = 1461;
constexpr int32_t kLastDay = 30000 * 366;

constexpr int32_t MonthDays(int32_t month, int32_t year) {
  constexpr int8_t kDays[] = {31, 28, 31, 30, 31, 30, 31, 31, 30, 31, 30, 31};
  return kDays[month - 1] + (month == 2 && year % 4 == 0 ? 1 : 0);
}

}  // namespace

int32_t ChartDayOf(const DateRecord& date) {
  if (date.day <= 0 || date.month <= 0 || date.year <= 0) return 1;
  const int32_t yearInCycle = date.year % 4;
  int32_t day = date.year / 4 * kDaysInFourYears + yearInCycle * 365 + (yearInCycle > 0 ? 1 : 0);
  // Months past 12 count as 13, so month 13 or 20 lands in January of the next year and MonthDays
  // is asked for 1 to 12 only.
  for (int32_t month = 1; month < std::min<int32_t>(date.month, 13); ++month)
    day += MonthDays(month, date.year);
  return day + date.day;
}

DateRecord DateOfChartDay(int32_t day) {
  if (day <= 0) return {1, 1, 0};
  // One less before dividing, so that day 1461, 31 December of year 3, still belongs to the first
  // cycle.
  const int32_t cycles = (day - 1) / kDaysInFourYears;
  int32_t left = day - cycles * kDaysInFourYears, year = cycles * 4;
  for (int32_t length = 366; left > length; length = 365) {
    left -= length;
    ++year;
  }
  int32_t month = 1;
  for (; left > MonthDays(month, year); ++month) left -= MonthDays(month, year);
  return {static_cast<int16_t>(left), static_cast<int16_t>(month), static_cast<int16_t>(year)};
}

int32_t AddToChartDay(int32_t day, int16_t unit, int32_t count) {
  const auto within = [](int64_t result) {
    return static_cast<int32_t>(std::clamp<int64_t>(result, 1, kLastDay));
  };
  if (unit == kDayUnit || unit == kWeekUnit)
    return within(day + int64_t{count} * (unit == kWeekUnit ? 7 : 1));
  const DateRecord from = DateOfChartDay(day);
  // 31 January 2023 and one month make 24277 months: year 2023, month 2, whose last day 28 then
  // replaces 31.
  const int64_t months =
      int64_t{from.year} * 12 + from.month - 1 + int64_t{count} * (unit == kMonthUnit ? 1 : 12);
  if (months < 0) return 1;
  const auto year = static_cast<int16_t>(std::min<int64_t>(months / 12, 30000));
  const auto month = static_cast<int16_t>(months % 12 + 1);
  const auto last = static_cast<int16_t>(MonthDays(month, year));
  // Year 0 has days too, though no date of it counts.
  const int32_t start = year > 0 ? ChartDayOf({1, month, year}) : [&] {
    int32_t first = 1;
    for (int32_t before = 1; before < month; ++before) first += MonthDays(before, 0);
    return first;
  }();
  return within(int64_t{start} + std::min(from.day, last) - 1);
}

int32_t StartOfChartUnit(int32_t day, int16_t unit) {
  if (unit == kDayUnit) return day;
  if (unit == kWeekUnit) {
    constexpr int32_t kSomeMonday = 740002;  // 5 January 2026
    // The remainder of a negative difference is negative, hence the 7 added for days before that
    // Monday. Day 1 comes out 4 days past a Monday, so its week is cut to begin at 1.
    const int32_t past = ((day - kSomeMonday) % 7 + 7) % 7;
    return std::max(day - past, 1);
  }
  const DateRecord date = DateOfChartDay(day);
  int32_t start = day - date.day + 1;
  if (unit != kMonthUnit)
    for (int32_t month = 1; month < date.month; ++month) start -= MonthDays(month, date.year);
  return start;
}

}  // namespace zv
