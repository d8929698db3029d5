// Running a report: the only place that walks through records. It reads them, groups, sums, and
// hands finished lines to an output. The table's records keep their order and the current one.
#pragma once

#include <cstdint>

#include "report/outputs/output.h"

namespace zv {

constexpr int16_t kReportStopped = -128;  // by the user
// 0 or an error, of which the user has been told.
int16_t RunReport(const CQR_Document& report, CQR_Output& output);

// To where the report says. With `isPreview` its pages are shown, and nothing is asked.
int16_t RunReport(const CQR_Document& report, bool isPreview = false);

}  // namespace zv
