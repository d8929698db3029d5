// Charts of tables that come from elsewhere: copied from a spreadsheet, or kept in an edition.
#pragma once

#include "chart/document/chart_object.h"
#include "chart/document/page_settings.h"

namespace zv {

// Of the page's kind of new charts; of columns, if that can't show such values. Of no kind: none
// can.
ChartObject MakeChartOfTable(ChartData data, const PageSettings& settings);

}  // namespace zv
