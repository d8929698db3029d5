/*
 * Takes dates apart, tells the current date and time, and adds years, months and days to a date.
 * Calendar questions go through CalendarDate, which turns a date into seconds and back by the
 * calendar that the database has chosen. AddToDate works in stages: months first, then a day that
 * exists in the new month, then the days. The empty date stands for results that cannot be formed.
 */
#include "lang/commands/date_commands.h"

#include "lang/interp/run/command_args.h"
#include "net/link/request_link.h"
#include "platform/files/date_time.h"
#include "resources/lang/date_commands.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/display_settings.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

// The date so many days later, as the calendar counts that the database has chosen. The short one
// wraps beyond the years 1904 to 2040.
LongDateRec CalendarDate(const DateRecord& date, int64_t days = 0) {
  constexpr int64_t kSecondsPerDay = 86400;
  LongDateRec record;
  record.year = date.year;
  record.month = date.month;
  record.day = date.day;
  // Even with no days to add, the way there and back is useful: it fills in the day of the week
  // and turns a day that does not exist, such as 31 April, into 1 May.
  if (gDisplaySettings[kUsesShortCalendar]) {
    uint32_t seconds;
    DateToSeconds(record, &seconds);
    SecondsToDate(static_cast<uint32_t>(seconds + days * kSecondsPerDay), &record);
  } else {
    int64_t seconds;
    LongDateToSeconds(record, &seconds);
    LongSecondsToDate(seconds + days * kSecondsPerDay, &record);
  }
  return record;
}

DateRecord DateOf(const DateTimeRec& record) { return {record.day, record.month, record.year}; }

// --- Parts of dates ---

template <int16_t DateRecord::*kPart>
void PartOfDate(CommandParams& params) {
  SetResultNumber(params, ArgValue(params, 1).date.*kPart);
}

void DayOfWeek(CommandParams& params) {
  constexpr int16_t kOfNoDate = 2;
  const DateRecord& date = ArgValue(params, 1).date;
  // The empty date has a fixed answer and is kept away from the calendar.
  SetResultNumber(params, date == DateRecord() ? kOfNoDate : CalendarDate(date).dayOfWeek);
}

// Now. With an argument the server is asked.

void CurrentDate(CommandParams& params) {
  if (!HasArg(params, 1)) {
    DateTimeRec now;
    GetTime(&now);
    return SetResultDate(params, DateOf(now));
  }
  const ServerReply reply = sendxrequest(req_currentdate, {});
  ByteReader reader = reply.Reader();
  // Braces guarantee evaluation from left to right, so day, month and year are read in the order
  // of the reply. Function arguments would not guarantee that.
  const DateRecord date{reader.S16(), reader.S16(), reader.S16()};
  // Asked after the reads, because ErrorOf takes the reader into account. The date must not be
  // used before this.
  if (const int16_t error = reply.ErrorOf(reader)) return ReportRefusal(error);
  SetResultDate(params, date);
}

void CurrentTime(CommandParams& params) {
  if (!HasArg(params, 1)) {
    DateTimeRec now;
    GetTime(&now);
    // Seconds since midnight: 13:05:09 gives (13 * 60 + 5) * 60 + 9 = 47109.
    return SetResultTime(params, (now.hour * 60 + now.minute) * 60 + now.second);
  }
  const ServerReply reply = sendxrequest(req_currenttime, {});
  ByteReader reader = reply.Reader();
  const int32_t time = reader.S32();
  if (const int16_t error = reply.ErrorOf(reader)) return ReportRefusal(error);
  SetResultTime(params, time);
}

void TimeToText(CommandParams& params) {
  constexpr int32_t kPlainTime = 1;
  PStr<255> text;
  FormatTime(ArgLongint(params, 1), text, kPlainTime);
  SetResultText(params, text.View());
}

// --- Sums ---

// Years that no date has give the empty date.
DateRecord WithMonthsAdded(const DateRecord& date, int64_t months) {
  // Counts months from year 0, with January as 0. November 2023 plus 3 gives 24289, which is year
  // 2024 and remainder 1, hence February. The day is kept as it is and may not exist there.
  const int64_t count = date.year * int64_t{12} + date.month - 1 + months;
  const int64_t year = count / 12;
  if (count < 0 || year < 1 || year > kLastYear) return {};
  return {date.day, static_cast<int16_t>(count % 12 + 1), static_cast<int16_t>(year)};
}

// A month may have fewer days than the date asks for.
DateRecord WithExistingDay(DateRecord date) {
  while (date.day > 1 && DateOf(CalendarDate(date)) != date) --date.day;
  return date;
}

// Added to the empty date, the numbers of a year, a month and a day make that date.
void AddToDate(CommandParams& params) {
  const DateRecord& start = ArgValue(params, 1).date;
  const int32_t months = ArgLongint(params, 3);
  int64_t days = ArgLongint(params, 4);
  // Without this, an empty start and the year 2024 with no month would come out as December 2023.
  if (start.month == 0 && months == 0) return SetResultDate(params, {});
  DateRecord date = WithMonthsAdded(start, ArgLongint(params, 2) * int64_t{12} + months);
  if (date.month == 0) return SetResultDate(params, {});
  if (date.day == 0) {
    // An empty start that is given no day cannot make a date.
    if (days == 0) return SetResultDate(params, {});
    // The first of the month already counts as one day. Empty plus 2024, 5 and 17 becomes 1 May
    // 2024 plus 16 days, which is 17 May.
    date.day = 1;
    --days;
  } else {
    // For example, 31 January 2024 plus one month asks for 31 February and steps back to the 29th.
    date = WithExistingDay(date);
  }
  if (days == 0) return SetResultDate(params, date);
  const double day = DateRecordToDays(date) + static_cast<double>(days);
  // Tested on day numbers before the calendar is used, so that sums outside the years 1 to
  // kLastYear give the empty date.
  const bool exists =
      day >= DateRecordToDays({1, 1, 1}) && day <= DateRecordToDays({31, 12, kLastYear});
  SetResultDate(params, exists ? DateOf(CalendarDate(date, days)) : DateRecord());
}

}  // namespace

void InstallDateCommands() {
  RegisterFunction(kDayOfCommand, PartOfDate<&DateRecord::day>);
  RegisterFunction(kMonthOfCommand, PartOfDate<&DateRecord::month>);
  RegisterFunction(kYearOfCommand, PartOfDate<&DateRecord::year>);
  RegisterFunction(kDayOfWeekCommand, DayOfWeek);
  RegisterCommand(kCurrentDateCommand, CurrentDate);
  RegisterCommand(kCurrentTimeCommand, CurrentTime);
  RegisterFunction(kTimeToTextCommand, TimeToText);
  RegisterFunction(kAddToDateCommand, AddToDate);
}

}  // namespace zv
