// Reports as documents of the user.
#pragma once

#include "platform/ui/ui_types.h"
#include "report/report_area.h"
#include "shell/user_documents.h"

namespace zv {

constexpr OSType kReportDocument = "REPT"_4;

// All can be taken back. False: cancelled, or the user was told what is wrong.
void NewReport(QRArea& area);
bool OpenReport(QRArea& area);
bool SaveReport(QRArea& area, bool asksForPlace);
bool RevertReport(QRArea& area);  // to what its document has

// Before it makes room for another one. Changes to its document are stored there, if the user wants
// that. False: he stays with it.
bool MayLeaveReport(QRArea& area, WindowRef window);

}  // namespace zv
