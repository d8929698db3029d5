/*
 * Tells which kinds of output can be had and makes the one a report names. Both functions ask for
 * Tabulon at run time; an unknown kind gives null.
 */
#include "report/outputs/output.h"

#include "report/outputs/chart_output.h"
#include "report/outputs/page_output.h"
#include "report/outputs/tabulon_output.h"
#include "report/outputs/text_output.h"

namespace zv {

bool IsOutputAvailable(int16_t kind) {
  if (kind == kQRToTabulon) return IsTabulonAvailable();
  // Relies on the order of the constants: whatever lies between these two counts as available.
  return kind >= kQRToPrinter && kind <= kQRToWebPage;
}

std::unique_ptr<CQR_Output> MakeReportOutput(const CQR_Document& report) {
  switch (report.output.kind) {
    case kQRToPrinter: return std::make_unique<CQR_Printer_Output>();
    case kQRToTextFile: return std::make_unique<CQR_FileOutput>();
    case kQRToWebPage: return std::make_unique<CQR_HTML_Output>(report.output.webPage);
    case kQRToChart: return std::make_unique<CQR_ChartOutput>();
    case kQRToTabulon:
      return IsTabulonAvailable() ? std::make_unique<CQR_TabulonOutput>() : nullptr;
    default: return nullptr;
  }
}

}  // namespace zv
