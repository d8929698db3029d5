// Charts that are as large as their page, or as what shows of it.
#pragma once

#include "chart/document/chart_document.h"

namespace zv {

enum ChartAttachment : uint8_t { kFreeChart = 1, kChartFillsView = 2, kChartFillsPage = 3 };

// With a margin around it. Empty: there is no room.
DocRect PlaceOfAttachedChart(DocRect area);

// Those that fill it follow. The page doesn't count as changed.
void FitAttachedCharts(ChartDocument& document, ChartAttachment filling, DocRect area);

}  // namespace zv
