// Dates as HTTP writes them, "Sun, 06 Nov 1994 08:05:07 GMT", and the way there from local time.
#pragma once

#include <cstdint>
#include <string>

#include "platform/files/date_time.h"

namespace zv {

// East of Greenwich is positive, daylight saving included.
int32_t GetGMTOffsetSeconds();

// Now, or so many seconds from now.
std::string FormatHttpDate(int64_t secondsFromNow = 0);
// A date in Greenwich, with its day of the week.
std::string FormatHttpDateRecord(const DateTimeRec& date);

}  // namespace zv
