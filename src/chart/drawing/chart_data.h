// What a chart shows: a value for each category and series.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "lang/tokens/token_check.h"
#include "toolbox/core/value.h"

namespace zv {

enum ChartValueType : int16_t {  // as fields number them
  kAlphaValues = 0,
  kRealValues = 1,
  kTextValues = 2,
  kPictureValues = 3,  // none of them is kept
  kDateValues = 4,
  kBooleanValues = 6,
  kIntegerValues = 8,
  kLongintValues = 9,
  kTimeValues = 11,
};

// Values of one type. Numbers of all types, booleans and times are kept as reals.
class ChartValueList {
 public:
  ChartValueList() : ChartValueList(kRealValues) {}
  explicit ChartValueList(int16_t type, size_t count = 0);
  static ChartValueList Of(std::vector<double> numbers, int16_t type = kRealValues);
  static ChartValueList Of(std::vector<std::string> texts);

  int16_t Type() const { return fType; }
  bool HasTexts() const { return std::holds_alternative<std::vector<std::string>>(fValues); }
  bool HasDates() const { return std::holds_alternative<std::vector<DateRecord>>(fValues); }
  size_t Count() const;
  void Resize(size_t count);

  // Positions count from 0; beyond the list stand 0, no text and the empty date.
  double Number(size_t index) const;  // dates as day numbers, texts and what is no number as 0
  std::string_view Text(size_t index) const;  // of texts alone
  DateRecord Date(size_t index) const;        // of dates alone
  // Each takes what suits the type and leaves the rest.
  void Set(size_t index, double number);
  void Set(size_t index, std::string text);
  void Set(size_t index, const DateRecord& date);
  void SetText(size_t index, std::string text) { Set(index, std::move(text)); }

  bool operator==(const ChartValueList&) const = default;

 private:
  int16_t fType;
  std::variant<std::vector<double>, std::vector<std::string>, std::vector<DateRecord>> fValues;
};

struct ChartSeries {
  int16_t field = 0;    // 0 and less: the formula
  std::string formula;  // as TokensToText writes it
  ChartValueList values;
  FormulaOrigin origin = FormulaOrigin::kTyped;
  bool operator==(const ChartSeries&) const = default;
};

struct ChartData {
  ChartValueList categories;
  std::vector<ChartSeries> series;  // each with a value for every category
  ChartValueList names;             // of the series

  size_t CategoryCount() const { return categories.Count(); }
  size_t SeriesCount() const { return series.size(); }
  double Value(size_t category, size_t oneSeries) const {  // 0 where there is none
    return oneSeries < series.size() ? series[oneSeries].values.Number(category) : 0;
  }
  bool operator==(const ChartData&) const = default;
};

// Three groups of three columns, for previews.
ChartData SampleChartData();

}  // namespace zv
