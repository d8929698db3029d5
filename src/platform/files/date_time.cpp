/*
 * Turns calendar fields into seconds and back, and writes dates as text. Both directions rest on
 * one pair: SecondsOf, which counts days with DaysOf, and DateOf, which undoes it; the 32-bit
 * calls widen into the same 64-bit arithmetic. For text, DateOf splits the seconds, RecordIn
 * fetches the layout record, and ShortDate or LongDate joins the parts.
 */
#include "platform/files/date_time.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <string_view>

#include "platform/base/memory.h"
#include "platform/files/intl_records.h"

namespace zv {
namespace {

constexpr int64_t kSecondsPerDay = 86400;
constexpr int64_t kDaysPer400Years = 146097;
constexpr int64_t kLastYear = 29940;

// Days from 1 March of year 0, when a leap day is the last day of its year.
constexpr int64_t DaysOf(int64_t year, int64_t month, int64_t day) {
  // Months outside 1 to 12 move into the year: month 14 is February of the next year, month 0
  // December of the one before.
  year += (month - 1) / 12;
  month = (month - 1) % 12;
  if (month < 0) month += 12, --year;
  month -= 2;  // now 0 = March
  if (month < 0) month += 12, --year;
  // Division rounds toward zero, so negative years are shifted first: year -1 gives era -1 and
  // yearOfEra 399.
  const int64_t era = (year >= 0 ? year : year - 399) / 400;
  const int64_t yearOfEra = year - era * 400;
  // (153 * month + 2) / 5 is the number of days before the month, counted from March: 31 for
  // April, 61 for May. The day is simply added, so one that is too large runs on into the next
  // month.
  return era * kDaysPer400Years + yearOfEra * 365 + yearOfEra / 4 - yearOfEra / 100 +
         (153 * month + 2) / 5 + day - 1;
}

constexpr int64_t kDaysTo1904 = DaysOf(1904, 1, 1);
constexpr int64_t kFirstSecond = (DaysOf(0, 1, 1) - kDaysTo1904) * kSecondsPerDay;
constexpr int64_t kLastSecond = (DaysOf(kLastYear + 1, 1, 1) - kDaysTo1904) * kSecondsPerDay - 1;

int64_t SecondsOf(const DateTimeRec& date) {
  const int64_t days = DaysOf(date.year, date.month, date.day) - kDaysTo1904;
  return days * kSecondsPerDay + date.hour * 3600 + date.minute * 60 + date.second;
}

DateTimeRec DateOf(int64_t seconds) {
  // Clamping keeps the year within int16_t. Counting from the first second makes the value
  // non-negative, so that / and % round down.
  seconds = std::clamp(seconds, kFirstSecond, kLastSecond) - kFirstSecond;
  const int64_t time = seconds % kSecondsPerDay;
  const int64_t days = seconds / kSecondsPerDay + DaysOf(0, 1, 1);

  const int64_t era = (days >= 0 ? days : days - (kDaysPer400Years - 1)) / kDaysPer400Years;
  const int64_t dayOfEra = days - era * kDaysPer400Years;
  // Leap days are taken out before dividing by 365. Day 1460, the leap day that ends year 3,
  // becomes 1459 and stays there; day 1461 becomes 1460 and starts year 4.
  const int64_t yearOfEra =
      (dayOfEra - dayOfEra / 1460 + dayOfEra / 36524 - dayOfEra / 146096) / 365;
  const int64_t dayOfYear = dayOfEra - (365 * yearOfEra + yearOfEra / 4 - yearOfEra / 100);
  // Inverse of the month formula in DaysOf: day 30 gives 152 / 153 = 0, March; day 31 gives 157 /
  // 153 = 1, April.
  const int64_t month = (5 * dayOfYear + 2) / 153;  // 0 = March
  const int64_t day = dayOfYear - (153 * month + 2) / 5 + 1;
  const int64_t year = era * 400 + yearOfEra + (month >= 10 ? 1 : 0);

  const auto field = [](int64_t value) { return static_cast<int16_t>(value); };
  // The weekday comes from day 0, a Wednesday: (0 + 10) % 7 + 1 = 4. Adding 10 also lifts the
  // negative remainders of the 60 days before it.
  return {field(year),
          field(month < 10 ? month + 3 : month - 9),
          field(day),
          field(time / 3600),
          field(time / 60 % 60),
          field(time % 60),
          field((days % 7 + 10) % 7 + 1)};
}

std::string Padded(int number, size_t digits) {
  std::string text = std::to_string(number);
  if (text.size() < digits) text.insert(0, digits - text.size(), '0');
  return text;
}

std::string YearText(int year) {
  return year > 9999 ? Padded(year % 10000, 4) : std::to_string(year);
}

std::string ShortDate(const DateTimeRec& date, const Intl0Record& intl) {
  static constexpr std::string_view kOrders[] = {"mdy", "dmy", "ymd", "myd", "dym", "ydm"};
  std::string text;
  for (const char part : kOrders[intl.dateOrder < std::size(kOrders) ? intl.dateOrder : 0]) {
    if (!text.empty()) text += static_cast<char>(intl.dateSeparator);
    switch (part) {
      case 'd': text += Padded(date.day, intl.shortDateFlags & kDayLeadingZero ? 2 : 1); break;
      case 'm': text += Padded(date.month, intl.shortDateFlags & kMonthLeadingZero ? 2 : 1); break;
      default:
        text += intl.shortDateFlags & kCentury ? YearText(date.year) : Padded(date.year % 100, 2);
    }
  }
  return text;
}

std::string LongDate(const DateTimeRec& date, const Intl1Record& intl, bool abbreviated) {
  const auto name = [&](const unsigned char(&text)[16]) {
    const size_t length = std::min<size_t>(text[0], abbreviated ? intl.abbreviationLength : 15);
    return std::string(reinterpret_cast<const char*>(text + 1), std::min<size_t>(length, 15));
  };
  const auto separator = [&](size_t i) {
    return std::string(intl.separators[i], strnlen(intl.separators[i], 4));
  };
  const std::string day = Padded(date.day, intl.dayLeadingZero ? 2 : 1);
  // The index needs a month from 1 to 12, which holds because the date comes from DateOf.
  const std::string month = name(intl.months[date.month - 1]);

  std::string text = separator(0);
  if (!intl.withoutWeekday) text += name(intl.days[date.dayOfWeek - 1]) + separator(1);
  text += intl.monthFirst ? month + separator(2) + day : day + separator(2) + month;
  return text + separator(3) + YearText(date.year) + separator(4);
}

// The record in a handle from outside, which may be too small.
template <class Record>
Record RecordIn(Handle intl, int16_t number) {
  // A null or short handle gives way to the system's resource; without that one too, a default
  // record is used.
  if (!intl || GetHandleSize(intl) < static_cast<Size>(sizeof(Record))) {
    intl = GetIntlResource(number);
  }
  return intl ? *HPtr<Record>(intl) : Record{};
}

}  // namespace

void DateToSeconds(const DateTimeRec& date, uint32_t* seconds) {
  *seconds = static_cast<uint32_t>(SecondsOf(date));
}

void SecondsToDate(uint32_t seconds, DateTimeRec* date) { *date = DateOf(seconds); }

void LongDateToSeconds(const LongDateRec& date, int64_t* seconds) { *seconds = SecondsOf(date); }

void LongSecondsToDate(int64_t seconds, LongDateRec* date) { *date = {DateOf(seconds), 0}; }

void GetTime(DateTimeRec* now) {
  int32_t location;
  ReadLocation(&location);
  // The offset is the low 24 bits, signed. The shifts drop the top byte and extend the sign:
  // 0x00FFF1F0 becomes -3600.
  const int32_t fromGreenwich = location << 8 >> 8;
  *now = DateOf(UTCToSeconds(CurrentUTCDateTime()) + fromGreenwich);
}

void DateString(uint32_t seconds, DateForm form, StringPtr text, Handle intl) {
  LongDateString(seconds, form, text, intl);
}

void LongDateString(int64_t seconds, DateForm form, StringPtr text, Handle intl) {
  const DateTimeRec date = DateOf(seconds);
  const std::string written =
      form == kShortDate ? ShortDate(date, RecordIn<Intl0Record>(intl, 0))
                         : LongDate(date, RecordIn<Intl1Record>(intl, 1), form == kAbbreviatedDate);
  text[0] = static_cast<uint8_t>(written.size());  // less than 100
  std::memcpy(text + 1, written.data(), written.size());
}

}  // namespace zv
