// The calendar and the clock of dates and times.

#include <chrono>

#include "platform/files/date_time.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/scalars.h"
#include "toolbox/core/string.h"
#include "toolbox/core/value_text.h"

namespace zv {
namespace {

using std::chrono::sys_days;

constexpr int64_t kSecondsPerDay = 86400;
constexpr int32_t kSecondsPerHour = 3600;
constexpr std::chrono::year_month kFirstMonth(std::chrono::year(0), std::chrono::January);
// Seconds of dates count from 1 January of year 0, unlike the day numbers of calendar.h, which
// begin in 1904.
constexpr sys_days kFirstDay(kFirstMonth / 1);

// Days and months outside their range carry over.
sys_days DayOf(const DateRecord& date) {
  // The month is settled first and the days are counted from its first day: 31 February 2023 is 1
  // February plus 30 days, 3 March. Month 14 of 2023 is February 2024.
  const auto month = std::chrono::year(date.year) / 1 + std::chrono::months(date.month - 1);
  return sys_days(month / 1) + std::chrono::days(date.day - 1);
}

DateRecord RecordOf(sys_days day) {
  const std::chrono::year_month_day date(day);
  return {static_cast<int16_t>(static_cast<unsigned>(date.day())),
          static_cast<int16_t>(static_cast<unsigned>(date.month())),
          static_cast<int16_t>(static_cast<int>(date.year()))};
}

// Of so many digits in an ISO text, which begins "YYYY-MM-DDThh:mm:ss".
int32_t NumberAt(const VString& text, int32_t position, int32_t digits) {
  VStr<4> part;
  // Positions count from 1.
  for (int32_t i = 0; i < digits; ++i) part.AppendUniChar(text.GetCharAt(position + i));
  return part.GetLong();
}

}  // namespace

void VDateInMem::SetToToday() {
  DateTimeRec now;
  zv::GetTime(&now);
  Set({now.day, now.month, now.year});
}

bool VDateInMem::IsValid() const {
  const DateRecord& date = GetDatum();
  // Unlike IsValidDate, this refuses the empty date. A month out of range fails because
  // DaysInMonth answers 0.
  return date.year >= 1 && date.day >= 1 && date.day <= DaysInMonth(date.month, date.year);
}

int32_t VDateInMem::GetDayOfWeek() const {
  // Sunday is 0, Saturday 6.
  return static_cast<int32_t>(std::chrono::weekday(DayOf(GetDatum())).c_encoding());
}

void VDateInMem::AddToDate(int16_t years, int16_t months, int16_t days) {
  DateRecord& date = Data();
  // All three parts are added before anything carries over, so the days count from the new month.
  date.year = static_cast<int16_t>(date.year + years);
  date.month = static_cast<int16_t>(date.month + months);
  date.day = static_cast<int16_t>(date.day + days);
  Normalize();
}

void VDateInMem::Normalize() {
  // Without the test the empty date would turn into 30 November of the year before 0.
  if (GetDatum() != DateRecord{}) Data() = RecordOf(DayOf(GetDatum()));
}

int64_t VDateInMem::ToSeconds() const {
  return (DayOf(GetDatum()) - kFirstDay).count() * kSecondsPerDay;
}

void VDateInMem::FromSeconds(int64_t seconds) {
  // The time of day is dropped: 86399 is still the first day, 86400 the second.
  const auto days = static_cast<int32_t>(seconds / kSecondsPerDay);
  Data() = RecordOf(kFirstDay + std::chrono::days(days));
}

int32_t VDateInMem::CompareDates(const DateRecord& other) const {
  // DateKey puts the year first; the record itself begins with the day.
  return OrderOf(DateKey(GetDatum()), DateKey(other));
}

void VDateInMem::ToISOText(VString& text) const {
  PStr<31> characters;
  FormatIsoDateTime(GetDatum(), characters, 0);
  text.FromPString(characters);
}

void VDateInMem::FromISOText(const VString& text) {
  SetNull(text.IsNull());
  if (text.IsNull()) return;
  Data() = {static_cast<int16_t>(NumberAt(text, 9, 2)), static_cast<int16_t>(NumberAt(text, 6, 2)),
            static_cast<int16_t>(NumberAt(text, 1, 4))};
  // A text without a real date, such as "0000-00-00" before a time, gives the empty date, not
  // null.
  if (!IsValid()) Data() = {};
}

void VHourInMem::SetToNow() {
  DateTimeRec now;
  zv::GetTime(&now);
  Set(now.hour * kSecondsPerHour + now.minute * 60 + now.second);
}

void VHourInMem::SetHours(int32_t hours) {
  // Keeps minutes and seconds: 1:23:45 is 5025, the rest is 1425, and with 3 hours it becomes
  // 12225.
  Data() = hours * kSecondsPerHour + GetDatum() % kSecondsPerHour;
}

void VHourInMem::SetMinutes(int32_t minutes) {
  // Minutes above 59 run over into the hours.
  Data() = GetHours() * kSecondsPerHour + minutes * 60 + GetSeconds();
}

void VHourInMem::SetSeconds(int32_t seconds) { Data() += seconds - GetSeconds(); }

void VHourInMem::AddSeconds(int32_t seconds) {
  // Added in 64 bits, as the sum may not fit in 32.
  const int64_t time = int64_t{GetDatum()} + seconds;
  // Past midnight the clock starts again: 86390 + 20 gives 10. Times below 0 stay negative and
  // don't wrap.
  Data() = static_cast<int32_t>(time < 0 ? time : time % kSecondsPerDay);
}

void VHourInMem::ToISOText(VString& text) const {
  text.FromTimeFormatted(GetDatum(), kHoursMinutesSeconds);
  // The empty date takes 11 characters, which puts the hours at position 12, where FromISOText
  // looks for them.
  text.Insert(VStr<15>("0000-00-00T"), 1);
}

void VHourInMem::FromISOText(const VString& text) {
  SetNull(text.IsNull());
  if (text.IsNull()) return;
  // The date in front is ignored: "01:23:45" behind the "T" gives 3600 + 1380 + 45 = 5025.
  Data() =
      NumberAt(text, 12, 2) * kSecondsPerHour + NumberAt(text, 15, 2) * 60 + NumberAt(text, 18, 2);
}

}  // namespace zv
