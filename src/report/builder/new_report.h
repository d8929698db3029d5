// What a report begins with, and what grouping it means.
#pragma once

#include <string>

#include "report/report_area.h"

namespace zv {

// The columns of the list in which the user sees the table, with their formats, side by side on its
// paper.
CQR_Document ReportOfList(int16_t table);

std::string FormatInList(const FieldPlace& field);  // empty: the list has no such field
// In that format. A cross table's column takes it in place of its own.
void AddFieldToReport(QRArea& area, int column, const FieldPlace& field);

// A line for each value of the field, whose column comes first; numbers are summed there and at the
// end.
void GroupReportBy(QRArea& area, const FieldPlace& field);
void GroupReportByColumn(QRArea& area, int column);  // that is there already, from 0
void UngroupReport(QRArea& area, int group);         // its place in the order, from 0

// Another kind begins empty; a cross table with sums, and titles for its totals.
void SwitchReportKind(QRArea& area, CQR_Document::Kind kind);
std::string ReportKindName(CQR_Document::Kind kind);

}  // namespace zv
