// What the records of a table's selection give to a chart. The current record stays as it is.
#pragma once

#include "chart/drawing/chart_record.h"
#include "toolbox/core/typed_value.h"

namespace zv {

constexpr auto kWrongValueForChart = static_cast<ChartError>(56);  // of a formula

// A value of each record: of the field as categories, and of each series, whose field or formula is
// set already. Formulas may do what those that users type may do.
ChartError ReadCategoriesAndSeries(int16_t table, int16_t categories,
                                   std::vector<ChartSeries> series, ChartData& data);

// All of an array of numbers, dates, booleans or texts.
ChartValueList ValuesOfArray(const TypedValue& array);

// Several fields at once, of which the first `names` tell what the others are values of.
ChartError ReadFieldValues(int16_t table, const std::vector<int16_t>& fields, size_t names,
                           std::vector<ChartValueList>& values);

}  // namespace zv
