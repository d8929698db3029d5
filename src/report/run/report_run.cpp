/*
 * Runs a report from start to end: it finds the state of the report's table, checks the right to
 * load its records, lets the output prepare, has a list or a cross table written and ends the
 * output. The variant that takes only a document makes the output itself and hands both to the
 * other one. The writers get texts and progress through the job and its output.
 */
#include "report/run/report_run.h"

#include <memory>
#include <utility>

#include "data/records/current_record.h"
#include "data/records/lists_behind.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "net/link/language_host.h"
#include "report/run/report_lines.h"
#include "resources/report/reports.h"
#include "shell/printing/print_job.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"

namespace zv {
std::string ReportJob::TextOf(const TypedValue& value, PView format) const {
  return ReportValueText(value, format, report.output.HasWholeYears());
}
std::string ReportJob::TextOf(const QRStatisticsOf& values, uint8_t statistics,
                              PView format) const {
  return ReportStatisticsText(values, statistics, format, report.output.HasWholeYears());
}

// A dialog opens only where the output shows no progress itself; the destructor closes it under
// the same condition.
ReportProgress::ReportProgress(const ReportJob& job)
    : fOutput(job.output), fIsShown(!fOutput.ShowsProgress()) {
  if (!fIsShown) return;
  const PStr<255> title = GetIndexedString(kReportText);
  gDialogHost.OpenProgress({.title = title});
}
ReportProgress::~ReportProgress() {
  if (fIsShown) gDialogHost.CloseProgress();
}
bool ReportProgress::Update(int32_t record, int32_t records) const {
  return fIsShown ? gDialogHost.UpdateProgress(record, records) : fOutput.GoesOn(record, records);
}

// Its records are sorted by formulas, too, whose methods may look others up.
static ReportOutcome Write(const ReportJob& job) {
  const RecordsInHand inHand(job.state.table);
  return job.report.kind == CQR_Document::kList ? WriteListReport(job) : WriteCrossTable(job);
}

int16_t RunReport(const CQR_Document& report, CQR_Output& output) {
  TableState* state = StateOfTable(report.table);
  if (!state || !MayAccessRecords(report.table, RecordAccess::kLoad)) {
    gLanguageHost.ShowErrorText(kReportNotWritten, kAccessRefusedError);
    return kAccessRefusedError;
  }
  // Nothing was begun here, so End isn't called. After this line it is called in every case, also
  // when the writing has stopped.
  if (!output.Prepare(report)) return kReportStopped;
  const ReportOutcome outcome = Write({report, *state, output});
  // An output that has enough ends the writing early, and that counts as complete.
  const bool isComplete = outcome == ReportOutcome::kComplete || output.HasEnough();
  const int16_t error = output.End(isComplete);
  // An error of End comes before the stop: stopped with error 0 gives kReportStopped, stopped with
  // another error gives that error.
  return error != 0 || isComplete ? error : kReportStopped;
}

int16_t RunReport(const CQR_Document& report, bool isPreview) {
  if (!isPreview) {
    const std::unique_ptr<CQR_Output> output = MakeReportOutput(report);
    return output ? RunReport(report, *output) : kReportStopped;
  }
  // A copy, so that the caller's document keeps its output and its question for settings.
  CQR_Document shown = report;
  shown.output = {};
  shown.asksForSettings = false;
  PrintOptions& options = GetPrintOptions();
  // The options outlive this run, so the earlier wish is put back after it.
  const bool before = std::exchange(options.wantsPreview, true);
  const int16_t error = RunReport(shown, *MakeReportOutput(shown));
  options.wantsPreview = before;
  return error;
}

}  // namespace zv
