/*
 * Turns values into the texts of a report and gathers the statistics of a group. Values are added
 * one by one as long double numbers; none of them is kept, only running totals. On request a
 * statistic is turned back into the type of the values, so that the least of dates is a date
 * again, and is then formatted like a single value.
 */
#include "report/run/report_values.h"

#include <algorithm>
#include <cmath>

#include "forms/model/runtime/value_text.h"
#include "lang/values/value_kinds.h"
#include "platform/base/numbers.h"
#include "resources/report/reports.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/value_text.h"
#include "toolbox/system/intl/intl_manager.h"

namespace zv {
namespace {

long double NumberOf(const TypedValue& value) {
  switch (value.type) {
    case kZvDate: return DateRecordToDays(value.date);
    case kZvTime: return value.time;
    case kZvInteger64: return static_cast<long double>(value.integer64);
    default: return ValueToReal(value);
  }
}

}  // namespace

std::string ReportValueText(const TypedValue& value, PView format, bool hasWholeYears) {
  constexpr char kWholeYears[] = {kNumericFullYear, 0};
  // Only dates without a format of their own get whole years; a given format wins.
  if (hasWholeYears && value.type == kZvDate && format.empty()) format = kWholeYears;
  const bool isText = value.type == kZvAlpha || value.type == kZvString || value.type == kZvText;
  // Returned whole, since the way through the converter below holds no more than 255 characters.
  if (isText && format.empty()) return std::string(ValueText(value));
  const Counted<VIntlMgr> converter = GetIntlMgr();
  if (!converter) return {};
  VMacStr<255> text;
  if (!WriteFormattedValue(value, format, *converter, text)) return {};
  return {static_cast<const char*>(text.GetCPointer()), static_cast<size_t>(text.GetLength())};
}

// --- Statistics ---

void QRStatisticsOf::Add(const TypedValue& value) {
  ++fCount;
  const bool isDay = value.type == kZvDate && IsDateSet(value.date);
  const bool isMissing = !IsAnyNumber(value.type) && !isDay;
  // Once a number has come, a missing value no longer changes the type. Before that the type
  // follows the latest value, so that a group of nothing but empty dates still counts as dates.
  if (!isMissing || fNumbers == 0) fType = value.type;
  if (isMissing) return;  // it isn't the first, nor the last
  const long double number = NumberOf(value);
  fLeast = fNumbers == 0 ? number : std::min(fLeast, number);
  fGreatest = fNumbers == 0 ? number : std::max(fGreatest, number);
  fSum += number;
  // The squares are summed without keeping the numbers: one factor is the distance from the old
  // average, the other from the new one. For 2 and 4 the average goes from 0 to 2 to 3, and the
  // sum from 0 to 0 to 2 * 1 = 2.
  const long double distance = number - fAverage;
  fAverage += distance / ++fNumbers;
  fDistances += distance * (number - fAverage);
}

OwnedValue QRStatisticsOf::Result(long double number) const {
  OwnedValue value;
  if (fType == kZvDate) {
    value.type = kZvDate;
    // Without a single set date the least and the greatest are the empty date, not day 0.
    value.date = fNumbers == 0 ? DateRecord{} : DaysToDateRecord(static_cast<double>(number));
  } else if (fType == kZvTime) {
    if (std::abs(number) > INT32_MAX) return {};  // no time is so long
    value.type = kZvTime;
    // Whole 64-bit integers stay integers; an average such as 2.5 falls through to a real. The
    // upper bound is excluded because 2^63 itself no longer fits.
    value.time = rinttol(static_cast<double>(number));
  } else if (fType == kZvInteger64 && number == std::trunc(number) && number >= -0x1p63L &&
             number < 0x1p63L) {
    value.type = kZvInteger64;
    value.integer64 = static_cast<int64_t>(number);
  } else {
    value.type = kZvReal;
    value.real = static_cast<double>(number);
  }
  return value;
}

OwnedValue QRStatisticsOf::Get(QRStatistic statistic) const {
  if (statistic == kQRCount) {
    OwnedValue count;
    count.type = kZvLongint;
    count.longint = fCount;
    return count;
  }
  // Dates can be compared but not summed, so they leave at the check for numbers below.
  const bool hasOrder = IsAnyNumber(fType) || (fType == kZvDate && fCount > 0);
  if (hasOrder && statistic == kQRMinimum) return Result(fLeast);
  if (hasOrder && statistic == kQRMaximum) return Result(fGreatest);
  if (!IsAnyNumber(fType)) return {};
  switch (statistic) {
    case kQRSum: return Result(fSum);
    case kQRAverage: return Result(fCount > 0 ? fSum / fCount : 0);
    case kQRDeviation:
      return fCount > 1 ? Result(std::sqrt(fDistances / (fCount - 1))) : OwnedValue();
    default: return {};
  }
}

std::string ReportStatisticName(int index) { return TextOf(kStatisticTexts[index + 1]); }

std::string ReportStatisticsText(const QRStatisticsOf& values, uint8_t statistics, PView format,
                                 bool hasWholeYears) {
  // Clearing the lowest bit leaves 0 if there was just one: 4 & 3 is 0, but 6 & 5 is 4. With no
  // bit at all the loop adds nothing and the text stays empty.
  const bool isAlone = (statistics & (statistics - 1)) == 0;
  std::string text;
  for (int bit = 0; bit < kQRStatistics; ++bit) {
    const auto statistic = static_cast<QRStatistic>(1 << bit);
    if (!(statistics & statistic)) continue;
    // The count is a plain number also among dates or times, so the format of the values isn't
    // applied to it.
    const std::string value = ReportValueText(
        values.Get(statistic), statistic == kQRCount ? PView() : format, hasWholeYears);
    if (!text.empty()) text += '\r';
    text += isAlone ? value : ReportStatisticName(bit) + ' ' + value;
  }
  return text;
}

}  // namespace zv
