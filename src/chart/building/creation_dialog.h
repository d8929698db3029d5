// The dialog in which the user makes a chart of records.
#pragma once

#include "chart/drawing/chart_record.h"
#include "toolbox/core/pstring.h"

namespace zv {

class ChartDocument;

// The chart has a size for the page, whose kind of new charts is chosen at first. False: he
// cancelled.
bool RunNewChartDialog(int16_t table, const ChartDocument& page, ChartRecord& chart);

// Why a chart can't be made.
PStr<255> TextOfChartError(ChartError error);

}  // namespace zv
