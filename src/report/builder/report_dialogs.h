// The dialogs of the designer. Each changes the report of the area when the user accepts, and
// answers whether he did.
#pragma once

#include "report/report_area.h"

namespace zv {

bool EditReportBorders(QRArea& area);    // of the selected cells
bool EditGroupSpacing(QRArea& area);     // of the selected group's line
bool EditReportPageTexts(QRArea& area);  // above and below the text of each page
bool ChooseReportLook(QRArea& area);     // of the whole report, which shows it at once

}  // namespace zv
