// From what the user has chosen to a chart of the records in front of him.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "chart/document/text/tab_table.h"
#include "chart/drawing/chart_record.h"

namespace zv {

// A field of the records, or a formula as methods write it.
struct ChartColumn {
  int16_t field = 0;  // 0: the formula
  std::string formula;
  explicit operator bool() const { return field > 0 || !formula.empty(); }
  bool operator==(const ChartColumn&) const = default;
};
// A copied table; its columns count as fields do.
using CopiedTable = std::shared_ptr<const std::vector<TabColumn>>;

struct ChartChoice {
  uint8_t kind = kColumnChart;
  int32_t style = 1;  // from 1; what they mean depends on the kind
  int16_t table = 0;
  CopiedTable copied = nullptr;  // in place of the records; null: of records
  ChartColumn categories;
  ChartColumn rows;                 // in space: each different value is a series
  std::vector<ChartColumn> values;  // a series each; of points x and y in turn
  bool groupCategories = true, groupSeries = true;
  bool isSorted = false;  // in space: fields stand in the order of their values
};

std::string NameOfColumn(const ChartChoice& choice, const ChartColumn& column);

constexpr auto kNoRecordsForChart = static_cast<ChartError>(65);

// Of the table's selection. On an error `chart` stays as it was.
ChartError BuildChart(const ChartChoice& choice, const Rect& frame, ChartRecord& chart);
// The same records as they are now. Only of charts that were made of records.
ChartError UpdateFromRecords(ChartRecord& chart);

}  // namespace zv
