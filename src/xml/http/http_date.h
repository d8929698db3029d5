// Dates as HTTP writes them, "Sun, 06 Nov 1994 08:05:07 GMT", and the way there from local time.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "platform/files/date_time.h"

namespace zv {

// East of Greenwich is positive, daylight saving included.
int32_t GetGMTOffsetSeconds();

// Now, or so many seconds from now.
std::string FormatHttpDate(int64_t secondsFromNow = 0);
// A date in Greenwich, with its day of the week.
std::string FormatHttpDateRecord(const DateTimeRec& date);

// Of a file, in seconds since 1970.
std::string FormatHttpDateOf(int64_t unixSeconds);
// The same back; none: the text is no such date.
std::optional<int64_t> ParseHttpDate(std::string_view text);

}  // namespace zv
