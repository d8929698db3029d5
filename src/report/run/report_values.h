// What reports make of values: texts, and the statistics of groups.
#pragma once

#include <cstdint>
#include <string>

#include "lang/values/value_ops.h"
#include "report/model/report_document.h"
#include "toolbox/core/pstring.h"

namespace zv {

// In the set of the program; empty for what has no text.
std::string ReportValueText(const TypedValue& value, PView format, bool hasWholeYears = false);

// Of numbers and times; of dates only the least and the greatest.
class QRStatisticsOf {
 public:
  explicit QRStatisticsOf(bool areNumbers = true) : fType(areNumbers ? kZvReal : kZvUndefined) {}

  void Add(const TypedValue& value);  // of one record
  // Of nothing: 0, and no deviation. Undefined: the values have no such statistic.
  OwnedValue Get(QRStatistic statistic) const;

 private:
  OwnedValue Result(long double number) const;

  uint8_t fType;                     // of the values
  int32_t fCount = 0, fNumbers = 0;  // of records, and of those that have a value
  long double fSum = 0, fLeast = 0, fGreatest = 0;
  long double fAverage = 0, fDistances = 0;  // the squares of those from the average
};

// Alone as it is, several one below the other, each with its name.
std::string ReportStatisticsText(const QRStatisticsOf& values, uint8_t statistics, PView format,
                                 bool hasWholeYears = false);
std::string ReportStatisticName(int index);  // by the place of its bit

}  // namespace zv
