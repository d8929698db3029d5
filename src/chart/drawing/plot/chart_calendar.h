// Days on date axes, by number: day 1 is 1 January of year 0, and every fourth year is a leap year.
// Charts are stored with such numbers, so the calendar's century rule stays out of it.
#pragma once

#include <cstdint>
#include <string_view>

#include "toolbox/core/value.h"

namespace zv {

// Days beyond their month run on into the next one. 1 for the empty date.
int32_t ChartDayOf(const DateRecord& date);
DateRecord DateOfChartDay(int32_t day);

// The day so many units (DateUnit) later, or earlier. Months and years keep the day of the month,
// cut to the month's end. 1 at least.
int32_t AddToChartDay(int32_t day, int16_t unit, int32_t count);

// The first day of the unit in which a day lies; weeks begin on Monday.
int32_t StartOfChartUnit(int32_t day, int16_t unit);

}  // namespace zv
