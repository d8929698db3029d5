// Charts as pages store them: from the byte that tells plane from space to the kind's own data.
// Also the styles that other objects of a page have in common with charts.
#pragma once

#include <cstdint>

#include "chart/drawing/chart_record.h"
#include "platform/base/bytes.h"

namespace zv {

// `version` is that of the page, 7 to 9. The reader's byte order is the page's. Whatever the bytes
// hold, the chart is sound or there is an error, and then `chart` stays as it was.
ChartError ReadChartRecord(ByteReader& bytes, uint32_t version, ChartRecord& chart);
void WriteChartRecord(const ChartRecord& chart, ByteWriter& bytes);

// Lists of values stand in pages by themselves, too.
ChartValueList ReadChartValues(ByteReader& bytes);
void WriteChartValues(const ChartValueList& values, ByteWriter& bytes);

}  // namespace zv
