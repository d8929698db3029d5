#pragma once

// How the user's country writes numbers, dates and times, in the records that applications read.

#include "platform/base/types.h"

namespace zv {

// How numbers, dates and times are written: 'itl0'. Texts are padded with zeros.
struct Intl0Record {
  uint8_t decimalPoint;
  uint8_t thousandsSeparator;
  uint8_t listSeparator;
  char currency[3];
  uint8_t currencyFormat;
  uint8_t dateOrder;
  uint8_t shortDateFlags;
  uint8_t dateSeparator;
  uint8_t hourCycle;
  uint8_t timeFlags;
  char morning[4];
  char evening[4];
  uint8_t timeSeparator;
  char suffixOf24Hours[8];
  uint8_t metric;
  be16 version;
};
static_assert(sizeof(Intl0Record) == 32);

enum DateOrder : uint8_t {
  kMonthDayYear,
  kDayMonthYear,
  kYearMonthDay,
  kMonthYearDay,
  kDayYearMonth,
  kYearDayMonth
};
enum ShortDateFlag : uint8_t { kDayLeadingZero = 0x20, kMonthLeadingZero = 0x40, kCentury = 0x80 };
enum HourCycle : uint8_t { k24Hours = 0, k0To11 = 1, k1To12 = 255 };

// How long dates are written: 'itl1'. Names are length-prefixed.
struct Intl1Record {
  unsigned char days[7][16];  // from Sunday on
  unsigned char months[12][16];
  uint8_t withoutWeekday;
  uint8_t monthFirst;  // 255, else 0
  uint8_t dayLeadingZero;
  uint8_t abbreviationLength;
  // Before the weekday, between the four parts, after the year.
  char separators[5][4];
};
static_assert(sizeof(Intl1Record) == 328);

// 0: Intl0Record, 1: Intl1Record, others null. The handle belongs to the system. Resource 0 of that
// type in the open files comes before what $LANG asks for.
Handle GetIntlResource(int16_t number);

}  // namespace zv
