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

std::string FormatHttpDateOf(int64_t unixSeconds) {
  LongDateRec date;
  LongSecondsToDate(unixSeconds + kSecondsFrom1904To1970, &date);
  return FormatHttpDateRecord(date);
}

std::optional<int64_t> ParseHttpDate(std::string_view text) {
  constexpr std::string_view kMonths = "janfebmaraprmayjunjulaugsepoctnovdec";
  int day, year, hour, minute, second;
  char month[4] = {};
  if (std::sscanf(std::string(text).c_str(), "%*3c, %2d %3c %4d %2d:%2d:%2d", &day, month, &year,
                  &hour, &minute, &second) != 6)
    return {};
  for (char& letter : month) letter = static_cast<char>(letter | 0x20);
  const size_t place = kMonths.find(std::string_view(month, 3));
  const bool isDate = place != kMonths.npos && place % 3 == 0 && day > 0 && year > 0 && hour >= 0 &&
                      minute >= 0 && second >= 0;
  if (!isDate) return {};
  LongDateRec date;
  date.year = static_cast<int16_t>(year);
  date.month = static_cast<int16_t>(place / 3 + 1);
  date.day = static_cast<int16_t>(day);
  date.hour = static_cast<int16_t>(hour);
  date.minute = static_cast<int16_t>(minute);
  date.second = static_cast<int16_t>(second);
  int64_t seconds;
  LongDateToSeconds(date, &seconds);
  return seconds - kSecondsFrom1904To1970;
}

}  // namespace zv
