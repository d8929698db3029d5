#include "xml/http/http_date.h"

#include <algorithm>
#include <array>
#include <cstdio>

#include "platform/base/clock.h"

namespace zv {

int32_t GetGMTOffsetSeconds() {
  int32_t location;
  ReadLocation(&location);
  return static_cast<int32_t>(static_cast<uint32_t>(location) << 8) >> 8;
}

std::string FormatHttpDate(int64_t secondsFromNow) {
  LongDateRec date;
  LongSecondsToDate(UTCToSeconds(CurrentUTCDateTime()) + secondsFromNow, &date);
  return FormatHttpDateRecord(date);
}

std::string FormatHttpDateRecord(const DateTimeRec& date) {
  static constexpr std::array kDays = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
  static constexpr std::array kMonths = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                         "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  char text[64];
  std::snprintf(text, sizeof text, "%s, %02d %s %d %02d:%02d:%02d GMT",
                kDays[std::clamp(date.dayOfWeek - 1, 0, 6)], date.day,
                kMonths[std::clamp(date.month - 1, 0, 11)], date.year, date.hour, date.minute,
                date.second);
  return text;
}

}  // namespace zv
