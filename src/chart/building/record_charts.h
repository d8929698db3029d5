// Charts of the records in front of the user, on pages.
#pragma once

#include <cstdint>

namespace zv {

class ChartArea;
class ChartRecord;
struct ChartChoice;

// Asks what the chart shows, and puts it on the page in front, or on a new one.
void MakeChartOfRecords(int16_t table);
// For a page of its own. 0 or an error, of which the user has been told.
int16_t BuildChartForNewPage(const ChartChoice& choice, ChartRecord& chart);
void OpenPageWithChart(ChartRecord chart);
// For the chart button of a page: another kind for the selected chart, else a new chart.
void PressChartButton(ChartArea& area);
// For users: they hear why it isn't possible, and are asked first if the page is set so.
void ChangeKindOfSelectedChart(ChartArea& area, uint8_t kind);

void InstallChartBuilding();

}  // namespace zv
