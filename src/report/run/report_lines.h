// Lists and cross tables make their lines here, for any output.
#pragma once

#include <cstdint>
#include <string>

#include "data/records/table_state.h"
#include "report/outputs/output.h"
#include "report/run/report_values.h"

namespace zv {

constexpr int16_t kReportNotWritten = 45;  // message

enum class ReportOutcome : uint8_t {
  kComplete,
  kStopped,  // by the user, or by the output, which knows why
  kFailed,   // which has been reported
};

struct ReportJob {
  // As the output wants them. Of statistics, see ReportStatisticsText.
  std::string TextOf(const TypedValue& value, PView format) const;
  std::string TextOf(const QRStatisticsOf& values, uint8_t statistics, PView format) const;

  const CQR_Document& report;
  TableState& state;  // of the table
  CQR_Output& output;
};

ReportOutcome WriteListReport(const ReportJob& job);
ReportOutcome WriteCrossTable(const ReportJob& job);

// Shows how far the work is, unless the output does.
class ReportProgress {
 public:
  explicit ReportProgress(const ReportJob& job);
  ~ReportProgress();
  ReportProgress(const ReportProgress&) = delete;
  ReportProgress& operator=(const ReportProgress&) = delete;

  bool Update(int32_t record, int32_t records) const;  // false: the user wants to stop

 private:
  CQR_Output& fOutput;
  const bool fIsShown;
};

}  // namespace zv
