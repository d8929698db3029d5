// What a report begins with, and what grouping it means.
#pragma once

#include "report/report_area.h"

namespace zv {

// The columns of the list in which the user sees the table, with their formats, and its paper.
CQR_Document ReportOfList(int16_t table);

// A line for each value of the field, whose column comes first; numbers are summed there and at the
// end.
void GroupReportBy(QRArea& area, const FieldPlace& field);
void UngroupReport(QRArea& area, int group);  // its place in the order, from 0

void BeginCrossTable(QRArea& area);  // titles for its totals, and sums

}  // namespace zv
